// The folder tabs of both panels. A side always has at least one tab. The current one follows its panel, so
// whoever loads another place does nothing for the tabs; TabStrip (panels/tabs/ui/) draws them.
#pragma once

#include <memory>
#include <optional>
#include <string>
#include <vector>

#include "panels/model/panel_state.h"

struct DirTab {
  Location place = {};
  std::string caption = {};  // given by the user; "": the name of the folder
  PanelView view = PanelView::Full;
  SortType sortType = kSortName;
  bool descending = false;
  PanelListKind listKind = PanelListKind::Location;
  bool locked = false;

  // The panel's cursor and selection when another tab became the current one.
  struct Left {
    PanelPosition position = {};
    std::vector<std::string> selected = {};
    std::shared_ptr<tfilecollection> results = {};  // the generated list itself
  } left = {};

  bool HoldsResults() const { return listKind != PanelListKind::Location; }
  std::string DefaultCaption() const;
  std::string Caption() const { return caption.empty() ? DefaultCaption() : caption; }
  std::string Text() const;  // as the strip shows it: cut, and with the mark of a lock
};

struct TabList {
  std::vector<DirTab> tabs = {DirTab()};
  int current = 0;
  Listeners changed;

  int Count() const { return static_cast<int>(tabs.size()); }
  bool Has(int index) const { return index >= 0 && index < Count(); }
  DirTab& Current() { return tabs[current]; }
};
TabList& Tabs(Side side);

void LetTabsFollowPanels();  // once, at start
bool TabsEnabled();          // [Layout] DirectoryTabs
bool TabsShown(Side side);
bool IsTabLocked(Side side);  // the current one
// Ask this before a panel leaves its place at the user's wish. In a locked tab it may ask, open another tab,
// or say no, as the settings want it.
bool MayLeavePlace(Side side);
std::string GetDirTabHint(Side side, int index);  // the path for its tooltip; "": the caption says it all

// A tab for this place, with the view and order that the side has.
DirTab TabFor(Side side, Location place);
constexpr int kUsualPosition = -1;  // behind the current tab or at the end, as the settings say
void InsertDirTab(Side side, DirTab tab, bool activate, int position = kUsualPosition);
void NewDirTab(Side side, bool activate);  // where the panel is
void OpenDirInNewTab(Side target, Side source, int row, bool activate);
void OpenDriveInNewTab(Side side, char letter);
void OpenSelectedDirsInTabs(Side target);  // those of the active panel, else the one under its cursor
// A tab with search results can only be duplicated while it is the current one.
void DuplicateTab(Side side, int index);
void CopyTabToOtherSide(Side side, int index, bool activate, int position = kUsualPosition);

// False: its place could not be loaded, and the former tab is current again.
bool SelectTab(Side side, int index);
void StepTab(Side side, int direction);  // 1 next, -1 previous; after the last tab comes the first
void MoveTab(Side side, int from, int to);
void RenameTab(Side side, int index, std::string caption, bool locked);
void ToggleTabLock(Side side, int index);
void CloseDirTab(Side side, int index);
void CloseInactiveTabs(Side side);
void ReplaceTabs(Side side, std::vector<DirTab> tabs, int current);  // at least one

void ExchangePanels();      // exchanges the places of the panels and their current tabs
void SwapPanelsWithTabs();  // exchanges all tabs
