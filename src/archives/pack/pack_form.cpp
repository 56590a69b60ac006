#include "archives/pack/pack_form.h"

#include <algorithm>
#include <utility>

#include "archives/pack/pack_target.h"
#include "foundation/text/path_text.h"
#include "foundation/text/short_text.h"
#include "packer_plugin.h"
#include "platform/ascii.h"
#include "platform/unicode.h"

namespace archives {

struct PackForm::Parts {
  std::string prefix;  // with its colon
  bool quoted = false;
  std::string folder, base, extension;  // the extension with its first dot
  std::string options;                  // with the blank in front

  std::string Joined() const {
    const std::string path = folder + base + extension;
    return prefix + (quoted ? AddQuotes(path) : path) + options;
  }
};

std::vector<PluginChoice> OfferedPlugins(const std::vector<PluginChoice>& all, int packer, bool fixed) {
  std::vector<PluginChoice> offered;
  for (const PluginChoice& plugin : all) {
    if ((plugin.caps & PACKER_HIDDEN) && !fixed) continue;
    if ((plugin.caps & PACKER_CAN_CREATE) ||
        (fixed && ((plugin.caps & PACKER_CAN_MODIFY) || plugin.type == packer)))
      offered.push_back(plugin);
    if (plugin.caps & PACKER_PACKS_IN_MEMORY)
      offered.push_back(
          {"tar." + plugin.extension, plugin.type - kFirstPlugin + kFirstTarPlugin, PACKER_HOLDS_SEVERAL});
  }
  return offered;
}

void PackForm::Begin(std::string_view archive) {
  const bool hasBlank = archive.find(' ') != archive.npos;
  text = GetPackerPrefix(packer) + ":" + (hasBlank ? AddQuotes(archive) : std::string(archive));
  baseName_ = Split().base;
  if (fixed) return;
  if (HoldsOneFile(packer)) SetExtension(kZip);
  SeparateIfNeeded();
}

void PackForm::Type(std::string typed) {
  text = std::move(typed);
  while (ParsePackerPrefix(TypedTarget())) text = TypedTarget();  // "tgz:" typed behind "zip:"
  if (text.find('*') == text.npos) separate = separateByItself_ = false;
  const int named = TypedPacker();
  if (named && !fixed) packer = named == kBuiltInZip || named == kOutsideZip ? kZip : named;
  if (packer != kZip) encrypt = false;
}

void PackForm::ChoosePacker(int chosen) {
  const int before = std::exchange(packer, chosen);
  if (packer != kZip && packer != kArj && packer != kRar && packer != kAce)
    selfExtracting = multiVolume = false;
  if (packer != kZip) encrypt = false;
  if (separateByItself_ && !HoldsOneFile(packer)) SetSeparate(false);
  SetExtension(before);
  Parts parts = Split();
  parts.prefix = GetPackerPrefix(packer) + ":";
  text = parts.Joined();
  SeparateIfNeeded();
}

void PackForm::SetSelfExtracting(bool on) {
  selfExtracting = on;
  if (on) encrypt = false;
  if (on && packer != kRar && packer != kAce) multiVolume = false;
  const bool hasOwn = packer == kArj || packer == kRar || packer == kAce;
  if (on && !fixed && !hasOwn) return ChoosePacker(kZip);
  SetExtension(packer);
}

void PackForm::SetMultiVolume(bool on) {
  multiVolume = on;
  if (on && selfExtracting && packer != kRar) SetSelfExtracting(false);
}

void PackForm::SetEncrypt(bool on) {
  if (on && selfExtracting) SetSelfExtracting(false);
  if (on && packer != kZip && !fixed) ChoosePacker(kZip);
  if (on) multiVolume = false;
  encrypt = on;
}

void PackForm::SetSeparate(bool on) {
  separate = on;
  separateByItself_ = false;
  Parts parts = Split();
  if (on && parts.base.find('*') == parts.base.npos) baseName_ = parts.base;
  parts.base = on ? "*.*" : baseName_;
  parts.extension = InCaseOf(parts.base, parts.extension);
  text = parts.Joined();
}

void PackForm::SetFolder(std::string_view folder) {
  Parts parts = Split();
  parts.folder = AddBackslash(folder);
  parts.quoted |= parts.folder.find(' ') != parts.folder.npos;
  text = parts.Joined();
}

int PackForm::TypedPacker() const {
  return ParsePackerPrefix(text);
}

std::string PackForm::TypedTarget() const {
  return text.substr(Split().prefix.size());
}

std::string PackForm::TypedFolder() const {
  return Split().folder;
}

PackForm::Parts PackForm::Split() const {
  Parts parts;
  std::string_view path = text;
  if (TypedPacker()) parts.prefix = path.substr(0, path.find(':') + 1);
  path.remove_prefix(parts.prefix.size());
  parts.quoted = path.starts_with('"');
  path.remove_prefix(parts.quoted);
  const std::size_t end = std::min(parts.quoted ? path.find('"') : path.find(" -"), path.size());
  parts.options = path.substr(std::min(end + parts.quoted, path.size()));
  path = path.substr(0, end);
  const bool afterDrive =
      FolderOf(path).empty() && path.substr(std::min<std::size_t>(1, path.size()), 1) == ":";
  parts.folder = afterDrive ? path.substr(0, 2) : FolderOf(path);
  const std::string_view name = path.substr(parts.folder.size());
  std::size_t dot = std::min(name.rfind('.'), name.size());
  if (dot > 4 && HasExt(name.substr(0, dot), "tar") && !SameNoCase(fileExtension, ".tar")) dot -= 4;
  parts.base = name.substr(0, dot);
  parts.extension = name.substr(dot);
  return parts;
}

// Replaces the archive's extension by that of the chosen packer; an extension of no archive stays. A packer
// for one file keeps the file's own in front: report.txt.gz.
void PackForm::SetExtension(int before) {
  Parts parts = Split();
  const std::string_view last = StrAfterLast(parts.extension, '.');
  if (!IsArchiveExt(last) && !SameNoCase(last, "exe") && !GetPluginArchiveType(last)) return;
  if (HoldsOneFile(before) && !HoldsOneFile(packer) && parts.base.ends_with(fileExtension))
    parts.base.resize(parts.base.size() - fileExtension.size());
  if (!HoldsOneFile(before) && HoldsOneFile(packer) && !separate) parts.base += fileExtension;
  parts.extension = InCaseOf(parts.base, "." + (selfExtracting ? "exe" : GetPackerExtension(packer)));
  text = parts.Joined();
}

bool PackForm::HoldsOneFile(int type) const {
  const auto plugin = std::ranges::find(plugins, type, &PluginChoice::type);
  return plugin == plugins.end() ? type == kGz : !(plugin->caps & PACKER_HOLDS_SEVERAL);
}

void PackForm::SeparateIfNeeded() {
  if (separate || !maySeparate || files <= 1 || !HoldsOneFile(packer)) return;
  SetSeparate(true);
  separateByItself_ = true;
}

}  // namespace archives
