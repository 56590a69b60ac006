// Mouse and controls of both panels: passes them to the rules and carries the answers out.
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

  // Drags the selected entries of a panel, else the one under the cursor, and returns at the end. Without it
  // nothing is dragged.
  std::function<void(Side side, bool rightButton)> OnDrag;

  void CursorMoved(Side side);
  void PopupClosed();  // a menu of the window: the next click does not count as one on a path
  void DropDownDrives(Side side);

 protected:
  bool eventFilter(QObject* object, QEvent* event) override;

 private:
  void Connect(Side side);
  ListPointer At(Side side, const QMouseEvent& event) const;
  void Do(MouseDo what, const ListPointer& at);
  void Arm();  // the timer for what the mouse rules wait for
  void ChooseDrive(Side side);

  TZARVANE& window_;
  ListMouse mouse_;
  QTimer timer_;
};
