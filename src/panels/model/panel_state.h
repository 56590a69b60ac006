// One panel: where it is, what it lists, what is selected, where the cursor stands. Commands and their tests
// work on it without a window; the window draws it, hears of changes through `rows.changed` and
// `placeChanged`, and owns nothing of it. It belongs to the window's thread: workers get copies of what they
// need.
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

enum class PanelView { Brief = 0, Full = 1, Tree = 2 };
enum class PanelFilter { Programs = 0, All = 1, Own = 2 };
enum class PanelListKind { Location = 0, SearchResults = 1, Generated = 2 };
// How the list stands to its place. After Changed and Stale the next listing is shown whatever it holds;
// Stale also makes a tree scan again.
enum class Listing { AsRead, Changed, Stale };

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
  std::string infoText;  // "Search result:", "Drive not found!"; "" shows label and free space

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
  std::uint32_t listNumber = 0;  // another one for each list; late answers compare it
  bool branchView = false;
  std::string cursorNameAfterReread;  // where the cursor goes with the next list
  const tfilecollection& List() const { return list_; }
  bool IsValidPanelItem(int index) const { return index >= 0 && index < list_.Count(); }
  tfileitem* CursorItem() const;  // null in an empty list
  // Puts another list in place. Marks that its entries carry count as the selection; cursor and top row keep
  // their numbers. Listings come through InstallListing (panels/load.h).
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

  // What an operation works on: remembers the selection, then gives the rows of the selected entries, else of
  // the one under the cursor, never "..". None: the caller says "No files selected!" (text 51).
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

// With the folder or archive that it lies in; entries of search results bear their whole path.
std::string PathOfEntry(const PanelState& panel, const tfileitem& entry);
