#include "mainwin/ui/bars/path_bars.h"

#include <QBoxLayout>
#include <QKeyEvent>
#include <utility>

#include "commands/commands.h"
#include "foundation/settings.h"
#include "foundation/text/path_text.h"
#include "foundation/text_ids.h"
#include "foundation/texts.h"
#include "foundation/ui/qt_text.h"
#include "mainwin/actions/run_command_line.h"
#include "mainwin/input/line_edit_keys.h"
#include "mainwin/menus/ui/folder_menus.h"
#include "mainwin/menus/ui/place_menus.h"
#include "mainwin/timers.h"
#include "mainwin/ui/main_window.h"
#include "panels/load.h"
#include "panels/model/inner_archives.h"
#include "panels/ui/drawn_icons.h"
#include "platform/clock.h"

namespace {

constexpr int kSlowClick = 600, kHeldButton = 500, kAfterActivation = 300;  // milliseconds

// Ctrl with an arrow goes from one part of the path to the next.
bool MoveInPath(InEdit& editor, const QKeyEvent& event) {
  const bool right = event.key() == Qt::Key_Right;
  if ((!right && event.key() != Qt::Key_Left) || !(event.modifiers() & Qt::ControlModifier)) return false;
  const bool extend = event.modifiers() & Qt::ShiftModifier;
  const int caret = editor.cursorPosition();
  const bool selected = editor.hasSelectedText();
  const LineSelection before{selected ? editor.selectionStart() : caret,
                             selected ? editor.selectionEnd() : caret};
  const LineSelection after = MoveByPathPart(editor.text().toStdU16String(), before, right, extend);
  if (right)
    editor.setSelection(after.start, after.end - after.start);
  else
    editor.setSelection(after.end, after.start - after.end);
  return true;
}

}  // namespace

PathBars::PathBars(TZARVANE& window) : window_(window) {
  for (const Side side : kSides) Make(side);
  window.installEventFilter(this);
  SetCaptions();
  Timers().SetAction(WindowTimer::PathClick, [this] { EditPath(side_); });
  Timers().SetAction(WindowTimer::PathPopup, [this] { ShowHistory(side_, kAtPointer); });
}

void PathBars::Make(Side side) {
  PanelWidget& panel = *window_.Panels[side];
  Bar& bar = bars_[side];
  panel.Path->installEventFilter(this);
  panel.Size->installEventFilter(this);
  bar.editor = new InEdit(panel.Path);
  bar.editor->setFrame(false);
  bar.editor->installEventFilter(this);
  bar.editor->OnGoingOff = [this, side](LeaveReason reason, const std::string& text) {
    return LeaveEditor(side, reason, text);
  };
  const auto add = [&](PathGlyph glyph) {
    auto* button = new FlatButton(&panel);
    button->setIcon(PathIcon(glyph));
    panel.PathRow->addWidget(button);
    return button;
  };
  bar.hotlist = add(PathGlyph::Hotlist);
  bar.history = add(PathGlyph::History);
  const MenuPlace below = side == kLeft ? kBelowLeftPath : kBelowRightPath;
  connect(bar.hotlist, &QToolButton::clicked, this,
          [below] { ExecuteCommand({.number = cm_DirectoryHotlist, .argument = below}); });
  connect(bar.history, &QToolButton::clicked, this, [this, side, below] { ShowHistory(side, below); });
}

void PathBars::ShowButtons(bool on) {
  for (const Bar& bar : bars_) {
    bar.hotlist->setVisible(on);
    bar.history->setVisible(on);
  }
}

void PathBars::SetCaptions() {
  for (const Bar& bar : bars_) {
    bar.hotlist->setToolTip(ToQt(LoadLangString(text::kHotlistTip)));
    bar.history->setToolTip(ToQt(LoadLangString(text::kHistoryTip)));
  }
}

void PathBars::ShowHistory(Side side, int where) {
  window_.FocusPanel(side);
  ExecuteCommand({.number = cm_HistoryList, .argument = where});
}

void PathBars::Click(Side side, bool onPath) {
  if (side != ActivePanel() || !window_.Panels[side]->List->hasFocus()) return window_.FocusPanel(side);
  if (!onPath) return;
  if (Timers().Pending(WindowTimer::PathClick)) return Timers().Stop(WindowTimer::PathClick);
  if (!CurrentSettings()->inplaceRenamePath || NowMs() - activated_ <= kAfterActivation) return;
  side_ = side;
  Timers().Start(WindowTimer::PathClick, kSlowClick);
}

void PathBars::EditPath(Side side) {
  if (!window_.Layout().curDir) return PanelHost().Beep(BeepKind::Default);
  const PaintPanel& path = *window_.Panels[side]->Path;
  InEdit& editor = *bars_[side].editor;
  editor.setPalette(window_.Panels[side]->List->palette());
  const Location& place = Panel(side).location;
  editor.Open(path.rect(), place.IsArchive() ? AddBackslash(PathThroughArchives(place)) : place.FullPath());
}

// Enter goes there, like "cd"; a path that leads nowhere can be corrected.
bool PathBars::LeaveEditor(Side side, LeaveReason reason, const std::string& text) {
  if (IsArrow(reason)) return false;
  const bool goes = reason == LeaveReason::Enter && text.find_first_not_of(' ') != text.npos;
  if (goes && !ExecuteCommandLine("cd " + text, {}, LineFrom::Program)) return false;
  if (reason != LeaveReason::Focus) window_.FocusPanel(side);
  return true;
}

bool PathBars::eventFilter(QObject* object, QEvent* event) {
  if (object == &window_) {
    if (event->type() == QEvent::WindowActivate) activated_ = NowMs();
    return false;
  }
  for (const Side side : kSides) {
    if (object == bars_[side].editor) {
      if (event->type() != QEvent::KeyPress) return false;
      return MoveInPath(*bars_[side].editor, *static_cast<QKeyEvent*>(event));
    }
  }
  const Side side =
      object == window_.Panels[kLeft]->Path || object == window_.Panels[kLeft]->Size ? kLeft : kRight;
  const bool onPath = object == window_.Panels[side]->Path;
  const auto button = [&] { return static_cast<QMouseEvent*>(event)->button(); };
  switch (event->type()) {
    case QEvent::MouseButtonPress:
      pressed_ = button() == Qt::LeftButton;
      if (button() == Qt::RightButton && onPath) {
        side_ = side;
        Timers().Start(WindowTimer::PathPopup, kHeldButton);
      }
      return true;
    case QEvent::MouseButtonRelease:
      if (button() == Qt::RightButton && Timers().Pending(WindowTimer::PathPopup)) {
        Timers().Stop(WindowTimer::PathPopup);
        ShowMenuOfPath(window_, side, QCursor::pos());
      }
      if (std::exchange(pressed_, false)) Click(side, onPath);
      return true;
    case QEvent::MouseButtonDblClick:
      if (button() != Qt::LeftButton || !onPath) return true;
      Timers().Stop(WindowTimer::PathClick);
      ExecuteCommand({.number = cm_DirectoryHotlist, .argument = kAtPointer});
      return true;
    default:
      return false;
  }
}
