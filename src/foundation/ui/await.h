// For code in the GUI thread that needs the result of slow work before it goes on: list a folder, connect,
// count a tree. A worker does the job. For the first 50 ms the thread just waits. After that the windows
// paint and Esc cancels, while all other input, timers and messages wait until the end. Questions of the job
// (through a GuiHost) can be answered meanwhile.
//
//   const IoError error = Await(window, [&](Progress&) { return Rename(from, to); });
//
// The job gets a Progress: it looks at GoOn() and may tell what it does.
#pragma once

#include <functional>
#include <memory>
#include <optional>
#include <string>
#include <type_traits>
#include <utility>

#include "foundation/work/progress.h"

class QWidget;

struct WaitWindow {
  std::string text;  // shown when the work takes longer; none: what the job tells, or nothing for 3 seconds
  std::string title = "Zarvane";
  bool bar = false;                         // the job tells its percentage
  std::shared_ptr<Progress> progress = {};  // the job's, when a window of the caller shows it
};

// What the two templates below call. False: the job was left behind.
bool RunAwaited(QWidget* window, std::function<void(Progress&)> job, const WaitWindow& wait, bool mayLeave);

// Returns what the job returns, however long it takes to notice a cancel; rethrows what it throws.
template <class Job>
auto Await(QWidget* window, Job job, const WaitWindow& wait = {}) {
  using Result = std::invoke_result_t<Job, Progress&>;
  if constexpr (std::is_void_v<Result>) {
    RunAwaited(window, std::ref(job), wait, false);
  } else {
    std::optional<Result> result;
    RunAwaited(
        window, [&](Progress& progress) { result.emplace(job(progress)); }, wait, false);
    return std::move(*result);
  }
}

// For jobs that may hang in the system, on a dead mount for example. Nothing comes back when Esc was pressed
// and the job does not end soon after; it goes on alone then, so it must own everything that it touches (no
// "[&]").
template <class Job>
auto AwaitOrLeave(QWidget* window, Job job, const WaitWindow& wait = {})
    -> std::optional<std::invoke_result_t<Job, Progress&>> {
  auto result = std::make_shared<std::optional<std::invoke_result_t<Job, Progress&>>>();
  auto run = [result, job = std::move(job)](Progress& progress) mutable { result->emplace(job(progress)); };
  if (!RunAwaited(window, std::move(run), wait, true)) return std::nullopt;
  return std::move(*result);
}

bool Awaiting();  // input, timers and messages are being held back
