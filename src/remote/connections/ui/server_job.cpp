#include "remote/connections/ui/server_job.h"

#include "fileops/ui/panel_job.h"
#include "foundation/texts.h"
#include "foundation/ui/dialog.h"
#include "panels/load.h"
#include "remote/cable/client.h"
#include "remote/cable/ui/screen_awake.h"
#include "remote/entry_loop.h"

namespace remote {
namespace {

bool OverCable(const ServerJob& job) {
  return job.connection && cable::IsCable(job.connection->Abilities());
}

class ServerWorker : public JobWorker {
 public:
  ServerWorker(ServerJob job, PanelJob& panel, std::function<void(const ServerWork&)> body)
      : JobWorker(panel.taken.entries.size(), *panel.host, panel.progress),
        job_(std::move(job)),
        panel_(panel),
        body_(std::move(body)) {}

 protected:
  void Execute() override {
    const auto work = [this] {
      const ConnectionUse ftp(job_.connection, *operation_.progress, operation_.host);
      if (ftp) body_({*ftp, operation_, panel_.taken, notes_});
      return kDone;
    };
    if (!OverCable(job_)) operation_.progress->ObeyLimit();
    Work(LoadLangString(job_.action), work,
         [this](bool background) { panel_.Ended(background, job_.sound); });
  }

 private:
  const ServerJob job_;
  PanelJob& panel_;
  const std::function<void(const ServerWork&)> body_;
};

// Reading a panel again offers to connect again.
void Reread(const Connection& connection, int flags) {
  for (const Side side : kSides)
    if (!connection.Connected() && ConnectionOf(Panel(side).location).get() == &connection)
      flags |= RereadFlag(side);
  RereadPlaces(flags);
}

}  // namespace

void ServerWork::ForEach(const std::function<EntryEnd(std::size_t)>& work) const {
  WorkOnEntries(taken.entries.size(), *operation.progress, states, work);
}

void StartServerJob(ServerJob job, std::function<void(const ServerWork&)> body) {
  auto* panel = new PanelJob(MainWindow(), job.side, std::move(job.taken));
  const auto awake = OverCable(job) ? std::make_shared<cable::ScreenAwake>() : nullptr;
  const auto finish = [panel, job, awake] {
    if (job.entriesLeave) panel->LeaveGone();
    Reread(*job.connection, job.reread);
  };
  panel->Run(std::make_shared<ServerWorker>(job, *panel, std::move(body)), job.layout, finish);
}

int PanelsOn(const Connection& connection) {
  int flags = 0;
  for (const Side side : kSides)
    if (const ConnectionPtr shown = ConnectionOf(Panel(side).location);
        shown && shown->Settings().SameAccount(connection.Settings()))
      flags |= RereadFlag(side);
  return flags;
}

void AwaitOnServer(const ConnectionPtr& connection, const std::function<void(TProtoFtp&)>& call) {
  const auto job = [&](Progress& progress, OperationHost& host) {
    const ConnectionUse ftp(connection, progress, host);
    if (ftp) call(*ftp);
  };
  RunForPanel(job, false);
  Reread(*connection, 0);
}

}  // namespace remote
