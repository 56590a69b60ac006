#include "viewer/plugins/plugin_host.h"

#include <optional>
#include <tuple>
#include <vector>

#include "foundation/files/plugin_loading.h"
#include "foundation/settings.h"
#include "foundation/text/path_text.h"
#include "foundation/text/short_text.h"
#include "foundation/text_ids.h"
#include "foundation/texts.h"
#include "platform/paths.h"
#include "platform/unicode.h"
#include "viewer/plugins/detect_string.h"

namespace viewer {
namespace {

void SetDefaultParams(const SharedLibrary& library) {
  decltype(ListSetDefaultParams)* set;
  library.Find("ListSetDefaultParams", set);
  if (!set) return;
  ZivuriDefaultParams params{
      .size = sizeof params, .versionMinor = 30, .versionMajor = 1, .settingsFile = {}};
  const std::string file = HostPath(std::string(FolderOf(MainSettings().Path())) + "lsplugin.ini");
  if (file.size() < sizeof params.settingsFile) file.copy(params.settingsFile, file.size());
  set(&params);
}

// `loading` then has the fault of one that cannot be used.
void LoadLibrary(const std::string& path, PluginLoading& loading, Plugin& plugin) {
  loading.Require("ListLoad", plugin.load);
  loading.Find("ListCloseWindow", plugin.closeWindow);
  loading.Find("ListSendCommand", plugin.sendCommand);
  loading.Find("ListSearchText", plugin.searchText);
  loading.Find("ListPrint", plugin.print);
  loading.Find("ListNotificationReceived", plugin.notificationReceived);
  if (!loading.fault.empty()) return;
  const std::string_view file = NameOf(path);
  plugin.name = Lower(DisplayName(file.substr(0, file.rfind('.'))));
  plugin.library = loading.library;
  SetDefaultParams(*plugin.library);
}

class Installed {
 public:
  Installed(const PluginLine& line, int number, OperationHost& host) : path_(PluginPath(line.path)) {
    const std::string key = std::to_string(number) + "_detect";
    const bool ask = MainSettings().Get(kPluginSection, key, "-").starts_with('-');
    const std::string text = ask ? AskDetectString(host) : line.detect;
    if (text.empty()) return;
    DetectString parsed(text);
    if (parsed.Failure()) {
      host.Box({.text = FormatText(text::kDetectStringError, static_cast<int>(parsed.Failure()),
                                   parsed.FailureOffset(), text.substr(parsed.FailureOffset())),
                .caption = DisplayName(NameOf(path_)),
                .icon = BoxIcon::Error});
      return;
    }
    detect_ = std::move(parsed);
    if (ask) std::ignore = MainSettings().Set(kPluginSection, key, text);  // else it is asked again
  }

  bool MatchesFile(const DetectedFile& file, bool multimediaOnly) const {
    if (failed_) return false;
    if (!detect_) return !multimediaOnly;
    if (multimediaOnly && !detect_->HasMultimedia()) return false;
    return !(detect_->NeedsContents() && file.head.empty()) && detect_->Accepts(file);
  }

  void StopUsing(const Plugin& plugin) { failed_ |= plugin_.library == plugin.library; }

  // A library that cannot be loaded now is tried again with the next file; the user is told once.
  const Plugin* Loaded(OperationHost& host) {
    if (plugin_.library) return &plugin_;
    PluginLoading loading(path_);
    Enter(host, [&] { LoadLibrary(path_, loading, plugin_); });
    if (!loading.fault.empty() && !std::exchange(faultTold_, true)) Tell(host, loading.fault);
    return plugin_.library && !failed_ ? &plugin_ : nullptr;
  }

 private:
  std::string AskDetectString(OperationHost& host) {
    constexpr int kLength = 2045;
    char buffer[kLength + 3] = {};
    decltype(ListGetDetectString)* get = nullptr;
    if (Loaded(host)) plugin_.library->Find("ListGetDetectString", get);
    if (get) Enter(host, [&] { get(buffer, kLength); });
    return buffer;
  }

  void Enter(OperationHost& host, const std::function<void()>& call) {
    const std::string failure = FailureOf(call);
    if (failure.empty()) return;
    failed_ = true;
    Tell(host, failure);
  }

  void Tell(OperationHost& host, const std::string& what) const {
    host.Box({.text = what, .caption = DisplayName(NameOf(path_)), .icon = BoxIcon::Error});
  }

  std::string path_;
  std::optional<DetectString> detect_;
  Plugin plugin_;
  bool failed_ = false, faultTold_ = false;
};

using InstalledList =
    std::shared_ptr<std::vector<Installed>>;  // an offer holds it, whatever happens meanwhile
InstalledList installed;

InstalledList LoadZivuriPluginList(OperationHost& host) {
  if (installed) return installed;
  const InstalledList list = installed = std::make_shared<std::vector<Installed>>();
  for (const PluginLine& line : ReadPluginList(PluginKind::Viewer))
    list->push_back(Installed(line, static_cast<int>(list->size()), host));
  return list;
}

}  // namespace

void StopUsing(const Plugin& plugin) {
  if (!installed) return;
  for (Installed& each : *installed) each.StopUsing(plugin);
}

int MakePluginShowFlags(bool wrap, bool fit, FontKind font, bool force) {
  return wrap * LIST_SHOW_WRAP | fit * LIST_SHOW_FIT | static_cast<int>(font) * LIST_SHOW_ANSI |
         force * LIST_SHOW_FORCE;
}

int OfferToPlugins(const OpenedFile& file, const PluginOffer& offer, OperationHost& host,
                   const std::function<bool(const Plugin&)>& take) {
  const InstalledList list = LoadZivuriPluginList(host);
  const std::string_view name = NameOf(file.path);
  const DetectedFile detected{name.find('.') == name.npos ? "" : Upper(DisplayName(StrAfterLast(name, '.'))),
                              file.size, file.head, offer.force};
  const int count = static_cast<int>(list->size()), start = offer.force ? offer.last + 1 : 0;
  // After the last plug-in that wants a picture, key 4 leads to the viewer's own display before the first one
  // comes again.
  for (int i = start; i < (offer.multimediaOnly ? count : start + count); ++i) {
    Installed& each = (*list)[i % count];
    if (!each.MatchesFile(detected, offer.multimediaOnly)) continue;
    if (const Plugin* plugin = each.Loaded(host); plugin && take(*plugin)) return i % count;
  }
  return -1;
}

std::string TestZivuriPlugin(const std::string& path) {
  Plugin plugin;
  PluginLoading loading(PluginPath(path));
  const std::string failure = FailureOf([&] { LoadLibrary(path, loading, plugin); });
  return failure.empty() ? loading.Refusal() : failure;
}

void UnloadZivuriPlugins() {
  installed.reset();
}

}  // namespace viewer
