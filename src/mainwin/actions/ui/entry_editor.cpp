#include "mainwin/actions/ui/entry_editor.h"

#include <QApplication>
#include <QKeyEvent>
#include <algorithm>

#include "commands/commands.h"
#include "foundation/settings.h"
#include "foundation/text/path_text.h"
#include "foundation/ui/await.h"
#include "mainwin/actions/rename_entry.h"
#include "mainwin/ui/main_window.h"
#include "panels/load.h"
#include "panels/model/shell_place.h"

namespace {

constexpr int kLeastCharacters = 14;

// The keys that leave the editor for another entry.
int KeyFor(LeaveReason reason) {
  switch (reason) {
    case LeaveReason::PageUp:
      return Qt::Key_PageUp;
    case LeaveReason::PageDown:
      return Qt::Key_PageDown;
    case LeaveReason::CtrlHome:
      return Qt::Key_Home;
    case LeaveReason::CtrlEnd:
      return Qt::Key_End;
    default:
      return 0;
  }
}

// Over name and extension. In the full view the size stays visible, unless that leaves too little room.
QRect PlaceOf(const PanelWidget& panel, const PanelState& state) {
  constexpr int kFrame = 3;
  const Rect row = state.rows.RowRect(state.rows.Cursor());
  const int left = panel.TextStart() - kFrame, least = kLeastCharacters * panel.CharWidth();
  int end = state.view == PanelView::Full ? panel.NameEnd(state.rows.Cursor()) + kFrame : row.width;
  if (end - left < least || end > row.width) end = std::max(row.width, left + least);
  return {row.x + left, row.y, end - left, row.height};
}

}  // namespace

EntryEditor::EntryEditor(TZARVANE& window)
    : window_(window),
      editors_{new InEdit(window.Panels[kRight]->List->viewport()),
               new InEdit(window.Panels[kLeft]->List->viewport())} {
  for (const Side side : kSides) {
    editors_[side]->setStyleSheet("border: 1px solid palette(highlight)");
    editors_[side]->OnGoingOff = [this, side](LeaveReason reason, const std::string& text) {
      return Leave(side, reason, text);
    };
    window.Panels[side]->OnList.Add([this, side] {
      if (editors_[side]->Editing() && RowOf(Panel(side)) != row_) editors_[side]->Cancel();
    });
  }
}

EntryEditor::Row EntryEditor::RowOf(const PanelState& panel) {
  return {panel.listNumber, panel.rows.Cursor(), panel.rows.Top()};
}

void EntryEditor::Open(Side side) {
  const PanelState& panel = Panel(side);
  const tfileitem* item = panel.CursorItem();
  if (!item) return PanelHost().Beep(BeepKind::Default);
  if (item->IsParent()) return ExecuteCommand({.number = cm_ChangePath});
  const PlaceKind kind = panel.location.Kind();
  const bool onDesktop =
      (item->Flags & flag::kHasPath) && ShellNameOf(panel.location) == shell_folder::kDesktop;
  if ((kind == PlaceKind::Shell && !onDesktop) || (kind == PlaceKind::Archive && !IsZip(panel.location)))
    return ShowNotSupported(PanelHost());
  const PanelWidget& widget = *window_.Panels[side];
  InEdit& editor = *editors_[side];
  editor.setFont(widget.List->font());
  editor.setPalette(widget.List->palette());
  row_ = RowOf(panel);
  const std::string path = PathOfEntry(panel, *item);
  seen_ = LookAtFolders(
      {.folder = std::string(FolderOf(path)), .entries = {{.Name = std::string(NameOf(path))}}, .rows = {}});
  editor.Open(PlaceOf(widget, panel), item->LastPart());
  const qsizetype dot = editor.text().lastIndexOf('.');
  if (CurrentSettings()->renameSelOnlyName && !item->IsDir() && dot > 0)
    editor.setSelection(0, static_cast<int>(dot));
}

bool EntryEditor::Leave(Side side, LeaveReason reason, const std::string& text) {
  if (IsArrow(reason)) return false;
  if (reason == LeaveReason::Enter) {
    if (text.find_first_not_of(' ') == text.npos)
      PanelHost().Beep(BeepKind::Error);
    else if (text != Panel(side).CursorItem()->LastPart())
      RenameCursorEntry(side, text, Await(&window_, [this](Progress&) { return seen_.get(); }));
  }
  if (reason != LeaveReason::Focus) window_.FocusPanel(side);
  if (const int key = KeyFor(reason))
    QApplication::postEvent(window_.Panels[side]->List, new QKeyEvent(QEvent::KeyPress, key, Qt::NoModifier));
  return true;
}
