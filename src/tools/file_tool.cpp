#include "tools/file_tool.h"

#include <algorithm>

#include "fileops/copy/file_questions.h"
#include "fileops/job/overwrite.h"
#include "foundation/files/entry_target.h"
#include "foundation/text/path_text.h"
#include "foundation/text_ids.h"
#include "foundation/texts.h"
#include "platform/clock.h"
#include "platform/files/entry.h"
#include "platform/files/replacing.h"
#include "platform/paths.h"
#include "platform/unicode.h"

namespace tools {

bool SavedSince(std::string_view path, const Entry& opened) {
  Entry now;
  return Stat(path, now) == 0 && !Unchanged(opened, now);
}

IoError OutputFile::Create(std::string path, bool replaces) {
  path_ = std::move(path);
  replaces_ = replaces;
  if (IoError error = replaces ? StatItself(path_, old_) : 0) return error;
  return file_.Create(FolderOf(path_), 0666);
}

void OutputFile::Write(std::string_view bytes) {
  if (collected_.empty() && bytes.size() >= kBlockSize) return WriteThrough(bytes);
  collected_ += bytes;
  if (collected_.size() < kBlockSize) return;
  WriteCollected();
}

void OutputFile::WriteCollected() {
  WriteThrough(collected_);
  collected_.clear();
}

void OutputFile::WriteThrough(std::string_view bytes) {
  if (!error_ && !bytes.empty()) error_ = file_.Contents().Write(bytes.data(), bytes.size());
}

// A private file stays private, and a power failure leaves the old file or the new one.
void OutputFile::PrepareReplacing() {
  WriteCollected();
  if (Entry old; Stat(path_, old) == 0 && !old.link) TakeOverProperties(path_, old, file_);
  if (!error_) error_ = FlushForReplacing(file_);
}

IoError OutputFile::Finish() {
  WriteCollected();
  return error_ ? error_ : file_.Finish(FileTimeNow());
}

IoError OutputFile::Commit() {
  if (replaces_) PrepareReplacing();
  if (const IoError error = Finish()) return error;
  if (!replaces_) return file_.GiveName(path_);
  // The look comes last: to bring a big file on its medium may have taken minutes.
  return ChangedSince(path_, old_) ? GiveFreeName() : file_.Replace(path_);
}

IoError OutputFile::CommitDamaged() {
  const IoError error = Finish();
  return error ? error : GiveFreeName();
}

IoError OutputFile::GiveFreeName() {
  IoError error = 0;
  while ((error = file_.GiveName(path_)) == io::kFileExists) path_ = NextCopyName(path_);
  return error;
}

bool AskForOutputName(OperationHost& host, OutputName name) {
  Entry asked;
  for (bool answered = false;;) {
    if (!CheckTargetFolder(host, name.folders, name.path)) return false;
    Entry old;
    const IoError error = Stat(name.path, old);
    const bool replaceable = !error && !old.IsFolder() && !name.isInput(name.path);
    const bool agreed = answered && Unchanged(asked, old);
    if ((error == io::kNotFound || (replaceable && agreed)) && name.take(name.path, replaceable) == 0)
      return true;
    const bool offered = replaceable && !agreed;
    asked = old;
    const std::string before = name.path;
    const std::string prompt =
        LoadLangString(offered ? text::kExistsOverwriteOrRename : text::kCannotCreateChangeName);
    if (!AskForPath(host, {.caption = name.caption, .prompt = prompt}, name.path)) return false;
    answered = offered && name.path == before;
  }
}

bool AskForPath(OperationHost& host, TextQuestion question, std::string& path) {
  question.text = path;
  host.Beep(BeepKind::Question);
  if (host.AskText(question) != kOk || question.text.empty()) return false;
  if (question.text != path) path = FullPath(WithTypedName(path, question.text));
  return true;
}

void ShowPercent(Progress& progress, std::uint64_t done, std::uint64_t all) {
  progress.Percent(all ? static_cast<int>(100.0 * std::min(done, all) / all) : 0);
}

std::string_view BaseOf(std::string_view name) {
  const std::size_t dot = name.rfind('.');
  return dot == 0 ? name : name.substr(0, dot);
}

std::string NameForContents(std::string_view name) {
  std::string bytes = NameToHost(name);
  std::ranges::replace_if(
      bytes, [](unsigned char c) { return c == '"' || c == '\\' || c < ' ' || c == 0x7F; }, '_');
  return bytes;
}

std::string NameFromContents(std::string_view bytes) {
  return CleanEntryName(TextFromFile(NameOf(bytes.substr(0, bytes.find('\0')))), false);
}

}  // namespace tools
