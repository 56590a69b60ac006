#include "remote/download_file.h"

#include <algorithm>
#include <utility>

#include "foundation/files/look_up.h"
#include "foundation/text/path_text.h"
#include "platform/clock.h"
#include "platform/files/changing.h"
#include "platform/files/links.h"
#include "platform/files/new_file.h"

namespace remote {
namespace {

constexpr std::uint64_t kFetchedAgain = 4096;
constexpr int kWriteOutEveryMs = 30'000;

}  // namespace

void TakeOverAccess(const std::string& from, const Entry& old, const std::string& to) {
  (void)CopyOwner(from, to);
  (void)SetMode(to, old.mode & 0777);  // without the right to run as another user: these are other contents
}

bool DownloadBackup::MoveAside(std::string_view path) {
  path_ = path;
  if (StatItself(path, old_)) return true;
  if (!old_.link && !old_.IsPlainFile()) return false;
  const std::string_view name = NameOf(path);
  const std::string stem = std::string(FolderOf(path)) + std::string(name.substr(0, name.rfind('.'))) + ".ba";
  const auto moveTo = [&](const std::string& backup) {
    if (!PathExists(backup) && Rename(path_, backup) == 0) backup_ = backup;
    return !backup_.empty();
  };
  for (const char last : std::string_view("k0123456789abcdefghijlmnopqrstuvwxyz"))
    if (moveTo(stem + last)) return true;
  return moveTo(HiddenNameBeside(path));
}

void DownloadBackup::Finish(bool complete, std::vector<std::string>* kept) {
  // What cannot be removed or renamed stays where it is: nothing is lost.
  Entry part;
  if (!complete && Stat(path_, part) == 0 && part.IsPlainFile() && part.size == 0) (void)Remove(path_);
  if (!backup_.empty() && !old_.link && StatItself(path_, part) == 0 && !part.link) {
    TakeOverAccess(backup_, old_, path_);
    if (!complete) (void)SetMode(path_, (old_.mode & 0777) | 0200);  // it can be resumed
  }
  // The download may have taken hours, and another file may have the backup's name by now.
  const std::string backup = std::exchange(backup_, "");
  Entry now;
  if (backup.empty() || StatItself(backup, now) != 0 || !Unchanged(old_, now)) return;
  if ((complete ? Remove(backup, true) : Rename(backup, path_)) && kept) kept->push_back(backup);
}

IoError DownloadFile::Create(std::string_view path, How how) {
  writtenOutAt_ = NowMs();
  return file_.Open(path, Access::Write, how);
}

IoError DownloadFile::OpenForResume(std::string_view path) {
  if (IsLinkOfAnotherUser(path)) return io::kDenied;
  if (IoError error = file_.Open(path, Access::Both)) return error;
  const std::uint64_t size = file_.Size();
  if (size == 0) return file_.Close();
  sizeBefore_ = size;
  offset_ = size < kSmallestResumed ? 0 : (size - kFetchedAgain) / 1024 * 1024;
  overlapping_ = true;
  writtenOutAt_ = NowMs();
  expected_.resize(size - offset_);
  std::size_t count;
  if (IoError error = file_.ReadAt(offset_, expected_.data(), expected_.size(), count)) return error;
  return file_.Seek(offset_);
}

DownloadFile::Fault DownloadFile::Overlap(std::string_view bytes) {
  overlap_ += bytes;
  if (!expected_.starts_with(std::string_view(overlap_).substr(0, expected_.size()))) return Fault::Different;
  if (offset_ + overlap_.size() < sizeBefore_) return Fault::None;
  overlapping_ = false;
  return Write(overlap_);
}

DownloadFile::Fault DownloadFile::Write(std::string_view bytes) {
  if (overlapping_) return Overlap(bytes);
  if (file_.Write(bytes.data(), bytes.size())) return Fault::WriteError;
  if (NowMs() - writtenOutAt_ < kWriteOutEveryMs) return Fault::None;
  const IoError error = file_.WriteOut();
  writtenOutAt_ = NowMs();
  return error ? Fault::WriteError : Fault::None;
}

DownloadFile::Fault DownloadFile::Close() {
  if (file_.Close()) return Fault::WriteError;
  return overlapping_ ? Fault::Different : Fault::None;
}

}  // namespace remote
