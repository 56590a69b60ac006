// What a drop does. The pointer's shape, the frame around the target and the drop itself all come from these
// functions, so what is shown is what happens:
//
//   const DropSpot spot = SpotInPanel(side, row, source);
//   if (const auto action = DecideDrop(source, spot, OperationByKeys(held))) ...
#pragma once

#include <optional>
#include <string>

#include "commands/file_keys.h"

// What lies under the pointer. NewButton: the free end of the button bar; NewTabs: the free end of a tab
// strip.
struct DropSpot {
  enum Kind { Nothing, Command, CommandLine, Button, NewButton, NewTabs, Tab, Drive, InPanel } kind = Nothing;
  int command = 0;
  Side side = kLeft;    // of the tabs or the panel
  Location place = {};  // of the tab, drive or panel
  // The folder, archive or program in the panel that would take the drop; -1: the panel itself does.
  int row = -1;
  std::string entry = {};
  Location inEntry = {};
};

struct DropAction {
  DropSpot::Kind kind = DropSpot::Nothing;
  FileOrder order = {};  // for tabs, drives and panels; else only `operation` is set, for the pointer's shape
  bool intoEntry = false;  // into DropSpot::row, which gets a frame
};

// Shift or Alt moves, Ctrl and Shift make shortcuts, anything else copies.
OperationKind OperationByKeys(const Modifiers& held);

// `row` is the one under the pointer, or -1. `source`: the side that is dragged from; none for another
// program.
DropSpot SpotInPanel(Side side, int row, std::optional<Side> source);

// std::nullopt: nothing can be dropped there.
std::optional<DropAction> DecideDrop(Side source, const DropSpot& spot, OperationKind operation);
// For files from another program. Without `mayMove` a move becomes a copy.
std::optional<DropAction> DecideForeignDrop(const DropSpot& spot, OperationKind operation, bool mayMove);
