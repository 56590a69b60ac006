// The drive bars of the main window: one for the active panel, or one for each.
#pragma once

#include <QWidget>

#include "foundation/messages.h"
#include "mainwin/layout.h"
#include "mainwin/ui/drive_panel.h"

class TZARVANE;

class DriveBars {
 public:
  DriveBars(TZARVANE& window, QWidget* parent);

  void Show(const LayoutSwitches& layout);  // which of them, and in which form
  void DrivesChanged();
  // For FrameParts: heights at this width of the window, 0 for a bar that is not shown.
  int Height(int window, bool vertical) const;
  int SecondHeight(int window, bool vertical) const;
  void Place(const Frame& frame);

  // What a click on a button does, also without the mouse: a letter or digit, "\" root, "." parent,
  // "[" network.
  void Choose(int side, char drive, const Modifiers& held = {});

 private:
  int HeightOf(TDrivePanel* bar, int window, bool vertical) const;
  int SideOf(const TDrivePanel* bar) const;
  void ShowPlaces();

  TZARVANE& window_;
  TDrivePanel* const bars_[2];  // the second one stands above the right panel
  LayoutSwitches layout_;
};
