#include "remote/plugins/plugin_library.h"

#include <atomic>
#include <chrono>
#include <thread>

#include "foundation/files/plugin_loading.h"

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
  CallEnd end = CallEnd::Returned;
};

std::shared_ptr<PluginLibrary> PluginLibrary::Load(std::string_view path, LoadResult* result) {
  auto fresh = std::make_shared<PluginLibrary>();
  fresh->library_ = SharedLibrary::Load(PluginPath(path));
  const bool usable = fresh->library_ && fresh->FindFunctions();
  if (result)
    *result = usable ? LoadResult::Loaded : fresh->library_ ? LoadResult::NoPlugin : LoadResult::NotLoadable;
  return usable ? OnePerLibrary(*fresh->library_, fresh) : nullptr;
}

bool PluginLibrary::FindFunctions() {
  library_->Find("FsInit", functions.FsInit);
  library_->Find("FsFindFirst", functions.FsFindFirst);
  library_->Find("FsFindNext", functions.FsFindNext);
  library_->Find("FsFindClose", functions.FsFindClose);
  library_->Find("FsGetFile", functions.FsGetFile);
  library_->Find("FsPutFile", functions.FsPutFile);
  library_->Find("FsDeleteFile", functions.FsDeleteFile);
  library_->Find("FsRemoveDir", functions.FsRemoveDir);
  library_->Find("FsRenMovFile", functions.FsRenMovFile);
  library_->Find("FsMkDir", functions.FsMkDir);
  library_->Find("FsSetAttr", functions.FsSetAttr);
  library_->Find("FsSetTime", functions.FsSetTime);
  library_->Find("FsExecuteFile", functions.FsExecuteFile);
  library_->Find("FsDisconnect", functions.FsDisconnect);
  library_->Find("FsStatusInfo", functions.FsStatusInfo);
  library_->Find("FsExtractCustomIcon", functions.FsExtractCustomIcon);
  library_->Find("FsSetDefaultParams", functions.FsSetDefaultParams);
  library_->Find("FsGetDefRootName", functions.FsGetDefRootName);
  return functions.FsInit && functions.FsFindFirst && functions.FsFindNext && functions.FsFindClose;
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

bool PluginLibrary::Attempt(const Body& body) const {
  try {
    body(functions);
    return true;
  } catch (...) {
    return false;
  }
}

void PluginLibrary::Work(Call& call, const Body& body) {
  if (!Attempt(body)) call.end = CallEnd::Threw;
  std::unique_lock lock(desk->mutex_);
  while (!owed_.empty()) {
    const Body next = std::move(owed_.front());
    owed_.pop_front();
    lock.unlock();
    Attempt(next);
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
  return ended ? call->end : CallEnd::Left;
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
