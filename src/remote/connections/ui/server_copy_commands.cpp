#include <QLabel>
#include <QLineEdit>
#include <QPushButton>

#include "fileops/job/ui/command_steps.h"
#include "foundation/text/path_text.h"
#include "foundation/text_ids.h"
#include "foundation/texts.h"
#include "foundation/ui/dialog.h"
#include "foundation/ui/line_text.h"
#include "foundation/ui/named_controls.h"
#include "foundation/ui/qt_text.h"
#include "foundation/ui/translate.h"
#include "panels/load.h"
#include "remote/connections/addresses.h"
#include "remote/connections/boxes.h"
#include "remote/connections/left_out.h"
#include "remote/connections/server_to_server.h"
#include "remote/connections/ui/opening.h"
#include "remote/connections/ui/server_job.h"
#include "remote/connections/ui/session_dialogs.h"
#include "remote/connections/ui/transfer_commands.h"
#include "remote/connections/ui/transfer_places.h"
#include "remote/ftp/ftp_client.h"

namespace remote {
namespace {

class TButtonEditBox : public Dialog {
 public:
  TButtonEditBox(const std::string& target, std::string session)
      : Dialog(LoadLangString(text::kRemoteCopy), "ButtonEditBox"), session(std::move(session)) {
    constexpr int kTexts = 6050, kHelp = 450;
    auto* choose = MakeControl<QPushButton>("Button3", 2);
    choose->setAutoDefault(false);
    connect(choose, &QPushButton::clicked, this, [this] { ChooseSession(); });
    auto* row = new QHBoxLayout;
    row->addWidget(choose);
    row->addWidget(name_, 1);
    Body()->addWidget(MakeLabel(LoadLangString(text::kCopyToFolderOrName), input));
    Body()->addWidget(input);
    Body()->addLayout(row);
    AddHelpButton(kHelp);
    AddOkCancel();
    SetWidth(64);
    Translate(this, kTexts);
    SetLineText(*input, target);
    input->selectAll();
  }

  std::string session;
  QLineEdit* const input = MakeControl<QLineEdit>("Input1");

 private:
  void ChooseSession() {
    if (std::string chosen = session; ChooseSessionDialog(this, chosen)) {
      name_->setText(ToQt(session = chosen));
      SetLineText(*input, StoredSession::Read(session).value_or(StoredSession()).directory);
    }
    input->setFocus();
  }

  QLabel* const name_ = MakeLabel(session);
};

bool SpeaksFtp(const Connection& connection) {
  const bool ftp = dynamic_cast<const TBrennFtp*>(&connection.Abilities());
  if (!ftp) ShowNotSupported(PanelHost());
  return ftp;
}

struct RemoteCopy {
  Side side;
  std::string sourceFolder, typed;
  TransferMode mode = CurrentTransferMode();

  void Run(const ServerWork& work, TProtoFtp& target) const {
    EventsOfTrees events(*work.operation.progress, work.operation.host);
    events.offersToReconnect = true;
    const TransportUse fromSource(work.transport, events.Job()), toTarget(target, events.Job());
    ServerToServer copy(work.transport, sourceFolder, target, mode, side == kLeft);
    if (!copy.Prepare(typed, work.taken.entries.size())) return;
    // Once no connection comes about any more, the rest is only named.
    bool lost = false;
    work.ForEach([&](std::size_t i) {
      const FileData& entry = work.taken.entries[i];
      const CopyResult end = lost ? kFailed : copy.Copy(entry);
      const bool connected = work.transport.Connected() && target.Connected();
      lost |= end == kStopped && !connected && !work.transport.Cancelled();
      if (lost) TreeCursor(work.transport).ReportLeftOut(AddSlash(sourceFolder) + entry.Name);
      return lost ? kFailed : end;
    });
    if (!work.transport.Cancelled()) events.TellLeftOut(work.operation.host);
  }
  ServerJob Job(ConnectionPtr source, PanelEntries taken) const {
    return {.connection = std::move(source),
            .side = side,
            .taken = std::move(taken),
            .action = text::kRemoteCopy,
            .layout = ProgressLayout::NoBar};
  }
};

}  // namespace

void FtpRemoteCopyCommand(const FileOrder& order) {
  const ConnectionPtr source = FreeConnectionOf(order.side);
  auto taken = source && SpeaksFtp(*source) ? TakeEntriesOrTell(MainWindow(), order.side) : std::nullopt;
  if (!taken) return;
  RemoteCopy copy{order.side, FolderOnServer(Panel(order.side).location)};
  TButtonEditBox box(AddSlash(copy.sourceFolder) + ProposedName(*taken), source->name);
  if (ShowFormModal(box, MainWindow()) != kOk) return;
  copy.typed = LineText(*box.input);
  ConnectionSettings settings = source->Settings();
  if (box.session != source->name)
    settings = StoredSession::Read(box.session).value_or(StoredSession()).Settings();
  if (settings.SameAccount(source->Settings()))
    settings.startDirectory = copy.sourceFolder;  // a bare name lies beside the source

  StartServerJob(copy.Job(source, std::move(*taken)), [=](const ServerWork& work) {
    TBrennFtp target(settings);
    const TransportUse use(target, work.transport.Job());
    if (!ConnectOrTell(target)) return;
    copy.Run(work, target);
    if (target.Connected()) target.Disconnect();
  });
}

void FtpCopyBetweenConnectionsCommand(const FileOrder& order) {
  const ConnectionPtr source = FreeConnectionOf(order.side),
                      target = source ? FreeConnectionOf(Other(order.side)) : nullptr;
  if (!target) return;
  if (source == target) return Warn(PanelHost(), text::kNeedsTwoConnections, kFtpCaption);
  auto taken =
      SpeaksFtp(*source) && SpeaksFtp(*target) ? TakeEntriesOrTell(MainWindow(), order.side) : std::nullopt;
  if (!taken) return;
  RemoteCopy copy{order.side, FolderOnServer(Panel(order.side).location)};
  const std::string targetFolder = FolderOnServer(Panel(Other(order.side)).location);
  TextQuestion question{.caption = kFtpCaption,
                        .prompt = LoadLangString(text::kCopyToFolderOrName),
                        .text = ProposedName(*taken)};
  if (PanelHost().AskText(question) != kOk) return;
  copy.typed = question.text;

  StartServerJob(copy.Job(source, std::move(*taken)), [=](const ServerWork& work) {
    const ConnectionUse ftp(target, *work.operation.progress, work.operation.host);
    if (!ftp || !ftp->ReadyCheck()) return;
    ftp->BeInDirectory(targetFolder) ? copy.Run(work, *ftp)
                                     : Warn(work.operation.host, text::kTargetFolderNotFound, kFtpCaption);
  });
}

}  // namespace remote
