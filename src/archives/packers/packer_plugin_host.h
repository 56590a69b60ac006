// One loaded packer plug-in, and how it is called.
#pragma once

#include <cstdint>
#include <functional>
#include <memory>
#include <mutex>
#include <string>
#include <string_view>
#include <type_traits>

#include "foundation/files/plugin_loading.h"
#include "foundation/work/operation_host.h"
#include "packer_plugin.h"

namespace archives {

// Its functions are called only while a PluginCall lives. The first six are never null.
class PackerPlugin {
 public:
  // One object for each library, however many extensions it serves. Null when it does not load or lacks a
  // required function; `fault` then tells the user which.
  static std::shared_ptr<PackerPlugin> Load(const std::string& path, std::string* fault = nullptr);
  void SetCallbacks(PackerHandle archive) const;

  decltype(&::OpenArchive) OpenArchive = nullptr;
  decltype(&::ReadHeader) ReadHeader = nullptr;
  decltype(&::ProcessFile) ProcessFile = nullptr;
  decltype(&::CloseArchive) CloseArchive = nullptr;
  decltype(&::SetChangeVolProc) SetChangeVolProc = nullptr;
  decltype(&::SetProcessDataProc) SetProcessDataProc = nullptr;
  decltype(&::PackFiles) PackFiles = nullptr;
  decltype(&::DeleteFiles) DeleteFiles = nullptr;
  decltype(&::GetPackerCaps) GetPackerCaps = nullptr;
  decltype(&::ConfigurePacker) ConfigurePacker = nullptr;
  decltype(&::StartMemPack) StartMemPack = nullptr;
  decltype(&::PackToMem) PackToMem = nullptr;
  decltype(&::DoneMemPack) DoneMemPack = nullptr;
  decltype(&::CanYouHandleThisFile) CanYouHandleThisFile = nullptr;
  std::shared_ptr<SharedLibrary> library;

 private:
  friend class PluginCall;
  void FindFunctions(PluginLoading& loading);
  std::string name_;  // for the user
  std::mutex calling_;
  std::string toldFailure_;  // the last one; guarded by calling_
};

// The right to call a plug-in's functions: only one thread has it at a time, and the others wait. The
// plug-in's callbacks on this thread go to its Listener.
//
//   PluginCall call(*plugin, {.host = &host});
//   const int answer = call.Make(PACKER_BAD_DATA, [&] { return plugin->DeleteFiles(archive, names); });
class PluginCall {
 public:
  struct Listener {
    OperationHost* host = nullptr;  // asked for volumes, and told what fails
    std::int64_t expected = 0;      // bytes
    // False cancels. The name may be empty.
    std::function<bool(std::string_view name, int percent)> reached = {};
  };
  explicit PluginCall(PackerPlugin& plugin) : PluginCall(plugin, {}) {}
  PluginCall(PackerPlugin& plugin, Listener listener);
  ~PluginCall();

  // Calls functions of the plug-in. An exception that comes out of them ends here: the user is told, and the
  // result is `failed`.
  template <class Body>
  std::invoke_result_t<Body&> Make(std::invoke_result_t<Body&> failed, Body body) {
    Make([&] { failed = body(); });
    return failed;
  }
  void Make(const std::function<void()>& body);

 private:
  friend class PackerPlugin;
  static std::int32_t OnProgress(const char* name, std::int32_t size);
  static std::int32_t OnVolume(char* name, std::int32_t mode);

  PackerPlugin& plugin_;
  const std::lock_guard<std::mutex> lock_;
  const Listener listener_;
  std::int64_t done_ = 0;
};

}  // namespace archives
