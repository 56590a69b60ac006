#include "tools/job/ui/tool_job.h"

#include <QEventLoop>

#include "foundation/ui/await.h"
#include "foundation/ui/gui_host.h"
#include "foundation/work/worker_thread.h"
#include "panels/load.h"
#include "panels/model/panel_state.h"
#include "panels/model/shell_place.h"
#include "panels/refresh.h"
#include "panels/result_list.h"

namespace tools {

namespace {

class JobThread : public TMiniThread {
 public:
  JobThread(const ToolJob& job, OperationHost& host, std::shared_ptr<Progress> progress, QEventLoop& loop)
      : job_(job), host_(host), progress_(std::move(progress)), loop_(loop) {}

 private:
  void Execute() override {
    const RunningOperation running(progress_);
    try {
      job_(host_, progress_);
    } catch (...) {
      End();
      throw;
    }
    End();
  }

  void End() {
    progress_->Finish();
    QMetaObject::invokeMethod(&loop_, &QEventLoop::quit, Qt::QueuedConnection);
  }

  const ToolJob& job_;
  OperationHost& host_;
  const std::shared_ptr<Progress> progress_;
  QEventLoop& loop_;
};

}  // namespace

void RunToolJob(QWidget* window, const ToolJob& job,
                const std::function<void(std::shared_ptr<Progress>)>& show) {
  const auto progress = std::make_shared<Progress>();
  GuiHost host(window, progress);
  QEventLoop loop;
  const auto thread = std::make_shared<JobThread>(job, host, progress, loop);
  thread->Resume();
  show(progress);
  // Keys typed ahead of a job that was too short for a window wait until its caller has gone on.
  loop.exec(progress->State().finished ? QEventLoop::ExcludeUserInputEvents : QEventLoop::AllEvents);
  if (!progress->State().finished) progress->Cancel();  // the program ends
  CloseFinishedProgress();
  thread->WaitFor();
}

void RunToolJob(QWidget* window, std::string_view action, const ToolJob& job) {
  const auto announced = [&](OperationHost& host, const std::shared_ptr<Progress>& progress) {
    progress->Action(action);
    job(host, progress);
  };
  RunToolJob(window, announced,
             [&](std::shared_ptr<Progress> progress) { OpenProgress(std::move(progress), window); });
}

void FoldersChanged(const std::set<std::string>& folders) {
  std::vector<Location> places;
  for (const std::string& folder : folders) places.push_back({.path = folder});
  if (!places.empty()) PlacesChanged(std::move(places));
}

bool ActivePanelIsLocal() {
  const PanelState& panel = Panel(ActivePanel());
  const bool local = ListsLocalFiles(panel) || !GetPanelShellDir(panel.location).empty();
  if (!local) ShowNotSupported(PanelHost());
  return local;
}

}  // namespace tools
