#include "panels/model/location.h"

#include "foundation/text/number_text.h"
#include "foundation/text/path_text.h"
#include "panels/model/inner_archives.h"
#include "panels/model/shell_place.h"
#include "platform/ascii.h"

namespace {

bool IsUrl(std::string_view text) {
  return StartsWithNoCase(text, "ftp://") || StartsWithNoCase(text, "port://");
}

std::string_view WithoutLastPart(std::string_view path, char delimiter) {
  while (path.ends_with(delimiter)) path.remove_suffix(1);
  const std::size_t end = path.rfind(delimiter);
  return path.substr(0, end == path.npos ? 0 : end + 1);
}

constexpr std::size_t kSlotLength = 2;  // "0:"

// Another folder of the same drive, connection or plug-in. A connection's address follows its path.
Location WithPath(Location place, std::string_view path) {
  place.path = path;
  const std::string_view folder = path.substr(std::min(path.size(), kSlotLength));
  if (const std::size_t scheme = place.url.find("://"); scheme != std::string::npos)
    place.url = place.url.substr(0, place.url.find('/', scheme + 3)) + (folder.starts_with('/') ? "" : "/") +
                AddSlash(folder);
  return place;
}

}  // namespace

PlaceKind KindOfPath(std::string_view path) {
  if (path.empty()) return PlaceKind::None;
  if (IsPluginFsPath(path)) return PlaceKind::Plugin;
  if (path.starts_with("::")) return PlaceKind::Shell;
  if (path == "\\\\" || IsUncServer(path)) return PlaceKind::Shell;
  if (IsFtpConnectionPath(path)) return PlaceKind::Connection;
  return PlaceKind::Folder;
}

PlaceKind Location::Kind() const {
  if (!shellFolder.empty()) return PlaceKind::Shell;
  if (!url.empty()) return PlaceKind::Connection;
  if (archiveLength > 0) return PlaceKind::Archive;
  return KindOfPath(path);
}

bool Location::operator==(const Location& other) const {
  return shellFolder == other.shellFolder && WriteLocation(*this) == WriteLocation(other);
}

std::string Location::FullPath() const {
  return IsFtpConnectionPath(path) ? AddSlash(path) : AddPathDelim(path);
}

std::string Location::Path() const {
  return archiveLength > 0 ? std::string(ArchiveFile()) + "\\" : FullPath();
}

std::string Location::Dir() const {
  if (archiveLength == 0) return FullPath();
  const std::string file(OutermostPlace(*this).ArchiveFile());
  return file.substr(0, file.rfind('\\') + 1);
}

std::string Location::PathOf(std::string_view name) const {
  if (IsAbsolutePath(name)) return std::string(name);
  return Path().append(name);
}

Location Location::Parent() const {
  if (IsArchive()) {
    if (ArchiveFolder().empty()) return {.path = Dir()};
    return InArchive(ArchiveFile(), WithoutLastPart(ArchiveFolder(), '\\'), archiveType);
  }
  // Only the server knows what lies above "DISK:[A.B]".
  if (IsFtpConnectionPath(path) && path.size() > kSlotLength && path[kSlotLength] != '/') return Child("..");
  const std::string full = FullPath();
  if (Kind() == PlaceKind::Shell) return ShellParent(ShellNameOf(*this));
  if (full.size() <= Root().path.size())
    return Kind() == PlaceKind::Folder && IsUncPath(full) ? ShellPlace(WithoutLastPart(full, '\\'))
                                                          : Location();
  return WithPath(*this, WithoutLastPart(full, Kind() == PlaceKind::Connection ? '/' : '\\'));
}

Location Location::Root() const {
  if (path.starts_with(shell_folder::kDesktop)) return ShellPlace(shell_folder::kDesktop);
  if (Kind() == PlaceKind::Connection) return WithPath(*this, path.substr(0, kSlotLength) + "/");
  return {.path = std::string(CutToRoot(Dir()))};
}

Location Location::Child(std::string_view name) const {
  return WithPath(*this, PathOf(name));
}

std::string_view Location::ArchiveFolder() const {
  if (archiveLength == 0 || archiveLength >= path.size()) return {};
  std::string_view folder = std::string_view(path).substr(archiveLength);
  while (folder.starts_with('\\')) folder.remove_prefix(1);
  while (folder.ends_with('\\')) folder.remove_suffix(1);
  return folder;
}

Location InArchive(std::string_view archiveFile, std::string_view folder, int archiveType) {
  while (archiveFile.ends_with('\\')) archiveFile.remove_suffix(1);
  Location place;
  place.path = std::string(archiveFile) + "\\" + std::string(folder);
  place.archiveLength = archiveFile.size();
  place.archiveType = archiveType;
  return place;
}

std::string WriteLocation(const Location& place) {
  if (!place.url.empty()) {
    std::string text = place.url.ends_with('/') ? place.url : place.url + "/";
    return place.firewall > 0 ? " " + std::to_string(place.firewall) + " " + text : text;
  }
  if (IsPluginFsPath(place.path)) {
    std::string text = place.path.size() > 3 && place.path.ends_with('\\')
                           ? place.path.substr(0, place.path.size() - 1)
                           : place.path;
    return place.plugin > 0 ? std::to_string(place.plugin) + text : text;
  }
  std::string text = place.FullPath();
  if (place.archiveLength > 0) text[place.archiveLength] = '/';
  return text;
}

Location ReadLocation(std::string_view text) {
  Location place;
  if (text.starts_with(' ')) {
    std::size_t end = text.find(' ', 1);
    if (end == std::string_view::npos) return place;
    place.firewall = WholeNumber<int>(text.substr(1, end - 1)).value_or(0);
    text.remove_prefix(end + 1);
  }
  if (IsUrl(text)) {
    place.url = text;
    return place;
  }
  for (std::size_t digits : {1, 2}) {
    if (text.size() <= digits || !IsPluginFsPath(text.substr(digits))) continue;
    if (!IsDigit(text[0])) continue;
    place.plugin = WholeNumber<int>(text.substr(0, digits)).value_or(0);
    text.remove_prefix(digits);
    break;
  }
  place.path = text;
  if (KindOfPath(text) != PlaceKind::Folder) return place;
  std::size_t slash = text.rfind('/');
  if (slash != std::string_view::npos && slash > 0) {
    place.path[slash] = '\\';
    place.archiveLength = slash;
  }
  return place;
}

bool IsZip(const Location& place) {
  constexpr int kZip = 1;
  return place.archiveType == kZip;
}
