// Runs a worker on entries of a panel: opens the progress window, deselects finished entries while the job
// runs in the foreground, and has the panels read again at its end.
//
//   auto* job = new PanelJob(window, side, taken);  job->Run(std::make_shared<tDeleteThread>(...), layout);
#pragma once

#include <QObject>
#include <QTimer>
#include <functional>
#include <memory>

#include "fileops/job/entry_worker.h"
#include "fileops/job/panel_entries.h"
#include "foundation/ui/dialogs/progress_window.h"
#include "foundation/ui/gui_host.h"
#include "panels/model/location.h"
#include "panels/model/side.h"

// Made before the worker, which needs its `progress` and `host`. Deletes itself at the end of the job.
class PanelJob : public QObject {
 public:
  PanelJob(QWidget* window, Side side, PanelEntries taken);

  const std::shared_ptr<Progress> progress;
  const std::shared_ptr<GuiHost> host;
  const PanelEntries taken;
  const Side side;
  bool inBackground = false;  // from its start
  bool mayGoToBackground = true;
  std::vector<Location> changed =
      {};                     // which panels are read again at the end (panels/refresh.h); none: both
  bool entriesLeave = false;  // the job deletes or moves: finished entries have left their folder

  // To be called by the `ended` of the worker's job, on its thread. `sound` names the desktop's sound event.
  void Ended(bool background, const char* sound);
  // `finish` runs in the GUI thread, after the window of the job has closed and before panels are read again.
  // It is not called for a job that has ended in the background.
  void Run(std::shared_ptr<JobWorker> worker, ProgressLayout layout, std::function<void()> finish = {});
  // The same with a worker that calls `work`, which must own all that it uses.
  using Work = std::function<CopyResult(Operation& operation, EntryStates& states)>;
  void Run(Work work, const char* sound, ProgressLayout layout, std::function<void()> finish = {});

 private:
  void Follow();
  void Finish(bool background);
  void LeaveGone();

  QWidget* const window_;
  PanelFollower follower_;
  QTimer timer_;
  std::shared_ptr<JobWorker> worker_;
  std::function<void()> finish_;
};
