// How the worker of one operation reaches the user: its questions stand over the window of that operation.
#pragma once

#include <functional>
#include <memory>

#include "foundation/work/operation_host.h"
#include "foundation/work/progress.h"

class Dialog;
class QWidget;

// Made in the GUI thread, used by any. With a Progress, questions stand over the window that shows it at that
// moment (dialog or background window), else over `window`.
class GuiHost : public OperationHost {
 public:
  explicit GuiHost(QWidget* window, std::shared_ptr<Progress> progress = nullptr);
  ~GuiHost() override;

  int Ask(const Question& question) override;
  int Box(const BoxText& box) override;
  int AskText(TextQuestion& question) override;
  void Tell(Message message) override;
  void Beep(BeepKind kind) override;

  int help = 0;  // the topic that F1 shows in its questions; 0: that of the window below them

 private:
  struct Place;
  int Show(std::function<Dialog*()> make);
  std::shared_ptr<Place> place_;
};
