#include "archives/packers/packer_plugin_host.h"

#include <algorithm>
#include <cstring>

#include "foundation/settings.h"
#include "foundation/text/path_text.h"
#include "foundation/text_ids.h"
#include "foundation/texts.h"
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
  plugin->library = SharedLibrary::Load(path, fault);
  if (!plugin->library) return nullptr;
  if (const char* missing = plugin->FindFunctions()) {
    if (fault) *fault = FormatText(text::kLacksFunction, DisplayName(path), missing);
    return nullptr;
  }
  return OnePerLibrary(*plugin->library, plugin, [&] { TellDefaults(*plugin->library); });
}

const char* PackerPlugin::FindFunctions() {
  const char* missing = nullptr;
  const auto require = [&](const char* name, auto& function) {
    library->Find(name, function);
    if (!function && !missing) missing = name;
  };
  require("OpenArchive", OpenArchive);
  require("ReadHeader", ReadHeader);
  require("ProcessFile", ProcessFile);
  require("CloseArchive", CloseArchive);
  require("SetChangeVolProc", SetChangeVolProc);
  require("SetProcessDataProc", SetProcessDataProc);
  library->Find("PackFiles", PackFiles);
  library->Find("DeleteFiles", DeleteFiles);
  library->Find("GetPackerCaps", GetPackerCaps);
  library->Find("ConfigurePacker", ConfigurePacker);
  library->Find("StartMemPack", StartMemPack);
  library->Find("PackToMem", PackToMem);
  library->Find("DoneMemPack", DoneMemPack);
  library->Find("CanYouHandleThisFile", CanYouHandleThisFile);
  return missing;
}

void PackerPlugin::SetCallbacks(PackerHandle archive) const {
  SetChangeVolProc(archive, PluginCall::OnVolume);
  SetProcessDataProc(archive, PluginCall::OnProgress);
}

PluginCall::PluginCall(PackerPlugin& plugin, Listener listener)
    : lock_(plugin.calling_), listener_(std::move(listener)) {
  runningCall = this;
}

PluginCall::~PluginCall() {
  runningCall = nullptr;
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
