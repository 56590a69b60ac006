#include "archives/unpack/unpack_questions.h"

#include "fileops/job/overwrite.h"
#include "fileops/question_buttons.h"
#include "foundation/text/path_text.h"
#include "foundation/text_ids.h"
#include "foundation/texts.h"
#include "platform/files/entry.h"

namespace archives {
namespace {

// In these two, nothing means that `target` has a new name.
std::optional<TargetAnswer> AskDenied(Operation& operation, std::string& target, bool mayRename) {
  enum { kSkipIt = buttons::SkipCancel::kSkip, kRenameIt = buttons::SkipCancel::kCancel + 1 };
  if (operation.flags & overwrite::kSkipExisting) return TargetAnswer::Skip;
  std::string choices = LoadLangString(buttons::SkipCancel::kText);
  if (mayRename) choices += ";" + LoadLangString(text::kRename);
  const int answer =
      AskUser(operation.host, FormatText(text::kAccessDeniedOnFile, ShortPath(target)), choices);
  if (answer == kRenameIt && AskNewFileName(operation.host, target)) return std::nullopt;
  return answer == kSkipIt ? TargetAnswer::Skip : TargetAnswer::Stop;
}

std::optional<TargetAnswer> AskReplace(Operation& operation, const FileData& entry, FileTime exactTime,
                                       std::string& target, const Entry& old, bool mayRename) {
  const OverwriteOptions options{
      .offerRename = mayRename,
      .source = FileFacts{.date = entry.DateTime, .size = entry.Size, .exactTime = exactTime}};
  const OverwriteAnswer answer =
      operation.flags & overwrite::kAll
          ? kOverwrite
          : AskOverwrite(operation.host, entry.Name, target, operation.flags, options);
  if (answer == kNewName) return std::nullopt;
  if (answer == kSkip) return TargetAnswer::Skip;
  if (answer == kEscape || answer == kCancelAll) return TargetAnswer::Stop;
  if (answer == kOverwriteAll) operation.flags |= overwrite::kAll;
  if (old.link) return TargetAnswer::Replace;
  const CopyResult result = AskOverwriteProtected(operation.host, target, old.attr, operation.flags);
  return result == kDone      ? TargetAnswer::Replace
         : result == kSkipped ? TargetAnswer::Skip
                              : TargetAnswer::Stop;
}

}  // namespace

TargetAnswer CheckUnpackOverwrite(Operation& operation, const FileData& entry, FileTime exactTime,
                                  std::string& target, std::string_view archive, bool mayRename, Entry& old) {
  for (;;) {
    Entry named;  // behind a link
    if (entry.IsDir() || StatItself(target, old) != 0 || Stat(target, named) != 0) return TargetAnswer::New;
    operation.progress->Names(archive, target);
    const bool denied = (!named.IsPlainFile() && !old.link) || SameFile(target, archive);
    const std::optional<TargetAnswer> answer =
        denied ? AskDenied(operation, target, mayRename)
               : AskReplace(operation, entry, exactTime, target, named, mayRename);
    if (answer) return *answer;
  }
}

std::string UnpackErrorText(Result result, std::string_view name, std::string_view archive, bool kept) {
  const std::string shown = name.empty() ? "CRC" : ShortPath(name);
  switch (result) {
    case Result::BadCrc:
      if (kept) return TextAbout(text::kArchiveCrcError, shown);
      return name.empty() ? LoadLangString(text::kArchiveCrcError)
                          : FormatText(text::kCrcErrorFileDeleted, shown);
    case Result::CannotWrite:
      return FormatText(text::kErrorWritingFile, shown);
    case Result::CannotRead:
      return LoadLangString(text::kDiskReadError);
    case Result::Damaged:
      return LoadLangString(text::kErrorInPackedFile) + ShortPath(archive);
    case Result::Aborted:
      return LoadLangString(text::kUserAbort);
    case Result::Unsupported:
      return FormatText(text::kMethodNotSupported, shown);
    case Result::Encrypted:
      return FormatText(text::kEncryptedFileSkipped, shown);
    case Result::Ok:
      break;
  }
  return {};
}

bool AskArchivePassword(OperationHost& host, std::string& password, bool again) {
  const std::string hint = again ? LoadLangString(text::kWrongPassword) + "\r" : "";
  TextQuestion question{.caption = LoadLangString(text::kPasswordRequired),
                        .prompt = hint + LoadLangString(text::kArchivePassword),
                        .password = true};
  if (host.AskText(question) != kOk) return false;
  password = std::move(question.text);
  return true;
}

}  // namespace archives
