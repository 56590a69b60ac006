#include "mainwin/input/ui/key_filter.h"

#include <QApplication>
#include <QKeyEvent>
#include <QLineEdit>
#include <QMenuBar>

#include "commands/commands.h"
#include "foundation/settings.h"
#include "foundation/ui/keys.h"
#include "foundation/ui/line_text.h"
#include "foundation/ui/qt_text.h"
#include "mainwin/actions/command_text.h"
#include "mainwin/actions/open_item.h"
#include "mainwin/actions/run_command_line.h"
#include "mainwin/actions/ui/command_line.h"
#include "mainwin/menus/user_menu.h"
#include "mainwin/ui/main_window.h"
#include "mainwin/viewing/covered_panel.h"
#include "panels/folder_sizes.h"
#include "panels/load.h"
#include "panels/navigation.h"
#include "panels/tree/tree_panel.h"
#include "panels/ui/quick_search_popup.h"
#include "platform/clock.h"

namespace {

bool IsKeyEvent(const QEvent& event) {
  return event.type() == QEvent::KeyPress || event.type() == QEvent::ShortcutOverride ||
         event.type() == QEvent::KeyRelease;
}

PanelState& Active() {
  return Panel(ActivePanel());
}

}  // namespace

KeyFilter::KeyFilter(TZARVANE& window) : window_(window), search_(new QuickSearchPopup(&window)) {
  qApp->installEventFilter(this);
}

KeyContext KeyFilter::Context() const {
  const auto settings = CurrentSettings();
  const QWidget* focus = QApplication::focusWidget();
  KeyContext context{.focus = FocusIn::Elsewhere,
                     .view = Active().view,
                     .commandLineEmpty = window_.CmdLine->currentText().isEmpty(),
                     .folderTabs = window_.Layout().directoryTabs,
                     .altSearch = settings->altSearch,
                     .commandLineForbidden = CommandLineForbidden()};
  context.quickView = CoveredSide().has_value();
  if (context.quickView && window_.Panels[*CoveredSide()]->CoverHasFocus())
    context.focus = FocusIn::QuickView;
  else if (focus == window_.Panels[kRight]->List || focus == window_.Panels[kLeft]->List)
    context.focus = FocusIn::List;
  else if (focus == window_.CmdLine || focus == window_.CmdLine->lineEdit())
    context.focus = FocusIn::CommandLine;
  else if (focus == window_.Panels[kRight]->Drives || focus == window_.Panels[kLeft]->Drives)
    context.focus = FocusIn::Drives;
  else if (focus == window_.menuBar())
    context.focus = FocusIn::MenuBar;
  else if (qobject_cast<const QLineEdit*>(focus))
    context.focus = FocusIn::Editor;
  return context;
}

CommandKeys KeyFilter::MenuKeys() const {
  KeyContext context = Context();
  context.focus = FocusIn::List;
  return KeysOfCommands(shortcuts_, context);
}

// Qt offers each key to shortcuts of menus and controls first. Accepting ShortcutOverride keeps ours from
// them.
bool KeyFilter::eventFilter(QObject* object, QEvent* event) {
  if (!IsKeyEvent(*event) || object != QApplication::focusWidget() || QApplication::activePopupWidget() ||
      QApplication::focusWidget()->window() != &window_)
    return false;
  const auto& key = *static_cast<QKeyEvent*>(event);
  if (event->type() == QEvent::KeyRelease) {
    if (!key.isAutoRepeat()) selecting_.KeyReleased();
    return false;
  }
  if (event->type() == QEvent::KeyPress) return Handle(key);
  const KeyAction action = LookUp(key);
  if (action.what == KeyDo::Pass || action.what == KeyDo::Swallow) return false;
  event->accept();
  return true;
}

KeyAction KeyFilter::LookUp(const QKeyEvent& event) const {
  KeyContext context = Context();
  const QString character = CharacterOfKey(event);
  context.typesLetter = !character.isEmpty() && character[0].isLetter();
  return LookUpKey({VirtualKey(event), HeldKeys(event.modifiers())}, context, shortcuts_);
}

bool KeyFilter::Handle(const QKeyEvent& event) {
  const Side side = ActivePanel();
  const int cursor = Panel(side).rows.Cursor();
  const bool done = CarryOut(LookUp(event), event);
  if (done && OnCursorMoved && Panel(side).rows.Cursor() != cursor) OnCursorMoved(side);
  return done;
}

