#include "mainwin/actions/started_programs.h"

#include <algorithm>
#include <cstdint>
#include <vector>

#include "foundation/files/launch.h"
#include "foundation/work/warn.h"
#include "mainwin/actions/panel_commands.h"
#include "mainwin/timers.h"
#include "panels/load.h"
#include "panels/refresh.h"
#include "platform/clock.h"

namespace {

constexpr int kOften = 100, kSeldom = 1000, kLong = 10'000;  // milliseconds
constexpr int kShellNotAllowed = 126, kShellNotFound = 127;

struct Running {
  Process process;
  bool commandLine;
  std::int64_t since;
  std::string program;  // as the user is told
};
std::vector<Running> running;

void StartTimer() {
  const bool anyNew =
      std::any_of(running.begin(), running.end(), [](auto& each) { return NowMs() - each.since < kLong; });
  if (!running.empty()) Timers().Start(WindowTimer::StartedPrograms, anyNew ? kOften : kSeldom);
}

// What ran for long in a window of its own has told the user itself.
void TellFailure(const Running& ended) {
  const int code = ended.process.ExitCode();
  if (code == 0 || (!ended.commandLine && NowMs() - ended.since > kLong)) return;
  if (ended.commandLine && (code == kShellNotFound || code == kShellNotAllowed))
    return ShowExecError(PanelHost(), code == kShellNotFound ? io::kNotFound : io::kDenied, ended.program);
  const std::string why = ended.process.LastLines();
  if (!why.empty()) return Warn(PanelHost(), why);
  if (ended.commandLine) PanelHost().Beep(BeepKind::Error);
}

void Check() {
  std::vector<Running> ended;
  std::erase_if(running, [&](const Running& each) {
    if (each.process.Running()) return false;
    ended.push_back(each);
    return true;
  });
  StartTimer();
  if (!ended.empty()) PlacesChanged();
  for (const Running& each : ended) TellFailure(each);
}

}  // namespace

std::optional<Process> StartFromPanel(std::function<IoError(Process*)> start, bool commandLine,
                                      const std::string& program) {
  const auto started = AwaitForPanel([=](Progress&, OperationHost&) {
    Process process;
    const IoError error = start(&process);
    return std::pair(error, process);
  });
  if (!started) return std::nullopt;
  const auto& [error, process] = *started;
  ShowExecError(PanelHost(), error, program);
  if (process.Started()) {
    running.push_back({process, commandLine, NowMs(), program});
    Timers().SetAction(WindowTimer::StartedPrograms, Check);
    StartTimer();
  }
  return error == 0 ? std::optional(process) : std::nullopt;
}
