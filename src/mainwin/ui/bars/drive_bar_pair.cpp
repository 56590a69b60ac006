#include "mainwin/ui/bars/drive_bar_pair.h"

#include "commands/commands.h"
#include "foundation/ui/qt_rect.h"
#include "mainwin/menus/ui/folder_menus.h"
#include "mainwin/ui/bars/connection_controls.h"
#include "mainwin/ui/main_window.h"
#include "mainwin/viewing/covered_panel.h"
#include "panels/load.h"
#include "panels/navigation.h"
#include "panels/tabs/folder_tabs.h"

namespace {

// A tree beside the panel goes along to the drive.
void OpenDrive(Side side, char drive, bool newTab) {
  if (newTab) return OpenDriveInNewTab(side, drive);
  ChooseDrive(side, drive);
  if (Panel(Other(side)).view == PanelView::Tree && Panel(side).location.Kind() == PlaceKind::Folder)
    PostToMainWindow({UM_RUNCOMMAND, CommandForSide(cm_ActiveTree, Other(side))});
}

}  // namespace

DriveBars::DriveBars(TZARVANE& window) : window_(window), bars_{new TDrivePanel, new TDrivePanel} {
  bars_[0]->setObjectName("DriveBar");
  bars_[1]->setObjectName("SecondDriveBar");
  for (TDrivePanel* bar : bars_) {
    bar->hide();
    bar->OnDriveClick = [this, bar](char drive, const Modifiers& held) { Choose(SideOf(bar), drive, held); };
    bar->OnDriveRightClick = [this, bar](char drive, const QPoint& at) {
      if (ShowMenuOfDrive(window_, SideOf(bar), drive, at)) return;
      if (ShowFtpDrivePopup(window_, drive, at)) Choose(SideOf(bar), drive);
    };
  }
  for (const Side side : kSides) {
    window.Panels[side]->OnInfo = [this] { ShowPlaces(); };
    window.Panels[side]->Drives->OnRightButtonUp = [this, side](const QPoint& at) {
      window_.FocusPanel(ActivePanel());  // the click has taken the keyboard to the box
      if (ShowMenuOfDrive(window_, side, Panel(side).location.path[0], at)) return;
      if (ShowFtpDrivePopup(window_, Panel(side).location.path[0], at))
        PostToMainWindow({.id = UM_REREADPANELS, .a = RereadFlag(side) | kRereadConnections});
    };
  }
}

void DriveBars::SetParent(QWidget* parent) {
  for (TDrivePanel* bar : bars_) bar->setParent(parent);
}

void DriveBars::Show(const LayoutSwitches& layout) {
  layout_ = layout;
  shown_[0] = layout.driveBar1;
  shown_[1] = layout.driveBar1 && layout.driveBar2;
  for (const int i : {0, 1}) {
    bars_[i]->setVisible(shown_[i]);
    bars_[i]->SetFlat(layout.driveBarFlat);
  }
  ShowDrives();
}

void DriveBars::ShowDrives() {
  for (const int i : {0, 1})
    if (shown_[i]) bars_[i]->ShowDrives(!layout_.driveCombo);
  ShowPlaces();
}

int DriveBars::Height(int bar, int window, bool vertical) const {
  return shown_[bar] ? bars_[bar]->ArrangeButtons(DriveBarWidth(window, shown_[1], vertical)) : 0;
}

void DriveBars::Place(const Frame& frame) {
  bars_[0]->setGeometry(ToQt(frame.driveBar));
  bars_[1]->setGeometry(ToQt(frame.secondDriveBar));
}

Side DriveBars::SideOf(const TDrivePanel* bar) const {
  if (!shown_[1]) return ActivePanel();
  return bar == bars_[0] ? kLeft : kRight;
}

void DriveBars::ShowPlaces() {
  for (TDrivePanel* bar : bars_) {
    const Side side = SideOf(bar);
    const std::string path = Panel(side).GetPanelDir();
    bar->SetActiveDrive(path.empty() ? 0 : path[0]);
    bar->SetInfoText(window_.Panels[side]->Info->Text());
  }
}

void DriveBars::Choose(Side side, char drive, const Modifiers& held) {
  if (drive >= 'A' && drive <= 'Z') drive += 'a' - 'A';
  UncoverPanel(side);
  if (drive == '\\') {
    GoToRoot(side);
  } else if (drive == '.') {
    GoToParent(side);
  } else {
    OpenDrive(side, drive == kNetworkButton ? '\\' : drive,
              layout_.directoryTabs && (held.ctrl || held.shift));
  }
  ShowPlaces();  // the load may have ended elsewhere
  window_.FocusPanel(side);
}
