#include "tools/find/search_start.h"

#include "foundation/text/path_text.h"
#include "panels/model/inner_archives.h"
#include "panels/model/panel_state.h"
#include "platform/paths.h"

namespace tools {

namespace {

bool BeginsAbsolute(std::string_view text) {
  return IsAbsolutePath(text) || text.starts_with('/') || text.starts_with('~');
}

std::string Resolved(std::string_view typed, std::string_view panelPath) {
  std::string path = TypedPath(typed);
  if (!IsAbsolutePath(path)) {
    const std::string base = AddBackslash(panelPath.empty() ? CurrentDir() : panelPath);
    path = path.starts_with('\\') ? AddBackslash(CutToRoot(base)) + path.substr(1) : base + path;
  }
  return FullPath(path);
}

}  // namespace

std::string FindFilesStart(bool inCursorDir, std::int64_t start) {
  constexpr int kOfRight = 1, kOfLeft = 2;
  if (start > kOfLeft && start != '\\') return static_cast<char>(start) + std::string(":\\");
  const PanelState& panel = Panel(start == kOfRight ? kRight : start == kOfLeft ? kLeft : ActivePanel());
  const PlaceKind kind = panel.location.Kind();
  if (kind == PlaceKind::Connection) return {};
  std::string folder = kind == PlaceKind::None ? panel.GetLocalDir() : panel.GetPanelPath();
  if (kind == PlaceKind::Archive) folder = PathThroughArchives(InArchive(panel.location.ArchiveFile(), {}));
  const tfileitem* item = panel.CursorItem();
  if (start == 0 && panel.view == PanelView::Tree)
    folder = panel.AppendTreeCursorDir(folder);
  else if (start == 0 && inCursorDir && item && item->IsDir() && !item->IsParent() &&
           kind != PlaceKind::Archive)
    folder = PathOfEntry(panel, *item);
  return IsRootPath(folder) ? folder : std::string(DelBackslash(folder));
}

std::string StartOnDisk(const std::string& searchIn) {
  for (const Side side : {ActivePanel(), Other(ActivePanel())}) {
    const std::optional<Location> place = PlaceThroughArchives(Panel(side).location, searchIn);
    if (place && place->ArchiveFolder().empty()) return std::string(place->ArchiveFile());
  }
  return searchIn;
}

std::vector<std::string> StartFolders(std::string_view typed, std::string_view panelPath) {
  std::vector<std::string> folders;
  for (std::size_t at = typed.find(';'); at != typed.npos;) {
    const std::size_t next = typed.find_first_not_of("; ", at);
    if (next != typed.npos && BeginsAbsolute(typed.substr(next))) {
      folders.push_back(Resolved(typed.substr(0, at), panelPath));
      typed.remove_prefix(next);
      at = typed.find(';');
    } else {
      at = typed.find(';', at + 1);
    }
  }
  folders.push_back(Resolved(typed, panelPath));
  return folders;
}

}  // namespace tools
