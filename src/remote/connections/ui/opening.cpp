#include "remote/connections/ui/opening.h"

#include <QCoreApplication>
#include <QDeadlineTimer>
#include <QThread>
#include <QTimer>

#include "commands/command_ids.h"
#include "commands/subsystem.h"
#include "foundation/settings.h"
#include "foundation/text/url_text.h"
#include "foundation/text_ids.h"
#include "foundation/texts.h"
#include "foundation/ui/await.h"
#include "foundation/ui/dialogs/progress_log_window.h"
#include "panels/load.h"
#include "panels/model/view_mode.h"
#include "panels/navigation.h"
#include "panels/tabs/folder_tabs.h"
#include "platform/ascii.h"
#include "platform/paths.h"
#include "remote/cable/client.h"
#include "remote/cable/ui/cable_commands.h"
#include "remote/connections/addresses.h"
#include "remote/connections/boxes.h"
#include "remote/connections/ui/session_dialogs.h"
#include "remote/connections/ui/transfer_commands.h"
#include "remote/http/http_get.h"
#include "remote/ui/connect_dialogs.h"

namespace remote {
namespace {

constexpr char kGeneral[] = "General";

// The panel's old connection may go first. False: the user has given up, or all slots are taken.
bool MakeRoom(Side side) {
  enum { kAsk = 0, kClose = 1 };
  if (const ConnectionPtr old = ConnectionOf(Panel(side).location)) {
    const int setting = FtpSettings().GetInt(kGeneral, "AutoDisconnect", kAsk);
    const int answer = setting == kClose ? kYes
                       : setting != kAsk
                           ? kNo
                           : AskYesNo(PanelHost(), FormatText(text::kCloseConnection, old->Title()),
                                      kFtpCaption, BoxButtons::YesNoCancel);
    if (answer == kCancel) return false;
    if (answer == kYes) CloseFtpConnection(old);
  }
  return OpenConnections().size() < kSlots;
}

bool ConnectCable(const UrlParts& url, std::string name, Side side) {
  if (cable::ClientIsOpen()) {
    PanelHost().Beep(BeepKind::Error);
    return false;
  }
  ConnectionSettings settings = GeneralSettings(0);
  settings.hostname = url.host;
  return OpenInPanel({.transport = std::make_unique<cable::TLptTrans>(std::move(settings)),
                      .name = name.empty() ? "PARPORT" : std::move(name),
                      .path = url.path},
                     side);
}

bool ConnectUrl(const std::string& url, int firewall, bool anonymous, std::string name, Side side) {
  if (NeedsTls(url)) {
    Warn(PanelHost(), text::kNoEncryptedServers, kFtpCaption);
    return false;
  }
  if (StartsWithNoCase(url, cable::kScheme)) return ConnectCable(SplitUrl(url), std::move(name), side);
  if (!ConfirmHost(PanelHost(), url)) return false;
  ConnectionSettings settings = SettingsForUrl(url, firewall, anonymous);
  const UrlParts parts = SplitUrl(url);
  if (parts.user.empty() && settings.IsAnonymous() && settings.password.empty())
    settings.password = AskEmailAddress(MainWindow()).value_or("");
  std::string path = parts.path;
  if (settings.firewall.mode == FirewallMode::HttpProxy)
    settings.startDirectory = DecodeUrlPath(std::exchange(path, {}));
  return OpenInPanel(
      {.transport = MakeTransport(std::move(settings)), .name = std::move(name), .path = std::move(path)},
      side);
}

bool ConnectFromUrlDialog(std::string address, Side side) {
  QuickConnect question{.address = std::move(address), .firewall = DefaultFirewall()};
  if (ShowQuickConnectDialog(MainWindow(), question) != kOk || question.address.empty()) return false;
  const std::string url = WithForwardSlashes(question.address);
  if (!IsHttpUrl(url) || question.firewall == 0) SetDefaultFirewall(question.firewall);
  if (!IsHttpUrl(url)) return ConnectUrl(url, question.firewall, question.anonymous, "", side);
  if (ConfirmHost(PanelHost(), url)) DownloadUrlCommand(url, question.firewall);
  return false;
}

bool Reconnect(const ConnectionPtr& connection) {
  RunWithLog(connection, text::kConnect, LogWindow::ClosesItself, ConnectOrTell);
  return connection->Connected();
}

void Disconnect(const ConnectionPtr& connection) {
  connection->Abort();
  const DisconnectResult result = Await(MainWindow(), [&](Progress& progress) {
    const ConnectionUse ftp(connection, progress, PanelHost());
    return !ftp ? DisconnectResult::Aborted : ftp->Connected() ? ftp->Disconnect() : DisconnectResult::Done;
  });
  if (connection->Connected())
    Warn(PanelHost(),
         result == DisconnectResult::Aborted ? text::kDisconnectAborted : text::kDisconnectFailed,
         kFtpCaption);
}

}  // namespace

bool OpenFtpUrl(std::string_view text, Side side) {
  const std::optional<Address> address = ReadAddress(text);
  if (!address) return false;
  if (IsHttpUrl(address->url)) return ConnectFromUrlDialog(address->url, side);
  return (NeedsTls(address->url) || MakeRoom(side)) &&
         ConnectUrl(address->url, address->firewall, true, SlotNameOfUrl(address->url), side);
}

bool OpenFtpSession(std::string name, Side side) {
  if (!MakeRoom(side) || (name.empty() && !ChooseSessionDialog(MainWindow(), name))) return false;
  const std::optional<StoredSession> session = StoredSession::Read(name);
  if (!session) {
    PanelHost().Beep(BeepKind::Error);
    return false;
  }
  if (NeedsTls(session->host)) return ConnectUrl(session->host, 0, false, "", side);  // which refuses it
  if (!OpenInPanel({MakeTransport(session->Settings()), name, true}, side)) return false;
  if (!session->localDir.empty()) {
    BackToFiles(Panel(Other(side)));
    LoadPanelPath(Other(side), {.path = TypedPath(session->localDir)});
  }
  return true;
}

Side PanelForNewConnections() {
  enum { kInLeft = 1, kInRight = 2 };
  const int setting = FtpSettings().GetInt(kGeneral, "FtpOpenIn", 0);
  return setting == kInLeft ? kLeft : setting == kInRight ? kRight : ActivePanel();
}

void FtpConnectCommand(bool fromSession) {
  if (CurrentSettings()->restrictInterface & kNoConnecting) return PanelHost().Beep(BeepKind::Default);
  const Side side = PanelForNewConnections();
  if (!MayLeavePlace(side)) return;
  if (!(fromSession ? OpenFtpSession("", side) : MakeRoom(side) && ConnectFromUrlDialog("", side))) return;
  if (PanelState& other = Panel(Other(side)); other.view == PanelView::Tree) {
    BackToFiles(other);
    RereadPanel(Other(side));
  }
  if (side != ActivePanel())
    PostToMainWindow({.id = UM_RUNCOMMAND, .a = side == kLeft ? cm_FocusLeft : cm_FocusRight});
}

// A stored password that was wrong gives way to the one that has worked.
void KeepPassword(const std::string& name, const ConnectionSettings& used) {
  std::optional<StoredSession> session = StoredSession::Read(name);
  if (!session || session->password.empty() || session->user != used.username) return;
  if (std::exchange(session->password, used.password) != used.password) (void)session->Save();
}

bool OpenInPanel(NewConnection wanted, Side side) {
  const ConnectionPtr connection = FillSlot(std::move(wanted.transport));
  if (!connection) return false;
  std::string file;
  RunWithLog(connection, text::kConnect, LogWindow::ClosesItself, [&](TProtoFtp& ftp) {
    if (!ConnectOrTell(ftp)) return;
    const std::optional<std::string> found = EnterUrlPath(ftp, wanted.path);
    if (!found && ftp.Connected()) Warn(ftp.Job().host, FolderNotFoundText(wanted.path), kFtpCaption);
    file = found.value_or("");
    connection->shownFolder = ftp.GetDirectory();
  });
  if (!connection->Connected()) {
    FreeSlot(*connection);
    return false;
  }
  if (wanted.storedSession) KeepPassword(wanted.name, connection->Settings());
  connection->name = std::move(wanted.name);
  connection->storedSession = wanted.storedSession;
  connection->justConnected = !wanted.storedSession;
  PostToMainWindow({.id = UM_REREADPANELS, .a = kRereadDriveBars});  // its button has a title now
  BackToFiles(Panel(side));
  LoadPanelPath(side, connection->PlaceOf(connection->shownFolder), {.cursorName = file});
  return true;
}

void RunWithLog(const ConnectionPtr& connection, int title, LogWindow window,
                const std::function<void(TProtoFtp&)>& call) {
  const auto progress = std::make_shared<Progress>();
  const auto log = std::make_shared<ProgressLog>();
  const QPointer<Dialog> dialog =
      OpenProgressLog(MainWindow(), progress, log, {.title = LoadLangString(title)});
  const QDeadlineTimer focusDue(std::chrono::milliseconds(300));
  const auto job = [&](Progress&) {
    const ConnectionUse ftp(connection, *progress, PanelHost(), log.get());
    if (ftp) call(*ftp);
  };
  // A wait holds messages back. Who follows the log file must see why a connection does not come about.
  constexpr int kLogEveryMs = 200;
  QTimer writeLog;
  QObject::connect(&writeLog, &QTimer::timeout, [] { HandleMessage({.id = UM_LOGLINE}); });
  writeLog.start(kLogEveryMs);
  Await(MainWindow(), job, {.progress = progress});
  if (window == LogWindow::StaysOpen) return;
  // Hidden before the desktop has given it the focus, it would leave the main window without one.
  while (dialog && !dialog->isActiveWindow() && !focusDue.hasExpired()) {
    QCoreApplication::processEvents(QEventLoop::ExcludeUserInputEvents);
    QThread::msleep(2);
  }
  if (dialog) dialog->End(kOk);
}

ConnectionPtr OpenSecondConnection(const Connection& first) {
  const bool possible = first.Abilities().CanConnectTwice();
  if (const ConnectionPtr second = possible ? FillSlot(MakeTransport(first.Settings())) : nullptr) {
    second->name = first.name;
    second->storedSession = first.storedSession;
    if (Reconnect(second)) return second;
    FreeSlot(*second);
  }
  PanelHost().Beep(BeepKind::Error);
  if (possible) Warn(PanelHost(), text::kNeedsSecondConnection, kFtpCaption);
  return nullptr;
}

bool AskFtpReconnect(const ConnectionPtr& connection) {
  if (connection->Connected()) return true;
  if (AskYesNo(PanelHost(), LoadLangString(text::kReconnectLostConnection)) == kYes && Reconnect(connection))
    return true;
  DropConnection(*connection);  // a panel that still showed it would ask once more
  return false;
}

ConnectionPtr FreeConnectionOf(Side side) {
  const ConnectionPtr connection = ConnectionOf(Panel(side).location);
  if (connection && !connection->Busy()) return connection;
  connection ? Warn(PanelHost(), text::kCommandInProgress, kFtpCaption) : PanelHost().Beep(BeepKind::Default);
  return nullptr;
}

void CloseFtpConnection(const ConnectionPtr& connection) {
  if (connection->name.empty()) {
    const int answer =
        AskYesNo(PanelHost(), LoadLangString(text::kSaveSession), kFtpCaption, BoxButtons::YesNoCancel);
    if (answer == kCancel) return;
    StoredSession session = StoredSession::Of(connection->Settings());
    session.directory = connection->shownFolder;
    if (answer == kYes) EditSessionDetails(MainWindow(), session);
  }
  Disconnect(connection);
  if (!connection->Connected()) DropConnection(*connection);
}

void CloseAllFtpConnections() {
  for (const ConnectionPtr& connection : OpenConnections()) {
    Disconnect(connection);
    DropConnection(*connection);
  }
}

void DropConnection(const Connection& connection) {
  for (const Side side : kSides)
    if (ConnectionOf(Panel(side).location).get() == &connection) ReturnToLocalDir(side);
  FreeSlot(connection);
}

}  // namespace remote
