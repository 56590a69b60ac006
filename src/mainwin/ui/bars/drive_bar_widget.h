// The drive button bar. It reports its clicks; the main window changes the panels.
#pragma once

#include <QWidget>
#include <functional>
#include <string_view>
#include <vector>

#include "foundation/ui/controls/controls.h"
#include "foundation/work/messages.h"
#include "mainwin/drive_bar_layout.h"

class TDrivePanel : public QWidget {
 public:
  explicit TDrivePanel(QWidget* parent = nullptr);

  // A drive letter in lower case, the digit of a connection, "[" network, "\" root, "." parent.
  std::function<void(char drive, const Modifiers& held)> OnDriveClick;
  std::function<void(char drive, const QPoint& global)> OnDriveRightClick;  // letters and digits only

  // Makes the buttons anew when the drives are others than those shown. `showInfo`: with root and parent
  // button and the field for the free space.
  void ShowDrives(bool showInfo);
  int ArrangeButtons(int width);  // the height that the bar needs
  void SetFlat(bool flat);
  void SetActiveDrive(char drive);  // letter in any case, digit or "\"
  void SetInfoText(std::string_view text) { info_->SetText(text); }
  // The drive under the pointer while something is dragged over the bar, 0: none. Its button lights up.
  char DriveAtPoint(const QPoint& point);

 protected:
  void resizeEvent(QResizeEvent* event) override;
  void changeEvent(QEvent* event) override;
  void paintEvent(QPaintEvent* event) override;
  bool eventFilter(QObject* object, QEvent* event) override;

 private:
  void MakeButtons();
  FlatButton* MakeButton(const QString& text, char drive);
  void Report(std::function<void()> click);
  DriveBarParts Parts() const;

  std::vector<DriveButton> drives_;
  std::vector<FlatButton*> buttons_;
  FlatButton *root_, *parent_;
  PaintPanel* info_;
  char active_ = 0;
  bool showInfo_ = true, flat_ = true;
};
