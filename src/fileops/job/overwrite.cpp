#include "fileops/job/overwrite.h"

#include <algorithm>

#include "fileops/job/typed_names.h"
#include "fileops/question_buttons.h"
#include "foundation/files/file_version.h"
#include "foundation/files/look_up.h"
#include "foundation/settings.h"
#include "foundation/text/file_date.h"
#include "foundation/text/number_text.h"
#include "foundation/text/path_text.h"
#include "foundation/text/short_text.h"
#include "foundation/text/shown_time.h"
#include "foundation/text_ids.h"
#include "foundation/texts.h"
#include "platform/ascii.h"
#include "platform/files/changing.h"
#include "platform/paths.h"

namespace {

constexpr std::size_t kLongestName = 255;  // bytes, as the host counts
// The two buttons of the overwrite question that are no OverwriteAnswer.
constexpr int kAllOlder = 105, kSkipAll = 106;

bool WantsVersions(std::string_view source, std::string_view target, std::uint32_t flags,
                   const OverwriteOptions& options) {
  if (options.source || options.target || (flags & overwrite::kSkipExisting)) return false;
  return !(flags & overwrite::kOlder) || IsProgramFileName(source) || IsProgramFileName(target);
}

// Of a link its own, since it is what is copied or replaced.
FileFacts FactsOf(std::string_view path, bool version) {
  Entry entry;
  if (StatItself(path, entry) != 0) return {kDateUnknown};
  FileFacts facts = FactsAt(entry.modified, static_cast<std::int64_t>(entry.size));
  if (version) facts.version = FileVersion(path);
  return facts;
}

std::string Described(int heading, std::string_view path, const FileFacts& facts) {
  std::string text =
      LoadLangString(heading) + ShortPath(path) + (heading == text::kWithFileHeading ? "?" : "");
  if (facts.date >= kNoDate) return text;
  text += "\r          " + FormatText(text::kSizeInBytes, Int64ToStrSep(facts.size)) + ", " +
          FormatDosDate(facts.date, true) + " " + ShownTime(facts.date, true);
  if (facts.version) text += ", " + FormatText(text::kFileVersion, VersionText(facts.version));
  return text;
}

// The old target gets the next free name, the copy takes its place.
IoError RenameToFreeName(std::string_view target) {
  std::string free(target);
  IoError error = io::kAlreadyExists;
  for (int i = 0; i < 1000 && error == io::kAlreadyExists; ++i)
    error = Rename(target, free = NextCopyName(free));
  return error;
}

OverwriteAnswer MoveTargetAside(OperationHost& host, std::string_view target, std::string_view reach) {
  using Buttons = buttons::SkipRetryAbort;
  while (RenameToFreeName(reach) != 0) {
    const int answer = AskUser(host, FormatText(text::kAccessDeniedOnFile, ShortPath(target)),
                               LoadLangString(Buttons::kText), BeepKind::Warning);
    if (answer != Buttons::kRetry) return answer == Buttons::kSkip ? kSkip : kCancelAll;
    if (!PathExists(reach)) break;
  }
  return kNewName;
}

bool MayAppend(OperationHost& host) {
  if (!CurrentSettings()->appendWarning) return true;
  return host.Box({.text = LoadLangString(text::kAppendWarning),
                   .caption = RemoveAmpersand(LoadLangString(text::kAppend)),
                   .buttons = BoxButtons::YesNo,
                   .icon = BoxIcon::Question}) == kYes;
}

int AskWhatToDo(OperationHost& host, std::string_view source, std::string_view target,
                const FileFacts& sourceFacts, const FileFacts& targetFacts, const OverwriteOptions& options) {
  Question question{.text = Described(text::kOverwriteHeading, target, targetFacts) + "\r\r" +
                            Described(text::kWithFileHeading, source, sourceFacts),
                    .buttons = LoadLangString(text::kOverwriteButtons),
                    .leftAligned = true};
  // Rename is the seventh button, so Append, the eighth, never stands alone.
  if (options.offerRename || options.offerAppend || options.offerResume)
    question.buttons += "\t" + LoadLangString(text::kRename);
  if (options.offerAppend) question.buttons += ";" + LoadLangString(text::kAppend);
  if (options.offerResume) question.buttons += ";" + LoadLangString(text::kResume);
  for (;;) {
    host.Beep(BeepKind::Question);
    const int answer = host.Ask(question);
    if (answer != kAppend || options.offerResume || MayAppend(host)) return answer;
  }
}

// The flags that answer the question beforehand, and the numbers of its texts.
struct ProtectedQuestion {
  std::uint32_t readOnly, hidden;
  int readOnlyText, hiddenText, buttons;
};
constexpr ProtectedQuestion kReplacing = {overwrite::kReadOnly, overwrite::kHidden, text::kOverwriteReadOnly,
                                          text::kOverwriteHidden, buttons::OneAllSkip::kOverwriteText};
constexpr ProtectedQuestion kDeleting = {overwrite::kDeleteReadOnly, overwrite::kDeleteHidden,
                                         text::kDeleteReadOnly, text::kDeleteHidden,
                                         buttons::OneAllSkip::kDeleteText};

CopyResult AskProtected(OperationHost& host, std::string_view path, std::uint8_t attributes,
                        std::uint32_t& flags, const ProtectedQuestion& question) {
  const bool readOnly = attributes & attr::kReadOnly, hidden = attributes & (attr::kHidden | attr::kSystem);
  const bool askHidden = hidden && !(flags & question.hidden);
  if (!askHidden && !(readOnly && !(flags & question.readOnly))) return kDone;
  const int text = askHidden ? question.hiddenText : question.readOnlyText;
  switch (
      AskUser(host, FormatText(text, ShortPath(path)), LoadLangString(question.buttons), BeepKind::Warning)) {
    case buttons::OneAllSkip::kThisOne:
      return kDone;
    case buttons::OneAllSkip::kAll:
      if (askHidden) flags |= question.hidden;
      if (readOnly) flags |= question.readOnly;
      return kDone;
    case buttons::OneAllSkip::kSkip:
      return kSkipped;
    default:
      return kStopped;
  }
}

}  // namespace

