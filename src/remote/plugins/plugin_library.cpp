#include "remote/plugins/plugin_library.h"

#include <atomic>
#include <chrono>
#include <thread>

#include "foundation/text_ids.h"
#include "foundation/texts.h"

namespace fsplugin {
namespace {

constexpr std::chrono::milliseconds kPatience{1500};  // after a cancel

static_assert(sizeof(FsFindData) == 320 && sizeof(TFsRemoteInfo) == 20 && sizeof(TFsDefaultParams) == 272);

}  // namespace

struct CallDesk::Call {
  explicit Call(const Caller& caller) : caller(caller), plugin(caller.plugin) {}
  const Caller& caller;
  const std::string plugin;
  std::mutex serving;  // held by a callback for as long as it uses the caller
  std::atomic<bool> callerGone = false;
  std::string failure = {};  // what an exception said
};

std::shared_ptr<PluginLibrary> PluginLibrary::Load(PluginLoading& loading) {
  auto fresh = std::make_shared<PluginLibrary>();
  fresh->FindFunctions(loading);
  if (!loading.fault.empty()) return nullptr;
  fresh->library_ = loading.library;
  return OnePerLibrary(*fresh->library_, fresh);
}

void PluginLibrary::FindFunctions(PluginLoading& loading) {
  loading.Require("FsInit", functions.FsInit);
  loading.Require("FsFindFirst", functions.FsFindFirst);
  loading.Require("FsFindNext", functions.FsFindNext);
  loading.Require("FsFindClose", functions.FsFindClose);
  loading.Find("FsGetFile", functions.FsGetFile);
  loading.Find("FsPutFile", functions.FsPutFile);
  loading.Find("FsDeleteFile", functions.FsDeleteFile);
  loading.Find("FsRemoveDir", functions.FsRemoveDir);
  loading.Find("FsRenMovFile", functions.FsRenMovFile);
  loading.Find("FsMkDir", functions.FsMkDir);
  loading.Find("FsSetAttr", functions.FsSetAttr);
  loading.Find("FsSetTime", functions.FsSetTime);
  loading.Find("FsExecuteFile", functions.FsExecuteFile);
  loading.Find("FsDisconnect", functions.FsDisconnect);
  loading.Find("FsStatusInfo", functions.FsStatusInfo);
  loading.Find("FsExtractCustomIcon", functions.FsExtractCustomIcon);
  loading.Find("FsSetDefaultParams", functions.FsSetDefaultParams);
  loading.Find("FsGetDefRootName", functions.FsGetDefRootName);
}

// A call that has been left once gets no second portion of patience.
template <class Ready>
bool PluginLibrary::Wait(std::unique_lock<std::mutex>& lock, const Caller& caller, Ready ready) {
  return changed_.wait(lock, caller.progress.StopToken(), ready) ||
         (!desk->running_->callerGone && changed_.wait_for(lock, kPatience, ready));
}

CallEnd PluginLibrary::Run(const Caller& caller, Body body) {
  std::unique_lock lock(desk->mutex_);
  return Wait(lock, caller, [&] { return !desk->running_; }) ? RunNow(lock, caller, std::move(body))
                                                             : CallEnd::NotMade;
}

void PluginLibrary::RunSurely(const Caller& caller, Body body) {
  std::unique_lock lock(desk->mutex_);
  if (Wait(lock, caller, [&] { return !desk->running_; }))
    RunNow(lock, caller, std::move(body));
  else
    owed_.push_back(std::move(body));
}

void PluginLibrary::Work(Call& call, const Body& body) {
  call.failure = FailureOf([&] { body(functions); });
  std::unique_lock lock(desk->mutex_);
  while (!owed_.empty()) {
    const Body next = std::move(owed_.front());
    owed_.pop_front();
    lock.unlock();
    FailureOf([&] { next(functions); });
    lock.lock();
  }
  desk->running_.reset();
  changed_.notify_all();
}

CallEnd PluginLibrary::RunNow(std::unique_lock<std::mutex>& lock, const Caller& caller, Body body) {
  const auto call = desk->running_ = std::make_shared<Call>(caller);
  std::thread thread([self = shared_from_this(), call, body = std::move(body)] { self->Work(*call, body); });
  const bool ended = Wait(lock, caller, [&] { return desk->running_ != call; });
  lock.unlock();
  ended ? thread.join() : thread.detach();
  const std::lock_guard serving(call->serving);
  call->callerGone = true;
  if (!ended) return CallEnd::Left;
  if (call->failure.empty()) return CallEnd::Returned;
  caller.Failed(FormatText(text::kPluginHasFailed, caller.plugin, call->failure));
  return CallEnd::Threw;
}

CallDesk::Served CallDesk::ServeCaller(const std::function<void(const Caller&)>& serve) {
  std::unique_lock lock(mutex_);
  const std::shared_ptr<Call> call = running_;
  lock.unlock();
  if (!call) return Served::NoCall;
  const std::lock_guard serving(call->serving);
  if (call->callerGone) return Served::CallWasLeft;
  serve(call->caller);
  return Served::Yes;
}

std::string CallDesk::CalledAs() {
  const std::lock_guard lock(mutex_);
  return running_ ? running_->plugin : "";
}

}  // namespace fsplugin
