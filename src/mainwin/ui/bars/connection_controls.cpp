#include "mainwin/ui/bars/connection_controls.h"

#include <QMenu>

#include "foundation/settings.h"
#include "foundation/text_ids.h"
#include "foundation/texts.h"
#include "foundation/ui/qt_text.h"
#include "mainwin/actions/panel_commands.h"
#include "mainwin/connection_log.h"
#include "mainwin/open_connections.h"
#include "mainwin/ui/bars/connection_bar.h"
#include "mainwin/ui/main_window.h"
#include "panels/drawing/path_display.h"
#include "platform/files/contents.h"
#include "remote/connections/boxes.h"
#include "remote/connections/status_lines.h"
#include "remote/connections/ui/opening.h"
#include "remote/connections/ui/server_job.h"
#include "remote/plugins/ui/plugin_commands.h"
#include "viewer/ui/zivuri_window.h"

namespace {

void ViewListing(std::string_view text, std::string origin) {
  WorkFolder folder = WorkFolder::Create();
  const std::string path = folder.Path() + "\\listing.txt";
  if (folder.Path().empty() || ReplaceContents(path, text, 0600)) return Warn(PanelHost(), text::kNoWindow);
  viewer::OpenZivuri({path}, std::move(folder), std::move(origin));
}

void SetTransferMode(char mode) {
  if (mode == 'X') EditFtpAsciiMasks();
  TellIfUnsaved(ChangeSettings([&](Settings& settings) { settings.transferMode = mode; }));
  fsplugin::SetFsTransferMode();
}

// That of the active panel, else that of the other one, else all.
void Disconnect(TZARVANE& window) {
  window.FocusActivePanel();
  for (const Side side : {ActivePanel(), Other(ActivePanel())}) {
    if (Panel(side).location.Kind() == PlaceKind::Plugin) return fsplugin::DisconnectPanel(side);
    if (const remote::ConnectionPtr shown = remote::ConnectionOf(Panel(side).location))
      return remote::CloseFtpConnection(shown);
  }
  remote::CloseAllFtpConnections();
  fsplugin::DisconnectAll();
}

// Lines that only renew the one before stay out of the log files.
void TakeLogLines(const Message& message) {
  std::vector<remote::StatusLine> lines = remote::TakeStatusLines();
  if (!message.text.empty()) lines.push_back({message.text, static_cast<remote::StatusKind>(message.a)});
  std::erase_if(lines, [](const remote::StatusLine& line) { return !TheConnectionLog().Add(line.text); });
  remote::WriteFtpLog(lines);
}

}  // namespace

void EditFtpAsciiMasks() {
  TextQuestion question{.caption = remote::kFtpCaption,
                        .prompt = LoadLangString(text::kMasksForTextMode),
                        .text = CurrentSettings()->ascii};
  if (PanelHost().AskText(question) == kOk)
    TellIfUnsaved(ChangeSettings([&](Settings& settings) { settings.ascii = question.text; }));
}

void ShowConnections(TZARVANE& window) {
  if (!AnyConnectionOpen()) return window.HideConnectionBar();
  ConnectionBar& bar = *window.ShowConnectionBar();
  bar.OnMode = SetTransferMode;
  bar.OnLeave = [&window] { window.FocusActivePanel(); };
  // Posted, because it removes the bar.
  bar.OnDisconnect = [] { PostToMainWindow({.id = UM_RUNCOMMAND, .a = cm_FtpDisconnect}); };
}

Subsystem ConnectionControls(TZARVANE& window) {
  const auto focusMode = [&](const UserCommand&) {
    if (AnyConnectionOpen()) window.ShowConnectionBar()->FocusMode();
  };
  return {.commands = {{cm_FtpDisconnect, [&](const UserCommand&) { Disconnect(window); }},
                       {cm_FtpTransferMode, focusMode}},
          .messages = {{UM_LOGLINE, TakeLogLines}}};
}

bool ShowFtpDrivePopup(TZARVANE& window, char drive, const QPoint& at) {
  const remote::ConnectionPtr connection = remote::ConnectionInSlot(drive - '0');
  if (!connection || (CurrentSettings()->restrictInterface & kNoPlaceMenus)) return false;
  QMenu menu(&window);
  QAction* show = menu.addAction(WithoutMnemonic(connection->Title()));
  menu.setDefaultAction(show);
  menu.addSeparator();
  const QAction* disconnect = menu.addAction(ToQt(LoadLangString(text::kDisconnect)));
  const QAction* chosen = menu.exec(at);
  if (chosen == disconnect) remote::CloseFtpConnection(connection);
  return chosen == show;
}

void ShowRawListing(Side side) {
  const remote::ConnectionPtr connection = remote::FreeConnectionOf(side);
  if (!connection) return;
  const Location place = Panel(side).location;
  remote::RawListing raw;
  remote::AwaitOnServer(connection, [&, folder = remote::FolderOnServer(place)](remote::TProtoFtp& ftp) {
    if (ftp.BeInDirectory(folder)) raw = ftp.CachedListing().raw;
  });
  if (raw) ViewListing(*raw, TextOfPlace(place));
}
