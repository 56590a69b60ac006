#include "archives/pack/pack_target.h"

#include <algorithm>

#include "archives/formats/formats.h"
#include "archives/pack/sources.h"
#include "archives/packers/plugin_registry.h"
#include "fileops/job/typed_names.h"
#include "foundation/files/look_up.h"
#include "foundation/text/path_text.h"
#include "foundation/text/target_mask.h"
#include "platform/ascii.h"
#include "platform/paths.h"
#include "platform/unicode.h"

namespace archives {
namespace {

// What can pack. Of two names for one packer the first is written.
constexpr struct Prefix {
  const char* text;
  int packer;
} kPrefixes[] = {{"zip", kZip}, {"arj", kArj}, {"lha", kLha},        {"lzh", kLha},
                 {"rar", kRar}, {"uc2", kUc2}, {"ace", kAce},        {"tar", kTar},
                 {"gz", kGz},   {"tgz", kTgz}, {"INT", kBuiltInZip}, {"EXT", kOutsideZip}};

bool IsHostPath(std::string_view text) {
  return text.starts_with('/') || text.starts_with('~');
}

std::string Located(std::string_view typed, std::string_view folder) {
  const std::string path = SpellTypedNames(typed);
  if (IsAbsolutePath(path)) return FullPath(path);
  return FullPath(AddBackslash(folder) + path.substr(path.starts_with('\\')));
}

std::size_t FindOptions(std::string_view text) {
  for (const char* mark : {" -", " /"})
    for (std::size_t at = text.find(mark); at != text.npos; at = text.find(mark, at + 1))
      if (text.substr(at + 2, 1) != " ") return at;
  return text.npos;
}

// A "/" may also separate folders. In a host path only an existing archive has a folder inside.
std::size_t FindInnerFolder(std::string_view text, std::string_view folder) {
  for (std::size_t at = text.find('/', 1); at != text.npos; at = text.find('/', at + 1)) {
    const PathKind kind = GetPathKind(Located(text.substr(0, at), folder));
    if (kind == PathKind::File || (kind == PathKind::Missing && !IsHostPath(text) && text[at - 1] != ' '))
      return at;
  }
  return text.npos;
}

bool IsAllUpperCase(std::string_view name) {
  return Upper(name) == name && Lower(name) != name;
}

}  // namespace

std::string GetPackerPrefix(int packer) {
  if (IsPluginType(packer)) {
    const std::string extension = GetPluginExtension(packer);
    return extension.size() == 1 ? "_" + extension : extension;  // else it would be a drive
  }
  const Prefix* found = std::ranges::find(kPrefixes, packer, &Prefix::packer);
  if (found != std::end(kPrefixes)) return found->text;
  const ArchiveFormat* format = FindFormat(packer);
  return format ? format->name : "zip";
}

int ParsePackerPrefix(std::string_view text) {
  constexpr std::size_t kLongestPrefix = 15;
  const std::size_t colon = text.find(':');
  if (colon < 2 || colon > kLongestPrefix) return 0;
  const std::string_view prefix = text.substr(0, colon);
  for (const Prefix& each : kPrefixes)
    if (SameNoCase(prefix, each.text)) return each.packer;
  return GetPluginArchiveType(prefix.substr(prefix.starts_with('_')));
}

std::string GetPackerExtension(int packer) {
  if (IsPluginType(packer))
    return (IsTarPlugin(packer) ? "tar." : "") + GetPluginExtension(BasePlugin(packer));
  if (packer == kBuiltInZip || packer == kOutsideZip) return "zip";
  return packer == kLha ? "lzh" : GetPackerPrefix(packer);
}

std::string InCaseOf(std::string_view name, std::string_view extension) {
  return IsAllUpperCase(name) ? Upper(extension) : Lower(extension);
}

ArchiveProposal MakeDefaultArchiveName(std::span<const FileData> entries, std::string_view folder,
                                       int packer) {
  std::string name(IsRootPath(AddBackslash(folder)) ? "" : NameOf(DelBackslash(folder)));
  std::string whole = name, fileExtension;
  if (entries.size() == 1 && !IsUpdatableArchiveExt(entries[0].GetExt())) {
    whole = entries[0].LastPart();
    if (!entries[0].GetExt().empty()) fileExtension = "." + std::string(entries[0].GetExt());
    name = whole.substr(0, whole.size() - fileExtension.size());
  }
  return {(name.empty() ? "pack" : name) + "." + InCaseOf(whole, GetPackerExtension(packer)), fileExtension};
}

std::string SplitPackerOptions(std::string& text, std::string_view folder) {
  const bool quoted = text.starts_with('"');
  std::size_t end = quoted ? text.find('"', 1) : FindOptions(text);
  if (!quoted && end != text.npos && PathExists(Located(text, folder))) return {};
  end = std::min(end, text.size());
  std::string options(Trimmed(std::string_view(text).substr(std::min(end + 1, text.size()))));
  text = text.substr(quoted, end - quoted);
  return options;
}

PackTarget ParsePackTarget(std::string_view textBehindPrefix, std::string_view folder) {
  std::string text(textBehindPrefix);
  PackTarget target;
  target.options = SplitPackerOptions(text, folder);
  if (const std::size_t inner = FindInnerFolder(text, folder); inner != text.npos) {
    target.innerFolder = ResolveInnerName(text.substr(inner));
    text.resize(inner);
  }
  target.name = NameOf(text);
  if (target.name.size() < text.size()) target.folder = AddBackslash(Located(FolderOf(text), folder));
  return target;
}

// Entries of branch views and search results bear folders. Without a typed one the archive goes beside them.
PackRequest SeparateRequest(const PackRequest& all, const FileData& entry, const PackTarget& target) {
  PackRequest request = all;
  const std::string path = (IsAbsolutePath(entry.Name) ? "" : AddBackslash(all.sourceFolder)) + entry.Name;
  request.entries = {entry};
  if (!IsAbsolutePath(entry.Name)) {
    request.sourceFolder = FolderOf(path);
    request.entries[0].Name = NameOf(path);
  }
  const bool capitals = target.name.starts_with("*.*.") && IsAllUpperCase(NameOf(path));
  const std::string mask = capitals ? Upper(target.name) : target.name;
  request.archive = (target.folder.empty() ? std::string(FolderOf(path)) : target.folder) +
                    WithAllCharacters(ApplyTargetMask(mask, NameOf(path)));
  return request;
}

}  // namespace archives
