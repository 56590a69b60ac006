// The entries of a panel that a command works on, and the cursor and selection of the panel while it works.
#pragma once

#include <cstddef>
#include <cstdint>
#include <string>
#include <vector>

#include "fileops/job/entry_states.h"
#include "panels/model/panel_state.h"

// Taken once, before any dialog: the panel may be read again during it, and would then give other entries.
struct PanelEntries {
  std::string folder;  // what the names count from, with a final delimiter; "" when they are full paths
  std::vector<FileData> entries;
  std::vector<int> rows;  // where they stand in the panel's list number `list`
  std::uint32_t list = 0;

  std::string PathOf(std::size_t entry) const { return folder + entries[entry].Name; }
};
// The selected entries, else the one under the cursor; never ".." or the root of a tree.
PanelEntries TakeEntries(PanelState& panel);
// Takes entries with full paths and names them from the deepest folder that holds them all, if there is one.
PanelEntries InCommonFolder(std::vector<FileData> entries);

class PanelFollower {
 public:
  PanelFollower(PanelState& panel, const PanelEntries& taken);

  // Deselects what is done since the last call and puts the cursor on the entry that is being worked on.
  void Follow(const EntryStates& notes);
  // Call it when entries have left the folder. The cursor goes to the next entry that is still there, counted
  // from where it stood before the job, and the list is scrolled as it was then.
  void LeaveGone(const EntryStates& notes);

 private:
  void Deselect(int first, int last);
  void FindRows();

  PanelState& panel_;
  std::vector<std::string> names_;
  std::vector<int> rows_;
  std::uint32_t list_;
  std::string cursorName_;
  int cursor_, top_;
  std::size_t next_ = 0;  // the first entry that was not yet finished
};

// Takes entries that were deleted or moved away out of a list that no folder holds, as search results are.
void RemoveGone(PanelState& panel, const PanelEntries& taken, const EntryStates& notes);
