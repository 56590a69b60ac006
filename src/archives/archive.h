// An open archive of any type: a cursor over its entries, and "give this entry to this sink". It holds all
// that reading needs, so any number of archives can be open at once. Reading takes no lock: an update
// replaces the file in one step, and the open one stays whole.
//
//   const std::unique_ptr<Archive> archive = OpenArchive(path);
//   for (ArchiveEntry entry; archive->Next(entry) == Step::Entry;) result = archive->Extract(entry, sink);
#pragma once

#include <memory>
#include <string>
#include <string_view>

#include "archives/archive_entry.h"
#include "archives/detection.h"
#include "archives/sink.h"
#include "foundation/work/operation_host.h"
#include "foundation/work/progress.h"
#include "platform/files/file.h"

namespace archives {

// Host and progress must live as long as the archive.
struct OpenHow {
  int type = kNoArchive;          // used when neither contents nor extension tell the type
  OperationHost* host = nullptr;  // asked for missing volumes; without one they are a read error
  Progress* progress = nullptr;   // cancels listings that take long, and outside programs
  bool wholeSet = false;          // RAR: lists the entries of all volumes, from the first one on
};

// What the reader of a format starts from.
struct ArchiveFile {
  std::string path;
  File file;
  Detection detected;
  OpenHow how;
};

class Archive {
 public:
  explicit Archive(ArchiveFile source) : source_(std::move(source)) {}
  virtual ~Archive() = default;

  int Type() const { return source_.detected.type; }
  const ArchiveFile& Source() const { return source_; }

  // The next entry in the archive's order. Leaves out those whose clean name is empty, such as "..".
  Step Next(ArchiveEntry& entry);
  // The entry may come from this cursor, also in the middle of its walk, or from a listing of the same file.
  // Solid formats are fast only in the archive's order. Folders and links with a text have no data.
  Result Extract(const ArchiveEntry& entry, Sink& sink);
  void SetPassword(std::string password) { password_ = std::move(password); }

  // Whether Extract may run for several entries at once, on other threads.
  virtual bool SideBySide() const { return false; }
  virtual bool IsVolume() const { return source_.detected.volume; }
  // Nothing can be listed without the password.
  virtual bool HeadersEncrypted() const { return false; }

 protected:
  // Gets an empty entry, and fills all but its number, the folder attribute and flag::kUnpackable.
  virtual Step Read(ArchiveEntry& entry) = 0;
  virtual Result Decode(const ArchiveEntry& entry, Sink& sink) = 0;
  virtual bool CanDecode(const ArchiveEntry& entry) const { return CanUnpackMethod(Type(), entry.method); }

  ArchiveFile source_;
  std::string password_;

 private:
  std::int64_t count_ = 0;
  Step last_ = Step::Entry;
};

// Null: the file cannot be read, or is no archive.
std::unique_ptr<Archive> OpenArchive(std::string_view path, const OpenHow& how = {});

}  // namespace archives
