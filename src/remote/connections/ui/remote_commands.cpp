#include "remote/connections/ui/remote_commands.h"

#include "fileops/job/ui/command_steps.h"
#include "foundation/settings.h"
#include "foundation/ui/dialog.h"
#include "remote/connections/open_request.h"
#include "remote/connections/ui/connection_place.h"
#include "remote/connections/ui/entry_commands.h"
#include "remote/connections/ui/opening.h"
#include "remote/connections/ui/transfer_commands.h"
#include "remote/connections/ui/transfer_places.h"
#include "remote/queue/ui/queue_commands.h"
#include "remote/queue/ui/queue_window.h"

namespace remote {
namespace {

ConnectionPtr ActiveConnection() {
  return ConnectionOf(Panel(ActivePanel()).location);
}

// Each connection takes the setting over when it is used next.
void ToggleHiddenFiles(const UserCommand&) {
  ChangeSettingsUnsaved([](Settings& settings) { settings.ftpShowHidden = !settings.ftpShowHidden; });
  if (ActiveConnection()) RereadPanel(ActivePanel());
}

void AbortTransfer(const UserCommand&) {
  if (const ConnectionPtr connection = ActiveConnection(); connection && connection->Busy())
    connection->Abort();
}

void AddSelectionToList(const UserCommand&) {
  const ConnectionPtr connection = ActiveConnection();
  if (!connection || !connection->Abilities().CanConnectTwice()) return PanelHost().Beep(BeepKind::Default);
  if (auto taken = TakeEntriesOrTell(MainWindow(), ActivePanel()))
    AddToDownloadList(ServerFolderOf(*connection, FolderOnServer(Panel(ActivePanel()).location)), *taken,
                      std::nullopt);
}

void OpenDroppedFtpUrl(const Message& message) {
  if (message.b == kOpenSession) return (void)OpenFtpSession(message.text, PanelForNewConnections());
  const Side side = message.a == kLeft ? kLeft : kRight;
  if (side != ActivePanel()) ExecuteCommand({.number = side == kLeft ? cm_FocusLeft : cm_FocusRight});
  OpenFtpUrl(" " + std::to_string(DefaultFirewall()) + " " + message.text, side);
}

void CloseEverything() {
  EndAllQueues();
  CloseAllSlotsAtOnce();
}

}  // namespace

Subsystem Servers() {
  return {
      .commands = {{cm_Connect, [](const UserCommand&) { FtpConnectCommand(true); }},
                   {cm_NewConnection, [](const UserCommand&) { FtpConnectCommand(false); }},
                   {cm_FtpShowHidden, ToggleHiddenFiles, [] { return CurrentSettings()->ftpShowHidden; }},
                   {cm_FtpAbort, AbortTransfer},
                   {cm_FtpResume, [](const UserCommand&) { FtpResumeDownloadCommand(); }},
                   {cm_AddToDownloadList, AddSelectionToList},
                   {cm_DownloadFromList, [](const UserCommand&) { DownloadFromList(); }},
                   {cm_BackgroundTransfers,
                    [](const UserCommand&) { StartQueue(DefaultsForQueue(DefaultLocalFolder()), {}); }}},
      .fileCalls = {{FileCall::Download, FtpDownloadCommand},
                    {FileCall::Upload, FtpUploadCommand},
                    {FileCall::UploadFromArchive, UploadFromArchive},
                    {FileCall::ServerCopy, FtpRemoteCopyCommand},
                    {FileCall::ServerToServer, FtpCopyBetweenConnectionsCommand},
                    {FileCall::ServerRename, [](const FileOrder& order) { FtpRenameCommand(order.side); }},
                    {FileCall::MakeFolderOnServer,
                     [](const FileOrder& order) { FtpMakeDirectoryCommand(order.side); }},
                    {FileCall::DeleteOnServer, [](const FileOrder& order) { FtpDeleteCommand(order.side); }}},
      .messages = {{UM_OPENDROPPEDURL, OpenDroppedFtpUrl}},
      .places = {MakeConnectionPlace()},
      .closing = CloseEverything};
}

}  // namespace remote
