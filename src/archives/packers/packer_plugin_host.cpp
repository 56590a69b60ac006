#include "archives/packers/packer_plugin_host.h"

#include <algorithm>
#include <cstring>

#include "foundation/settings.h"
#include "foundation/text/path_text.h"
#include "foundation/text_ids.h"
#include "foundation/texts.h"
#include "foundation/work/warn.h"
#include "panels/load.h"
#include "platform/paths.h"

namespace archives {
namespace {

thread_local PluginCall* runningCall = nullptr;

// False when it does not fit: a cut path would name another file.
bool PutName(const std::string& text, char* field) {
  if (text.size() >= PACKER_NAME_SIZE) return false;
  std::memcpy(field, text.c_str(), text.size() + 1);
  return true;
}

void TellDefaults(const SharedLibrary& library) {
  decltype(&::PackSetDefaultParams) tell = nullptr;
  library.Find("PackSetDefaultParams", tell);
  if (!tell) return;
  PackerDefaults defaults{.size = sizeof defaults, .versionLow = 10, .versionHigh = 2};
  PutName(HostPath(std::string(FolderOf(MainSettings().Path())) + "pkplugin.ini"), defaults.settingsFile);
  tell(&defaults);
}

}  // namespace

std::shared_ptr<PackerPlugin> PackerPlugin::Load(const std::string& path, std::string* fault) {
  auto plugin = std::make_shared<PackerPlugin>();
  PluginLoading loading(path);
  plugin->FindFunctions(loading);
  if (fault) *fault = loading.fault;
  if (!loading.fault.empty()) return nullptr;
  plugin->name_ = DisplayName(NameOf(path));
  plugin->library = loading.library;
  return OnePerLibrary(*plugin->library, plugin,
                       [&] { PluginCall(*plugin).Make([&] { TellDefaults(*plugin->library); }); });
}

void PackerPlugin::FindFunctions(PluginLoading& loading) {
  loading.Require("OpenArchive", OpenArchive);
  loading.Require("ReadHeader", ReadHeader);
  loading.Require("ProcessFile", ProcessFile);
  loading.Require("CloseArchive", CloseArchive);
  loading.Require("SetChangeVolProc", SetChangeVolProc);
  loading.Require("SetProcessDataProc", SetProcessDataProc);
  loading.Find("PackFiles", PackFiles);
  loading.Find("DeleteFiles", DeleteFiles);
  loading.Find("GetPackerCaps", GetPackerCaps);
  loading.Find("ConfigurePacker", ConfigurePacker);
  loading.Find("StartMemPack", StartMemPack);
  loading.Find("PackToMem", PackToMem);
  loading.Find("DoneMemPack", DoneMemPack);
  loading.Find("CanYouHandleThisFile", CanYouHandleThisFile);
}

void PackerPlugin::SetCallbacks(PackerHandle archive) const {
  SetChangeVolProc(archive, PluginCall::OnVolume);
  SetProcessDataProc(archive, PluginCall::OnProgress);
}

PluginCall::PluginCall(PackerPlugin& plugin, Listener listener)
    : plugin_(plugin), lock_(plugin.calling_), listener_(std::move(listener)) {
  runningCall = this;
}

PluginCall::~PluginCall() {
  runningCall = nullptr;
}

// Without a host nobody waits for the result: a search may ask about thousands of files.
void PluginCall::Make(const std::function<void()>& body) {
  const std::string failure = FailureOf(body);
  if (failure.empty()) return;
  const bool again = std::exchange(plugin_.toldFailure_, failure) == failure;
  if (listener_.host || !again)
    Warn(listener_.host ? *listener_.host : PanelHost(),
         FormatText(text::kPluginHasFailed, plugin_.name_, failure));
}

std::int32_t PluginCall::OnProgress(const char* name, std::int32_t size) {
  PluginCall* call = runningCall;
  if (!call || !call->listener_.reached) return 1;
  if (size > 0) call->done_ += size;
  const std::int64_t expected = call->listener_.expected;
  const std::int64_t percent = size < 0       ? -std::int64_t{size}
                               : expected > 0 ? call->done_ * 100 / expected
                                              : 0;
  return call->listener_.reached(name ? name : "", std::min<std::int64_t>(percent, 100));
}

std::int32_t PluginCall::OnVolume(char* name, std::int32_t mode) {
  if (mode != PACKER_VOLUME_ASK) return 1;
  OperationHost* host = runningCall ? runningCall->listener_.host : nullptr;
  if (!host || !name) return 0;
  TextQuestion question{.caption = LoadLangString(text::kPlugin),
                        .prompt = LoadLangString(text::kInsertDiskContaining),
                        .text = std::string(name, strnlen(name, PACKER_NAME_SIZE - 1))};
  do {
    host->Beep(BeepKind::Question);
    if (host->AskText(question) != kOk) return 0;
  } while (!PutName(IsAbsolutePath(question.text) ? HostPath(question.text) : question.text, name));
  return 1;
}

}  // namespace archives
