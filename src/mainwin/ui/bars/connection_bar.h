// The bar that is shown while a connection is open: transfer mode, a button that ends the connection, and the
// last lines of the log. It reports what the user chooses.
#pragma once

#include <QComboBox>
#include <QLabel>
#include <QWidget>
#include <functional>

#include "foundation/ui/controls/controls.h"
#include "foundation/ui/controls/list_control.h"

class ConnectionBar : public QWidget {
 public:
  explicit ConnectionBar(QWidget* parent);
  ~ConnectionBar() override;

  std::function<void(char mode)> OnMode;  // 'I' binary, 'A' text, 'X' by the masks of the settings
  std::function<void()> OnLeave;          // the choice is made, and the keyboard belongs to the panel again
  std::function<void()> OnDisconnect;
  std::function<void()> OnOpenLog;  // a double click on the log

  void SetCaptions();  // also the mode that the settings name
  void FocusMode() { mode_->setFocus(); }

 protected:
  bool eventFilter(QObject* object, QEvent* event) override;

 private:
  void ShowLog();

  QLabel* modeLabel_;
  QComboBox* mode_;
  FlatButton* disconnect_;
  ListControl* log_;
};
