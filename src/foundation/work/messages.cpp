#include "foundation/work/messages.h"

#include <algorithm>
#include <condition_variable>
#include <deque>
#include <exception>
#include <memory>
#include <mutex>
#include <optional>
#include <thread>

namespace {

std::mutex answerMutex;  // of all answers: closing the program has to reach every one that is waited for
std::condition_variable answerChanged;
bool cancelEverything = false;

struct Waiting {
  Message message;
  std::shared_ptr<PendingAnswer> answer;  // none for posted messages
};

struct Receiver {
  std::function<std::int64_t(const Message&)> handler;
  std::function<void()> wake;
  std::thread::id thread;
};

std::mutex queueMutex;
std::deque<Waiting> queue;
std::shared_ptr<const Receiver> receiver;

bool CanMerge(const Message& waiting, const Message& added) {
  if (waiting.id != UM_REREADPANELS || added.id != UM_REREADPANELS) return false;
  return !((waiting.a | added.a) & kRereadConnections);
}

bool Merge(const Message& added) {
  auto same = std::find_if(queue.begin(), queue.end(),
                           [&](const Waiting& w) { return !w.answer && CanMerge(w.message, added); });
  if (same == queue.end()) return false;
  same->message.a |= added.a;
  return true;
}

std::shared_ptr<const Receiver> CurrentReceiver() {
  std::lock_guard lock(queueMutex);
  return receiver;
}

std::optional<Waiting> TakeNext() {
  std::lock_guard lock(queueMutex);
  if (queue.empty()) return std::nullopt;
  Waiting next = std::move(queue.front());
  queue.pop_front();
  if (!queue.empty() && receiver) receiver->wake();  // the handler of this one may run a loop of its own
  return next;
}

void Deliver(const Receiver& to, const Waiting& next) {
  try {
    std::int64_t result = to.handler(next.message);
    if (next.answer) next.answer->Give(result);
  } catch (...) {
    if (next.answer) next.answer->Give(0);
    throw;
  }
}

}  // namespace

void PendingAnswer::Give(std::int64_t value) {
  std::lock_guard lock(answerMutex);
  if (given_) return;
  given_ = true;
  value_ = value;
  answerChanged.notify_all();
}

std::int64_t PendingAnswer::Wait(std::int64_t cancel) {
  std::unique_lock lock(answerMutex);
  answerChanged.wait(lock, [&] { return given_ || cancelEverything; });
  if (given_) return value_;
  given_ = true;
  return value_ = cancel;
}

bool PendingAnswer::Given() const {
  std::lock_guard lock(answerMutex);
  return given_;
}

void PostToMainWindow(Message message) {
  std::lock_guard lock(queueMutex);
  if (Merge(message)) return;
  queue.push_back({std::move(message), nullptr});
  if (receiver) receiver->wake();
}

std::int64_t SendToMainWindow(Message message) {
  auto answer = std::make_shared<PendingAnswer>();
  {
    std::unique_lock lock(queueMutex);
    if (!receiver) return 0;
    if (receiver->thread == std::this_thread::get_id()) {
      auto to = receiver;
      lock.unlock();
      return to->handler(message);
    }
    queue.push_back({std::move(message), answer});
    receiver->wake();
  }
  return answer->Wait(0);
}

void SetMessageReceiver(std::function<std::int64_t(const Message&)> handler, std::function<void()> wake) {
  std::lock_guard lock(queueMutex);
  if (!handler) {
    receiver = nullptr;
    for (auto& waiting : queue)
      if (waiting.answer) waiting.answer->Give(0);
    queue.clear();
    return;
  }
  if (!wake) wake = [] {};
  receiver = std::make_shared<const Receiver>(
      Receiver{std::move(handler), std::move(wake), std::this_thread::get_id()});
  if (!queue.empty()) receiver->wake();
}

void DeliverMessages() {
  auto to = CurrentReceiver();
  if (!to) return;
  std::size_t count;
  {
    std::lock_guard lock(queueMutex);
    count = queue.size();  // what arrives meanwhile has its own wake, so that input gets its turn
  }
  for (; count > 0; --count) {
    auto next = TakeNext();
    if (!next) return;
    if (next->answer && next->answer->Given()) continue;  // its sender was told "cancel" and has gone on
    Deliver(*to, *next);
  }
}

void AnswerEverythingWithCancel(bool on) {
  std::lock_guard lock(answerMutex);
  cancelEverything = on;
  answerChanged.notify_all();
}

bool AnsweringWithCancel() {
  std::lock_guard lock(answerMutex);
  return cancelEverything;
}
