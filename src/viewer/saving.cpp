#include "viewer/saving.h"

#include "foundation/text/path_text.h"
#include "platform/clock.h"
#include "platform/files/links.h"
#include "platform/files/new_file.h"
#include "platform/files/replacing.h"

namespace viewer {

Saved WriteWhole(const std::string& path, const std::function<Saved(File&)>& fill) {
  if (IsLinkOfAnotherUser(path)) return Saved::WriteError;
  const std::string target = BehindLinks(path);
  Entry old, seen;
  const bool exists = Stat(target, old) == 0 && StatItself(target, seen) == 0;
  if (exists && (!old.IsPlainFile() || old.attr & attr::kReadOnly)) return Saved::WriteError;
  NewFile file;
  if (file.Create(FolderOf(target), exists ? old.mode & 0777 : 0666)) return Saved::WriteError;
  if (const Saved filled = fill(file.Contents()); filled != Saved::Done) return filled;
  if (exists) TakeOverProperties(target, old, file);
  const bool failed = (exists && FlushForReplacing(file)) || file.Finish(FileTimeNow()) ||
                      (exists && ChangedSince(target, seen)) ||
                      (exists ? file.Replace(target) : file.GiveName(target));
  return failed ? Saved::WriteError : Saved::Done;
}

Saved SaveAs(const Source& source, const std::string& target, Progress& progress) {
  constexpr std::size_t kBlock = 1 << 20;
  if (!source.text && SameFile(source.path, target)) return Saved::Done;
  SourceReader reader(source);
  if (reader.Error()) return Saved::ReadError;
  return WriteWhole(target, [&](File& file) {
    for (Position at = 0; progress.GoOn(); at += kBlock) {
      const std::string bytes = reader.Read(at, kBlock);
      if (reader.Error()) return Saved::ReadError;
      if (file.Write(bytes.data(), bytes.size())) return Saved::WriteError;
      if (bytes.size() < kBlock) return Saved::Done;
    }
    return Saved::Stopped;
  });
}

}  // namespace viewer
