#include "panels/tabs/folder_tabs.h"

#include <algorithm>
#include <utility>

#include "foundation/settings.h"
#include "foundation/text/path_text.h"
#include "foundation/text_ids.h"
#include "foundation/texts.h"
#include "panels/drawing/path_display.h"
#include "panels/load.h"
#include "panels/model/shell_place.h"
#include "panels/navigation.h"
#include "panels/result_list.h"
#include "panels/tree/tree_panel.h"
#include "platform/ascii.h"
#include "platform/paths.h"
#include "platform/unicode.h"

namespace {

// The values of the settings LockedTabChange and TabEnterDirChange.
enum LockedTabChange { kAlwaysNewTab = 0, kTabOfPlace = 1, kFirstUnlocked = 2, kLastUnlocked = 3 };
enum TabEnterDirChange { kAllowed = 1, kAskFirst = 2 };

bool tracking = true;

// While it lives, the tabs do not follow their panels.
class TrackingOff {
 public:
  ~TrackingOff() { tracking = before_; }

 private:
  const bool before_ = std::exchange(tracking, false);
};

// When the strip hides because only one tab is left, that one loses the caption that the user gave it.
void Changed(Side side) {
  TabList& list = Tabs(side);
  if (list.Count() == 1 && !list.Current().locked && !CurrentSettings()->tabs.alwaysVisible)
    list.Current().caption.clear();
  list.changed.Notify();
}

int Insert(Side side, DirTab tab, int position) {
  TabList& list = Tabs(side);
  if (position < 0 || position > list.Count())
    position = CurrentSettings()->tabs.openNearCurrent ? list.current + 1 : list.Count();
  list.tabs.insert(list.tabs.begin() + position, std::move(tab));
  if (position <= list.current) ++list.current;
  return position;
}

void Erase(TabList& list, int index) {
  list.tabs.erase(list.tabs.begin() + index);
  if (index < list.current) --list.current;
}

bool Shows(const DirTab& tab, const PanelState& panel) {
  return tab.place == panel.location && tab.listKind == panel.listKind;
}

// The panel has left the place of its locked tab: finds or makes the tab that follows the panel from now on.
int TabBesideLocked(Side side) {
  const TabList& list = Tabs(side);
  const int rule = CurrentSettings()->lockedTabChange;
  int unlocked = -1;
  for (int i = 0; i < list.Count() && rule > kAlwaysNewTab; ++i) {
    const DirTab& tab = list.tabs[i];
    if (!tab.HoldsResults() && Shows(tab, Panel(side))) return i;
    if (!tab.locked && (rule == kLastUnlocked || (rule == kFirstUnlocked && unlocked < 0))) unlocked = i;
  }
  if (unlocked < 0) return Insert(side, {}, kUsualPosition);
  if (!list.tabs[unlocked].HoldsResults()) {
    Panel(side).history.Add(list.tabs[unlocked].place);
    if (Panel(side).listKind == PanelListKind::Location) Panel(side).history.Add(Panel(side).location);
  }
  return unlocked;
}

void UpdateCurrentTab(Side side) {
  const PanelState& panel = Panel(side);
  const bool empty = panel.location.Kind() == PlaceKind::None && panel.listKind == PanelListKind::Location;
  if (!tracking || empty) return;
  TabList& list = Tabs(side);
  const DirTab& was = list.Current();
  // A shell folder gets its real path only when it is shown.
  const bool unsettled =
      was.place.path.starts_with("::") || (was.place.Kind() == PlaceKind::None && !was.HoldsResults());
  if (was.locked && !unsettled && !Shows(was, panel)) {
    if (!TabsEnabled()) return;
    list.current = TabBesideLocked(side);
  }
  DirTab& tab = list.Current();
  if (!unsettled && !Shows(tab, panel)) tab.caption.clear();
  tab.place = panel.location;
  tab.view = panel.view;
  tab.sortType = panel.sortType;
  tab.descending = panel.sortDescending;
  tab.listKind = panel.listKind;
  tab.left = {};
  Changed(side);
}

DirTab::Left Leave(PanelState& panel) {
  DirTab::Left left{.position = panel.SavePanelPosition(), .selected = panel.SelectedNames()};
  if (panel.listKind != PanelListKind::Location)
    left.results = std::make_shared<tfilecollection>(panel.TakeList());
  return left;
}

void SetView(PanelState& panel, const DirTab& tab) {
  if (panel.view != tab.view) panel.commentsView = false;
  panel.view = tab.view;
  if (tab.view != PanelView::Tree && !tab.HoldsResults()) panel.savedView = tab.view;
  panel.sortType = tab.sortType;
  panel.sortDescending = tab.descending;
}

void Restore(PanelState& panel, const DirTab& tab) {
  if (!Shows(tab, panel) || tab.left.position.cursor.empty()) return;
  if (!tab.left.selected.empty()) panel.SelectNames(tab.left.selected);
  panel.RestorePanelPosition(tab.left.position);
}

// False: the load was given up, the server not reached, or no other drive chosen for one that is gone.
bool ShowInPanel(Side side, const DirTab& tab) {
  PanelState& panel = Panel(side);
  const std::uint32_t before = panel.listNumber;
  const Location from = panel.location;
  const bool otherDrive = tab.place.Kind() == PlaceKind::Folder &&
                          !SameNoCase(tab.place.Root().FullPath(), from.Root().FullPath());
  SetView(panel, tab);
  if (tab.HoldsResults()) {
    ShowResultsInPanel(side, tab.left.results ? std::move(*tab.left.results) : tfilecollection(),
                       tab.listKind);
  } else {
    panel.listing = Listing::Changed;
    LoadPanelPath(side,
                  tab.place.Kind() == PlaceKind::None ? Location{.path = panel.GetLocalDir()} : tab.place);
    const bool notConnected =
        tab.place.Kind() == PlaceKind::Connection && panel.location.Kind() != PlaceKind::Connection;
    if (panel.listNumber == before || (otherDrive && panel.location == from) || notConnected) return false;
    if (panel.view == PanelView::Tree) ShowPathInTreePanel(Panel(Other(side)).GetPanelDir(), side);
  }
  Restore(panel, tab);
  return true;
}

std::shared_ptr<tfilecollection> CloneFileList(const tfilecollection& list) {
  std::vector<FileData> entries;
  for (const FileItemPtr& item : list) entries.push_back(*item);
  auto clone = std::make_shared<tfilecollection>(list.Order());
  clone->InsertAll(std::move(entries));
  return clone;
}

DirTab CopyOf(DirTab tab) {
  tab.locked = false;
  tab.left = {};
  return tab;
}

bool AskAboutLock(const std::string& text, BoxButtons buttons, int yes) {
  return PanelHost().Box({.text = text, .buttons = buttons, .icon = BoxIcon::Question, .defaultButton = 2}) ==
         yes;
}

void Exchange(bool allTabs) {
  {
    const TrackingOff quiet;
    if (!ExchangePlaces()) return;
  }
  TabList &left = Tabs(kLeft), &right = Tabs(kRight);
  if (allTabs) {
    std::swap(left.tabs, right.tabs);
    std::swap(left.current, right.current);
  } else if (!left.Current().locked && !right.Current().locked) {
    std::swap(left.Current(), right.Current());
  }
  for (const Side side : kSides) UpdateCurrentTab(side);
}

}  // namespace

