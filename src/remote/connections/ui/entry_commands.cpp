#include "remote/connections/ui/entry_commands.h"

#include <algorithm>

#include "commands/command_ids.h"
#include "fileops/delete/delete_plan.h"
#include "fileops/job/ui/command_steps.h"
#include "foundation/text/path_text.h"
#include "foundation/text_ids.h"
#include "foundation/texts.h"
#include "foundation/ui/dialog.h"
#include "panels/load.h"
#include "panels/refresh.h"
#include "platform/ascii.h"
#include "platform/paths.h"
#include "remote/connections/addresses.h"
#include "remote/connections/boxes.h"
#include "remote/connections/transfer_prompts.h"
#include "remote/connections/typed_line.h"
#include "remote/connections/ui/chmod_dialog.h"
#include "remote/connections/ui/opening.h"
#include "remote/connections/ui/server_job.h"
#include "remote/connections/ui/transfer_commands.h"
#include "remote/connections/ui/transfer_places.h"
#include "remote/queue/ui/queue_commands.h"
#include "remote/queue/ui/queue_window.h"
#include "remote/ui/connect_dialogs.h"

namespace remote {
namespace {

// Taken before any dialog, like the entries.
struct Chosen {
  ConnectionPtr connection;
  Side side;
  std::string folder;
  ChosenEntries taken;

