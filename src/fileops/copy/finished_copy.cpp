#include "fileops/copy/finished_copy.h"

#include "foundation/text/path_text.h"
#include "platform/files/entry.h"

#include <utility>

// Times and hard links can change with the name; the size is what was written, also where a volume has lost
// some of it.
Entry AsVolumeShows(std::string_view target, Entry written) {
  Entry there;
  if (StatItself(target, there) != 0) return written;
  written.modified = there.modified;
  written.changed = there.changed;
  written.hardLinks = there.hardLinks;
  return written;
}

CopyResult BookCopy(Operation& operation, CopiedFile file) {
  operation.NoteWritten({file.copy.volume, file.copy.inode}, file.target);
  if (operation.kind == OperationKind::Move) return operation.moved.Add(std::move(file));
  operation.comments.Copied(file.source.Path(), file.target);
  return operation.FilesWritten(file.copy.volume, FolderOf(file.target),
                                static_cast<std::int64_t>(file.copy.size));
}
