#include "foundation/work/messages.h"

#include <algorithm>
#include <condition_variable>
#include <deque>
#include <memory>
#include <mutex>
#include <optional>

namespace {

std::mutex answerMutex;  // of all answers: closing the program has to reach every one that is waited for
// Never destroyed: the destructor of a condition_variable blocks while threads still wait on it, as they may
// when the display goes away.
std::condition_variable& answerChanged = *new std::condition_variable;
bool cancelEverything = false;

struct Receiver {
  std::function<void(const Message&)> handler;
  std::function<void()> wake;
};

// Never destroyed either: a thread may still post when the program has ended.
std::mutex queueMutex;
std::deque<Message>& queue = *new std::deque<Message>;
std::shared_ptr<const Receiver>& receiver = *new std::shared_ptr<const Receiver>;

bool CanMerge(const Message& waiting, const Message& added) {
  if (waiting.id != UM_REREADPANELS || added.id != UM_REREADPANELS) return false;
  return !((waiting.a | added.a) & kRereadConnections);
}

bool Merge(const Message& added) {
  auto same = std::find_if(queue.begin(), queue.end(),
                           [&](const Message& waiting) { return CanMerge(waiting, added); });
  if (same == queue.end()) return false;
  same->a |= added.a;
  return true;
}

std::shared_ptr<const Receiver> CurrentReceiver() {
  std::lock_guard lock(queueMutex);
  return receiver;
}

std::optional<Message> TakeNext() {
  std::lock_guard lock(queueMutex);
  if (queue.empty()) return std::nullopt;
  Message next = std::move(queue.front());
  queue.pop_front();
  if (!queue.empty() && receiver) receiver->wake();  // the handler of this one may run a loop of its own
  return next;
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

void PostToMainWindow(Message message) {
  std::lock_guard lock(queueMutex);
  if (Merge(message)) return;
  queue.push_back(std::move(message));
  if (receiver) receiver->wake();
}

void SetMessageReceiver(std::function<void(const Message&)> handler, std::function<void()> wake) {
  std::lock_guard lock(queueMutex);
  if (!handler) {
    receiver = nullptr;
    queue.clear();
    return;
  }
  receiver = std::make_shared<const Receiver>(Receiver{std::move(handler), std::move(wake)});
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
    to->handler(*next);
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
