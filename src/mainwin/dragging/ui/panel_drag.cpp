#include "mainwin/dragging/ui/panel_drag.h"

#include <QAbstractItemView>
#include <QApplication>
#include <QEventLoop>
#include <QMouseEvent>
#include <QTimer>
#include <algorithm>

#include "commands/commands.h"
#include "fileops/shell/ui/drag_source.h"
#include "foundation/settings.h"
#include "foundation/ui/desktop.h"
#include "foundation/ui/keys.h"
#include "foundation/ui/line_text.h"
#include "mainwin/actions/command_text.h"
#include "mainwin/actions/open_item.h"
#include "mainwin/actions/run_command_line.h"
#include "mainwin/actions/ui/command_line.h"
#include "mainwin/buttonbar/ui/button_bar.h"
#include "mainwin/dragging/ui/drop_signs.h"
#include "mainwin/ui/bars/drive_bar_widget.h"
#include "mainwin/ui/main_window.h"
#include "panels/load.h"
#include "panels/navigation.h"
#include "panels/tabs/folder_tabs.h"
#include "panels/tabs/ui/tab_strip.h"
#include "platform/clock.h"

namespace {

constexpr int kTickMs = 30, kScrollAfterMs = 300, kScrollEdge = 2, kNoOwnDrag = 0x80;
constexpr struct {
  const char* name;
  int command;
} kKeyButtonsThatTake[] = {{"idbList", cm_View}, {"idbEdit", cm_Edit}, {"idbDelete", cm_Delete}};

bool Holds(const QWidget* widget, const QPoint& global) {
  return widget && widget->isVisible() && widget->rect().contains(widget->mapFromGlobal(global));
}

// What the panel would hand over now.
std::vector<std::string> DraggedNames(const PanelState& panel) {
  std::vector<std::string> names = panel.SelectedNames();
  if (names.empty() && panel.CursorItem()) names.push_back(panel.CursorItem()->Name);
  names.push_back(panel.GetPanelFullPath());
  return names;
}

DropSpot DriveSpot(char letter) {
  if (letter < 'a' || letter > 'z') return {};
  return {.kind = DropSpot::Drive, .place = {.path = std::string{letter, ':', '\\'}}};
}

Qt::CursorShape CursorFor(const std::optional<DropAction>& action) {
  if (!action) return Qt::ForbiddenCursor;
  const OperationKind operation = action->order.operation;
  return operation == OperationKind::Copy   ? Qt::DragCopyCursor
         : operation == OperationKind::Move ? Qt::DragMoveCursor
                                            : Qt::DragLinkCursor;
}

// Takes all keys and the mouse of the application while it runs: an open drive box has the pointer otherwise.
class DragLoop : public QObject {
 public:
  enum End { Cancelled, Released, LeftWindow };
  DragLoop(TZARVANE& window, Side side, bool rightButton)
      : window_(window), side_(side), button_(rightButton ? Qt::RightButton : Qt::LeftButton) {}

  End Run() {
    QWidget* list = window_.Panels[side_]->List->viewport();
    QTimer timer;
    connect(&timer, &QTimer::timeout, this, [this] { Tick(); });
    timer.start(kTickMs);
    list->grabMouse();
    qApp->installEventFilter(this);
    QApplication::setOverrideCursor(shown_);
    loop_.exec();
    QApplication::restoreOverrideCursor();
    qApp->removeEventFilter(this);
    CloseDriveBox();
    list->releaseMouse();
    mark_.Clear();
    ShowHover(nullptr);
    window_.ButtonBar->DropTest({-1, -1});
    Keys().Clear();
    return end_;
  }

  // Of the release
  DropSpot spot;
  QPoint pointer;
  Modifiers held;
  OperationKind operation = OperationKind::Copy;

