// One loaded shared object of a file-system plug-in, and how it is called: one call at a time, each in a
// thread of its own, so that whoever waits for it can leave a call that hangs.
#pragma once

#include <condition_variable>
#include <deque>
#include <functional>
#include <memory>
#include <mutex>
#include <string>
#include <string_view>

#include "foundation/files/plugin_loading.h"
#include "foundation/work/operation_host.h"
#include "foundation/work/progress.h"
#include "fs_plugin.h"

namespace fsplugin {

// The first four are never null.
struct EntryPoints {
  decltype(&::FsInit) FsInit = nullptr;
  decltype(&::FsFindFirst) FsFindFirst = nullptr;
  decltype(&::FsFindNext) FsFindNext = nullptr;
  decltype(&::FsFindClose) FsFindClose = nullptr;
  decltype(&::FsGetFile) FsGetFile = nullptr;
  decltype(&::FsPutFile) FsPutFile = nullptr;
  decltype(&::FsDeleteFile) FsDeleteFile = nullptr;
  decltype(&::FsRemoveDir) FsRemoveDir = nullptr;
  decltype(&::FsRenMovFile) FsRenMovFile = nullptr;
  decltype(&::FsMkDir) FsMkDir = nullptr;
  decltype(&::FsSetAttr) FsSetAttr = nullptr;
  decltype(&::FsSetTime) FsSetTime = nullptr;
  decltype(&::FsExecuteFile) FsExecuteFile = nullptr;
  decltype(&::FsDisconnect) FsDisconnect = nullptr;
  decltype(&::FsStatusInfo) FsStatusInfo = nullptr;
  decltype(&::FsExtractCustomIcon) FsExtractCustomIcon = nullptr;
  decltype(&::FsSetDefaultParams) FsSetDefaultParams = nullptr;
  decltype(&::FsGetDefRootName) FsGetDefRootName = nullptr;
};

// Whom the callbacks serve during a call.
struct Caller {
  Progress& progress;
  OperationHost* host = nullptr;                    // none: every request is refused
  std::function<void(int percent)> onPercent = {};  // in place of Progress::Percent
  std::string plugin = {};                          // the name under which the library is called
  std::shared_ptr<std::string> error = {};  // takes the last error: the plug-in's own, or why it has failed
  void Failed(std::string why) const {
    if (error) *error = std::move(why);
  }
};

enum class CallEnd {
  Returned,
  Threw,
  NotMade,  // cancelled while it waited for its turn
  Left,     // cancelled, and it goes on alone
};

// Where callbacks find the running call, from any thread. It does not keep the library loaded: as its last
// user a plug-in's own thread would unload the code that it is running.
class CallDesk {
 public:
  // `serve` runs only while somebody waits for the running call.
  enum class Served { Yes, NoCall, CallWasLeft };
  Served ServeCaller(const std::function<void(const Caller&)>& serve);
  std::string CalledAs();  // "" outside a call

 private:
  friend class PluginLibrary;
  struct Call;
  std::mutex mutex_;
  std::shared_ptr<Call> running_;
};

class PluginLibrary : public std::enable_shared_from_this<PluginLibrary> {
 public:
  // One object for each file, under however many names it is listed. Its last user unloads it. Null: it is no
  // such plug-in, and `loading` knows why.
  static std::shared_ptr<PluginLibrary> Load(PluginLoading& loading);

  EntryPoints functions;
  const std::shared_ptr<CallDesk> desk = std::make_shared<CallDesk>();

  // Waits for its turn and for the end; after a cancel only for a moment. So `call` must own all that it
  // touches. Never for the window's thread.
  CallEnd Run(const Caller& caller, std::function<void(const EntryPoints&)> call);
  // The same for a call that must not be missing: behind one that was left it is made when that returns.
  void RunSurely(const Caller& caller, std::function<void(const EntryPoints&)> call);

 private:
  using Call = CallDesk::Call;
  using Body = std::function<void(const EntryPoints&)>;
  void FindFunctions(PluginLoading& loading);
  CallEnd RunNow(std::unique_lock<std::mutex>& lock, const Caller& caller, Body body);
  void Work(Call& call, const Body& body);
  template <class Ready>
  bool Wait(std::unique_lock<std::mutex>& lock, const Caller& caller, Ready ready);

  std::shared_ptr<SharedLibrary> library_;
  std::condition_variable_any changed_;  // this and the next go with the desk's mutex
  std::deque<Body> owed_;                // for the thread of the running call
};

}  // namespace fsplugin
