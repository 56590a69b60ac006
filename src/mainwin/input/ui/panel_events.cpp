#include "mainwin/input/ui/panel_events.h"

#include <QAbstractItemView>
#include <QApplication>
#include <QKeyEvent>
#include <QMouseEvent>

#include "commands/commands.h"
#include "commands/file_keys.h"
#include "foundation/settings.h"
#include "foundation/ui/keys.h"
#include "foundation/ui/qt_text.h"
#include "mainwin/actions/open_item.h"
#include "mainwin/drive_bar_layout.h"
#include "mainwin/input/ui/drive_tip.h"
#include "mainwin/menus/ui/context_menu.h"
#include "mainwin/menus/ui/folder_menus.h"
#include "mainwin/open_connections.h"
#include "mainwin/ui/bars/drive_bar_pair.h"
#include "mainwin/ui/main_window.h"
#include "panels/load.h"
#include "panels/navigation.h"
#include "panels/tree/tree_panel.h"
#include "platform/clock.h"

namespace {

constexpr int kSortedSections = 4, kSectionsBeforeComments = 2;

void SortBySection(Side side, int section) {
  PanelState& panel = Panel(side);
  const bool comments = panel.commentsView && panel.view == PanelView::Full;
  if (section >= (comments ? kSectionsBeforeComments : kSortedSections))
    return PanelHost().Beep(BeepKind::Default);
  panel.SortPanelByColumn(static_cast<SortType>(section));
}

// The other panel follows the cursor in a tree, when the user wants that.
void LeadFromTree(Side side) {
  if (Panel(side).view == PanelView::Tree && CurrentSettings()->autoTreeChange) OpenCursorItem(side);
}

// The buttons under the thumb; 0 for the others.
int CommandOfButton(const QMouseEvent& event) {
  if (event.button() == Qt::BackButton) return cm_HistoryBack;
  return event.button() == Qt::ForwardButton ? cm_HistoryForward : 0;
}

}  // namespace

PanelEvents::PanelEvents(TZARVANE& window) : window_(window) {
  for (const Side side : kSides) Connect(side);
  timer_.setSingleShot(true);
  connect(&timer_, &QTimer::timeout, this, [this] { Do(mouse_.Tick(NowMs()), mouse_.MenuPoint()); });
  connect(qApp, &QGuiApplication::applicationStateChanged, this, [this] { PopupClosed(); });
  connect(qApp, &QApplication::focusChanged, this, [this](const QWidget* old, const QWidget* now) {
    for (const Side side : kSides) {
      if (old == window_.Panels[side]->List) mouse_.ListLeft();
      if (now != window_.Panels[side]->List) continue;
      Panel(side).lastCursor = Panel(side).rows.Cursor();
      mouse_.ClickIsUsed(NowMs());
    }
    Arm();
  });
}

void PanelEvents::Connect(Side side) {
  PanelWidget& panel = *window_.Panels[side];
  panel.List->OnPress = [this, side](QMouseEvent& event) {
    if (const int command = CommandOfButton(event)) {
      window_.FocusPanel(side);
      ExecuteCommand({.number = command});
      return true;
    }
    const ListPointer at = At(side, event);
    const int cursor = Panel(side).rows.Cursor();
    const bool second = event.type() == QEvent::MouseButtonDblClick && event.button() == Qt::LeftButton;
    Do(second ? mouse_.DoubleClick(at) : mouse_.Press(ButtonOf(event), at), at);
    if (Panel(side).rows.Cursor() != cursor) LeadFromTree(side);
    return true;
  };
  panel.List->OnRelease = [this, side](QMouseEvent& event) {
    if (CommandOfButton(event)) return;
    const ListPointer at = At(side, event);
    Do(mouse_.Release(ButtonOf(event), at), at);
  };
  panel.List->OnMove = [this, side](QMouseEvent& event) {
    const ListPointer at = At(side, event);
    Do(mouse_.Move(at, event.buttons() != Qt::NoButton), at);
  };
  panel.List->OnChange = [this, side] { CursorMoved(side); };

  panel.Header->OnSectionClick = [side](int section) { SortBySection(side, section); };
  connect(panel.Root, &QToolButton::clicked, this, [this, side] {
    GoToRoot(side);
    window_.FocusPanel(side);
  });
  connect(panel.Parent, &QToolButton::clicked, this, [this, side] {
    GoToParent(side);
    window_.FocusPanel(side);
  });
  panel.Drives->installEventFilter(this);
  new TDriveTip(*panel.Drives);
  panel.Drives->OnCloseUp = [this, &panel] {
    window_.FocusActivePanel();  // the box may hide: then the toolkit gives the keyboard to a neighbour
    panel.Drives->setVisible(window_.Layout().driveCombo);
  };
  connect(panel.Drives, &QComboBox::activated, this, [this, side] {
    if (!Keys().HoldsCursorKey()) ChooseDrive(side);
  });
}

