// Connects the mouse and the controls of both panels with what they do: lists with ListMouse, headers with
// sorting, buttons and drive boxes with navigation.
#pragma once

#include <QObject>
#include <QTimer>
#include <functional>

#include "mainwin/input/list_mouse.h"
#include "panels/model/side.h"

class QMouseEvent;
class TZARVANE;

class PanelEvents : public QObject {
 public:
  explicit PanelEvents(TZARVANE& window);

  // Drags the selected entries of a panel, else the one under the cursor, and returns when the drag has
  // ended.
  std::function<void(Side side, bool rightButton)> OnDrag;

  void CursorMoved(Side side);
  void PopupClosed();  // call it after a menu: the click that closed it opens no entry
  void DropDownDrives(Side side);

 protected:
  bool eventFilter(QObject* object, QEvent* event) override;

 private:
  void Connect(Side side);
  ListPointer At(Side side, const QMouseEvent& event) const;
  void Do(MouseDo what, const ListPointer& at);
  void Arm();  // starts the timer for ListMouse::Tick
  void ChooseDrive(Side side);

  TZARVANE& window_;
  ListMouse mouse_;
  QTimer timer_;
};
