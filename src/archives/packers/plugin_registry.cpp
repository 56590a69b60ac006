#include "archives/packers/plugin_registry.h"

#include <atomic>
#include <charconv>
#include <deque>
#include <mutex>

#include "archives/packers/packer_plugin_host.h"
#include "foundation/files/look_up.h"
#include "foundation/files/plugin_loading.h"
#include "foundation/settings.h"
#include "foundation/text/path_text.h"
#include "foundation/text/short_text.h"
#include "platform/ascii.h"
#include "platform/paths.h"

namespace archives {
namespace {

constexpr char kSection[] = "PackerPlugins";
constexpr int kUnknown = -1;

struct Value {
  int caps;
  std::string path;  // as the settings have it
};

// A path may hold a comma, too.
Value SplitFlagsPath(std::string_view value) {
  int caps = 0;
  const char* end = value.data() + value.size();
  const auto [behind, error] = std::from_chars(value.data(), end, caps);
  if (error != std::errc() || behind == end || *behind != ',') return {kUnknown, std::string(value)};
  return {std::max(caps, 0), std::string(behind + 1, end)};
}

struct Key {
  Key(std::string extension, Value value)
      : extension(std::move(extension)), path(std::move(value.path)), caps(value.caps) {}
  const std::string extension, path;
  std::atomic<int> caps;
  std::mutex loading;
  std::shared_ptr<PackerPlugin> plugin;
};
using Keys = std::deque<Key>;

std::mutex keysMutex;
std::shared_ptr<Keys> knownKeys;

std::shared_ptr<Keys> CurrentKeys() {
  std::lock_guard lock(keysMutex);
  if (knownKeys) return knownKeys;
  knownKeys = std::make_shared<Keys>();
  for (const auto& [extension, value] : MainSettings().Section(kSection))
    if (knownKeys->size() < kFirstTarPlugin - kFirstPlugin)
      knownKeys->emplace_back(extension, SplitFlagsPath(value));
  return knownKeys;
}

std::shared_ptr<Key> KeyOf(int type) {
  const auto keys = CurrentKeys();
  const std::size_t index = BasePlugin(type) - kFirstPlugin;
  return IsPluginType(type) && index < keys->size() ? std::shared_ptr<Key>(keys, &(*keys)[index]) : nullptr;
}

std::shared_ptr<PackerPlugin> PluginOf(Key& key) {
  std::lock_guard lock(key.loading);
  if (!key.plugin) key.plugin = PackerPlugin::Load(PluginPath(key.path));
  return key.plugin;
}

// Learnt once and written to the settings, so that later runs need not load the library.
int CapsOf(Key& key) {
  if (const int caps = key.caps; caps != kUnknown) return caps;
  const auto plugin = PluginOf(key);
  if (!plugin) return 0;
  const auto ask = [&] { return plugin->GetPackerCaps ? std::max(plugin->GetPackerCaps(), 0) : 0; };
  const int caps = key.caps = PluginCall(*plugin).Make(kUnknown, ask);
  if (caps == kUnknown) return 0;
  (void)MainSettings().Set(kSection, key.extension, std::to_string(caps) + "," + key.path);
  return caps;
}

int CapsOfType(int type, int ofBase) {
  if (!IsTarPlugin(type)) return ofBase;
  return (ofBase & (PACKER_KNOWS_CONTENT | PACKER_ALLOWS_SEARCH | PACKER_HIDDEN)) | PACKER_HOLDS_SEVERAL |
         (ofBase & PACKER_PACKS_IN_MEMORY ? PACKER_CAN_CREATE : 0);
}

int TypeOf(std::string_view extension, bool exactWins) {
  int found = kNoArchive, index = 0;
  for (const auto keys = CurrentKeys(); const Key& key : *keys) {
    if (SameNoCase(key.extension, extension)) return kFirstPlugin + index;
    if (!found && StartsWithNoCase(extension, "t") && SameNoCase(key.extension, extension.substr(1))) {
      found = kFirstTarPlugin + index;
      if (!exactWins) break;
    }
    ++index;
  }
  return found;
}

}  // namespace

std::string GetPluginExtension(int type) {
  const auto key = KeyOf(type);
  return !key ? "" : IsTarPlugin(type) ? "t" + key->extension : key->extension;
}

int GetPluginArchiveType(std::string_view extension) {
  return TypeOf(extension, true);
}

int GetPluginTypeOfFile(std::string_view path) {
  const std::string_view name = NameOf(path);
  return name.find('.') == name.npos ? kNoArchive : TypeOf(StrAfterLast(name, '.'), false);
}

PackerAbility PluginAbilityOf(std::string_view extension) {
  const int type = GetPluginArchiveType(extension);
  const auto key = type ? KeyOf(type) : nullptr;
  if (!key) return {};
  const int caps = CapsOfType(type, std::max<int>(key->caps, 0));
  return {.known = true, .hidden = (caps & PACKER_HIDDEN) != 0, .updates = (caps & PACKER_CAN_MODIFY) != 0};
}

void UnloadPackerPlugins() {
  std::shared_ptr<Keys> old;  // goes after the lock
  std::lock_guard lock(keysMutex);
  old.swap(knownKeys);
}

std::shared_ptr<PackerPlugin> GetPackerPlugin(int type) {
  const auto key = KeyOf(type);
  return key ? PluginOf(*key) : nullptr;
}

int GetPackerPluginCaps(int type) {
  const auto key = KeyOf(type);
  return key ? CapsOfType(type, CapsOf(*key)) : 0;
}

int DetectPluginArchive(std::string_view path) {
  const auto keys = CurrentKeys();
  if (keys->empty() || GetPathKind(path) != PathKind::File) return kNoArchive;
  for (std::size_t i = 0; i < keys->size(); ++i) {
    const auto plugin = CapsOf((*keys)[i]) & PACKER_KNOWS_CONTENT ? PluginOf((*keys)[i]) : nullptr;
    if (!plugin || !plugin->CanYouHandleThisFile) continue;
    const auto ask = [&] { return plugin->CanYouHandleThisFile(HostPath(path).c_str()) != 0; };
    if (PluginCall(*plugin).Make(false, ask)) return kFirstPlugin + i;
  }
  return kNoArchive;
}

bool IsPackerPlugin(std::string_view value, std::string* fault) {
  return PackerPlugin::Load(PluginPath(SplitFlagsPath(value).path), fault) != nullptr;
}

std::string PluginFault(int type) {
  std::string fault;
  if (const auto key = KeyOf(type)) (void)PackerPlugin::Load(PluginPath(key->path), &fault);
  return fault;
}

std::vector<PluginChoice> PackerPlugins() {
  std::vector<PluginChoice> choices;
  for (const auto keys = CurrentKeys(); Key & key : *keys)
    choices.push_back({key.extension, kFirstPlugin + static_cast<int>(choices.size()), CapsOf(key)});
  return choices;
}

}  // namespace archives
