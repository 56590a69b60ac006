// What a drop does. Cursor, mark and release all ask here, so what is shown is what happens.
#pragma once

#include <optional>
#include <string>

#include "commands/file_keys.h"

// What lies under the pointer.
struct DropSpot {
  enum Kind { Nothing, Command, CommandLine, Button, NewButton, NewTabs, Tab, Drive, InPanel } kind = Nothing;
  int command = 0;
  Side side = kLeft;    // of the tabs or the panel
  Location place = {};  // of the tab, drive or panel
  // The entry of the panel that takes the drop, and where that leads.
  int row = -1;
  std::string entry = {};
  Location inEntry = {};
};

struct DropAction {
  DropSpot::Kind kind = DropSpot::Nothing;
  FileOrder order = {};  // for tabs, drives and panels; else only its way, for the cursor
  bool intoEntry = false;
};

// Shift or Alt moves, Ctrl and Shift make shortcuts. Nothing else chooses the operation.
OperationKind WayByKeys(const Modifiers& held);

// `row` is the one under the pointer, or -1. `source`: the side that is dragged from; none for another
// program.
DropSpot SpotInPanel(Side side, int row, std::optional<Side> source);

std::optional<DropAction> DecideDrop(Side source, const DropSpot& spot, OperationKind way);
// Of files from another program. A move that their source does not allow is a copy.
std::optional<DropAction> DecideForeignDrop(const DropSpot& spot, OperationKind way, bool mayMove);