  void ForEach(int action, const char* sound, bool entriesLeave,
               std::function<CopyResult(RemoteFolder&, const FileData&, const ServerWork&)> each) {
    const ServerJob job{connection,
                        side,
                        std::move(taken),
                        action,
                        {connection->PlaceOf(folder)},
                        sound,
                        ProgressLayout::OneBarMinimizable,
                        entriesLeave};
    StartServerJob(job, [path = folder, each](const ServerWork& work) {
      RemoteFolder remote(work.transport, path);
      work.ForEach([&](std::size_t i) {
        work.operation.progress->Overall(static_cast<int>(i * 100 / work.taken.entries.size()));
        return each(remote, work.taken.entries[i], work);
      });
    });
  }
};

std::optional<Chosen> Choose(Side side) {
  ConnectionPtr connection = FreeConnectionOf(side);
  auto taken = connection ? TakeEntriesOrTell(MainWindow(), side) : std::nullopt;
  if (!taken) return std::nullopt;
  return Chosen{std::move(connection), side, FolderOnServer(Panel(side).location), std::move(*taken)};
}

CopyResult RenameOrTell(RemoteFolder& folder, OperationHost& host, const std::string& name,
                        std::string_view mask, BoxButtons buttons) {
  const CopyResult end = folder.Rename(name, RemoteNameFor(mask, name));
  if (end != kFailed) return end;
  return host.Box({LoadLangString(text::kRenameFailed), DisplayName(name), buttons, BoxIcon::Error}) == kOk
             ? end
             : kStopped;
}

// A short change, after which the cursor stands on `name`.
void ChangeAndShow(Side side, std::string_view name, const std::function<CopyResult(RemoteFolder&)>& change) {
  const ConnectionPtr connection = FreeConnectionOf(side);
  if (!connection) return;
  CopyResult end = kStopped;
  AwaitOnServer(connection, [&, path = FolderOnServer(Panel(side).location)](TProtoFtp& ftp) {
    RemoteFolder folder(ftp, path);
    end = change(folder);
  });
  if (end != kDone) return;
  Panel(side).cursorNameAfterReread = PathFromServer(PathToServer(name));
  PlacesChanged({Panel(side).location});
}

bool BeginsWithOneOf(std::string_view line, std::initializer_list<std::string_view> verbs) {
  return std::ranges::any_of(verbs, [&](std::string_view verb) { return StartsWithNoCase(line, verb); });
}

void FtpSendCommand(Side side, const std::string& line) {
  const ConnectionPtr connection = FreeConnectionOf(side);
  if (!connection) return;
  const std::string folder = FolderOnServer(Panel(side).location);
  RunWithLog(connection, text::kSendCommand, LogWindow::StaysOpen, [&](TProtoFtp& ftp) {
    const bool secondHalf = BeginsWithOneOf(line, {"RNTO ", "PASS ", "ACCT "});  // nothing may come between
    if (!ftp.ReadyCheck()) return;
    if (!secondHalf && !ftp.BeInDirectory(folder))
      return Warn(PanelHost(), text::kTargetFolderNotFound, kFtpCaption);
    ftp.SendCommand(line);
    MarkStale(ftp.Settings(), folder);
  });
  if (BeginsWithOneOf(line, {"MKD ", "RMD ", "DELE ", "RNTO ", "SITE "}))
    PlacesChanged({connection->PlaceOf(folder)});
}

void AskAndSendPassword(Side side) {
  const ConnectionPtr connection = FreeConnectionOf(side);
  std::string password;
  if (connection &&
      AskForLogin(PanelHost(), RequestKind::Password, connection->Settings().hostname, password))
    FtpSendCommand(side, "PASS " + password);
}

void AskAndDelete(Side side, const std::string& name) {
  PanelHost().Beep(BeepKind::Question);
  if (AskYesNo(PanelHost(), FormatText(text::kReallyDeleteFile, DisplayName(name))) == kYes)
    FtpSendCommand(side, "DELE " + name);
}

void ChangeFolder(Side side, const std::string& typed) {
  const ConnectionPtr connection = FreeConnectionOf(side);
  if (!connection) return;
  std::string reached;
  AwaitOnServer(connection, [&, from = FolderOnServer(Panel(side).location)](TProtoFtp& ftp) {
    if (ftp.Connected() && (typed.starts_with('/') || ftp.BeInDirectory(from)) &&
        ftp.SetDirectory(typed == "\\" ? "/" : typed))
      reached = ftp.GetDirectory();
  });
  if (reached.empty() && connection->Connected())
    return Warn(PanelHost(), FolderNotFoundText(typed), kFtpCaption);
  if (reached.empty()) return;
  LoadPanelPath(side, connection->PlaceOf(reached));
}

}  // namespace

void FtpMakeDirectoryCommand(Side side) {
  TextQuestion question{.caption = kFtpCaption, .prompt = LoadLangString(text::kNewFolder)};
  if (!FreeConnectionOf(side) || PanelHost().AskText(question) != kOk || question.text.empty()) return;
  ChangeAndShow(side, question.text, [&](RemoteFolder& folder) {
    const CopyResult end = folder.MakeFolder(question.text);
    if (end == kFailed)
      Warn(PanelHost(), FormatText(text::kFolderNotCreated, DisplayName(question.text)), kFtpCaption);
    return end;
  });
}

void FtpDeleteCommand(Side side) {
  std::optional<Chosen> chosen = Choose(side);
  if (!chosen) return;
  const std::string question = DeleteQuestion(chosen->taken.entries, false);
  bool background = false;
  PanelHost().Beep(BeepKind::Question);
  const bool confirmed =
      chosen->connection->Abilities().CanConnectTwice()
          ? ShowCheckMsgBox(MainWindow(), question, kFtpCaption, LoadLangString(text::kDeleteInBackground),
                            background, kDeleteHelp) == kOk
          : Agrees(MainWindow(), kDeleteHelp, question, BoxButtons::YesNo, kFtpCaption);
  if (!confirmed) return;
  if (background)
    return StartQueue(DefaultsForQueue(DefaultLocalFolder()),
                      ServerEntries(QueueEntry::Delete, ServerFolderOf(*chosen->connection, chosen->folder),
                                    chosen->taken));
  chosen->ForEach(text::kDelete, kDeleteComplete, true,
                  [](RemoteFolder& folder, const FileData& entry, const ServerWork& work) {
                    const std::span<const FileData> all = work.taken.entries;
                    return folder.Delete(entry, all.subspan(&entry - all.data() + 1));
                  });
}

void FtpRenameCommand(Side side) {
  std::optional<Chosen> chosen = Choose(side);
  if (!chosen) return;
  const bool several = chosen->taken.entries.size() > 1;
  TextQuestion question{.caption = kFtpCaption,
                        .prompt = LoadLangString(text::kRenameFileTo),
                        .text = several ? "*.*" : chosen->taken.entries[0].Name};
  if (PanelHost().AskText(question) != kOk || question.text.empty()) return;
  const std::string_view name = NameOf(question.text);
  if (several && !name.empty() && name.find_first_of("*?") == name.npos)
    return Warn(PanelHost(), text::kSeveralToOneFile, kFtpCaption);
  chosen->ForEach(
      text::kMoveAction, kCopyComplete, true,
      [=, mask = question.text](RemoteFolder& folder, const FileData& entry, const ServerWork& work) {
        return RenameOrTell(folder, work.operation.host, entry.Name, mask,
                            several ? BoxButtons::OkCancel : BoxButtons::Ok);
      });
}

void FtpRenameInPanel(Side side, std::string_view typed) {
  const std::string name = Panel(side).CursorItem()->Name;
  ChangeAndShow(side, RemoteNameFor(typed, name), [&](RemoteFolder& folder) {
    return RenameOrTell(folder, PanelHost(), name, typed, BoxButtons::Ok);
  });
}

void FtpChmodCommand(Side side) {
  std::optional<Chosen> chosen = Choose(side);
  if (!chosen) return;
  const FileData& first = chosen->taken.entries[0];
  const bool known =
      chosen->taken.entries.size() == 1 && (first.Flags & flag::kModeValid) && !(first.Flags & flag::kLink);
  int mode = known ? first.UnixMode : kUnknownMode, keep = 0;
  if (RunChmodDialog(MainWindow(), mode, keep) != kOk) return;
  chosen->ForEach(text::kChangeAttributes, kCopyComplete, false,
                  [=](RemoteFolder& folder, const FileData& entry, const ServerWork&) {
                    return folder.ChangeMode(entry, mode, keep);
                  });
}

void RunFtpCommandLine(Side side, std::string_view line) {
  const TypedLine typed = ReadTypedLine(line);
  const bool localOpposite = Panel(Other(side)).location.Kind() != PlaceKind::Connection;
  switch (typed.what) {
    case TypedLine::Nothing:
      return;
    case TypedLine::Quit:
      return PostToMainWindow({.id = UM_RUNCOMMAND, .a = cm_FtpDisconnect});
    case TypedLine::AskPassword:
      return AskAndSendPassword(side);
    case TypedLine::ChangeFolder:
      return ChangeFolder(side, typed.first);
    case TypedLine::Get:
      return localOpposite ? GetTypedFile(side, typed.first, typed.second) : void();
    case TypedLine::Put:
      return localOpposite ? PutTypedFile(side, typed.first, typed.second) : void();
    case TypedLine::Delete:
      return AskAndDelete(side, typed.first);
    case TypedLine::Send:
      return FtpSendCommand(side, typed.first);
  }
}

}  // namespace remote
