// How far a running operation is, and what the user wants of it (cancel, pause, background). One object for
// each operation: the worker writes and never waits for a window, windows read it about 25 times a second.
//
//   progress.Total(bytes);
//   progress.BeginFile(doneBefore, size);
//   while (progress.GoOn() && ...) progress.Percent(...);
//   progress.Finish();
#pragma once

#include <atomic>
#include <cstdint>
#include <memory>
#include <mutex>
#include <stop_token>
#include <string>
#include <string_view>
#include <vector>

struct ProgressState {
  std::string action, text, from, to;
  std::int64_t total = 0, fileDone = 0, fileSize = 0;
  int percent = 0;          // of the current file
  int overall = -1;         // as told, else computed from the bytes; -1: unknown
  bool shown = false;       // Action was called
  bool obeysLimit = false;  // its window may offer a speed limit
  bool cancelled = false, paused = false, background = false, finished = false;
};

class Progress {
 public:
  Progress();
  ~Progress();

  // For the worker
  void Action(std::string_view caption);  // also shows a window that was opened hidden
  void Text(std::string_view line);
  void Names(std::string_view from, std::string_view to);
  void Total(std::int64_t bytes);
  // A new file begins: so many bytes of the whole operation were done before it. Its percentage is 0 again.
  void BeginFile(std::int64_t doneBefore, std::int64_t size);
  void Percent(int ofFile);
  void Overall(int percent);
  bool GoOn();                        // waits while paused; false once cancelled
  std::stop_token StopToken() const;  // wakes waits for sockets and programs
  void Restart();                     // takes a cancel back, for an operation that goes on with its next part
  bool Finish();                      // true: the user had sent it to the background
  void ObeyLimit();
  const std::atomic<std::int64_t>& SpeedLimit() const { return speedLimit_; }  // bytes per second; 0: none

  // For windows
  ProgressState State() const;  // one consistent copy
  void Cancel();
  void Pause(bool on);
  void ToBackground();
  void SetSpeedLimit(std::int64_t bytesPerSecond) { speedLimit_ = bytesPerSecond; }

 private:
  struct Shared;
  std::unique_ptr<Shared> shared_;
  std::atomic<std::int64_t> speedLimit_ = 0;
};

// Operations that run now, in the order of their start. The main window refuses to close, holds re-reads back
// and cancels by this list.
class RunningOperation {
 public:
  explicit RunningOperation(std::shared_ptr<Progress> progress);
  ~RunningOperation();
  RunningOperation(const RunningOperation&) = delete;

 private:
  std::shared_ptr<Progress> progress_;
};
std::vector<std::shared_ptr<Progress>> RunningOperations();
bool ForegroundOperationRuns();