 protected:
  bool eventFilter(QObject* object, QEvent* event) override {
    if (opening_) return WhileOpening(event);
    switch (event->type()) {
      case QEvent::MouseMove:
      case QEvent::MouseButtonPress:
      case QEvent::MouseButtonDblClick:
      case QEvent::MouseButtonRelease:
        if (!ended_) Mouse(*static_cast<QMouseEvent*>(event));
        return object->isWidgetType();  // their windows keep track of the buttons
      case QEvent::KeyPress:
        Key(static_cast<QKeyEvent*>(event)->key());
        return true;
      case QEvent::KeyRelease:
      case QEvent::Shortcut:
        return true;
      default:
        return false;
    }
  }

 private:
  // A folder is being loaded, which may ask questions. The release must not get lost meanwhile.
  bool WhileOpening(QEvent* event) {
    if (event->type() == QEvent::MouseButtonRelease && static_cast<QMouseEvent*>(event)->button() == button_)
      Finish(Cancelled);
    return false;
  }

  void Finish(End end) {
    if (std::exchange(ended_, true)) return;
    end_ = end;
    loop_.quit();
  }

  void Mouse(const QMouseEvent& event) {
    otherButton_ = button_ == Qt::LeftButton && (event.buttons() & Qt::RightButton);
    const bool released = event.type() == QEvent::MouseButtonRelease && event.button() == button_;
    if (!released && event.type() == QEvent::MouseMove && !(event.buttons() & button_))
      return Finish(Cancelled);
    pointer = event.globalPosition().toPoint();
    held = HeldKeys(event.modifiers());
    if (released && mark_.Outdated(SpotAt(pointer))) {
      PanelHost().Beep(BeepKind::Default);
      return Finish(Cancelled);
    }
    if (released || event.type() == QEvent::MouseMove) Look();
    if (released) Finish(Released);
  }

  void Key(int key) {
    if (key == Qt::Key_Escape) return Finish(Cancelled);
    if (key != Qt::Key_Return && key != Qt::Key_Enter && key != Qt::Key_Space) return;
    if (spot.kind != DropSpot::InPanel || spot.side == side_ || spot.row < 0 ||
        mark_.Outdated(SpotAt(pointer)))
      return;
    mark_.Clear();
    Panel(spot.side).rows.SetCursor(spot.row);
    opening_ = true;
    OpenCursorItem(spot.side, {.asArchive = spot.inEntry.IsArchive()});
    opening_ = false;
  }

  void Tick() {
    if (opening_ || ended_) return;
    const QPoint now = QCursor::pos();
    if (now == pointer && mark_.Outdated(SpotAt(now))) return;  // stays so until the user aims again
    pointer = now;
    held = HeldKeys(QGuiApplication::queryKeyboardModifiers());
    Scroll();
    Look();
  }

  bool IsOverWindow() const {
    return OnWayland() ? Holds(&window_, pointer) : QApplication::topLevelAt(pointer) == &window_;
  }

  void Look() {
    if (!box_ && !IsOverWindow() && shell::CanDragOut(Panel(side_))) return Finish(LeftWindow);
    spot = SpotAt(pointer);
    operation = button_ == Qt::RightButton ? OperationKind::Copy : OperationByKeys(held);
    if (otherButton_ && operation == OperationKind::Copy) operation = OperationKind::Move;
    const std::optional<DropAction> action = DecideDrop(side_, spot, operation);
    mark_.Show(spot, action);
    if (const Qt::CursorShape cursor = CursorFor(action); std::exchange(shown_, cursor) != cursor)
      QApplication::changeOverrideCursor(cursor);
  }

