// The column stops of the full view as the settings keep them: for panels side by side, with the width that
// the window had then, in quarters of a letter.
#pragma once

#include <optional>
#include <string>

#include "panels/drawing/column_stops.h"

struct SavedStops {
  ColumnStops stops;
  bool adjust = true;  // they follow the width of the window
};
// `section`: of the screen's resolution; `screen`: its width. Nothing when none were ever saved.
std::optional<SavedStops> LoadTabstops(const std::string& section, int charWidth, int window, int screen);
void SaveTabstops(const std::string& section, int charWidth, const SavedStops& saved);

// What holds for a window of this width. Panels one above the other are twice as wide.
ColumnStops StopsInForce(const SavedStops& saved, int charWidth, int window, bool vertical);
ColumnStops StopsToSave(ColumnStops inForce, int window, bool vertical);
