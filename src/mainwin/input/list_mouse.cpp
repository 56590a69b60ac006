#include "mainwin/input/list_mouse.h"

#include <algorithm>
#include <cstdlib>

#include "foundation/settings.h"
#include "panels/model/location.h"

namespace {

constexpr int kStill = 5;  // pixels that a resting hand may move
constexpr int kDragTime = 125, kRenameTime = 500, kHoldTime = 500, kMenuTime = 50, kScrollTime = 80,
              kUsesClick = 300;

bool Near(const ListPointer& a, const ListPointer& b, int pixels) {
  return std::abs(a.x - b.x) < pixels && std::abs(a.y - b.y) < pixels;
}

int RowAt(const PanelState& panel, const ListPointer& at) {
  return panel.rows.RowAt(at.x, at.y);
}

bool SomethingToDrag(const PanelState& panel) {
  return panel.SelectedCount() > 0 || (panel.CursorItem() && !panel.CursorItem()->IsParent());
}

}  // namespace

// Left button

MouseDo ListMouse::Press(MouseButton button, const ListPointer& at) {
  if (button == MouseButton::Right) PressRight(at);
  if (button != MouseButton::Left) return MouseDo::Nothing;
  PanelState& panel = Panel(at.side);
  leftPoint_ = at;
  left_ = Left::Down;
  opensOnUp_ = openedByClick_ = false;
  const int row = RowAt(panel, at);
  if (row < 0) return MouseDo::Nothing;
  PressEntry(panel, row, at);
  opensOnUp_ = CurrentSettings()->singleClickStart && at.time - clickUsed_ > kUsesClick;
  panel.rows.SetCursorPartly(row);
  if (panel.view != PanelView::Tree || !at.onTreeBox) return MouseDo::Nothing;
  lastClick_ = -1;
  return MouseDo::ToggleBranch;
}

void ListMouse::PressEntry(PanelState& panel, int row, const ListPointer& at) {
  const bool rightSelects = CurrentSettings()->useRightButton;
  if (panel.Has(row)) {
    if (!rightSelects || at.held.ctrl) left_ = Left::DownOnSelected;
    return;
  }
  const int cursor = panel.rows.Cursor();
  if (!rightSelects && !at.held.ctrl) panel.SetAll(false);
  if (at.held.shift && panel.IsValidPanelItem(panel.lastCursor)) {
    panel.Set(panel.lastCursor, row, true);
    return;
  }
  panel.lastCursor = row;
  selectNew_ = true;
  if (!at.held.ctrl) return;
  panel.Set(row, row, true);
  if (panel.SelectedCount() == 1 && panel.Has(row)) panel.Set(cursor, cursor, true);
}

void ListMouse::FinishSelecting(PanelState& panel, const Modifiers& held) {
  if (std::exchange(left_, Left::Up) != Left::DownOnSelected || !panel.CursorItem()) return;
  const int row = panel.rows.Cursor();
  if (!held.ctrl) panel.SetAll(false);
  if (held.shift && panel.IsValidPanelItem(panel.lastCursor)) {
    panel.Set(panel.lastCursor, row, selectNew_);
    return;
  }
  panel.lastCursor = row;
  selectNew_ = !held.ctrl;
  panel.Set(row, row, selectNew_);
}

bool ListMouse::MayRename(const PanelState& panel, const ListPointer& at) const {
  const int row = RowAt(panel, at);
  return CurrentSettings()->inplaceRename && renameAt_ < 0 && row >= 0 && row == lastClick_ &&
         row == panel.rows.Cursor() && !panel.List()[row].IsParent() && !at.onIcon;
}

MouseDo ListMouse::Release(MouseButton button, const ListPointer& at) {
  PanelState& panel = Panel(at.side);
  if (button == MouseButton::Right) {
    const bool menuWaits = std::exchange(menuAt_, -1) >= 0;
    const bool wasDown = std::exchange(right_, Right::Up) != Right::Up;
    scrollAt_ = -1;
    if (menuWaits || !wasDown || CurrentSettings()->useRightButton) return MouseDo::Nothing;
    rightPoint_ = at;
    menuAt_ = at.time + kMenuTime;
    return MouseDo::Nothing;
  }
  if (button != MouseButton::Left) return MouseDo::Nothing;
  FinishSelecting(panel, at.held);
  const bool open = std::exchange(opensOnUp_, false);
  if (at.held.ctrl || at.held.shift || at.side != ActivePanel()) {
    lastClick_ = -1;
    return MouseDo::Nothing;
  }
  if (panel.location.IsArchive() && !IsZip(panel.location)) {
    lastClick_ = -1;
  } else {
    if (MayRename(panel, at)) renameAt_ = at.time + kRenameTime;
    lastClick_ = panel.rows.Cursor();
  }
  openedByClick_ = open && Near(at, leftPoint_, kStill) && !at.onTreeBox && RowAt(panel, at) >= 0;
  return openedByClick_ ? Open(at) : MouseDo::Nothing;
}

MouseDo ListMouse::DoubleClick(const ListPointer& at) {
  return std::exchange(openedByClick_, false) ? MouseDo::Nothing : Open(at);
}

MouseDo ListMouse::Open(const ListPointer& at) {
  renameAt_ = lastClick_ = -1;
  left_ = Left::Up;
  if (RowAt(Panel(at.side), at) < 0) return MouseDo::Nothing;
  return at.held.alt && !at.held.ctrl ? MouseDo::Properties : MouseDo::Open;
}

// Moving

