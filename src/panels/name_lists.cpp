#include "panels/name_lists.h"

#include <algorithm>

#include "foundation/text/mask_list.h"
#include "foundation/text/path_text.h"
#include "foundation/text/short_text.h"
#include "panels/write_errors.h"
#include "platform/drives/volumes.h"
#include "platform/files/contents.h"
#include "platform/files/links.h"
#include "platform/paths.h"
#include "platform/unicode.h"

namespace {

// The address of a place on a server, without the user's name and a final delimiter.
std::string ServerPath(const Location& place) {
  std::string_view host = place.url;
  const std::string scheme(host.substr(0, host.find("://") + 3));
  host.remove_prefix(scheme.size());
  host = host.substr(0, host.find('/'));
  host = host.substr(host.rfind('@') + 1);
  std::string_view folder = DelPathDelim(place.path);
  return scheme + std::string(host) + "/" +
         std::string(folder.substr(std::min<std::size_t>(3, folder.size())));
}

// A name with a line end would make two lines. It is written in the program's own spelling, which has none.
bool FitsOneLine(std::string_view name) {
  return !name.empty() && name.find_first_of("\r\n") == name.npos;
}

std::string PathForOthers(const std::string& path, NameList what) {
  std::string network = what == NameList::NetworkPaths ? DrivePathToUnc(path) : path;
  if (IsUncPath(network) && what == NameList::NetworkPaths) return network;
  std::string host = HostPath(path);
  return FitsOneLine(host) ? host : path;
}

// The name as the host spells it, part by part.
std::string NameForOthers(std::string_view name) {
  std::string text;
  for (std::string_view part : Split(name, '\\')) text += (text.empty() ? "" : "/") + NameToHost(part);
  return FitsOneLine(text) ? text : std::string(name);
}

std::string NameFromOthers(std::string_view text) {
  std::string name;
  for (std::string_view part : Split(text, '/')) name += (name.empty() ? "" : "\\") + NameFromHost(part);
  return name;
}

std::string LineFor(const PanelState& panel, const tfileitem& item, NameList what, bool wholeNames) {
  std::string line;
  if (what == NameList::Names) {
    line = NameForOthers(wholeNames ? std::string_view(item.Name) : item.LastPart());
  } else if (panel.location.Kind() == PlaceKind::Connection) {
    line = AddSlash(ServerPath(panel.location)) + item.Name;
  } else {
    line = PathForOthers(PathOfEntry(panel, item), what);
  }
  if (!item.IsDir()) return line;
  const bool ownPath = what != NameList::Names && !line.starts_with('/') && line.find("://") == line.npos;
  return line + (ownPath ? "\\" : "/");
}

std::string Lines(PanelState& panel, NameList what, bool wholeNames) {
  std::string text;
  for (int row : panel.PrepareSelection()) {
    if (!text.empty()) text += '\n';
    text += LineFor(panel, panel.List()[row], what, wholeNames);
  }
  return text;
}

// The entry that a line names; -1 when there is none.
int FindNamed(const PanelState& panel, NameIndex& index, std::string name, int after) {
  bool url = name.find("://") != std::string::npos;
  if (!url && name.starts_with('/')) name = ProgramPath(name);
  std::string folder = panel.GetPanelPath();
  if (!folder.empty() && name.starts_with(folder))
    name.erase(0, folder.size());
  else if (panel.listKind == PanelListKind::Location &&
           (url || (name.size() > 1 && (name[1] == ':' || name[1] == '\\'))))
    name = NameOf(name);
  int row = index.Find(name, after);
  return row >= 0 ? row : index.Find(NameFromOthers(name), after);
}

}  // namespace

std::string NamesAsText(PanelState& panel, NameList what) {
  return Lines(panel, what, what != NameList::Names);
}

bool SaveSelectionToFile(OperationHost& host, PanelState& panel, std::string_view file) {
  bool generated = panel.listKind != PanelListKind::Location;
  std::string text = Lines(panel, generated ? NameList::Paths : NameList::Names, true);
  if (text.empty()) return false;
  const IoError error = IsLinkOfAnotherUser(file) ? io::kDenied : ReplaceContents(file, text);
  if (error) host.Box({.text = UnwrittenText(error, file), .icon = BoxIcon::Error});
  return error == 0;
}

void SelectFromText(PanelState& panel, std::string_view bytes) {
  panel.SetAll(false);
  std::string text = TextFromFile(bytes);
  std::replace(text.begin(), text.end(), '\r', '\n');
  NameIndex index(panel.List());
  int found = -1;
  for (std::string_view line : Split(text, '\n')) {
    if (line.empty()) continue;
    const bool folder = line.ends_with('\\') || line.ends_with('/');
    const std::string name(folder ? line.substr(0, line.size() - 1) : line);
    const int row = FindNamed(panel, index, name, found);
    if (row < 0 && line.find_first_of("*?") != std::string_view::npos) {
      MaskList masks(line);
      panel.SetWhere([&](int other) { return masks.Matches(panel.List()[other].LastPart()); }, true);
      found = -1;
      continue;
    }
    if (row >= 0 && panel.List()[row].IsDir() == folder) panel.Set(row, row, true);
    found = row;
  }
}

bool LoadSelectionFromFile(PanelState& panel, std::string_view file) {
  std::string bytes;
  if (ReadContents(file, bytes) != 0 || bytes.empty()) return false;
  SelectFromText(panel, bytes);
  return true;
}

std::string PanelPathAsText(const PanelState& panel) {
  if (panel.location.Kind() == PlaceKind::Connection) return ServerPath(panel.location);
  std::string text = PathForOthers(panel.GetPanelPath(), NameList::Paths);
  return text.size() > 1 && text.starts_with('/') && text.ends_with('/') ? text.substr(0, text.size() - 1)
                                                                         : text;
}

std::string DrivePathToUnc(std::string_view path) {
  std::string nearest = ProgramPath(HostPath(path));
  if (nearest.size() < 3 || nearest[1] != ':') return std::string(path);
  for (const Drive& drive : Drives())
    if (drive.letter == (nearest[0] | 0x20) && !drive.share.empty())
      return AddBackslash(drive.share) + nearest.substr(3);
  return std::string(path);
}
