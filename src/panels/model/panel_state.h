// One panel without its window: its place, list, selection and cursor. Commands work on it; PanelWidget draws
// it and hears of changes through `rows.changed` and `placeChanged`. Use it in the window's thread only and
// give workers copies of what they need.
//
//   PanelState& panel = Panel(ActivePanel());
//   for (const int row : panel.PrepareSelection()) Work(PathOfEntry(panel, panel.List()[row]));
#pragma once

#include <cstdint>
#include <functional>
#include <string>
#include <string_view>
#include <vector>

#include "foundation/controls/list_state.h"
#include "foundation/listeners.h"
#include "panels/model/dir_history.h"
#include "panels/model/file_collection.h"
#include "panels/model/location.h"
#include "panels/model/side.h"
#include "platform/files/entry.h"

enum class PanelView { Brief = 0, Full = 1, Tree = 2 };
enum class PanelFilter { Programs = 0, All = 1, Own = 2 };
enum class PanelListKind {
  Location = 0,       // the entries of PanelState::location
  SearchResults = 1,  // files from many folders
  Generated = 2,      // the same in groups, such as duplicates: a line stands below each
};
// Whether the panel still shows what was read from its place. InstallListing keeps the old list only for
// AsRead.
enum class Listing {
  AsRead,
  Changed,  // entries were removed or hidden since, or the list is none of this place
  Stale,    // the same; a tree or server is also scanned anew. CompareDirsHideEqual sets it for what it hides
};

// Top line and cursor by the names of their entries, to find them again in another list.
struct PanelPosition {
  std::string top = {}, cursor = {};
  int topRow = 0, cursorRow = 0;
};

struct SelectionTotals {
  int entries = 0, files = 0;  // files: those that are no folders
  std::int64_t size = 0;
};

class PanelState : public RowSelection {
 public:
  PanelState() = default;

  // Place
  Location location;     // set by SetPath
  std::string localDir;  // the last folder on a drive letter; GetLocalDir falls back to c:\ .
  DirHistory history;
  Listeners placeChanged;  // path, mask, info text, view or sort order look different now
  void SetPath(Location place, bool record = true);  // also takes note of it in history and localDir
  std::string GetLocalDir() const;
  // c:\dir\a.zip\inner\, c:\dir\a.zip\ and c:\dir\ for a panel in an archive; else all the same.
  std::string GetPanelFullPath() const { return location.FullPath(); }
  std::string GetPanelPath() const { return location.Path(); }
  std::string GetPanelDir() const { return location.Dir(); }
  std::string AppendTreeCursorDir(std::string dir) const;  // in tree view with the folder under the cursor
  std::string infoText;  // the line above the list, "Search result:"; "": label and free space of the volume

  // View
  PanelView view = PanelView::Full;
  PanelView savedView = PanelView::Full;  // the last one that was no tree
  bool commentsView = false;
  SortType sortType = kSortName;
  bool sortDescending = false;
  std::string mask = "*.*";  // in force; ">name" is a search template, "<..." a regular expression
  std::string ownMask = "*.*";
  PanelFilter filter = PanelFilter::All;

  // List
  PanelListKind listKind = PanelListKind::Location;
  Listing listing = Listing::Changed;
  std::uint32_t listNumber =
      0;  // changes with each list: tells a worker's late answer that its rows are gone
  bool branchView = false;
  Entry folderAsRead;                 // of the last location that was a folder on a disk; else without inode
  std::string cursorNameAfterReread;  // where the cursor goes with the next list
  const tfilecollection& List() const { return list_; }
  bool IsValidPanelItem(int index) const { return index >= 0 && index < list_.Count(); }
  tfileitem* CursorItem() const;  // null in an empty list
  // Cursor and top row keep their numbers, and entries with mark::kSelected are the selection. Loaders call
  // InstallListing (panels/load.h), which keeps them on their entries.
  void SetList(tfilecollection list);
  tfilecollection TakeList();             // leaves an empty one
  void SortPanelByColumn(SortType type);  // the same column again turns the order around
  void Resort();                          // by Order(); cursor, top row and selection stay on their entries
  ListOrder Order() const;                // as sortType, sortDescending, branchView and the settings say
  void SetItemSize(int index, std::int64_t size);
  void ShowOnlySelected();  // and ".."; the next re-read brings the others back
  PanelPosition SavePanelPosition() const;
  void RestorePanelPosition(const PanelPosition& position);
  // Four rows above the bottom when it has to scroll. False: no such entry.
  bool SetCursorToName(std::string_view name);

  // Rows: count, cursor, top row and geometry
  ListState rows;
  int lastCursor = 0;  // where the last load or click left the cursor; anchor of Shift ranges

  // Selection: marks on the entries, which only these functions change. ".." is never selected.
  bool Has(int row) const override { return list_[row].Marks & mark::kSelected; }
  void Set(int first, int last, bool on) override;
  int SelectedCount() const override { return selected_.entries; }
  int SetWhere(const std::function<bool(int row)>& wanted, bool on);  // how many changed
  void SetAll(bool on) { Set(0, list_.Count() - 1, on); }
  const SelectionTotals& Selected() const { return selected_; }
  void SetMark(int index, std::uint8_t mark, bool on);  // drop target, quick search

  std::vector<std::string> SelectedNames() const;
  void SelectNames(const std::vector<std::string>& names);  // these and no others
  void RememberSelection();
  void RestoreRememberedSelection();

  // The rows that an operation works on: the selected ones, else the cursor's, never "..". Remembers the
  // selection. Where it is empty, the caller says "No files selected!".
  std::vector<int> PrepareSelection();

 private:
  void CountSelection();
  void CountSelected(const tfileitem& item, int sign);
  void Mark(int row, bool on);

  tfilecollection list_;
  SelectionTotals selected_;
  std::vector<std::string> remembered_;
};

PanelState& Panel(Side side);
Side ActivePanel();
void SetActivePanel(Side side);

// The full path of an entry of the panel.
std::string PathOfEntry(const PanelState& panel, const tfileitem& entry);
