#include "archives/formats/outside_reader.h"

#include "foundation/files/tree_walk.h"
#include "platform/files/links.h"

namespace archives {

namespace {
constexpr char kUnar[] = "unar";

std::string LinkText(std::string_view path) {
  std::string text;
  Entry link;
  return ReadLinkText(path, text, link) == 0 ? text : "";
}
}  // namespace

Result RunToItsEnd(const Command& command, const std::function<bool()>& goOn) {
  constexpr int kLook = 50;
  Process process;
  if (Start(command, &process) != 0) return Result::Unsupported;
  while (!process.Wait(kLook)) {
    if (goOn()) continue;
    Terminate(process);
    process.Wait(-1);
    return Result::Aborted;
  }
  return process.ExitCode() == 0 ? Result::Ok : Result::Damaged;
}

bool Unar::Installed() {
  return !FindProgram(kUnar).empty();
}

Result Unar::Run(const std::string& archive, const std::string& password, bool oemNames,
                 const std::function<bool()>& goOn) {
  if (result_) return *result_;
  folder_ = WorkFolder::Create();
  if (folder_.Path().empty()) return Result::CannotWrite;
  Command command{.program = kUnar, .folder = folder_.Path(), .password = password};
  for (const char* word : {"-force-overwrite", "-no-directory", "-no-recursion", "-encoding"})
    command.arguments.push_back(Argument().Text(word));
  command.arguments.push_back(Argument().Text(oemNames ? "ibm850" : "utf-8"));
  if (password.empty()) command.arguments.push_back(Argument().Text("-quiet"));  // which asks for none
  command.arguments.push_back(Argument().Path(archive));
  return *(result_ = RunToItsEnd(command, goOn));
}

Result Unar::Pass(const ArchiveEntry& entry, Sink& sink) const {
  const std::string path = folder_.Path() + '\\' + entry.name;
  for (std::size_t end = folder_.Path().size(); (end = path.find('\\', end + 1)) != path.npos;) {
    Entry folder;
    if (Stat(path.substr(0, end), folder) != 0 || folder.link) return Result::CannotRead;
  }
  if (entry.kind != EntryKind::SymbolicLink) return PassFile(path, sink);
  const std::string text = LinkText(path);
  return text.empty() ? Result::CannotRead : sink.Write(text);
}

Result Unar::PassChecked(const ArchiveEntry& entry, std::uint32_t crc, Sink& sink) const {
  CheckedSink checked(sink, entry.size);
  const Result passed = Pass(entry, checked);
  // For what it cannot decode, unar writes no file or an empty one.
  const bool nothing = checked.Count() == 0 && entry.size > 0;
  const Result result = checked.Verdict(passed, crc);
  const bool isWrong = result == Result::BadCrc || result == Result::Damaged || result == Result::CannotRead;
  return isWrong && (entry.flags & flag::kEncrypted) ? Result::Encrypted
         : isWrong && nothing                        ? Result::Unsupported
                                                     : result;
}

std::vector<ArchiveEntry> Unar::Written() const {
  std::vector<ArchiveEntry> entries;
  for (TreeWalk walk(folder_.Path()); const TreeStep* step = walk.Next();) {
    if (step->depth == 0 || (step->kind != TreeStep::File && step->kind != TreeStep::Folder)) continue;
    const Entry& found = step->entry;
    const std::string name = step->path.substr(folder_.Path().size() + 1);
    entries.push_back({.name = name,
                       .stored = name,
                       .link = found.link ? LinkText(step->path) : "",
                       .locator = static_cast<std::int64_t>(entries.size()),
                       .size = static_cast<std::int64_t>(found.size),
                       .exactTime = found.modified,
                       .time = FileTimeToPacked(found.modified),
                       .mode = static_cast<std::uint16_t>(found.mode),
                       .kind = found.link         ? EntryKind::SymbolicLink
                               : found.IsFolder() ? EntryKind::Folder
                                                  : EntryKind::File});
  }
  return entries;
}

}  // namespace archives
