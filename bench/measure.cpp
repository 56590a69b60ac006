#include <sys/resource.h>

#include <algorithm>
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

bool HasPeer(const std::string& program) {
  if (Alone()) return false;
  if (FindProgram(program).empty()) return std::printf("%s is not installed\n", program.c_str()), false;
  return true;
}

Trial Timed(std::function<bool()> work) {
  return [work = std::move(work)] {
    Stopwatch watch;
    return work() ? std::optional(watch.Lap()) : std::nullopt;
  };
}

Trial TimedPeer(std::string line, std::vector<std::string> paths) {
  return Timed([line = std::move(line), paths = std::move(paths)] { return RunPeer(line, paths); });
}

int TimeBeside(const std::string& what, const Trial& ours, const std::string& peer, const Trial& theirs) {
  const auto improve = [](const Trial& trial, double& best) {
    const std::optional<double> ms = trial();
    if (ms) best = std::min(best, *ms);
    return ms.has_value();
  };
  const bool beside = theirs && !Alone();
  double ourBest = 1e9, theirBest = 1e9;
  for (int round = 0; round < (Alone() ? 1 : 5); ++round)
    if (!improve(ours, ourBest) || (beside && !improve(theirs, theirBest))) return 1;
  Show(what, ourBest);
  if (beside) Show(peer, theirBest);
  return 0;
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
