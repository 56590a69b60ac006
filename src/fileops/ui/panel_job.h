// Runs a worker on entries of a panel: opens the window that shows it, keeps the panel in step while it runs
// in the foreground, and tells when it has ended.
#pragma once

#include <QObject>
#include <QTimer>
#include <functional>
#include <memory>

#include "fileops/entry_worker.h"
#include "fileops/panel_entries.h"
#include "foundation/ui/dialogs/progress_window.h"
#include "foundation/ui/gui_host.h"
#include "panels/model/location.h"
#include "panels/model/side.h"

// Made first: worker and host need its parts. Deletes itself at the end of the job.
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
  bool entriesLeave = false;  // done entries have left their folder: the panel goes on without them

  // For the `ended` of the worker's job, on the worker's thread: `sound` is the event that it deserves.
  void Ended(bool background, const char* sound);
  // `finish` runs in the GUI thread, after the window of the job has closed and before panels are read again.
  // It is not called for a job that has ended in the background.
  void Run(std::shared_ptr<JobWorker> worker, ProgressLayout layout, std::function<void()> finish = {});
  // The same with a worker that calls `work`. It must own what it touches.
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