  DropSpot SpotAt(const QPoint& at) {
    if (button_ == Qt::LeftButton) {
      if (const std::optional<DropSpot> onBar = SpotOnBars(at)) return *onBar;
    }
    if (Holds(window_.CmdLine, at)) return {.kind = DropSpot::CommandLine};
    for (const Side side : kSides) {
      const PanelWidget& panel = *window_.Panels[side];
      if (panel.Cover()) continue;
      const QPoint point = panel.List->viewport()->mapFromGlobal(at);
      if (Holds(panel.List->viewport(), at))
        return SpotInPanel(side, Panel(side).rows.RowAt(point.x(), point.y()), side_);
      if (std::ranges::any_of(
              std::initializer_list<const QWidget*>{panel.Path, panel.Header, panel.List, panel.Size},
              [&](const QWidget* part) { return Holds(part, at); }))
        return SpotInPanel(side, -1, side_);
    }
    return {};
  }

  std::optional<DropSpot> SpotOnBars(const QPoint& at) {
    if (const std::optional<DropSpot> drive = SpotInDriveBoxes(at)) return drive;
    const DropSpot onButtons =
        window_.ButtonBar->DropTest(held.shift ? QPoint(-1, -1) : window_.ButtonBar->mapFromGlobal(at));
    for (const auto& key : kKeyButtonsThatTake) {
      auto* button = window_.BottomPanel->findChild<QWidget*>(key.name);
      if (!Holds(button, at)) continue;
      ShowHover(button);
      return DropSpot{.kind = DropSpot::Command, .command = key.command};
    }
    ShowHover(nullptr);
    if (Holds(window_.ButtonBar, at)) {
      if (!held.shift && onButtons.kind != DropSpot::NewButton) return onButtons;
      const bool adds = !(CurrentSettings()->restrictInterface & kNoButtonEditing);
      return DropSpot{.kind = adds ? DropSpot::NewButton : DropSpot::Nothing};
    }
    for (const char* name : {"DriveBar", "SecondDriveBar"})
      if (auto* bar = static_cast<TDrivePanel*>(window_.findChild<QWidget*>(name)); Holds(bar, at))
        return DriveSpot(bar->DriveAtPoint(bar->mapFromGlobal(at)));
    for (const Side side : kSides)
      if (window_.TabStrips[side]->PointInTabHeader(at))
        return TabSpot(side, window_.TabStrips[side]->TabAtPoint(at, true));
    return std::nullopt;
  }

  static DropSpot TabSpot(Side side, int index) {
    if (!Tabs(side).Has(index)) return {.kind = DropSpot::NewTabs, .side = side};
    const DirTab& tab = Tabs(side).tabs[index];
    return tab.HoldsResults() ? DropSpot()
                              : DropSpot{.kind = DropSpot::Tab, .side = side, .place = tab.place};
  }

  // Opens the box under the pointer and follows the pointer in its list, without choosing a drive.
  std::optional<DropSpot> SpotInDriveBoxes(const QPoint& at) {
    if (box_ && Holds(box_->view()->viewport(), at)) {
      const QModelIndex index = box_->view()->indexAt(box_->view()->viewport()->mapFromGlobal(at));
      box_->view()->setCurrentIndex(index);
      return DriveSpot(box_->LetterAt(index.row()));
    }
    if (box_ && (Holds(box_, at) || Holds(box_->view()->window(), at))) return DropSpot();
    CloseDriveBox();
    for (PanelWidget* panel : window_.Panels) {
      if (!Holds(panel->Drives, at)) continue;
      if (OnWayland()) return DropSpot();  // some desktops end the drag when a list opens
      box_ = panel->Drives;
      box_->showPopup();
      return DropSpot();
    }
    return std::nullopt;
  }

  void CloseDriveBox() {
    if (box_) std::exchange(box_, nullptr)->hidePopup();
  }

  void ShowHover(QWidget* button) {
    for (QWidget* each : {std::exchange(hovered_, button), button}) {
      if (!each) continue;
      each->setAttribute(Qt::WA_UnderMouse, each == button);
      each->update();
    }
  }

