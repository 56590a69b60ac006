// The main window. It owns the widgets and says where they stand; what keys, clicks and commands do stands in
// files of their own, which get a reference to it.
#pragma once

#include <QMainWindow>
#include <array>
#include <memory>
#include <string>

#include "foundation/ui/controls.h"
#include "mainwin/layout.h"
#include "mainwin/ui/divider.h"
#include "panels/ui/panel_view.h"

class MainMenu;

class TZARVANE : public QMainWindow {
 public:
  TZARVANE();
  ~TZARVANE() override;
  void Start(const std::string& left, const std::string& right);  // shows itself and fills the panels

  PanelWidget* const Panels[2];  // by side: 1 is the left panel
  Divider* const SplitPanel;
  QWidget* const BottomPanel;
  PaintPanel* const CurDir;
  ComboBox* const CmdLine;
  std::array<FlatButton*, kKeyButtons> FKeyButtons;
  std::unique_ptr<MainMenu> Menu;

  const LayoutSwitches& Layout() const { return switches_; }
  void ArrangeBars();  // after a change of [Layout], fonts or colours
  void LayOut();       // after a change of sizes or of what is shown
  void SetDivider(int perMille);
  int DividerPerMille() const { return divider_; }

  // The command-line row also shows while it holds text or has the focus, whatever [Layout] says.
  void CmdLineChange();
  void FocusPanel(int side);
  void FocusActivePanel() { FocusPanel(ActivePanel()); }
  void ShowActive();  // captions and colours that tell which panel is the active one

 protected:
  bool eventFilter(QObject* object, QEvent* event) override;

 private:
  void MakeBottom();
  void MakePanel(int side);
  FrameParts Parts() const;

  LayoutSwitches switches_;
  int divider_ = 500;
};
