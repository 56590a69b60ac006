#include "remote/plugins/plugin_host.h"

#include <algorithm>
#include <cstring>
#include <map>
#include <utility>

#include "foundation/settings.h"
#include "foundation/text/path_text.h"
#include "panels/model/fs_plugin_list.h"
#include "platform/clock.h"
#include "platform/paths.h"
#include "platform/unicode.h"
#include "remote/connections/status_lines.h"
#include "remote/plugins/plugin_path.h"
#include "remote/plugins/plugin_requests.h"

namespace fsplugin {
namespace {

constexpr std::size_t kLongestText = 4096;

struct Plugin {
  std::string name;
  int number;
  std::shared_ptr<PluginLibrary> library;  // null: it cannot be loaded, and is not tried again
  std::string fault;                       // why not
  std::atomic<bool> initialised = false;
  std::string mode = {};  // as it was told; guarded by the host's mutex
};
using PluginPtr = std::shared_ptr<Plugin>;

struct Connection {
  std::string plugin, root;  // as it was announced
  std::string Path() const { return PathFromPlugin("\\\\\\" + plugin, root); }
  bool operator==(const Connection&) const = default;
};

struct Host {
  std::mutex mutex;
  std::map<std::string, PluginPtr> plugins;  // by name
  // No number is given twice, and it stays good while somebody is inside the library.
  std::vector<std::pair<std::string, std::weak_ptr<CallDesk>>> byNumber;
  std::vector<Connection> connections;
  std::int64_t logSecond = 0, logLines = 0;  // lines in that second
};

Host& TheHost() {
  static Host& host = *new Host;  // a call that hangs may outlive main()
  return host;
}

void ConnectionsChanged() {
  PostToMainWindow({.id = UM_REREADPANELS, .a = kRereadDriveBars});
}

// Callbacks

struct Numbered {
  std::string name;
  std::shared_ptr<CallDesk> desk;  // null: no such plug-in
};

Numbered WithNumber(int number) {
  const std::lock_guard lock(TheHost().mutex);
  if (number < 0 || number >= std::ssize(TheHost().byNumber)) return {};
  return {TheHost().byNumber[number].first, TheHost().byNumber[number].second.lock()};
}

std::string_view TextOf(const char* text) {
  return text ? std::string_view(text, strnlen(text, kLongestText)) : "";
}

std::int32_t OnProgress(std::int32_t number, const char* source, const char* target, std::int32_t percent) {
  const auto desk = WithNumber(number).desk;
  bool goOn = true;
  const auto tell = [&](const Caller& caller) {
    if (!TextOf(source).empty() && !TextOf(target).empty())
      caller.progress.Names(TextOf(source), TextOf(target));
    const int shown = std::clamp(percent, 0, 100);
    caller.onPercent ? caller.onPercent(shown) : caller.progress.Percent(shown);
    goOn = caller.progress.GoOn();
  };
  return desk && (desk->ServeCaller(tell) == CallDesk::Served::CallWasLeft || !goOn);
}

// A library that is listed under two names knows only its last number.
void NoteConnection(const Numbered& plugin, std::string_view line) {
  constexpr std::size_t kPrefix = 8;  // "CONNECT "
  line.remove_prefix(std::min(line.size(), kPrefix));
  if (line.ends_with('\\')) line.remove_suffix(1);
  const std::string calledAs = plugin.desk->CalledAs();
  const Connection connection{calledAs.empty() ? plugin.name : calledAs, std::string(line)};
  std::unique_lock lock(TheHost().mutex);
  if (!TheHost().plugins.contains(connection.plugin) || std::ranges::count(TheHost().connections, connection))
    return;
  TheHost().connections.push_back(connection);
  lock.unlock();
  ConnectionsChanged();
}

// A plug-in can talk faster than the window listens.
bool LogHasRoom() {
  constexpr int kLinesPerSecond = 5000;
  const std::int64_t second = NowMs() / 1000;
  Host& host = TheHost();
  const std::lock_guard lock(host.mutex);
  if (std::exchange(host.logSecond, second) != second) host.logLines = 0;
  return ++host.logLines <= kLinesPerSecond;
}

void OnLog(std::int32_t number, std::int32_t type, const char* text) {
  const Numbered plugin = WithNumber(number);
  if (!plugin.desk) return;
  if (type == FS_LOG_CONNECT) NoteConnection(plugin, TextOf(text));
  const auto keep = [&](const Caller& caller) { caller.Failed(std::string(TextOf(text))); };
  if (type == FS_LOG_ERROR) plugin.desk->ServeCaller(keep);
  if (LogHasRoom()) remote::PostStatusLine(std::string(TextOf(text)), static_cast<remote::StatusKind>(type));
}

FsBool OnRequest(std::int32_t number, std::int32_t type, const char* title, const char* text, char* buffer,
                 std::int32_t size) {
  const auto desk = WithNumber(number).desk;
  const std::span<char> answer(buffer, buffer ? std::max(size, 0) : 0);
  bool confirmed = false;
  if (desk)
    desk->ServeCaller([&](const Caller& caller) {
      confirmed = caller.host && caller.progress.GoOn() &&
                  AnswerRequest(*caller.host, type, TextOf(title), TextOf(text), answer);
    });
  return confirmed;
}

// Loading

PluginPtr Known(const std::string& name) {
  const std::lock_guard lock(TheHost().mutex);
  const auto known = TheHost().plugins.find(name);
  return known == TheHost().plugins.end() ? nullptr : known->second;
}

PluginPtr LoadListed(const std::string& name) {
  const std::vector<FsPluginLine> lines = ListedFsPlugins();
  const auto line = std::ranges::find(lines, name, &FsPluginLine::name);
  if (line == lines.end()) return nullptr;
  PluginLoading loading(PluginPath(line->library));
  const auto library = PluginLibrary::Load(loading);
  Host& host = TheHost();
  const std::lock_guard lock(host.mutex);
  PluginPtr& plugin = host.plugins[name];
  if (plugin) return plugin;  // another worker was faster
  plugin.reset(new Plugin{name, static_cast<int>(host.byNumber.size()), library, loading.fault});
  host.byNumber.emplace_back(name, library ? library->desk : nullptr);
  return plugin;
}

TFsDefaultParams DefaultParams() {
  TFsDefaultParams params{.size = sizeof params, .versionLow = 30, .versionHigh = 1};
  const std::string file = HostPath(std::string(FolderOf(MainSettings().Path())) + "fsplugin.ini");
  if (file.size() < FS_PATH_SIZE) file.copy(params.settingsFile, file.size());
  return params;
}

bool Initialise(const PluginPtr& plugin, const Caller& caller) {
  if (plugin->initialised) return true;
  const auto call = [plugin, params = DefaultParams()](const EntryPoints& functions) {
    if (plugin->initialised) return;
    functions.FsInit(plugin->number, OnProgress, OnLog, OnRequest);
    if (functions.FsSetDefaultParams) functions.FsSetDefaultParams(&params);
    plugin->initialised = true;
  };
  return plugin->library->Run(caller, call) == CallEnd::Returned;
}

void SendMode(const PluginPtr& plugin, const Caller& caller) {
  const std::string mode = CurrentSettings()->transferModeText;
  std::unique_lock lock(TheHost().mutex);
  if (!plugin->library->functions.FsExecuteFile || plugin->mode == mode) return;
  lock.unlock();
  plugin->library->Run(caller, [plugin, mode](const EntryPoints& functions) {
    std::unique_lock lock(TheHost().mutex);
    if (std::exchange(plugin->mode, mode) == mode) return;
    lock.unlock();
    char noPath[FS_PATH_SIZE] = {};
    functions.FsExecuteFile(nullptr, noPath, ("MODE " + mode).c_str());
  });
}

// Connections

void Disconnect(const Connection& connection, const PluginPtr& plugin, Progress& progress,
                OperationHost* host) {
  if (!plugin || !plugin->library->functions.FsDisconnect) return;
  plugin->library->RunSurely(
      {progress, host, {}, plugin->name},
      [root = connection.root](const EntryPoints& functions) { functions.FsDisconnect(root.c_str()); });
}

// Both are taken out before any plug-in is called, which may hang.
void DisconnectAll(bool forgetPlugins, Progress& progress, OperationHost* host) {
  std::unique_lock lock(TheHost().mutex);
  const std::vector<Connection> connections = std::exchange(TheHost().connections, {});
  auto plugins = forgetPlugins ? std::exchange(TheHost().plugins, {}) : TheHost().plugins;
  lock.unlock();
  if (!connections.empty()) ConnectionsChanged();
  for (const Connection& each : connections) Disconnect(each, plugins[each.plugin], progress, host);
}

}  // namespace

std::shared_ptr<PluginLibrary> InitFsPlugin(const Caller& caller) {
  PluginPtr plugin = Known(caller.plugin);
  if (!plugin) plugin = LoadListed(caller.plugin);
  if (plugin && !plugin->library) caller.Failed(plugin->fault);
  if (!plugin || !plugin->library || !Initialise(plugin, caller)) return nullptr;
  SendMode(plugin, caller);
  return plugin->library;
}

std::shared_ptr<PluginLibrary> LoadedFsPlugin(std::string_view path) {
  const PluginPtr plugin = Known(PluginNameOf(path));
  return plugin && plugin->initialised ? plugin->library : nullptr;
}

std::string GetFsPluginRootName(std::string_view path, Progress& progress, std::string& name) {
  PluginLoading loading(PluginPath(path));
  const auto library = PluginLibrary::Load(loading);
  if (!library) return loading.Refusal();
  const auto proposed = std::make_shared<std::string>(FS_PATH_SIZE, '\0');
  const auto call = [proposed](const EntryPoints& functions) {
    if (functions.FsGetDefRootName) functions.FsGetDefRootName(proposed->data(), FS_PATH_SIZE);
  };
  name = library->Run({progress}, call) == CallEnd::Returned ? proposed->c_str() : "";
  if (name.empty()) name = Lower(FileData{.Name = DisplayName(NameOf(path))}.GetBase());
  return "";
}

void SendFsTransferMode(Progress& progress, OperationHost* host) {
  std::unique_lock lock(TheHost().mutex);
  const auto plugins = TheHost().plugins;
  lock.unlock();
  for (const auto& [name, plugin] : plugins)
    if (plugin->initialised) SendMode(plugin, {progress, host, {}, name});
}

bool AnyFsPluginConnected() {
  const std::lock_guard lock(TheHost().mutex);
  return !TheHost().connections.empty();
}

std::string DisconnectFsPluginPath(std::string_view path, Progress& progress, OperationHost* host) {
  std::unique_lock lock(TheHost().mutex);
  std::vector<Connection>& all = TheHost().connections;
  const auto fit = [&](const Connection& each) {
    return IsOrLiesIn(path, each.Path()) ? each.Path().size() : 0;
  };
  const auto best = std::ranges::max_element(all, {}, fit);
  if (best == all.end() || fit(*best) == 0) return {};
  const Connection connection = *best;
  all.erase(best);
  lock.unlock();
  ConnectionsChanged();
  Disconnect(connection, Known(connection.plugin), progress, host);
  return connection.Path();
}

void DisconnectAllFsPlugins(Progress& progress, OperationHost* host) {
  DisconnectAll(false, progress, host);
}

void FreeFsPlugins(Progress& progress, OperationHost* host) {
  DisconnectAll(true, progress, host);
}

}  // namespace fsplugin