  void Scroll() {
    for (const Side side : kSides) {
      const PanelWidget& panel = *window_.Panels[side];
      const QWidget& list = *panel.List->viewport();
      const QPoint at = list.mapFromGlobal(pointer);
      const bool up = at.y() >= -panel.Header->height() && at.y() <= kScrollEdge;
      const bool down =
          at.y() >= list.height() - kScrollEdge && at.y() <= panel.List->height() + panel.Size->height();
      if (box_ || !list.isVisible() || at.x() < 0 || at.x() > list.width() || (!up && !down)) continue;
      if (scrollSince_ < 0) scrollSince_ = NowMs();
      if (NowMs() - scrollSince_ <= kScrollAfterMs) return;
      ListState& rows = Panel(side).rows;
      const bool columns = Panel(side).view == PanelView::Brief;
      if (columns) scrollSince_ = NowMs();
      return rows.SetTop(rows.Top() + (down ? 1 : -1) * (columns ? rows.RowsPerColumn() : 1));
    }
    scrollSince_ = -1;
  }

  TZARVANE& window_;
  const Side side_;
  const Qt::MouseButton button_;
  QEventLoop loop_;
  DropMark mark_;
  DriveBox* box_ = nullptr;  // the drive box that is open
  QWidget* hovered_ = nullptr;
  Qt::CursorShape shown_ = Qt::ForbiddenCursor;
  std::int64_t scrollSince_ = -1;
  End end_ = Cancelled;
  bool ended_ = false, opening_ = false, otherButton_ = false;
};

void AppendNameToCmdLine(TZARVANE& window, Side side, bool withPath) {
  std::string line = LineText(*window.CmdLine);
  const std::string word = EntryForCommandLine(side, DraggedNames(Panel(side)).front(), withPath, line);
  if (!line.empty() && !line.ends_with(' ')) line += ' ';
  SetCommandLine(window, AppendToCommandLine(line, word).value_or(line));
}

void DropPanelItems(TZARVANE& window, Side side, const DragLoop& drag, OperationKind operation) {
  const std::optional<DropAction> action = DecideDrop(side, drag.spot, operation);
  if (!action) return;
  const QPoint onBar = window.ButtonBar->mapFromGlobal(drag.pointer);
  switch (action->kind) {
    case DropSpot::Command:
      if (drag.spot.command == cm_Delete) return RunFileKey(FileKey::Delete, drag.held, true);
      return ExecuteCommand({.number = drag.spot.command, .modifiers = drag.held});
    case DropSpot::CommandLine:
      return AppendNameToCmdLine(window, side, drag.held.shift);
    case DropSpot::Button:
      return window.ButtonBar->DropOnButton(onBar);
    case DropSpot::NewButton:
      return window.ButtonBar->AddDroppedButton(onBar);
    case DropSpot::NewTabs:
      return OpenSelectedDirsInTabs(drag.spot.side);
    default:
      return RunFileOrder(action->order);
  }
}

}  // namespace

void BeginPanelDrag(TZARVANE& window, Side side, bool rightButton) {
  if (MainSettings().GetInt("Configuration", "NT", 0) & kNoOwnDrag) return;
  const std::vector<std::string> names = DraggedNames(Panel(side));
  const auto stillTheSame = [&] {
    const bool same = ActivePanel() == side && DraggedNames(Panel(side)) == names;
    if (!same) PanelHost().Beep(BeepKind::Default);
    return same;
  };
  for (;;) {
    DragLoop drag(window, side, rightButton);
    const DragLoop::End end = drag.Run();
    if (end == DragLoop::Cancelled || !stillTheSame()) return;
    if (end == DragLoop::LeftWindow) {
      if (shell::StartPanelDrag(window, side, OperationByKeys(drag.held) == OperationKind::Move)) continue;
      return;
    }
    std::optional<OperationKind> operation = drag.operation;
    if (rightButton && drag.spot.kind == DropSpot::InPanel && DecideDrop(side, drag.spot, *operation))
      operation = ShowDropMenu(&window, true);
    if (operation && stillTheSame()) DropPanelItems(window, side, drag, *operation);
    return;
  }
}
