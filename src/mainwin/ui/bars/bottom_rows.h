// The two rows below the panels: the command line behind the folder that it works in, and a button for each
// function key.
#pragma once

#include <QLineEdit>
#include <array>
#include <functional>

#include "foundation/ui/controls/controls.h"
#include "mainwin/layout.h"

class BottomRows : public PaintPanel {
 public:
  BottomRows();

  PaintPanel* const CurDir;
  ComboBox* const CmdLine;
  std::function<void()> OnTyping;  // the command line got or lost text or the keyboard

  void Show(const LayoutSwitches& layout);
  void Place(const Frame& frame, bool commandLine);
  void SetCaptions();
  int RowHeight() const { return CmdLine->sizeHint().height(); }
  bool Typing() const { return CmdLine->lineEdit()->hasFocus() || !CmdLine->currentText().isEmpty(); }

 protected:
  bool eventFilter(QObject* object, QEvent* event) override;

 private:
  void PaintLines(QPainter& painter) const;  // between the buttons

  std::array<FlatButton*, kKeyButtons> keys_;
  bool lines_ = true;
};
