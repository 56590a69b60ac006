#include "remote/connections/ui/server_job.h"

#include "fileops/job/ui/panel_job.h"
#include "foundation/texts.h"
#include "foundation/ui/dialog.h"
#include "panels/load.h"
#include "panels/refresh.h"
#include "remote/cable/client.h"
#include "remote/cable/ui/screen_awake.h"
#include "remote/entry_loop.h"

namespace remote {
namespace {

bool OverCable(const ServerJob& job) {
  return job.connection && cable::IsCable(job.connection->Abilities());
}

}  // namespace

void ServerWork::ForEach(const std::function<CopyResult(std::size_t)>& work) const {
  WorkOnEntries(taken.entries.size(), *operation.progress, states, work);
}

void StartServerJob(ServerJob job, std::function<void(const ServerWork&)> body) {
  auto* panel = new PanelJob(MainWindow(), job.side, std::move(job.taken));
  const auto awake = OverCable(job) ? std::make_shared<cable::ScreenAwake>() : nullptr;
  const auto work = [panel, connection = job.connection, action = job.action, body = std::move(body)](
                        Operation& operation, EntryStates& states) {
    operation.progress->Action(LoadLangString(action));
    const ConnectionUse ftp(connection, *operation.progress, operation.host);
    if (!ftp) return kDone;
    ftp->Job().events.offersToReconnect = true;
    ftp->ForgetWhereItStands();
    body({*ftp, operation, panel->taken, states});
    return kDone;
  };
  panel->changed = std::move(job.changed);
  panel->entriesLeave = job.entriesLeave;
  const auto finish = [panel, connection = job.connection, awake] {
    if (!connection->Connected())
      panel->changed.push_back(connection->PlaceOf("/"));  // it offers to connect again
  };
  if (!OverCable(job)) panel->progress->ObeyLimit();
  panel->Run(work, job.sound, job.layout, finish);
}

void AwaitOnServer(const ConnectionPtr& connection, const std::function<void(TProtoFtp&)>& call) {
  const auto job = [&](Progress& progress, OperationHost& host) {
    const ConnectionUse ftp(connection, progress, host);
    if (ftp) ftp->Job().events.offersToReconnect = true;
    if (ftp) call(*ftp);
  };
  RunForPanel(job, false);
  if (!connection->Connected()) PlacesChanged({connection->PlaceOf("/")});
}

}  // namespace remote
