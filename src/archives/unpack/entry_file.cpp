#include "archives/unpack/entry_file.h"

#include "platform/files/changing.h"
#include "platform/files/file.h"

#include <algorithm>

namespace archives {

std::string LinkLine(std::string_view text) {
  return "Link: " + std::string(text);
}

FileTime TimeOf(const ArchiveEntry& entry) {
  return entry.exactTime ? *entry.exactTime
                         : PackedToFileTime(HasDate(entry.time) ? entry.time : CurrentDosTime());
}

Result EntryFile::Create(std::string_view folder, const ArchiveEntry& entry, bool readable) {
  const bool ownMode = (entry.mode & 0777) != 0 && entry.kind != EntryKind::SymbolicLink;
  std::uint32_t mode = ownMode ? entry.mode & 0777 : 0666;
  if (entry.attr & attr::kReadOnly) mode &= ~0222u;
  if (file_.Create(folder, readable ? mode | 0400 : mode) != 0) return Result::CannotWrite;
  // A volume that keeps no attributes still takes the file.
  if (entry.attr & (attr::kHidden | attr::kSystem))
    (void)SetAttributes(file_.Path(), entry.attr | attr::kArchive | (mode & 0222 ? 0 : attr::kReadOnly));
  return Result::Ok;
}

Result EntryFile::Finish(const ArchiveEntry& entry) {
  return file_.Finish(TimeOf(entry)) == 0 ? Result::Ok : Result::CannotWrite;
}

Result EntryFile::Write(std::string_view bytes) {
  written_ += bytes.size();
  return file_.Contents().Write(bytes.data(), bytes.size()) == 0 ? Result::Ok : Result::CannotWrite;
}

Result EntryFile::Copy(File& from, std::int64_t position, std::int64_t count) {
  constexpr std::int64_t kPiece = 8 << 20;
  if (from.Seek(position) != 0) return Result::CannotRead;
  for (std::int64_t copied = 0; copied < count;) {
    std::uint64_t done = 0;
    const IoError error = CopyRange(from, file_.Contents(), std::min(count - copied, kPiece), done);
    if (error) return error == io::kFault ? Result::CannotRead : Result::CannotWrite;
    if (done == 0) return Result::CannotRead;
    copied += done;
    written_ += done;
    if (const Result result = Reached(copied, count); result != Result::Ok) return result;
  }
  return Result::Ok;
}

bool EntryFile::StartAnew() {
  written_ = 0;
  return file_.Contents().Seek(0) == 0 && file_.Contents().SetSize(0) == 0;
}

}  // namespace archives