std::string DirTab::DefaultCaption() const {
  if (HoldsResults()) return LoadLangString(text::kSearchResult);
  if (place.Kind() == PlaceKind::Shell) return ShellCaption(ShellNameOf(place));
  const std::string path = place.url.empty() ? place.path : place.url;
  std::string name(NameOf(DelPathDelim(path)));
  if (name.size() > 1 && name[1] == ':') name[0] = LowerAscii(name[0]);
  return DisplayName(name.empty() ? path : name);
}

std::string DirTab::Text() const {
  const auto settings = CurrentSettings();
  std::string text = settings->small83Names ? DisplayCaseName(Caption()) : Caption();
  const auto limit = static_cast<std::size_t>(std::max(settings->dirTabLimit, 1));
  if (settings->tabs.limitLength && CharacterCount(text) > limit)
    text = std::string(FirstCharacters(text, limit)) + "..";
  return locked && settings->tabs.lockedAsterisk ? "*" + text : text;
}

TabList& Tabs(Side side) {
  static TabList lists[2];
  return lists[side];
}

void LetTabsFollowPanels() {
  for (const Side side : kSides) Panel(side).placeChanged.Add([side] { UpdateCurrentTab(side); });
}

bool TabsEnabled() {
  return MainSettings().GetInt("Layout", "DirectoryTabs", 1) != 0;
}

