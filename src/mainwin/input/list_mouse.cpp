#include "mainwin/input/list_mouse.h"

#include <algorithm>
#include <cstdlib>

#include "foundation/settings.h"
#include "panels/model/location.h"

namespace {

constexpr int kStill = 5;  // pixels that a resting hand may move
constexpr int kDragTime = 125, kRenameTime = 500, kHoldTime = 500, kMenuTime = 50, kScrollTime = 80,
              kAfterPopup = 300;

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
  down_ = at;
  tracking_ = true;
  singleClick_ = keepUntilUp_ = false;
  const int row = RowAt(panel, at);
  if (row < 0) return MouseDo::Nothing;
  PressEntry(panel, row, at);
  singleClick_ = at.time - popupClosed_ > kAfterPopup;
  panel.rows.SetCursorPartly(row);
  if (panel.view != PanelView::Tree || !at.onTreeBox) return MouseDo::Nothing;
  lastClick_ = -1;
  return MouseDo::ToggleBranch;
}

void ListMouse::PressEntry(PanelState& panel, int row, const ListPointer& at) {
  const bool rightSelects = CurrentSettings()->useRightButton;
  if (panel.Has(row)) {
    keepUntilUp_ = !rightSelects || at.held.ctrl;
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
  tracking_ = false;
  if (!std::exchange(keepUntilUp_, false) || !panel.CursorItem()) return;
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
    const bool wasDown = std::exchange(rightDown_, false);
    rightWay_ = RightWay::None;
    scrollAt_ = -1;
    if (menuWaits || !wasDown || CurrentSettings()->useRightButton) return MouseDo::Nothing;
    right_ = at;
    menuAt_ = at.time + kMenuTime;
    return MouseDo::Nothing;
  }
  if (button != MouseButton::Left) return MouseDo::Nothing;
  if (tracking_) FinishSelecting(panel, at.held);
  const bool open = std::exchange(singleClick_, false) && CurrentSettings()->singleClickStart;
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
  const bool opens = open && !dragging_ && Near(at, down_, kStill) && !at.onTreeBox && RowAt(panel, at) >= 0;
  return opens ? DoubleClick(at) : MouseDo::Nothing;
}

MouseDo ListMouse::DoubleClick(const ListPointer& at) {
  renameAt_ = lastClick_ = -1;
  tracking_ = singleClick_ = false;
  if (RowAt(Panel(at.side), at) < 0) return MouseDo::Nothing;
  return at.held.alt && !at.held.ctrl ? MouseDo::Properties : MouseDo::Open;
}

// Moving

bool ListMouse::StartsDrag(const ListPointer& at) {
  const int far = Panel(at.side).rows.RowHeight() / 2;
  if (Near(at, down_, far + 1) || at.time - down_.time < kDragTime) return false;
  tracking_ = keepUntilUp_ = singleClick_ = false;
  renameAt_ = lastClick_ = -1;
  return true;
}

MouseDo ListMouse::Move(const ListPointer& at, bool buttonHeld) {
  PanelState& panel = Panel(at.side);
  const bool rightMoved = rightDown_ && !Near(at, right_, kStill);
  if (rightMoved) menuAt_ = -1;
  if (!buttonHeld) tracking_ = false;
  if (tracking_) {
    if (!StartsDrag(at) || !SomethingToDrag(panel)) return MouseDo::Nothing;
    dragging_ = true;
    rightDown_ = false;
    rightWay_ = RightWay::None;
    return MouseDo::Drag;
  }
  if (rightMoved && !CurrentSettings()->useRightButton && !panel.location.IsArchive() &&
      SomethingToDrag(panel)) {
    rightDown_ = false;
    dragging_ = true;
    return MouseDo::RightDrag;
  }
  if (rightWay_ != RightWay::None) SelectOnWay(at);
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

void ListMouse::DragEnded() {
  dragging_ = false;
  lastClick_ = -1;
}

// Right button

void ListMouse::PressRight(const ListPointer& at) {
  PanelState& panel = Panel(at.side);
  const int row = RowAt(panel, at);
  rightDown_ = true;
  right_ = at;
  renameAt_ = menuAt_ = -1;
  if (CurrentSettings()->useRightButton) {
    menuAt_ = at.time + kHoldTime;
    if (row < 0) return;
    selectNew_ = !panel.Has(row);
    rightWay_ = selectNew_ ? RightWay::Select : RightWay::Deselect;
    panel.Set(row, row, selectNew_);
    rightLast_ = row;
  } else {
    if (row < 0) return;
    if (!panel.Has(row)) panel.SetAll(false);
    selectNew_ = true;
  }
  panel.lastCursor = row;
  panel.rows.SetCursorPartly(row);
}

// Selects from the entry where the button was last seen to the one where it is now, and scrolls while it is
// held outside.
void ListMouse::SelectOnWay(const ListPointer& at) {
  PanelState& panel = Panel(at.side);
  const bool scrolls = Scroll(panel, at);
  int row = RowAt(panel, at);
  if (row < 0 && scrolls) row = at.x < 0 || at.y < 0 ? panel.rows.Top() : panel.rows.LastVisible();
  if (row < 0 && panel.view != PanelView::Brief && at.y >= 0) row = panel.List().Count() - 1;
  scrollAt_ = scrolls ? at.time + kScrollTime : -1;
  outside_ = at;
  if (row < 0 || row == rightLast_) return;
  panel.Set(rightLast_, row, rightWay_ == RightWay::Select);
  rightLast_ = panel.lastCursor = row;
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
    SelectOnWay(at);
  }
  if (due(menuAt_)) {
    // The press has turned the selection of the entry that the menu is about. It stays selected beside
    // others: the menu is about all of them.
    PanelState& panel = Panel(right_.side);
    const bool others = panel.SelectedCount() > (rightWay_ == RightWay::Select);
    if (rightWay_ != RightWay::None)
      panel.Set(rightLast_, rightLast_, rightWay_ == RightWay::Deselect || others);
    rightWay_ = RightWay::None;
    rightDown_ = false;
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
