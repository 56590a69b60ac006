// Tips over the file lists: the name that does not fit its column, or more about the file, and the path of a
// folder tab.
#pragma once

#include <QPoint>
#include <functional>
#include <memory>
#include <string>

#include "foundation/ui/controls.h"
#include "panels/ui/panel_view.h"

class NameTips {
 public:
  NameTips(PanelWidget* right, PanelWidget* left);  // by side
  ~NameTips();
  void PointerMoved(int side);     // over a list
  void PointerOverTabs(int side);  // over its folder tabs
  void ShowAtCursor(int side);     // at once, for the entry under the cursor
  void Hide();
  std::function<bool()> mayShow;  // false while a menu is open, something is dragged ...
  std::function<std::string(int side, const QPoint& global)> tabPath;  // "" where a tip would say nothing new

 private:
  enum class Place { None, List, Tabs };
  void Tick();
  void TickTabs();
  void TickList();
  void ShowFor(int side, int row, const QPoint& pointer);

  PanelWidget* const panels_[2];
  std::unique_ptr<ListTip> tip_;
  Place place_ = Place::None;
  int side_ = 1, row_ = -1;
  bool followsPointer_ = false, shown_ = false;
};