std::uint32_t GetOverwriteFlags() {
  const auto settings = CurrentSettings();
  std::uint32_t flags = 0;
  if (!settings->confirmReadOnly) flags |= overwrite::kDeleteReadOnly | overwrite::kReadOnly;
  if (!settings->confirmHidSys) flags |= overwrite::kDeleteHidden | overwrite::kHidden;
  if (!settings->confirmOverwrite) flags |= overwrite::kAll;
  return flags;
}

OverwriteAnswer AskOverwrite(OperationHost& host, std::string_view source, std::string& target,
                             std::uint32_t& flags, const OverwriteOptions& options) {
  if (flags & overwrite::kRenameCopy) {
    target = NextCopyName(target);
    return kNewName;
  }
  const std::string_view reach = options.targetReach.empty() ? target : options.targetReach;
  if (flags & overwrite::kRenameTarget) return MoveTargetAside(host, target, reach);
  if (flags & overwrite::kSkipExisting) return kSkip;

  const bool versions = WantsVersions(source, target, flags, options);
  const FileFacts from = options.source ? *options.source : FactsOf(source, versions);
  const FileFacts to = options.target ? *options.target : FactsOf(reach, versions);
  const int answer =
      flags & overwrite::kOlder ? kAllOlder : AskWhatToDo(host, source, target, from, to, options);
  switch (answer) {
    case kAllOlder:
      flags |= overwrite::kOlder;
      return from.date < kNoDate && to.date < kNoDate && IsSourceNewer(from, to) ? kOverwrite : kSkip;
    case kSkipAll:
      flags |= overwrite::kSkipExisting;
      return kSkip;
    case kNewName:
      return AskNewFileName(host, target, options.withNewName) ? kNewName : kCancelAll;
    case kOverwrite:
    case kOverwriteAll:
    case kSkip:
    case kAppend:
      return static_cast<OverwriteAnswer>(answer);
    case kCancelAll:
      return kCancelAll;
    default:
      return kEscape;
  }
}

