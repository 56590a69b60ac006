#include "fileops/shell/uri_list.h"

#include <algorithm>
#include <optional>
#include <set>

#include "foundation/files/drives.h"
#include "foundation/text/path_text.h"
#include "foundation/text/short_text.h"
#include "platform/ascii.h"
#include "platform/escapes.h"
#include "platform/paths.h"

namespace shell {
namespace {

// A path with ".." would name another file when it is shortened as a text behind a link.
std::optional<std::string> PathOfUri(std::string_view uri) {
  for (const std::string_view start : {"file://localhost/", "file:///", "file:/"}) {
    if (!StartsWithNoCase(uri, start)) continue;
    uri.remove_prefix(start.size() - 1);
    std::string host = Unescaped(uri, "%", 2, 16);
    if (host.starts_with("//") || host.find('\0') != host.npos ||
        std::ranges::any_of(Split(host, '/'), IsDotDir))
      break;
    while (host.ends_with('/')) host.pop_back();
    if (!host.empty()) return ProgramPath(host);
    break;
  }
  return std::nullopt;
}

bool IsWebAddress(std::string_view uri) {
  return StartsWithNoCase(uri, "ftp://") || StartsWithNoCase(uri, "http://") ||
         StartsWithNoCase(uri, "https://");
}

}  // namespace

bool MayLieOnRemovable(const std::vector<std::string>& paths) {
  constexpr std::size_t kMostFolders = 64;  // to ask more would hold up the drag
  std::set<std::string_view> folders;
  for (const std::string& path : paths) folders.insert(FolderOf(path));
  return folders.size() > kMostFolders || std::ranges::any_of(folders, [](std::string_view folder) {
           return GetPathDriveType(folder) == VolumeKind::Removable;
         });
}

std::string UriOf(const std::string& path) {
  return "file://" + PercentEncoded(HostPath(path));
}

std::string WriteUriList(const std::vector<std::string>& paths) {
  std::string text;
  for (const std::string& path : paths) text += UriOf(path) + "\r\n";
  return text;
}

Carried ReadUriList(std::string_view text) {
  Carried carried;
  if (text.ends_with('\0')) text.remove_suffix(1);  // some programs send the end of their string
  for (std::string_view line : Split(text, '\n')) {
    if (line.ends_with('\r')) line.remove_suffix(1);
    if (line.empty() || line.starts_with('#')) continue;
    if (auto path = PathOfUri(line))
      carried.paths.push_back(std::move(*path));
    else if (carried.url.empty() && !carried.foreign && IsWebAddress(line))
      carried.url = line;
    else
      carried.foreign = true;
  }
  if (carried.url.empty()) return carried;
  if (carried.paths.empty()) return {.url = std::move(carried.url)};
  carried.url.clear();
  carried.foreign = true;
  return carried;
}

std::string WriteCopiedFiles(const Carried& files) {
  std::string text = files.cut ? "cut" : "copy";
  for (const std::string& path : files.paths) text += "\n" + UriOf(path);
  return text;
}

Carried ReadCopiedFiles(std::string_view text) {
  const std::size_t end = std::min(text.find('\n'), text.size());
  Carried carried = ReadUriList(text.substr(end));
  carried.cut = text.substr(0, end) == "cut" || text.substr(0, end) == "cut\r";
  return carried;
}

std::string WritePlainPaths(const std::vector<std::string>& paths) {
  std::string text;
  for (const std::string& path : paths) {
    const std::string host = HostPath(path);
    const bool plain = std::ranges::none_of(host, [](unsigned char c) { return c < ' ' || c == 0x7F; });
    text += (text.empty() ? "" : "\n") + (plain ? host : UriOf(path));
  }
  return text;
}

}  // namespace shell
