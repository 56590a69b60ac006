#include "foundation/ui/gui_host.h"

#include <QApplication>
#include <QPointer>
#include <QThread>
#include <QWidget>
#include <utility>

#include "foundation/ui/dialog.h"
#include "foundation/ui/dialogs/drive_dialogs.h"
#include "foundation/ui/dialogs/input_dialogs.h"
#include "foundation/ui/dialogs/progress_window.h"
#include "foundation/ui/message_box.h"

struct GuiHost::Place {
  QPointer<QWidget> window;
  std::shared_ptr<Progress> progress;

  QWidget* Now() const {
    QWidget* shown = progress ? WindowOf(*progress) : nullptr;
    return shown ? shown : window.data();
  }
};

namespace {

bool InGuiThread() {
  return QThread::currentThread() == qApp->thread();
}

}  // namespace

GuiHost::GuiHost(QWidget* window, std::shared_ptr<Progress> progress)
    : place_(std::make_shared<Place>(Place{window, std::move(progress)})) {}
GuiHost::~GuiHost() = default;

// Shows a worker's question and waits in the worker's thread. The dialog runs no event loop of its own
// (exec), so its end releases this worker at once, whatever other dialogs are open.
int GuiHost::Show(std::function<Dialog*()> make) {
  if (AnsweringWithCancel()) return kCancel;
  if (InGuiThread()) {
    std::unique_ptr<Dialog> dialog(make());
    return ShowFormModal(*dialog, place_->Now());
  }
  auto answer = std::make_shared<PendingAnswer>();
  auto show = [make = std::move(make), place = place_, answer] {
    try {
      ShowFormLater(make(), place->Now(), [answer](int result) { answer->Give(result); });
    } catch (...) {
      answer->Give(kCancel);
      throw;
    }
  };
  QMetaObject::invokeMethod(qApp, std::move(show), Qt::QueuedConnection);
  return static_cast<int>(answer->Wait(kCancel));
}

int GuiHost::Ask(const Question& question) {
  return Show([question, topic = help] {
    Dialog* dialog = question.drives.empty() ? MakeExtMsgBox(question)
                                             : MakeDriveDialog(question.drives, question.proposedDrive);
    dialog->SetHelp(topic);
    return dialog;
  });
}

int GuiHost::Box(const BoxText& box) {
  int answer = Show([box, topic = help] {
    Dialog* dialog = MakeBox(box);
    dialog->SetHelp(topic);
    return dialog;
  });
  return answer == kCancel ? CancelAnswer(box.buttons) : answer;
}

int GuiHost::AskText(TextQuestion& question) {
  auto typed = std::make_shared<std::string>();
  int answer = Show([question, typed] { return MakeInputDialog(question, typed); });
  if (answer == kOk) question.text = *typed;
  return answer;
}

void GuiHost::Tell(Message message) {
  PostToMainWindow(std::move(message));
}

void GuiHost::Beep(BeepKind) {
  QMetaObject::invokeMethod(
      qApp, [] { QApplication::beep(); }, Qt::QueuedConnection);
}
