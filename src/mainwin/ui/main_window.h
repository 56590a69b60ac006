// The main window. It owns the widgets and says where they stand; what keys, clicks and commands do stands in
// files of their own, which get a reference to it.
#pragma once

#include <QMainWindow>
#include <functional>
#include <memory>
#include <string>

#include "foundation/start_options.h"
#include "mainwin/layout.h"
#include "mainwin/menus/ui/main_menu.h"
#include "mainwin/placement.h"
#include "mainwin/saved_column_stops.h"
#include "mainwin/ui/bars/bottom_rows.h"
#include "mainwin/ui/divider.h"
#include "panels/model/side.h"
#include "panels/ui/panel_view.h"

class ConnectionBar;
class DriveBars;
class PathBars;
class TabStrip;
class TButtonBar;

class TZARVANE : public QMainWindow {
 public:
  explicit TZARVANE(int instanceNumber = 1);
  ~TZARVANE() override;
  void Start(const StartOptions& options);  // shows itself, then fills the panels

  PanelWidget* const Panels[2];  // by side
  TabStrip* const TabStrips[2];
  TButtonBar* const ButtonBar;
  Divider* const SplitPanel;
  BottomRows* const BottomPanel;
  ComboBox* const CmdLine;
  std::unique_ptr<MainMenu> Menu;
  std::unique_ptr<PathBars> Paths;
  const std::unique_ptr<DriveBars> DriveButtonBars;
  std::function<void()> OnMenuMade;

  const LayoutSwitches& Layout() const { return switches_; }
  void ArrangeBars();  // after a change of [Layout], fonts or colours
  void LayOut();       // after a change of sizes or of what is shown
  void SetDivider(int perMille);
  void SavePosition();  // of window, dividers and columns

  // The column stops of both panels
  const SavedStops& Stops() const { return stops_; }
  void ShowStops(const SavedStops& stops);  // saves nothing
  void SaveStops(const SavedStops& stops);  // and shows them

  const std::string& Section() const { return section_; }  // of the settings, for fonts and sizes

  // After changes of the settings
  void UseFonts();
  void UseColors();
  void UseMenu();
  void UseLanguage();
  void ShowDrives();  // drives came or went

  // While a connection is open. Its subsystem takes what the bar reports.
  ConnectionBar* ShowConnectionBar();
  void HideConnectionBar();

  // The command-line row also shows while it holds text or has the focus, whatever [Layout] says.
  void CmdLineChange();
  void FocusPanel(Side side);
  void FocusActivePanel() { FocusPanel(ActivePanel()); }
  void ShowPrompt();                        // before the command line
  void ShowInTitle(std::string_view text);  // how far an operation is; "": the window's own title again
  void ShowActive();                        // captions and colours that tell which panel is the active one

 protected:
  bool eventFilter(QObject* object, QEvent* event) override;
  void closeEvent(QCloseEvent* event) override;

 private:
  void MakePanel(Side side);
  void MakeButtonBar();
  void MakeDivider();
  void ActivationChanged(Qt::ApplicationState state);
  void ShowStops();
  DividerUse Use() const;
  FrameParts Parts() const;

  ConnectionBar* connectionBar_ = nullptr;
  const QString title_;
  const std::string section_;  // of the settings, for this resolution of the screen
  LayoutSwitches switches_;
  Placement placement_;
  SavedStops stops_;
  DividerUse use_;  // that divider_ was chosen for
  int divider_ = 500;
  bool wasAway_ = false;
};
