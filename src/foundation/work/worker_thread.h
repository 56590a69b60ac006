// The base of every worker. A class derives from it, overrides Execute, is made with std::make_shared and
// started with Resume; the running thread holds its object too, so an owner may simply let go of the pointer.
#pragma once

#include <condition_variable>
#include <exception>
#include <memory>
#include <mutex>
#include <stop_token>
#include <string>

class TMiniThread : public std::enable_shared_from_this<TMiniThread> {
 public:
  virtual ~TMiniThread();
  TMiniThread(const TMiniThread&) = delete;

  void Resume();     // starts the thread; before it none exists. Once only
  void Terminate();  // asks the body to end; it looks at Terminated()
  bool Finished() const;
  // Waits for the end; rethrows what left Execute. The GUI thread never calls this on a worker that may ask
  // it something: it uses Await (foundation/ui/await.h).
  int WaitFor();
  bool WaitFor(int ms);
  // For owners that must not wait for a thread which may hang, on a dead mount for example. True: it has
  // finished, and its result can be used. False: from now on it belongs to nobody, ends alone and frees what
  // it holds.
  bool Abandon();
  int ReturnValue = 0;  // set by Execute

 protected:
  TMiniThread() = default;
  virtual void Execute() = 0;
  std::stop_token Terminated() const { return stop_.get_token(); }

 private:
  mutable std::mutex mutex_;
  std::condition_variable ended_;
  std::stop_source stop_;
  std::exception_ptr failure_;
  std::string startFolder_;
  bool started_ = false, finished_ = false;
};
