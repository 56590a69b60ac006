#include "mainwin/ui/end_program.h"

#include <QSessionManager>
#include <chrono>
#include <string>
#include <thread>

#include "commands/closing.h"
#include "foundation/files/work_folder.h"
#include "foundation/text_ids.h"
#include "foundation/texts.h"
#include "foundation/ui/application.h"
#include "foundation/ui/dialog.h"
#include "foundation/ui/message_box.h"
#include "panels/load.h"
#include "platform/process/instances.h"
#include "platform/process/termination.h"

namespace {

constexpr int kPatience = 5;  // seconds for operations to clean up behind themselves

void TellException(const std::exception* exception) {
  static bool open = false;
  if (Closing()) EndProcess(1);
  if (open) return;
  open = true;
  const std::string text = FormatText(text::kReportError, exception ? exception->what() : "?");
  const int answer = Box(QApplication::activeWindow(), text, "Zarvane", BoxButtons::YesNo, BoxIcon::Error);
  open = false;
  if (answer == kNo) EndProgram();
}

// In a thread of its own, so it also ends a program whose window's thread hangs.
void EndAtLast() {
  std::thread([] {
    std::this_thread::sleep_for(std::chrono::seconds(2 * kPatience));
    EndProcess(0);
  }).detach();
}

}  // namespace

void EndProgram() {
  CommitClose();
  EndAtLast();
  EndAllDialogs();
  if (QWidget* window = MainWindow()) window->hide();
  EndInstance();
  if (!WaitForOperations(kPatience)) {
    WipeOwnedWorkFolders();
    EndProcess(0);
  }
  QCoreApplication::exit();  // quit() asks the windows, and one that shows an operation refuses
}

void WatchForTheEnd(Application& application) {
  application.OnException = TellException;
  // Another program may still call the end of the session off: nothing changes before it really comes.
  QObject::connect(&application, &QGuiApplication::commitDataRequest, &application,
                   [](QSessionManager& session) {
                     if (session.allowsInteraction() && !MayClose(LookAtOpenWork(), PanelHost()))
                       session.cancel();
                   });
  QObject::connect(&application, &QCoreApplication::aboutToQuit, &application, CommitClose);
  OnTermination([] {
    EndAtLast();
    QMetaObject::invokeMethod(qApp, EndProgram, Qt::QueuedConnection);
  });
}
