#include "viewer/formats/links.h"

#include "foundation/files/look_up.h"
#include "foundation/text/path_text.h"
#include "foundation/text/short_text.h"
#include "foundation/text/url_text.h"
#include "platform/ascii.h"
#include "platform/files/folders.h"
#include "platform/paths.h"
#include "platform/unicode.h"

namespace viewer {
namespace {

// "c:/dir", and "c|/dir" as old URLs spell it.
bool BeginsWithDriveOfUrl(std::string_view path) {
  return path.size() > 2 && IsLetter(path[0]) && (path[1] == ':' || path[1] == '|') &&
         (path[2] == '/' || path[2] == '\\');
}

std::string SchemeOf(std::string_view link) {
  const std::size_t end = link.find_first_of(":/\\#?");
  return end != link.npos && link[end] == ':' && !BeginsWithDriveOfUrl(link) ? LowerAscii(link.substr(0, end))
                                                                             : "";
}

// Removes a root or drive from the beginning of `path`. Returns the folder that the rest is relative to.
std::string TakeStart(std::string& path, const std::string& page) {
  if (SchemeOf(path) == "file") {
    path.erase(0, StartsWithNoCase(path, "file://localhost/") ? 16 : 5);
    path.erase(0, path.find_first_not_of('/'));
    if (!BeginsWithDriveOfUrl(path)) return ProgramPath("/");
  }
  if (BeginsWithDriveOfUrl(path)) {
    const std::string root{LowerAscii(path[0]), ':', '\\'};
    path.erase(0, 3);
    return root;
  }
  return std::string(path.starts_with('/') ? CutToRoot(page) : FolderOf(page));
}

std::string Into(const std::string& folder, const std::string& name) {
  const std::string exact = FullPath(AddBackslash(folder) + name);
  if (PathExists(exact)) return exact;
  return AddBackslash(folder) + FindName(folder, name).value_or(name);
}

}  // namespace

LinkKind KindOfLink(std::string_view link) {
  const std::string scheme = SchemeOf(Trimmed(link));
  if (scheme.empty() || scheme == "file") return LinkKind::Local;
  const bool web = scheme == "http" || scheme == "https" || scheme == "ftp" || scheme == "mailto";
  return web ? LinkKind::Web : LinkKind::Refused;
}

std::string WebAddress(std::string_view link) {
  return ReplaceChar(Trimmed(link), ' ', "%20");
}

LinkTarget ResolveLink(std::string_view link, const std::string& page) {
  link = Trimmed(link);
  const std::size_t mark = std::min(link.find('#'), link.size());
  LinkTarget target{page, std::string(link.substr(std::min(mark + 1, link.size()))), true};
  std::string path = ReplaceChar(link.substr(0, mark), '\\', "/");
  if (path.empty()) return target;
  target.path = TakeStart(path, page);
  for (const std::string_view name : Split(path, '/')) {
    if (IsDotDir(name))
      target.path = FullPath(AddBackslash(target.path) + std::string(name));
    else if (!name.empty())
      target.path = Into(target.path, NameFromHost(ReplaceChar(DecodePercentEscapes(name), '/', "%2F")));
  }
  if (GetPathKind(target.path) == PathKind::Folder) {
    const std::string index = Into(target.path, "index.html");
    target.path = GetPathKind(index) == PathKind::File ? index : Into(target.path, "index.htm");
  }
  target.found = GetPathKind(target.path) == PathKind::File;
  return target;
}

std::optional<Position> FindAnchor(std::span<const Anchor> anchors, std::string_view name) {
  for (const std::string& wanted : {FoldCase(name), FoldCase(DecodePercentEscapes(name))})
    for (const Anchor& anchor : anchors)
      if (FoldCase(anchor.name) == wanted) return anchor.at;
  return std::nullopt;
}

}  // namespace viewer
