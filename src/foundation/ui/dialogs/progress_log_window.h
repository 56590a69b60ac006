// The window that shows the log of one operation. Its button cancels the operation while it runs, and then
// closes the window.
#pragma once

#include <QPointer>
#include <memory>
#include <string>

#include "foundation/ui/dialog.h"
#include "foundation/work/progress.h"
#include "foundation/work/progress_log.h"

struct ProgressLogOptions {
  std::string title = "Zarvane";
  int help = 0;
  bool abortable = true;
  bool closesItself = false;  // when the operation has ended
};
// Does not wait, and blocks `window` only. End() of the dialog closes it from the program.
QPointer<Dialog> OpenProgressLog(QWidget* window, std::shared_ptr<Progress> progress,
                                 std::shared_ptr<ProgressLog> log, const ProgressLogOptions& options = {});
