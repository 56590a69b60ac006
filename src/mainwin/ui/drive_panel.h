// The drive button bar. It reports its clicks; the main window changes the panels.
#pragma once

#include <QButtonGroup>
#include <QWidget>
#include <functional>
#include <string>
#include <string_view>
#include <vector>

#include "foundation/messages.h"
#include "foundation/ui/controls.h"
#include "mainwin/drive_bar.h"

class TDrivePanel : public QWidget {
 public:
  explicit TDrivePanel(QWidget* parent = nullptr);

  // A drive letter in upper case, a digit, "[" network neighbourhood, "\" root, "." parent.
  std::function<void(char drive, const Modifiers& held)> OnDriveClick;
  std::function<void(char drive, const QPoint& global)> OnDriveRightClick;

  void ShowDrives(bool showInfo);  // makes the buttons anew when the drives have changed
  int ArrangeButtons(int width);   // the height that the bar needs
  void SetFlat(bool flat);
  void SetActiveDrive(char drive);  // letter in any case, digit or "\"
  char ActiveDrive() const;         // 0: none
  void SetInfoText(std::string_view text);
  bool IsUnavailableDrive(char letter) const;
  char DriveAtPoint(const QPoint& point) const;  // 0: none

 protected:
  void resizeEvent(QResizeEvent* event) override;
  void changeEvent(QEvent* event) override;
  void paintEvent(QPaintEvent* event) override;

 private:
  void MakeButtons();
  DriveBarParts Parts() const;

  std::vector<DriveButton> drives_;
  std::vector<FlatButton*> buttons_;
  FlatButton *root_, *parent_;
  PaintPanel* info_;
  bool showInfo_ = true, flat_ = true;
};
