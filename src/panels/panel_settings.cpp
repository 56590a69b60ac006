#include "panels/panel_settings.h"

#include <algorithm>
#include <cctype>
#include <memory>

#include "foundation/files/drives.h"
#include "foundation/files/look_up.h"
#include "foundation/settings.h"
#include "foundation/text/path_text.h"
#include "foundation/work/worker_thread.h"
#include "panels/load.h"
#include "panels/model/panel_state.h"
#include "panels/model/view_mode.h"
#include "panels/tabs/saved_tabs.h"
#include "platform/drives/volumes.h"
#include "platform/files/locks.h"
#include "platform/paths.h"

namespace {

constexpr int kPatience = 2000;  // milliseconds for a saved path
constexpr char kOpening[] = "Opening";

const char* SectionOf(Side side) {
  return side == kLeft ? "left" : "right";
}

// A number from first to last, else the fallback.
int Choice(const IniFile& file, const char* section, const char* key, int first, int last, int fallback) {
  const int value = file.GetInt(section, key, fallback);
  return value >= first && value <= last ? value : fallback;
}

// Drives that panels do not read again by themselves are not touched at the start either.
bool MayBeTouched(const std::string& path) {
  const std::string noReread = CurrentSettings()->noReread;
  const auto listed = [&](char which) { return noReread.find(which) != noReread.npos; };
  const PlaceKind kind = KindOfPath(path);
  if (kind == PlaceKind::Plugin) return !listed('/');
  if (path.starts_with("::")) return !listed(':');
  if (path.size() > 1 && path[1] == ':' && !IsDriveAllowed(path[0])) return false;
  return listed('C') || IsAutoRereadAllowed(path);
}

class Probe : public TMiniThread {
 public:
  explicit Probe(std::string path) : path_(std::move(path)) {}
  bool reachable = false;

 protected:
  void Execute() override {
    Volume volume;
    reachable = VolumeOf(path_, volume) == 0;
  }

 private:
  const std::string path_;
};

void SetFilter(PanelState& panel, int show) {
  if (show == 1) ShowAllFiles(panel);
  if (show == 2) ShowProgramFiles(panel);
  if (show == 3) ShowOwnMaskFiles(panel);
}

std::string PathToSave(const PanelState& panel) {
  const bool lasts =
      panel.listKind == PanelListKind::Location && panel.location.Kind() != PlaceKind::Connection;
  const std::string path = lasts ? panel.GetPanelDir() : panel.GetLocalDir();
  const bool server = path.starts_with("\\\\") && KindOfPath(path) == PlaceKind::Shell;
  return path.empty() || server ? StartRoot() : path;
}

}  // namespace

Location LoadPanelSettings(Side side) {
  PanelState& panel = Panel(side);
  const IniFile file = MainSettings();
  const char* section = SectionOf(side);
  panel.ownMask = file.Get(section, "userspec", "*.*");
  SetFilter(panel, file.GetInt(section, "show", 1));
  panel.view = static_cast<PanelView>(Choice(file, section, "ShowAllDetails", 0, 2, 1));
  panel.sortType = SavedSortType(file.GetInt(section, "sortorder", kSortName)).value_or(kSortName);
  panel.sortDescending = file.GetInt(section, "negative Sortorder", 0) != 0;

  const std::string home = AddBackslash(KnownDir(Known::Home));  // for the first start
  std::string path = file.Get(section, "path", IsDirectory(home) ? home : StartRoot());
  if (panel.view == PanelView::Tree) path = CutToRoot(path);
  return {.path = MayBeTouched(path) ? path : StartRoot()};
}

void SetSavedViews() {
  const auto viewOf = [](Side side) { return Panel(side).view; };
  for (const Side side : kSides) {
    PanelView view = viewOf(side) == PanelView::Tree ? viewOf(Other(side)) : viewOf(side);
    Panel(side).savedView = view == PanelView::Tree ? PanelView::Full : view;
  }
}

Location ReachableOr(const Location& place) {
  if (place.Kind() != PlaceKind::Folder) return place;
  const auto probe = std::make_shared<Probe>(place.path);
  probe->Resume();
  RunForPanel([probe](Progress&, OperationHost&) { probe->WaitFor(kPatience); });
  if (probe->Abandon() && probe->reachable) return place;
  return {.path = StartRoot()};
}

SavedPlaces::SavedPlaces() {
  if (starting_.Take(kOpening) == io::kInUse) return;
  for (const Side side : kSides)
    if (const Location noted{.path = MainSettings().Get(SectionOf(side), kOpening)}; !noted.path.empty())
      deadly_.push_back(noted.Root());
}

SavedPlaces::~SavedPlaces() {
  for (const Side side : kSides)
    if (noted_[side]) (void)MainSettings().Set(SectionOf(side), kOpening, "");
}

bool SavedPlaces::Open(Side side, const Location& place) {
  if (place.Kind() == PlaceKind::Folder) return LoadPanelPath(side, ReachableOr(place)), true;
  if (std::ranges::count(deadly_, place.Root())) {
    LoadPanelPath(side, {.path = StartRoot()});
    return false;  // the note stays until another place is saved
  }
  noted_[side] = MainSettings().Set(SectionOf(side), kOpening, place.path) == 0;
  LoadPanelPath(side, place);
  return true;
}

void SavePanelSettings(bool all) {
  const auto settings = CurrentSettings();
  IniFile file = MainSettings();
  IniFile::Batch batch(file);
  const auto set = [&](const char* section, const char* key, const std::string& value) {
    [[maybe_unused]] const IoError error = file.Set(section, key, value);  // nobody is left to be told
  };
  for (const Side side : kSides) {
    const PanelState& panel = Panel(side);
    const char* section = SectionOf(side);
    if (all || settings->savePath) {
      set(section, "path", PathToSave(panel));
      set(section, kOpening, "");
      (void)SaveDirTabs(side);
    }
    if (!all && !settings->savePanels) continue;
    const PanelView view = panel.listKind == PanelListKind::Location ? panel.view : panel.savedView;
    constexpr int kShow[] = {2, 1, 3};  // by filter
    set(section, "ShowAllDetails", std::to_string(static_cast<int>(view)));
    set(section, "show", std::to_string(kShow[static_cast<int>(panel.filter)]));
    set(section, "sortorder", std::to_string(SavedSortType(panel.sortType).value_or(kSortUnsorted)));
    set(section, "negative Sortorder", panel.sortDescending ? "1" : "0");
  }
  if (all || settings->savePanels)
    set("Configuration", "PanelsVertical", settings->panelsVertical ? "1" : "0");
}
