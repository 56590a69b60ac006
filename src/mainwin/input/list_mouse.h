// What the mouse does in both file lists. The window passes on each press, move and release; ListMouse
// selects and moves the cursor in the PanelState, and its answer says what the window has to do:
//
//   Do(mouse.Press(button, at));
//   timer.start(mouse.Wait(now));  // then Do(mouse.Tick(now))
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
  std::int64_t time = 0;   // milliseconds
  bool onTreeBox = false;  // on the box that expands a row
  bool onIcon = false;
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
  MouseDo DoubleClick(const ListPointer& at);  // in place of the second press

  // Milliseconds until Tick has something to do; -1: nothing waits.
  int Wait(std::int64_t now) const;
  MouseDo Tick(std::int64_t now);

  void DragEnded() { lastClick_ = -1; }
  void CursorMoved(Side side);  // by a key
  void ListLeft();              // the list lost the keyboard
  // A menu has closed, or a list got the keyboard. A click that did this opens no entry in single click mode.
  void ClickIsUsed(std::int64_t now) { clickUsed_ = now; }
  const ListPointer& MenuPoint() const { return rightPoint_; }

 private:
  // DownOnSelected: the pressed entry was selected. That changes only at the release, so that it can be
  // dragged together with the others.
  enum class Left { Up, Down, DownOnSelected };
  // The last two select and deselect the entries that the pointer passes.
  enum class Right { Up, Down, Selecting, Deselecting };

  void PressEntry(PanelState& panel, int row, const ListPointer& at);
  void FinishSelecting(PanelState& panel, const Modifiers& held);
  MouseDo Open(const ListPointer& at);
  bool StartsDrag(const ListPointer& at);
  void PressRight(const ListPointer& at);
  bool SelectsPassed() const { return right_ == Right::Selecting || right_ == Right::Deselecting; }
  void SelectPassed(const ListPointer& at);
  bool Scroll(PanelState& panel, const ListPointer& at);
  void Hover(const ListPointer& at);
  bool MayRename(const PanelState& panel, const ListPointer& at) const;

  Left left_ = Left::Up;
  ListPointer leftPoint_;   // of the last press
  int lastClick_ = -1;      // the cursor's row after the last click or key: a slow second click renames it
  bool selectNew_ = true;   // whether a range with Shift selects or deselects
  bool opensOnUp_ = false;  // single click mode: the release opens the entry
  bool openedByClick_ = false;  // ... and has done so: the second press of a double click is ignored
  ListPointer hover_;           // where the pointer last moved the cursor in single click mode

  Right right_ = Right::Up;
  ListPointer rightPoint_;  // of the last press, or of the release that opens the menu
  int lastPassed_ = 0;      // the row up to which the right button has selected
  ListPointer outside_;     // where it is held outside of the list, which scrolls meanwhile

  std::int64_t clickUsed_ = -1'000'000;
  std::int64_t renameAt_ = -1, menuAt_ = -1, scrollAt_ = -1;  // -1: does not wait
};
