// The mouse in both file lists: selects, moves the cursor and says what else has to happen. It is told of
// every press, move and release, and asked again when Wait() is over; it works on the panels and needs no
// window.
//
// Two ways of selecting: with the setting useRightButton the right button selects and, held still, opens the
// menu; without it the left button selects as in other programs and the right one opens the menu.
#pragma once

#include <cstdint>

#include "foundation/controls/key_state.h"
#include "panels/model/panel_state.h"
#include "platform/files/changing.h"

struct ListPointer {
  Side side = kLeft;
  int x = 0, y = 0;  // in the list
  Modifiers held = {};
  std::int64_t time = 0;  // milliseconds
  bool onTreeBox = false, onIcon = false;
};

enum class MouseDo {
  Nothing,
  Open,        // the entry under the cursor
  Properties,  // of it
  Drag,        // the selected entries, else the one under the cursor; then comes DragEnded
  RightDrag,   // the same with the right button
  Rename,      // the entry under the cursor, in place
  Menu,        // of the entry under the pointer, or of the folder where there is none
  ToggleBranch,
};

class ListMouse {
 public:
  // The window focuses the list at each press, before it calls this.
  MouseDo Press(MouseButton button, const ListPointer& at);
  MouseDo Release(MouseButton button, const ListPointer& at);
  MouseDo Move(const ListPointer& at, bool buttonHeld);
  MouseDo DoubleClick(const ListPointer& at);

  // Milliseconds until Tick has something to do; -1: nothing waits.
  int Wait(std::int64_t now) const;
  MouseDo Tick(std::int64_t now);

  void DragEnded();
  void CursorMoved(Side side);  // by a key
  void ListLeft();              // the list lost the keyboard
  void PopupClosed(std::int64_t now) { popupClosed_ = now; }
  const ListPointer& MenuPoint() const { return right_; }

 private:
  enum class RightWay { None, Select, Deselect };
  void PressEntry(PanelState& panel, int row, const ListPointer& at);
  void FinishSelecting(PanelState& panel, const Modifiers& held);
  bool StartsDrag(const ListPointer& at);
  void PressRight(const ListPointer& at);
  void SelectOnWay(const ListPointer& at);
  bool Scroll(PanelState& panel, const ListPointer& at);
  void Hover(const ListPointer& at);
  bool MayRename(const PanelState& panel, const ListPointer& at) const;

  ListPointer down_, right_, hover_, outside_;
  int lastClick_ = -1;        // the entry that was the cursor after the last click or key
  bool selectNew_ = true;     // what a range with Shift does
  bool tracking_ = false;     // the left button went down and may begin a drag
  bool keepUntilUp_ = false;  // a selected entry was pressed: it may be dragged with the others
  bool singleClick_ = false;  // the press may open the entry
  bool dragging_ = false, rightDown_ = false;
  RightWay rightWay_ = RightWay::None;
  int rightLast_ = 0;
  std::int64_t popupClosed_ = -1'000'000, renameAt_ = -1, menuAt_ = -1, scrollAt_ = -1;
};
