// Takes files and addresses that other programs drop on the panels. The answer comes at once and always says
// "copied", so that the other program deletes nothing; the copying follows, one drop after the other. What is
// to be moved, Zarvane deletes itself.
#pragma once

#include <QObject>
#include <QTimer>
#include <deque>
#include <vector>

#include "fileops/shell/uri_list.h"
#include "foundation/files/work_folder.h"
#include "mainwin/dragging/ui/drop_signs.h"

class QDropEvent;
class TZARVANE;

class DropTarget : public QObject {
 public:
  explicit DropTarget(TZARVANE& window);

 protected:
  bool eventFilter(QObject* object, QEvent* event) override;

 private:
  struct Drop {
    shell::Carried carried;
    std::optional<Side> source;  // the panel it comes from; none for other programs
    DropSpot spot;
    OperationKind operation;
    bool mayMove, rightButton;
    WorkFolder arriving = {};  // where the source writes files that had no path
  };
  Drop Aim(Side side, const QDropEvent& event) const;
  static std::optional<DropAction> Decide(const Drop& drop, OperationKind operation);
  void Follow(Side side, QDropEvent& event);
  void Take(Side side, QDropEvent& event);
  void WorkOff();
  void Run(Drop drop);

  TZARVANE& window_;
  DropMark mark_;
  std::deque<Drop> waiting_;
  std::vector<WorkFolder> arrived_;  // until the program ends, since copying may go on in the background
  QTimer timer_;
  bool rightButton_ = false;
};