bool TabsShown(Side side) {
  TabList& list = Tabs(side);
  return (CurrentSettings()->tabs.alwaysVisible || list.Count() > 1 || list.Current().locked) &&
         TabsEnabled();
}

bool IsTabLocked(Side side) {
  return Tabs(side).Current().locked && TabsEnabled();
}

bool MayLeavePlace(Side side) {
  const int rule = CurrentSettings()->tabEnterDirChange;
  if (rule == kAllowed || !IsTabLocked(side)) return true;
  const std::string text = LoadLangString(text::kCloseLockedTab);
  const std::size_t end = text.find('!');
  return rule == kAskFirst && AskAboutLock(end == text.npos ? "This tab is locked!" : text.substr(0, end + 1),
                                           BoxButtons::OkCancel, kOk);
}

std::string GetDirTabHint(Side side, int index) {
  const TabList& list = Tabs(side);
  if (!list.Has(index) || (index == list.current && MainSettings().GetInt("Layout", "CurDir", 1))) return {};
  const DirTab& tab = list.tabs[index];
  const std::string path = TextOfPlace(tab.place);
  return path == tab.Caption() ? "" : path;
}

DirTab TabFor(Side side, Location place) {
  const PanelState& panel = Panel(side);
  const bool files = panel.view != PanelView::Tree && panel.listKind == PanelListKind::Location;
  return {.place = std::move(place),
          .view = files ? panel.view : panel.savedView,
          .sortType = panel.sortType,
          .descending = panel.sortDescending};
}

void InsertDirTab(Side side, DirTab tab, bool activate, int position) {
  if (!tracking || !TabsEnabled()) return;
  const int index = Insert(side, std::move(tab), position);
  Changed(side);
  if (activate) SelectTab(side, index);
}

void NewDirTab(Side side, bool activate) {
  const PanelState& panel = Panel(side);
  UpdateCurrentTab(side);
  DirTab tab = CopyOf(Tabs(side).Current());
  tab.caption.clear();
  tab.left.position = panel.SavePanelPosition();
  if (tab.HoldsResults()) tab.left.results = CloneFileList(panel.List());
  InsertDirTab(side, std::move(tab), activate);
}

void OpenDirInNewTab(Side target, Side source, int row, bool activate) {
  if (!Panel(source).IsValidPanelItem(row)) return;
  const tfileitem& entry = Panel(source).List()[row];
  Location place = entry.IsParent() ? Panel(source).location.Parent() : PlaceOfEntry(source, row).place;
  if (place.Kind() == PlaceKind::None) return PanelHost().Beep(BeepKind::Error);
  InsertDirTab(target, TabFor(source, std::move(place)), activate);
}

void OpenDriveInNewTab(Side side, char letter) {
  InsertDirTab(side, TabFor(side, PlaceOfDrive(letter)), true);
}

// Changed comes once, after all tabs: the strip lays itself out for each call.
void OpenSelectedDirsInTabs(Side target) {
  const Side source = ActivePanel();
  if (!tracking || !TabsEnabled()) return;
  for (RowTarget& entry : PlacesOfEntries(source, Panel(source).PrepareSelection()))
    Insert(target, TabFor(source, std::move(entry.place)), Tabs(target).Count());
  Changed(target);
}

void DuplicateTab(Side side, int index) {
  const TabList& list = Tabs(side);
  if (!list.tabs[index].HoldsResults()) return InsertDirTab(side, CopyOf(list.tabs[index]), false);
  if (index == list.current) return NewDirTab(side, true);
  ShowNotSupported(PanelHost());
}