CopyResult AskOverwriteProtected(OperationHost& host, std::string_view path, std::uint8_t attributes,
                                 std::uint32_t& flags) {
  return AskProtected(host, path, attributes, flags, kReplacing);
}

CopyResult AskDeleteProtected(OperationHost& host, std::string_view path, std::uint8_t attributes,
                              std::uint32_t& flags) {
  return AskProtected(host, path, attributes, flags, kDeleting);
}

bool IsProtected(const Entry& entry, std::uint32_t flags) {
  if (entry.link) return false;  // its attributes are those of the file that it names
  const std::uint8_t attributes = entry.OwnAttributes();
  return ((attributes & attr::kReadOnly) && !(flags & overwrite::kDeleteReadOnly)) ||
         ((attributes & (attr::kHidden | attr::kSystem)) && !(flags & overwrite::kDeleteHidden));
}

bool AskNewFileName(OperationHost& host, std::string& path, decltype(&WithTypedName) withName) {
  TextQuestion question{.caption = RemoveAmpersand(LoadLangString(text::kRename)),
                        .prompt = LoadLangString(text::kNewName),
                        .text = std::string(NameOf(path))};
  if (host.AskText(question) != kOk || question.text.empty()) return false;
  path = withName(path, question.text);
  return true;
}

std::string WithTypedName(std::string_view path, std::string_view typed) {
  const std::string text = SpellTypedNames(typed);
  if (text.find(':') != text.npos || IsUncPath(text)) return text;
  if (text.starts_with('\\')) return AddBackslash(CutToRoot(path)) + text.substr(1);
  return std::string(FolderOf(path)) + text;
}

std::string SkipAllButton() {
  const std::string buttons = LoadLangString(text::kOverwriteButtons);
  const std::size_t last = buttons.rfind(';');
  return last == buttons.npos ? "Skip all" : buttons.substr(last + 1);
}

std::string RetryButtons() {
  const std::string buttons = LoadLangString(buttons::SkipRetryAbort::kText);
  const std::size_t abort = buttons.rfind(';');
  if (abort == buttons.npos) return buttons;
  return buttons.substr(0, abort) + "\t" + SkipAllButton() + buttons.substr(abort);
}

std::string NextCopyName(std::string_view path) {
  const std::string_view folder = FolderOf(path), name = NameOf(path);
  const std::size_t open = name.rfind('('), close = open == name.npos ? open : name.find(')', open);
  std::string_view before, after;
  std::string number = "2";
  const std::string_view digits =
      close == name.npos ? std::string_view() : name.substr(open + 1, close - open - 1);
  if (!digits.empty() && digits.size() <= 15 && std::all_of(digits.begin(), digits.end(), IsDigit)) {
    before = name.substr(0, open);
    after = name.substr(close + 1);
    number = std::to_string(std::stoll(std::string(digits)) + 1);
  } else {
    const std::size_t dot = name.rfind('.');
    // What begins with its only dot is a hidden file without extension.
    before = dot == name.npos || dot == 0 ? name : name.substr(0, dot);
    after = name.substr(before.size());
  }
  const std::string end = "(" + number + ")" + std::string(after);
  while (!before.empty() && NameToHost(std::string(before) + end).size() > kLongestName) {
    do before.remove_suffix(1);
    while (!before.empty() && (static_cast<unsigned char>(name[before.size()]) & 0xC0) == 0x80);
  }
  return std::string(folder) + std::string(before) + end;
}

bool IsSourceNewer(const FileFacts& source, const FileFacts& target) {
  const FileDate from{source.date, source.exactTime}, to{target.date, target.exactTime};
  if (source.version >> 32 == 0 || target.version >> 32 == 0)
    return CompareFileDates(from, to, CurrentSettings()->oneHourDif) > 0;
  if (source.version != target.version) return source.version > target.version;
  return from.IsAfter(to);
}