bool ListMouse::StartsDrag(const ListPointer& at) {
  const int far = Panel(at.side).rows.RowHeight() / 2;
  if (Near(at, leftPoint_, far + 1) || at.time - leftPoint_.time < kDragTime) return false;
  left_ = Left::Up;
  opensOnUp_ = false;
  renameAt_ = lastClick_ = -1;
  return true;
}

MouseDo ListMouse::Move(const ListPointer& at, bool buttonHeld) {
  PanelState& panel = Panel(at.side);
  const bool rightMoved = right_ != Right::Up && !Near(at, rightPoint_, kStill);
  if (rightMoved) menuAt_ = -1;
  if (!buttonHeld) left_ = Left::Up;
  if (left_ != Left::Up) {
    if (!StartsDrag(at) || !SomethingToDrag(panel)) return MouseDo::Nothing;
    right_ = Right::Up;
    return MouseDo::Drag;
  }
  if (rightMoved && !CurrentSettings()->useRightButton && !panel.location.IsArchive() &&
      SomethingToDrag(panel)) {
    right_ = Right::Up;
    return MouseDo::RightDrag;
  }
  if (SelectsPassed()) SelectPassed(at);
  if (!buttonHeld && at.held.None()) Hover(at);
  return MouseDo::Nothing;
}

void ListMouse::Hover(const ListPointer& at) {
  if (!CurrentSettings()->singleClickStart || at.side != ActivePanel() || Near(at, hover_, 1)) return;
  hover_ = at;
  PanelState& panel = Panel(at.side);
  const int row = RowAt(panel, at);
  if (row < 0 || row == panel.rows.Cursor()) return;
  panel.rows.SetCursorPartly(row);
  panel.lastCursor = row;
  selectNew_ = !panel.Has(row);
}

// Right button

void ListMouse::PressRight(const ListPointer& at) {
  PanelState& panel = Panel(at.side);
  const int row = RowAt(panel, at);
  right_ = Right::Down;
  rightPoint_ = at;
  renameAt_ = menuAt_ = -1;
  if (CurrentSettings()->useRightButton) {
    menuAt_ = at.time + kHoldTime;
    if (row < 0) return;
    selectNew_ = !panel.Has(row);
    right_ = selectNew_ ? Right::Selecting : Right::Deselecting;
    panel.Set(row, row, selectNew_);
    lastPassed_ = row;
  } else {
    if (row < 0) return;
    if (!panel.Has(row)) panel.SetAll(false);
    selectNew_ = true;
  }
  panel.lastCursor = row;
  panel.rows.SetCursorPartly(row);
}

// Selects the entries between the last call's pointer and this one's, and scrolls while the button is held
// outside of the list.
void ListMouse::SelectPassed(const ListPointer& at) {
  PanelState& panel = Panel(at.side);
  const bool scrolls = Scroll(panel, at);
  int row = RowAt(panel, at);
  if (row < 0 && scrolls) row = at.x < 0 || at.y < 0 ? panel.rows.Top() : panel.rows.LastVisible();
  if (row < 0 && panel.view != PanelView::Brief && at.y >= 0) row = panel.List().Count() - 1;
  scrollAt_ = scrolls ? at.time + kScrollTime : -1;
  outside_ = at;
  if (row < 0 || row == lastPassed_) return;
  panel.Set(lastPassed_, row, right_ == Right::Selecting);
  lastPassed_ = panel.lastCursor = row;
  panel.rows.SetCursorPartly(row);
}

bool ListMouse::Scroll(PanelState& panel, const ListPointer& at) {
  ListState& rows = panel.rows;
  const int top = rows.Top();
  if (panel.view == PanelView::Brief) {
    if (at.x >= 0 && at.x < rows.Width()) return false;
    rows.SetTop(top + (at.x < 0 ? -rows.RowsPerColumn() : rows.RowsPerColumn()));
  } else {
    if (at.y >= 0 && at.y < rows.Height()) return false;
    const int beyond = at.y < 0 ? -at.y : at.y - rows.Height();
    const int step = beyond < 2 * rows.RowHeight() ? 1 : rows.RowsPerColumn();
    rows.SetTop(top + (at.y < 0 ? -step : step));
  }
  return rows.Top() != top;
}

// What waits

int ListMouse::Wait(std::int64_t now) const {
  std::int64_t next = -1;
  for (const std::int64_t at : {renameAt_, menuAt_, scrollAt_})
    if (at >= 0 && (next < 0 || at < next)) next = at;
  return next < 0 ? -1 : static_cast<int>(std::max<std::int64_t>(next - now, 0));
}

MouseDo ListMouse::Tick(std::int64_t now) {
  const auto due = [now](std::int64_t& at) { return at >= 0 && at <= now && (at = -1, true); };
  if (due(scrollAt_)) {
    ListPointer at = outside_;
    at.time = now;
    SelectPassed(at);
  }
  if (due(menuAt_)) {
    // The press has turned the entry's selection around, which is undone now. Beside other selected entries
    // it is selected in any case: the menu is about all of them.
    PanelState& panel = Panel(rightPoint_.side);
    const bool others = panel.SelectedCount() > (right_ == Right::Selecting);
    if (SelectsPassed()) panel.Set(lastPassed_, lastPassed_, right_ == Right::Deselecting || others);
    right_ = Right::Up;
    return MouseDo::Menu;
  }
  return due(renameAt_) ? MouseDo::Rename : MouseDo::Nothing;
}

void ListMouse::CursorMoved(Side side) {
  lastClick_ = Panel(side).lastCursor = Panel(side).rows.Cursor();
  renameAt_ = -1;
}

void ListMouse::ListLeft() {
  renameAt_ = lastClick_ = -1;
}
