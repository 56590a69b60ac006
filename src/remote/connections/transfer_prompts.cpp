#include "remote/connections/transfer_prompts.h"

#include <optional>

#include "fileops/job/overwrite.h"
#include "fileops/question_buttons.h"
#include "foundation/text/number_text.h"
#include "foundation/text/shown_time.h"
#include "foundation/text_ids.h"
#include "foundation/texts.h"
#include "platform/paths.h"
#include "remote/connections/boxes.h"

namespace remote {
namespace {

std::string PromptFor(RequestKind kind) {
  switch (kind) {
    case RequestKind::TargetPath:
      return LoadLangString(text::kTargetPath);
    case RequestKind::Url:
      return "URL:";
    default:
      return LoadLangString(text::kNewName);
  }
}

bool AskLine(OperationHost& host, RequestKind kind, std::string& line, const std::string& prompt) {
  const bool path = kind == RequestKind::TargetPath;
  TextQuestion question{.caption = path ? "Zarvane" : kFtpCaption,
                        .prompt = prompt,
                        .text = line,
                        .password = kind == RequestKind::Password || kind == RequestKind::FirewallPassword,
                        .browse = path};
  if (host.AskText(question) != kOk) return false;
  line = std::move(question.text);
  return true;
}

// Nothing: the name is the same as before, which would overwrite; the question comes again.
std::optional<Choice> AskNewName(OperationHost& host, std::string& name) {
  std::string typed = name;
  if (!AskLine(host, RequestKind::Overwrite, typed, LoadLangString(text::kNewName))) return Choice::Skip;
  if (typed == name || typed.empty()) return std::nullopt;
  name = std::move(typed);
  return Choice::Go;
}

std::string SizesAndDates(const Versions& versions) {
  std::string text;
  for (const auto& [heading, file] : {std::pair(text::kOverwriteHeading, versions.there),
                                      std::pair(text::kWithFileHeading, versions.coming)}) {
    if (!HasDate(file.time)) return "";
    text += (text.empty() ? "\r\r" : "\r") + LoadLangString(heading);
    if (file.size != kUnknownSize)
      text += FormatText(text::kSizeInBytes, Int64ToStrSep(static_cast<std::int64_t>(file.size))) + ", ";
    text += FormatDosDate(file.time, true) + " " + ShownTime(file.time, true);
  }
  return text;
}

std::optional<Choice> AskOverwrite(OperationHost& host, RequestKind kind, std::string& name,
                                   TransferFlags& flags, const Versions& versions) {
  const bool otherCase = kind == RequestKind::OverwriteOtherCase;
  if (otherCase ? flags.skipOtherCase : flags.skipAll) return Choice::Skip;
  if (flags.ReplaceAll()) return flags.resumeAll ? Choice::Resume : Choice::Go;
  enum { kOverwrite = kFirstAnswer, kOverwriteAll, kSkip, kEnd, kSkipAll, kRename, kResume, kResumeAll };
  std::string buttons = LoadLangString(text::kOverwriteSkipRenameButtons);
  if (kind == RequestKind::OverwriteOrResume)
    buttons += "\t" + LoadLangString(text::kResume) + ";" + LoadLangString(text::kResumeAll);
  const int question = otherCase                             ? text::kExistsInOtherCase
                       : kind == RequestKind::OverwriteOlder ? text::kPartOfAnotherVersion
                                                             : text::kTargetExists;
  host.Beep(BeepKind::Question);
  const std::string text = FormatText(question, DisplayName(name)) + SizesAndDates(versions);
  const int answer = host.Ask({text, kFtpCaption, buttons});
  flags.overwriteAll = answer == kOverwriteAll;
  (otherCase ? flags.skipOtherCase : flags.skipAll) |= answer == kSkipAll;
  flags.resumeAll = answer == kResumeAll;
  switch (answer) {
    case kOverwrite:
    case kOverwriteAll:
      return Choice::Go;
    case kResume:
    case kResumeAll:
      return Choice::Resume;
    case kSkip:
    case kSkipAll:
      return Choice::Skip;
    case kRename:
      return AskNewName(host, name);
    default:
      return Choice::Cancel;
  }
}

std::optional<Choice> AskResumeAborted(OperationHost& host, std::string& name, const Versions& versions) {
  enum { kOverwrite = kFirstAnswer, kResume, kEnd, kRename };
  switch (host.Ask({FormatText(text::kTargetExists, DisplayName(name)) + SizesAndDates(versions), kFtpCaption,
                    LoadLangString(text::kOverwriteResumeButtons)})) {
    case kOverwrite:
      return Choice::Go;
    case kResume:
      return Choice::Resume;
    case kRename:
      return AskNewName(host, name);
    default:
      return Choice::Cancel;
  }
}

std::optional<Choice> AskOtherName(OperationHost& host, std::string& name, TransferFlags& flags) {
  using Buttons = buttons::SkipRetrySkipAll;
  if (flags.skipUnwritable) return Choice::Skip;
  host.Beep(BeepKind::Question);
  const int answer = host.Ask({TextAbout(text::kCannotCreateChangeName, DisplayName(name)), kFtpCaption,
                               RetryButtons() + ";" + LoadLangString(text::kRename)});
  flags.skipUnwritable = answer == Buttons::kSkipAll;
  switch (answer) {
    case Buttons::kSkip:
    case Buttons::kSkipAll:
      return Choice::Skip;
    case Buttons::kRetry:
      return Choice::Go;
    case Buttons::kRename:
      return AskNewName(host, name);
    default:
      return Choice::Cancel;
  }
}

std::optional<Choice> AskOnce(OperationHost& host, RequestKind kind, std::string& text, TransferFlags& flags,
                              const Versions& versions) {
  switch (kind) {
    case RequestKind::Overwrite:
    case RequestKind::OverwriteOtherCase:
    case RequestKind::OverwriteOrResume:
    case RequestKind::OverwriteOlder:
      return AskOverwrite(host, kind, text, flags, versions);
    case RequestKind::ResumeAborted:
      return AskResumeAborted(host, text, versions);
    case RequestKind::CannotCreate:
      return AskOtherName(host, text, flags);
    default:
      host.Beep(BeepKind::Question);
      return AskLine(host, kind, text, PromptFor(kind)) ? Choice::Go : Choice::Skip;
  }
}

}  // namespace

Choice RequestFtpString(OperationHost& host, RequestKind kind, std::string& text, TransferFlags& flags,
                        const Versions& versions) {
  for (;;)
    if (const std::optional<Choice> choice = AskOnce(host, kind, text, flags, versions)) return *choice;
}

bool AskForLogin(OperationHost& host, RequestKind kind, const std::string& server, std::string& text) {
  const bool name = kind == RequestKind::UserName || kind == RequestKind::FirewallUserName,
             ofFirewall = kind == RequestKind::FirewallUserName || kind == RequestKind::FirewallPassword;
  const std::string prompt = kind == RequestKind::Account
                                 ? LoadLangString(text::kAccount)
                                 : FormatText(name ? text::kUserNameFor : text::kPasswordFor, server);
  host.Beep(BeepKind::Question);
  return AskLine(host, kind, text, prompt + (ofFirewall ? " (Firewall)" : ""));
}

}  // namespace remote