bool KeyFilter::CarryOut(const KeyAction& action, const QKeyEvent& event) {
  const Modifiers held = HeldKeys(event.modifiers());
  switch (action.what) {
    case KeyDo::Pass:
      return false;
    case KeyDo::TreeExpand:
      ExpandPanelTreeItem(ActivePanel());
      if (action.direction > 0) Active().rows.SetCursor(Active().rows.Cursor() + 1);
      return true;
    case KeyDo::TreeCollapse:
      if (!CollapsePanelTreeItem(ActivePanel()) && action.direction < 0) GoToTreeParent(ActivePanel());
      return true;
    case KeyDo::Swallow:
      return true;
    case KeyDo::Command:
      Run(action, held);
      return true;
    case KeyDo::StartEntry:
      window_.Menu->RunStartEntry(action.command, {});
      return true;
    case KeyDo::Escape:
      Escape();
      return true;
    case KeyDo::Space:
      Space();
      return true;
    case KeyDo::Insert:
      if (Context().focus == FocusIn::List)
        ToggleUnderCursor(Active(), true);
      else
        window_.FocusActivePanel();
      return true;
    case KeyDo::SelectLine:
    case KeyDo::SelectPage:
    case KeyDo::SelectToEnd:
      Select(action);
      return true;
    case KeyDo::Enter:
      letters_.Forget();
      if (window_.CmdLine->currentText().isEmpty()) {
        OpenCursorItem(ActivePanel(), {.modifiers = held});
      } else {
        RunCommandLine(window_, held);
      }
      return true;
    case KeyDo::NameToCommandLine:
      NameToCommandLine(action.direction > 0);
      return true;
    case KeyDo::FocusCommandLine:
      FocusCommandLine(window_);
      return true;
    case KeyDo::LeaveCommandLine:
      LeaveCommandLine(action.direction);
      return true;
    case KeyDo::CommandLineHistory:
      ToggleCommandHistory(window_);
      return true;
    case KeyDo::OtherPanel:
    case KeyDo::QuickViewFocus:
      window_.FocusPanel(Other(ActivePanel()));
      return true;
    case KeyDo::ActivePanel:
      window_.FocusActivePanel();
      return true;
    case KeyDo::OpenMenu:
      OpenMenu(action.direction > 0);
      return true;
    case KeyDo::QuickSearch:
      OpenQuickSearch(CharacterOfKey(event));
      return true;
  }
  return false;
}

void KeyFilter::Run(const KeyAction& action, Modifiers held) {
  if (action.command == cm_Rename) window_.FocusActivePanel();
  ExecuteCommand({.number = action.command, .modifiers = action.byUser ? Modifiers() : held});
}

void KeyFilter::Select(const KeyAction& action) {
  PanelState& panel = Active();
  if (action.what == KeyDo::SelectLine) selecting_.Line(panel, action.direction);
  if (action.what == KeyDo::SelectPage) selecting_.Page(panel, action.direction);
  if (action.what == KeyDo::SelectToEnd) selecting_.ToEnd(panel, action.direction);
}

void KeyFilter::Escape() {
  for (const Side side : kSides) StopCounting(side);
  if (Context().focus != FocusIn::Drives) SetCommandLine(window_, {});
  window_.FocusActivePanel();
}

void KeyFilter::Space() {
  if (!window_.CmdLine->currentText().isEmpty()) return TypeIntoCommandLine(window_, " ");
  CountFolderUnderCursor(ActivePanel());
  ToggleUnderCursor(Active(), CurrentSettings()->spaceMovesDown);
}

void KeyFilter::LeaveCommandLine(int direction) {
  window_.FocusActivePanel();
  if (CurrentSettings()->cmdUpDown) Active().rows.SetCursor(Active().rows.Cursor() + direction);
}

void KeyFilter::NameToCommandLine(bool withPath) {
  const tfileitem* item = Active().CursorItem();
  if (!item) return;
  const std::string line = LineText(*window_.CmdLine);
  const std::string word = EntryForCommandLine(ActivePanel(), item->Name, withPath, line);
  if (const auto longer = AppendToCommandLine(line, word)) return SetCommandLine(window_, *longer);
  const int entry = window_.CmdLine->findText(window_.CmdLine->currentText(), Qt::MatchStartsWith);
  if (entry >= 0) SetCommandLine(window_, LineItem(*window_.CmdLine, entry));
}

// The first menu, or the one of the right panel when that is the active one.
void KeyFilter::OpenMenu(bool ofPanel) {
  const auto menus = window_.menuBar()->actions();
  if (menus.isEmpty()) return;
  QAction* menu = ofPanel && ActivePanel() == kRight ? menus.last() : menus.first();
  window_.menuBar()->setActiveAction(menu);
  if (QMenu* items = menu->menu()) items->setActiveAction(items->actions().value(0));
}

void KeyFilter::OpenQuickSearch(const QString& typed) {
  if (search_->IsOpen()) return search_->Type(typed);
  window_.FocusActivePanel();
  search_->Open(Active(), *window_.Panels[ActivePanel()]->List, typed);
}

void KeyFilter::TypeText(const QString& text) {
  switch (WhereTextGoes(Context())) {
    case TypedTo::CommandLine:
      return TypeIntoCommandLine(window_, FromQt(text));
    case TypedTo::LetterSearch:
      letters_.Type(Active(), FromQt(text), NowMs());
      if (OnCursorMoved) OnCursorMoved(ActivePanel());
      return;
    case TypedTo::SearchWindow:
      return OpenQuickSearch(text);
    case TypedTo::Nowhere:
      return;
  }
}

QLineEdit* KeyFilter::ComposingLine() const {
  return WhereTextGoes(Context()) == TypedTo::CommandLine ? window_.CmdLine->lineEdit() : nullptr;
}
