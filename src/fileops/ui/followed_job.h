// Runs a worker on entries of a panel: opens the window that shows it, keeps the panel in step while it runs
// in the foreground, and tells when it has ended.
#pragma once

#include <QObject>
#include <QTimer>
#include <functional>
#include <memory>

#include "fileops/panel_entries.h"
#include "foundation/ui/gui_host.h"
#include "foundation/ui/progress_window.h"
#include "foundation/worker_thread.h"

// Made first: worker and host need its parts. Deletes itself at the end of the job.
class FollowedJob : public QObject {
 public:
  FollowedJob(QWidget* window, int side, PanelEntries taken);

  const std::shared_ptr<Progress> progress;
  const std::shared_ptr<GuiHost> host;
  const PanelEntries taken;
  const int side;

  // For the `ended` of the worker's job, on the worker's thread: `sound` is the event that it deserves.
  void Ended(bool background, const char* sound);
  // `finish` runs in the GUI thread, after the window of the job has closed and the panel is up to date.
  void Run(std::shared_ptr<TMiniThread> worker, const EntryNotes& notes, ProgressLayout layout,
           std::function<void(bool background)> finish);
  void LeaveGone() { follower_.LeaveGone(*notes_); }

 private:
  void Follow();
  void Finish(bool background);

  QWidget* const window_;
  PanelFollower follower_;
  QTimer timer_;
  std::shared_ptr<TMiniThread> worker_;
  const EntryNotes* notes_ = nullptr;
  std::function<void(bool background)> finish_;
};
