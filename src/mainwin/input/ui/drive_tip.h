// The tip beside the open list of a drive box: for each drive its label and kind.
#pragma once

#include <QFrame>
#include <QTimer>

class DriveBox;

class TDriveTip : public QFrame {
 public:
  explicit TDriveTip(DriveBox& box);  // belongs to the box, and comes and goes with its list

 protected:
  bool eventFilter(QObject* object, QEvent* event) override;
  void paintEvent(QPaintEvent* event) override;

 private:
  void ShowDriveTip();

  DriveBox& box_;
  QStringList texts_;
  QTimer delay_;
};