void CopyTabToOtherSide(Side side, int index, bool activate, int position) {
  const DirTab& tab = Tabs(side).tabs[index];
  if (tab.HoldsResults()) return ShowNotSupported(PanelHost());
  InsertDirTab(Other(side), CopyOf(tab), activate, position);
}

bool SelectTab(Side side, int index) {
  TabList& list = Tabs(side);
  if (!list.Has(index) || !tracking) return false;
  if (index == list.current) return true;
  UpdateCurrentTab(side);
  PanelState& panel = Panel(side);
  const int former = list.current;
  bool shown = false;
  {
    const TrackingOff quiet;
    list.Current().left = Leave(panel);
    list.current = index;
    list.changed.Notify();
    shown = ShowInPanel(side, list.Current());
    if (!shown) {
      list.current = former;
      SetView(panel, list.Current());
      if (list.Current().HoldsResults())
        ShowInPanel(side, list.Current());
      else
        Restore(panel, list.Current());
      panel.placeChanged.Notify();
    }
  }
  UpdateCurrentTab(side);
  list.changed.Notify();
  return shown;
}

void StepTab(Side side, int direction) {
  const TabList& list = Tabs(side);
  if (TabsShown(side)) SelectTab(side, (list.current + direction + list.Count()) % list.Count());
}

void MoveTab(Side side, int from, int to) {
  TabList& list = Tabs(side);
  if (!list.Has(from) || !list.Has(to) || !SelectTab(side, from) || list.current != from) return;
  DirTab tab = std::move(list.Current());
  list.tabs.erase(list.tabs.begin() + from);
  list.tabs.insert(list.tabs.begin() + to, std::move(tab));
  list.current = to;
  Changed(side);
}

void RenameTab(Side side, int index, std::string caption, bool locked) {
  if (!Tabs(side).Has(index)) return;
  DirTab& tab = Tabs(side).tabs[index];
  tab.caption = caption == tab.DefaultCaption() ? "" : std::move(caption);
  tab.locked = locked;
  Changed(side);
}

void ToggleTabLock(Side side, int index) {
  if (!TabsEnabled() || !Tabs(side).Has(index)) return;
  Tabs(side).tabs[index].locked ^= true;
  Changed(side);
}

void CloseDirTab(Side side, int index) {
  TabList& list = Tabs(side);
  if (!tracking || !TabsShown(side) || list.Count() < 2 || !list.Has(index)) return;
  if (list.tabs[index].locked &&
      !AskAboutLock(LoadLangString(text::kCloseLockedTab), BoxButtons::YesNoCancel, kYes))
    return;
  const int count = list.Count();
  if (index == list.current && !SelectTab(side, index + 1 < count ? index + 1 : index - 1)) return;
  // When the folder of a locked neighbour is gone, SelectTab may have inserted a tab, or come back to this
  // one.
  if (list.Count() > count && list.current <= index) ++index;
  if (index != list.current) Erase(list, index);
  Changed(side);
}

void CloseInactiveTabs(Side side) {
  TabList& list = Tabs(side);
  if (!TabsShown(side) || list.Count() < 2) return;
  const BoxText question{.text = LoadLangString(text::kDeleteInactiveTabs),
                         .buttons = BoxButtons::YesNo,
                         .icon = BoxIcon::Question};
  if (CurrentSettings()->tabs.confirmClose && PanelHost().Box(question) != kYes) return;
  for (int i = list.Count() - 1; i >= 0; --i)
    if (i != list.current && !list.tabs[i].locked) Erase(list, i);
  Changed(side);
}

void ReplaceTabs(Side side, std::vector<DirTab> tabs, int current) {
  TabList& list = Tabs(side);
  tabs.insert(tabs.begin(), std::move(list.Current()));
  list.tabs = std::move(tabs);
  list.current = 0;
  if (SelectTab(side, current + 1) && list.current != 0) Erase(list, 0);
  Changed(side);
}

void ExchangePanels() {
  Exchange(false);
}

void SwapPanelsWithTabs() {
  Exchange(TabsEnabled());
}