void PanelEvents::CursorMoved(Side side) {
  mouse_.CursorMoved(side);
  LeadFromTree(side);
}

ListPointer PanelEvents::At(Side side, const QMouseEvent& event) const {
  const QPoint point = event.position().toPoint();
  ListPointer at{
      .side = side, .x = point.x(), .y = point.y(), .held = HeldKeys(event.modifiers()), .time = NowMs()};
  const PanelState& panel = Panel(side);
  const PanelWidget& widget = *window_.Panels[side];
  const int row = panel.rows.RowAt(at.x, at.y);
  at.onIcon = CurrentSettings()->showIcons && at.x + panel.rows.Offset() < widget.TextStart();
  if (panel.view == PanelView::Tree && widget.TreeRowAt && row >= 0)
    at.onTreeBox = OnTreeBox(widget.TreeRowAt(row), panel.rows.RowHeight(), at.x + panel.rows.Offset());
  return at;
}

void PanelEvents::Do(MouseDo what, const ListPointer& at) {
  switch (what) {
    case MouseDo::Nothing:
      break;
    case MouseDo::ToggleBranch:
      ToggleTreeItem(at.side);
      break;
    case MouseDo::Open:
      OpenCursorItem(at.side, {.modifiers = at.held});
      ToggleTreeItem(at.side);
      break;
    case MouseDo::Properties:
      ExecuteCommand({.number = cm_Properties});
      break;
    case MouseDo::Drag:
    case MouseDo::RightDrag:
      if (OnDrag) OnDrag(at.side, what == MouseDo::RightDrag);
      mouse_.DragEnded();
      break;
    case MouseDo::Rename:
      RenameInPlace();
      break;
    case MouseDo::Menu: {
      const QPoint point = window_.Panels[at.side]->List->viewport()->mapToGlobal(QPoint(at.x, at.y));
      if (Panel(at.side).rows.RowAt(at.x, at.y) < 0)
        ShowMenuOfPanel(window_, at.side, point);
      else
        ShowEntryMenu(window_, point);
      PopupClosed();
      break;
    }
  }
  Arm();
}

void PanelEvents::Arm() {
  const int wait = mouse_.Wait(NowMs());
  if (wait < 0)
    timer_.stop();
  else
    timer_.start(wait);
}

void PanelEvents::PopupClosed() {
  mouse_.ClickIsUsed(NowMs());
}

// Drive boxes

void PanelEvents::ChooseDrive(Side side) {
  const char drive = window_.Panels[side]->Drives->Letter();
  if (!drive) return;
  window_.DriveButtonBars->Choose(side, drive == '\\' ? kNetworkButton : drive,
                                  {.shift = Keys().Held().shift});
  window_.Panels[side]->ShowDrive();  // also when the load was cancelled
}

void PanelEvents::DropDownDrives(Side side) {
  PanelWidget& panel = *window_.Panels[side];
  panel.FillDrives(ConnectionDigits());
  panel.Drives->show();
  panel.Drives->setFocus();
  panel.Drives->showPopup();
}

bool PanelEvents::eventFilter(QObject* object, QEvent* event) {
  const Side side = object == window_.Panels[kLeft]->Drives ? kLeft : kRight;
  PanelWidget& panel = *window_.Panels[side];
  switch (event->type()) {
    case QEvent::Wheel:  // a closed box would change the drive
      return true;
    case QEvent::MouseButtonPress:
      panel.FillDrives(ConnectionDigits());
      break;
    case QEvent::KeyPress: {
      const int key = static_cast<QKeyEvent*>(event)->key();
      if (key != Qt::Key_Return && key != Qt::Key_Enter) break;
      ChooseDrive(side);
      return true;
    }
    case QEvent::FocusOut:  // a drive that was looked at and not taken
      if (static_cast<QFocusEvent*>(event)->reason() != Qt::PopupFocusReason) panel.ShowDrive();
      break;
    default:
      break;
  }
  return false;
}
