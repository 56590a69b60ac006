#include "remote/plugins/plugin_path.h"

#include "foundation/text/path_text.h"
#include "foundation/text/short_text.h"
#include "foundation/text/target_mask.h"
#include "fs_plugin.h"
#include "platform/paths.h"

namespace fsplugin {
namespace {

constexpr std::string_view kMappedSlash = "\uF02F";
constexpr std::size_t kPrefix = 3;  // backslashes

std::string WithSlashAs(std::string_view names, std::string_view replacement) {
  std::string text(names);
  for (std::size_t at = 0; (at = text.find(kMappedSlash, at)) != text.npos;)
    text.replace(at, kMappedSlash.size(), replacement);
  return text;
}

// NameToHost leaves alone what no file could be called. So it gets the pieces between slashes, each with a
// letter behind it, whose place the slash then takes.
std::string NameToPlugin(std::string_view name) {
  const std::string withSlashes = WithSlashAs(name, "/");
  std::string bytes;
  for (const std::string_view piece : Split(withSlashes, '/')) {
    bytes += NameToHost(std::string(piece) + "_");
    bytes.back() = '/';
  }
  bytes.pop_back();
  return bytes;
}

std::string_view BehindRoot(std::string_view path) {
  return path.substr(std::min(path.find('\\', kPrefix), path.size()));
}

template <class Spell>
std::string Descend(std::string path, std::string_view names, Spell spell) {
  for (const std::string_view name : Split(names, '\\')) {
    if (name == ".." && !BehindRoot(path).empty()) path.erase(path.rfind('\\'));
    if (!name.empty() && !IsDotDir(name)) path += "\\" + spell(name);
  }
  return path;
}

std::string Respelled(std::string_view typed) {
  return NameFromPlugin(NameToPlugin(typed));
}

}  // namespace

std::string NameFromPlugin(std::string_view bytes) {
  return ReplaceChar(NameFromHost(bytes), '/', kMappedSlash);
}

std::string LocalName(std::string_view names) {
  return WithSlashAs(names, "_");
}

std::string PluginNameOf(std::string_view path) {
  return IsPluginFsPath(path) ? RootOf(path).substr(kPrefix) : "";
}

std::string RootOf(std::string_view path) {
  return std::string(path.substr(0, path.find('\\', kPrefix)));
}

std::optional<std::string> FsPluginRemotePath(std::string_view path) {
  std::string remote;
  for (const std::string_view name : Split(BehindRoot(path), '\\')) {
    if (name.empty()) continue;
    const std::string bytes = NameToPlugin(name);
    if (IsDotDir(bytes) || bytes.find('\\') != bytes.npos) return std::nullopt;
    remote += "\\" + bytes;
  }
  if (remote.size() >= FS_PATH_SIZE) return std::nullopt;
  return remote.empty() ? "\\" : remote;
}

std::string ResolvePath(std::string_view folder, std::string_view typed) {
  const std::string_view from = typed.starts_with('\\') ? "" : BehindRoot(folder);
  return Descend(Descend(RootOf(folder), from, Respelled), typed, Respelled);
}

std::string PathFromPlugin(std::string_view root, std::string_view bytes) {
  return Descend(std::string(root), bytes, NameFromPlugin);
}

bool IsOrLiesIn(std::string_view path, std::string_view folder) {
  return AddBackslash(path).starts_with(AddBackslash(folder));
}

std::optional<RemoteTarget> RemoteTarget::Read(std::string_view folder, std::string_view typed) {
  if (RootOf(typed) == RootOf(folder))
    typed = BehindRoot(typed).empty() ? "\\" : BehindRoot(typed);
  else if (typed.starts_with("\\\\") || typed.find(":\\") == 1)
    return std::nullopt;
  std::string_view mask = StrAfterLast(typed, '\\');
  if (IsDotDir(mask)) mask = {};
  typed.remove_suffix(mask.size());
  return RemoteTarget{ResolvePath(folder, typed),
                      mask.empty() ? "*.*" : ReplaceChar(mask, '/', kMappedSlash)};
}

std::string RemoteTarget::PathFor(std::string_view name) const {
  return folder + "\\" + Respelled(TargetName(mask, name));
}

}  // namespace fsplugin
