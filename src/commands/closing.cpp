#include "commands/closing.h"

#include <chrono>
#include <thread>
#include <utility>

#include "commands/subsystem.h"
#include "foundation/files/edited_copies.h"
#include "foundation/text_ids.h"
#include "foundation/texts.h"
#include "foundation/work/messages.h"
#include "foundation/work/progress.h"
#include "panels/panel_settings.h"

namespace {

bool closing = false;

bool Confirm(OperationHost& host, const std::string& text) {
  host.Beep(BeepKind::Question);
  return host.Box(
             {.text = text, .buttons = BoxButtons::YesNo, .icon = BoxIcon::Question, .defaultButton = 2}) ==
         kYes;
}

}  // namespace

OpenWork LookAtOpenWork() {
  OpenWork work;
  work.foreground = ForegroundOperationRuns();
  for (const auto& operation : RunningOperations()) work.background += operation->State().background;
  for (const Subsystem& subsystem : Subsystems())
    if (subsystem.openWork) subsystem.openWork(work);
  return work;
}

bool MayClose(const OpenWork& work, OperationHost& host) {
  if (work.foreground || work.viewerSearch) host.Beep(BeepKind::Warning);
  if (work.foreground) return false;
  if (work.viewerSearch) {
    host.Box({.text = LoadLangString(text::kSearchRunsInViewer), .icon = BoxIcon::Warning});
    return false;
  }
  if (work.openCopies && !Confirm(host, LoadLangString(text::kCopiesStayBehind) + "\r\r" +
                                            LoadLangString(text::kTemporaryFilesAreOpen)))
    return false;
  if (work.background > 0 && !Confirm(host, FormatText(text::kOperationsInBackground, work.background)))
    return false;
  OfferEditedCopies(host);
  return true;
}

bool Closing() {
  return closing;
}

void CommitClose() {
  if (std::exchange(closing, true)) return;
  for (const Subsystem& subsystem : Subsystems())
    if (subsystem.closing) subsystem.closing();
  SavePanelSettings(false);
  AnswerEverythingWithCancel();
  for (const auto& operation : RunningOperations()) operation->Cancel();
}

bool WaitForOperations(int seconds) {
  const auto end = std::chrono::steady_clock::now() + std::chrono::seconds(seconds);
  while (!RunningOperations().empty()) {
    if (std::chrono::steady_clock::now() > end) return false;
    std::this_thread::sleep_for(std::chrono::milliseconds(10));
  }
  return true;
}
