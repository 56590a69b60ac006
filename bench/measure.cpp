#include <sys/resource.h>

#include <chrono>
#include <cstdio>
#include <filesystem>

#include "bench.h"
#include "platform/files/folders.h"
#include "platform/paths.h"
#include "platform/process/programs.h"

std::string PathOf(const std::string& argument) {
  if (argument.find(":\\") == 1) return FullPath(argument);
  return FullPath(ProgramPath(std::filesystem::absolute(argument).lexically_normal().string()));
}

bool CanList(const std::string& folder) {
  const IoError error = DirReader().Open(folder);
  if (error) std::fprintf(stderr, "%s: error %d\n", DisplayName(folder).c_str(), error);
  return !error;
}

int SilentHost::Refuse(const std::string& text) {
  std::fprintf(stderr, "%s\n", text.c_str());
  complained = true;
  return kCancel;
}

void Show(const std::string& what, double ms) {
  std::printf("%-34s %10.1f ms\n", what.c_str(), ms);
}

bool RunPeer(const std::string& line, const std::vector<std::string>& paths, double* ms) {
  Command command{.program = "sh",
                  .arguments = {Argument().Text("-c"), Argument().Text(line), Argument().Text("sh")}};
  for (const std::string& path : paths) command.arguments.push_back(Argument().Path(path));
  Process process;
  Stopwatch watch;
  if (Start(command, &process) != 0 || !process.Wait(-1) || process.ExitCode() != 0)
    return std::fprintf(stderr, "%s failed\n", line.c_str()), false;
  if (ms) *ms = watch.Lap();
  return true;
}

long long Stopwatch::Now() {
  return std::chrono::steady_clock::now().time_since_epoch().count();
}

double Stopwatch::Lap() {
  long long now = Now();
  double ms = static_cast<double>(now - since_) / 1e6;
  since_ = now;
  return ms;
}

std::size_t PeakMemory() {
  rusage usage;
  getrusage(RUSAGE_SELF, &usage);
  return static_cast<std::size_t>(usage.ru_maxrss) * 1024;
}
