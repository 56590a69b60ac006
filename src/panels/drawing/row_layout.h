// Which texts the row of an entry shows, and where. The list, the status line and the tip over long names use
// it:
//
//   const RowLayout row = LayoutRow(item, StyleOf(panel, settings), width);
//   for (const RowPiece& piece : row.pieces) Draw(piece.x, piece.text);
#pragma once

#include <functional>
#include <string>
#include <string_view>
#include <vector>

#include "panels/drawing/column_stops.h"
#include "panels/drawing/panel_colors.h"
#include "panels/model/panel_state.h"

struct Settings;

using TextWidth = std::function<int(std::string_view text)>;  // in pixels, in the list's font

// What all rows of a panel have in common.
struct RowStyle {
  PanelView view = PanelView::Full;
  bool comments = false;
  bool wholeNames = false;    // names with their folders, as in branch views
  bool folderBehind = false;  // duplicates: "name  -  folder"
  bool unixRights = false;    // servers: "755" in place of "rahs"
  bool brackets = true, century = true, amPm = false, small83 = false;
  int sizeStyle = 0;
  int width = 0;      // of a row
  int textStart = 0;  // where names begin, after the icon
  ColumnStops stops;
};
RowStyle StyleOf(const PanelState& panel, const Settings& settings);

struct RowPiece {
  std::string text;
  int x, width;
};

struct RowLayout {
  std::vector<RowPiece> pieces;  // the name comes first
  int nameNeeds = -1;            // the width of the whole name; -1: it is not cut
  int nameEnd = 0;               // where the room for name and extension ends
  bool lineBelow = false;        // the last of a group of equal files
};
// `indent`: how far a row of a tree is moved to the right.
RowLayout LayoutRow(const tfileitem& item, const RowStyle& style, const TextWidth& width, int indent = 0);

// The text, or as much of its beginning as fits before "..", and before `end` when it has one ("]").
std::string CutText(std::string_view text, int room, const TextWidth& width, std::string_view end = {});

// The width that the widest name needs in brief view. Only the few names that may be the
// widest are measured exactly: that would take seconds for 100,000.
int BriefColumnWidth(const PanelState& panel, const RowStyle& style, const TextWidth& width);

// The colours of a row as 0xBBGGRR or -1 for the system's.
struct RowColors {
  int back, ink;
  bool cursorBar;     // the row of the cursor is filled with its colour
  bool selectionBar;  // selected rows are filled with the mark colour
  bool marked;        // drawn in the mark colour
  bool bold;          // the mark colour alone would not show
};
RowColors ColorsOf(const PanelColors& colors, int itemColor, bool selected, bool cursor);
