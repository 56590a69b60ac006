#include "remote/connections/server_to_server.h"

#include "foundation/text/path_text.h"
#include "foundation/text/target_mask.h"
#include "foundation/text_ids.h"
#include "foundation/texts.h"
#include "platform/paths.h"
#include "remote/connections/boxes.h"
#include "remote/connections/slots.h"

namespace remote {
namespace {

CopyResult TellResult(OperationHost& host, ServerCopyResult result) {
  const std::string caption = LoadLangString(text::kRemoteCopy);
  switch (result) {
    case ServerCopyResult::Copied:
      return kDone;
    case ServerCopyResult::FirstCommandRefused:
    case ServerCopyResult::Failed: {
      const BoxText question{LoadLangString(text::kTransferFailedContinue), caption, BoxButtons::YesNo,
                             BoxIcon::Question, 2};
      return host.Box(question) == kYes ? kSkipped : kStopped;
    }
    default:
      Warn(host, result == ServerCopyResult::Aborted ? text::kTransferAborted : text::kRemoteTransferFailed,
           caption);
      return kStopped;
  }
}

}  // namespace

bool ServerToServer::Prepare(std::string_view typed, std::size_t count) {
  const auto refuse = [&](int text) {
    if (!target_.Cancelled()) Warn(target_.Job().host, text, kFtpCaption);
    return false;
  };
  for (TProtoFtp* end : {&source_, &target_})
    if (!end->StayConnected() && !end->ReadyCheck()) return false;
  if (!ResolveRemoteTarget(typed, count) || (targetFolder_ = target_.GetDirectory()).empty())
    return refuse(text::kTargetFolderNotFound);
  std::optional<NameList> names = ListFtpDirNames(target_);
  if (!names) return refuse(text::kTargetFolderNotRead);
  names_ = std::move(*names);
  return true;
}

bool ServerToServer::ResolveRemoteTarget(std::string_view typed, std::size_t count) {
  const auto enter = [&](std::string_view folder) {
    return folder.empty() || target_.SetDirectory(folder.size() > 1 ? DelPathDelim(folder) : folder);
  };
  if (NameOf(typed).find_first_of("*?") == typed.npos) {
    mask_ = "*.*";
    if (enter(typed)) return true;
    if (count > 1) return false;
  }
  mask_ = NameOf(typed);
  return enter(FolderOf(typed));
}

// The server would empty a file before it has read it, or copy a folder without end.
bool ServerToServer::Refuses(const FileData& entry, const std::string& name) {
  if (!source_.Settings().SameAccount(target_.Settings())) return false;
  const std::string from = AddSlash(sourceFolder_) + entry.Name, to = AddSlash(targetFolder_) + name;
  std::string refusal;
  if (entry.IsDir() && (SameRemotePath(from, to) || LiesBelow(to, from)))
    refusal = FormatText(text::kIntoItself, ShortPath(from)) + ShortPath(to) + "]\r" +
              LoadLangString(text::kIntoItselfCopyEnd);
  else if (SameRemotePath(from, to))
    refusal = LoadLangString(text::kOntoItself);
  if (!refusal.empty()) Warn(source_.Job().host, refusal, kFtpCaption);
  return !refusal.empty();
}

CopyResult ServerToServer::Copy(const FileData& entry) {
  OperationHost& host = source_.Job().host;
  if (source_.Cancelled()) return kStopped;
  for (TProtoFtp* end : {&source_, &target_})
    if (!end->StayConnected() && !end->ReadyCheck()) return kStopped;
  if (!source_.BeInDirectory(sourceFolder_) || !target_.BeInDirectory(targetFolder_)) {
    Warn(host, text::kTargetFolderNotFound, kFtpCaption);
    return kStopped;
  }
  std::string name = TargetName(mask_, entry.Name);
  if (Refuses(entry, name)) return kStopped;
  const Choice choice =
      entry.IsDir() ? Choice::Go : CheckUploadTarget(target_, names_, name, flags_, written_);
  if (!GoesOn(choice)) return choice == Choice::Cancel ? kStopped : kSkipped;
  if (Refuses(entry, name)) return kStopped;  // the user may have chosen the source's name
  if (!entry.IsDir() && check_.IsSource(source_, entry.Name, target_, name, names_)) {
    Warn(host, text::kOntoItself, kFtpCaption);
    return kStopped;
  }

  if (!entry.IsDir()) written_.Insert(AddSlash(targetFolder_) + name);
  source_.ReportFileTransfer(entry.Name, AddSlash(targetFolder_) + name);
  const ServerCopyResult result =
      entry.IsDir()
          ? CopyDirBetweenServers(source_, target_, entry.Name, name, mode_, flags_, written_, targetPassive_)
          : CopyBetweenServers(source_, target_, entry.Name, name, entry.SizeForSum(), mode_, targetPassive_,
                               names_.Find(name) != NameList::Match::None);
  MarkStale(target_.Settings(), targetFolder_, entry.IsDir());
  if (result == ServerCopyResult::Copied) names_.Insert(name);
  const bool byAnswer = result == ServerCopyResult::Aborted && !source_.Cancelled();
  return byAnswer ? kStopped : TellResult(host, result);
}

}  // namespace remote
