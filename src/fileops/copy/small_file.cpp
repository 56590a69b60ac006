#include "fileops/copy/small_file.h"

#include <memory>

#include "fileops/copy/finished_copy.h"
#include "foundation/text/path_text.h"
#include "platform/files/new_file.h"

IoError OpenListed(File& file, const HeldPath& path, Entry& entry) {
  return path.Folder() ? file.OpenListed(path.Name(), *path.Folder(), entry)
                       : file.OpenListed(path.Path(), entry);
}

// Only plain files: to open a pipe or device can already make it act.
bool MayCopySmallFile(const Operation& operation, const Entry& entry) {
  const bool hardLinked =
      operation.kind == OperationKind::Move && (entry.hardLinks > 1 || operation.moved.FirstCopyOf(entry));
  return entry.IsPlainFile() && !entry.link && !hardLinked && !operation.checkFreeSpace &&
         operation.progress->SpeedLimit() == 0;
}

void CopySmallFile(SmallFile& file, const HeldPath& target, const CopyStyle& style) {
  // Left uninitialised, so only the pages that are used take memory.
  thread_local const std::unique_ptr<char[]> buffer(new char[kSmallFile + 1]);
  const std::string reach = target.Reach();
  Entry there;
  if (file.mayExist && Stat(reach, there) == 0) return;
  File from;
  if (OpenListed(from, file.source, file.from) != 0) return;
  const Entry& entry = file.from;
  const bool hasHoles = entry.size >= 65536 && entry.allocated < entry.size;
  std::size_t count = 0;
  if (entry.size > kSmallFile || hasHoles) return;
  // One byte more than fits, to see the end: files in /proc and on some FUSE volumes hold more than their
  // size says.
  if (from.ReadAt(0, buffer.get(), kSmallFile + 1, count) != 0) return;
  if (count > kSmallFile) return;
  if (file.sourceGoes && (from.Stat(there) != 0 || !Unchanged(entry, there) || count != entry.size)) return;

  NewFile copy;
  if (copy.Create(FolderOf(reach), FirstMode(entry, style)) != 0) return;
  if (copy.Contents().Write(buffer.get(), count) != 0 || copy.Contents().Stat(file.copy) != 0) return;
  file.copy.size = count;  // not what a volume says that has lost some of it
  CopyFileProperties(file.source.Path(), from, entry, style, copy);
  if (copy.Finish(entry.modified) != 0 || copy.GiveName(reach) != 0) return;
  if (file.sourceGoes) file.copy = AsVolumeShows(reach, file.copy);
  file.done = true;
}

CopyResult TakeOverCopy(Operation& operation, const SmallFile& file) {
  operation.progress->Names(file.source.Path(), file.target);
  const auto size = static_cast<std::int64_t>(file.from.size);
  operation.FileBegins(size);
  operation.FileGoesOn(size, size);
  const CopyResult result = BookCopy(operation, {file.source, file.from, file.target, file.copy});
  operation.FileEnds(size, true);
  return result;
}
