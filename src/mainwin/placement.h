// Where the main window stands and how it is divided, kept for each resolution of the screen.
#pragma once

#include <string>
#include <vector>

#include "foundation/controls/rect.h"
#include "mainwin/layout.h"

struct Placement {
  Rect normal;                // when not maximised
  bool positionKnown = true;  // else the saved one stays
  bool maximized = false;
  Dividers dividers;
};
// `screens`: what is free for windows, the main one first. A window without a saved size grows with
// `charWidth`, the width of an average letter in the lists.
constexpr int kSmallCharWidth = 5;
Placement LoadPlacement(const std::string& section, const std::vector<Rect>& screens,
                        int charWidth = kSmallCharWidth);
void SavePlacement(const std::string& section, const Placement& placement);

// A window that would lie outside every screen, or whose title could not be reached, comes back onto one.
Rect OntoScreen(Rect window, const std::vector<Rect>& screens);
