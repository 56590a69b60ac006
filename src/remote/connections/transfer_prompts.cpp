#include "remote/connections/transfer_prompts.h"

#include <optional>

#include "foundation/text_ids.h"
#include "platform/paths.h"
#include "remote/connections/boxes.h"

namespace remote {
namespace {

using Flags = TransferFlags;

std::string PromptFor(RequestKind kind) {
  switch (kind) {
    case RequestKind::CannotCreate:
      return LoadLangString(text::kCannotCreateChangeName);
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
std::optional<bool> AskNewName(OperationHost& host, std::string& name) {
  std::string typed = name;
  if (!AskLine(host, RequestKind::Overwrite, typed, LoadLangString(text::kNewName))) return false;
  if (typed == name || typed.empty()) return std::nullopt;
  name = std::move(typed);
  return true;
}

bool Answer(Flags& flags, std::uint32_t bits, bool goOn) {
  flags.bits = bits;
  return goOn;
}

std::optional<bool> AskOverwrite(OperationHost& host, RequestKind kind, std::string& name, Flags& flags) {
  if (flags.Has(Flags::kSkipAll | Flags::kCancel)) return false;
  if (flags.Has(Flags::kOverwriteAll | Flags::kForAll)) return true;
  enum { kOverwrite = kFirstAnswer, kOverwriteAll, kSkip, kEnd, kSkipAll, kRename, kResume, kResumeAll };
  std::string buttons = LoadLangString(text::kOverwriteSkipRenameButtons);
  if (kind == RequestKind::OverwriteOrResume)
    buttons += "\t" + LoadLangString(text::kResume) + ";" + LoadLangString(text::kResumeAll);
  const int question = kind == RequestKind::OverwriteOtherCase ? text::kExistsInOtherCase
                       : kind == RequestKind::OverwriteOlder   ? text::kOlderThanItsSource
                                                               : text::kTargetExists;
  flags.bits &= ~Flags::kResume;
  host.Beep(BeepKind::Question);
  switch (host.Ask({FormatText(question, DisplayName(name)), kFtpCaption, buttons})) {
    case kOverwrite:
      return true;
    case kOverwriteAll:
      return Answer(flags, Flags::kOverwriteAll, true);
    case kSkip:
      return false;
    case kSkipAll:
      return Answer(flags, Flags::kSkipAll, false);
    case kRename:
      return AskNewName(host, name);
    case kResume:
      return Answer(flags, Flags::kResume, true);
    case kResumeAll:
      return Answer(flags, Flags::kResumeAll, true);
    default:
      return Answer(flags, Flags::kCancel, false);
  }
}

std::optional<bool> AskResumeAborted(OperationHost& host, std::string& name, Flags& flags) {
  enum { kOverwrite = kFirstAnswer, kResume, kEnd, kRename };
  flags = {};
  switch (host.Ask({FormatText(text::kTargetExists, DisplayName(name)), kFtpCaption,
                    LoadLangString(text::kOverwriteResumeButtons)})) {
    case kOverwrite:
      return true;
    case kResume:
      return Answer(flags, Flags::kResume, true);
    case kRename:
      return AskNewName(host, name);
    default:
      return Answer(flags, Flags::kCancel, false);
  }
}

std::optional<bool> AskOnce(OperationHost& host, RequestKind kind, std::string& text, Flags& flags) {
  switch (kind) {
    case RequestKind::Overwrite:
    case RequestKind::OverwriteOtherCase:
    case RequestKind::OverwriteOrResume:
    case RequestKind::OverwriteOlder:
      return AskOverwrite(host, kind, text, flags);
    case RequestKind::ResumeAborted:
      return AskResumeAborted(host, text, flags);
    default:
      host.Beep(BeepKind::Question);
      return AskLine(host, kind, text, PromptFor(kind));
  }
}

}  // namespace

bool RequestFtpString(OperationHost& host, RequestKind kind, std::string& text, TransferFlags& flags) {
  for (;;)
    if (const std::optional<bool> goOn = AskOnce(host, kind, text, flags)) return *goOn;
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
