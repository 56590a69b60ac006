#include "mainwin/actions/started_programs.h"

#include <algorithm>
#include <cstdint>
#include <vector>

#include "foundation/files/launch.h"
#include "mainwin/actions/panel_commands.h"
#include "mainwin/timers.h"
#include "panels/load.h"
#include "platform/clock.h"

namespace {

constexpr int kOften = 100, kSeldom = 1000, kLong = 10'000;  // milliseconds
constexpr int kShellNotAllowed = 126, kShellNotFound = 127;

struct Running {
  Process process;
  bool commandLine;
  std::int64_t since;
};
std::vector<Running> running;

void StartTimer() {
  const bool anyNew =
      std::any_of(running.begin(), running.end(), [](auto& each) { return NowMs() - each.since < kLong; });
  if (!running.empty()) Timers().Start(WindowTimer::StartedPrograms, anyNew ? kOften : kSeldom);
}

void TellExitCode(int code) {
  if (code == kShellNotFound || code == kShellNotAllowed)
    ShowExecError(PanelHost(), code == kShellNotFound ? io::kNotFound : io::kDenied);
  else if (code != 0)
    PanelHost().Beep(BeepKind::Error);
}

void Check() {
  std::vector<Running> ended;
  std::erase_if(running, [&](const Running& each) {
    if (each.process.Running()) return false;
    ended.push_back(each);
    return true;
  });
  StartTimer();
  if (!ended.empty()) RereadPlaces();
  for (const Running& each : ended)
    if (each.commandLine) TellExitCode(each.process.ExitCode());
}

}  // namespace

bool StartFromPanel(std::function<IoError(Process*)> start, bool commandLine) {
  const auto error = std::make_shared<IoError>(0);
  const auto process = std::make_shared<Process>();
  if (!RunForPanel([=](Progress&, OperationHost&) { *error = start(process.get()); })) return false;
  ShowExecError(PanelHost(), *error);
  if (process->Started()) RereadWhenEnded(*process, commandLine);
  return *error == 0;
}

void RereadWhenEnded(const Process& process, bool commandLine) {
  running.push_back({process, commandLine, NowMs()});
  Timers().SetAction(WindowTimer::StartedPrograms, Check);
  StartTimer();
}
