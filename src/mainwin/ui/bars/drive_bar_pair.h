// The drive bars of the main window: one for the active panel, or one for each.
#pragma once

#include <QWidget>

#include "foundation/work/messages.h"
#include "mainwin/layout.h"
#include "mainwin/ui/bars/drive_bar_widget.h"
#include "panels/model/side.h"

class TZARVANE;

class DriveBars {
 public:
  explicit DriveBars(TZARVANE& window);
  void SetParent(QWidget* parent);

  void Show(const LayoutSwitches& layout);  // which of them, and in which form
  void ShowDrives();                        // after drives came or went
  void ShowPlaces();                        // after a panel went elsewhere or became the active one
  int Height(int bar, int window, bool vertical) const;  // at this width of the window; 0: not shown
  void Place(const Frame& frame);

  // What a click on a button does, also without the mouse: a letter or digit, "\" root, "." parent,
  // "[" network.
  void Choose(Side side, char drive, const Modifiers& held = {});

 private:
  Side SideOf(const TDrivePanel* bar) const;

  TZARVANE& window_;
  TDrivePanel* const bars_[2];  // the second one stands above the right panel
  bool shown_[2] = {};
  LayoutSwitches layout_;
};
