#include <fcntl.h>
#include <sys/stat.h>
#include <unistd.h>

#include <atomic>
#include <cerrno>
#include <utility>

#include "platform/files/files.h"
#include "platform/host_path.h"
#include "platform/paths.h"

namespace {

int NameHandle(int fd, const std::string& host) {
  // The short way is open to some users and newer systems only.
  static std::atomic<bool> direct = true;
  if (direct && linkat(fd, "", AT_FDCWD, host.c_str(), AT_EMPTY_PATH) == 0) return 0;
  if (direct && errno != ENOENT && errno != EPERM) return -1;
  if (linkat(AT_FDCWD, HostOfHandle(fd).c_str(), AT_FDCWD, host.c_str(), AT_SYMLINK_FOLLOW) != 0) return -1;
  direct = false;
  return 0;
}

std::string HiddenName() {
  static std::atomic<unsigned> count;
  return ".zv" + std::to_string(getpid()) + "-" + std::to_string(count++);
}

}  // namespace

bool CanNameHandles() {
  static const bool can = access("/proc/self/fd", X_OK) == 0;
  return can;
}

std::string HiddenNameBeside(std::string_view path) {
  const std::string folder(path.substr(0, path.rfind('\\') + 1));
  Entry entry;
  for (;;) {
    std::string name = folder + HiddenName();
    if (Stat(name, entry) != 0) return name;
  }
}

NewFile::~NewFile() {
  Discard();
}

void NewFile::Discard() {
  (void)file_.Close();
  if (std::exchange(hidden_, false)) (void)Remove(path_, true);
}

IoError NewFile::Create(std::string_view folder, std::uint32_t mode) {
  std::string host;
  if (IoError error = ToHost(folder, host)) return error;
  folder_ = folder;
  if (!folder_.ends_with('\\')) folder_ += '\\';
  if (CanNameHandles()) {
    file_.fd_ = open(host.c_str(), O_TMPFILE | O_RDWR | O_CLOEXEC, mode);
    if (file_.fd_ >= 0) {
      path_ = PathOfHandle(file_.fd_);
      return 0;
    }
    if (errno != EOPNOTSUPP && errno != EISDIR && errno != EINVAL && errno != ENOSYS) {
      const IoError error = ErrorFromErrno(errno, host.c_str());
      return error == io::kNotFound || error == io::kNotAFolder ? io::kNoPath : error;
    }
  }
  for (;;) {
    path_ = folder_ + HiddenName();
    const IoError error = file_.Open(path_, Access::Both, How::CreateNew, mode);
    if (error == io::kFileExists) continue;
    hidden_ = error == 0;
    return error;
  }
}

IoError NewFile::Finish(FileTime modified) {
  if (hidden_) {
    if (IoError error = file_.Close()) return error;
    return SetTime(path_, modified);
  }
  if (std::uint64_t reserved = std::exchange(file_.reserved_, 0)) {
    if (std::uint64_t size = file_.Size(); reserved > size) (void)file_.SetSize(size);
  }
  return file_.SetTime(modified);
}

IoError NewFile::GiveName(std::string_view path) {
  if (hidden_) {
    const IoError error = Rename(path_, path);
    hidden_ = error != 0;
    return error == io::kAlreadyExists ? io::kFileExists : error;
  }
  std::string host;
  if (IoError error = ToHost(path, host)) return error;
  if (NameHandle(file_.fd_, host) == 0) {
    const IoError late = file_.Close();
    if (late) unlink(host.c_str());
    return late;
  }
  if (errno == EEXIST) return io::kFileExists;
  const IoError error = ErrorFromErrno(errno, host.c_str());
  return error == io::kNotFound ? io::kNoPath : error;
}

IoError NewFile::Replace(std::string_view path) {
  while (!hidden_) {
    std::string between = folder_ + HiddenName();
    const IoError error = GiveName(between);
    if (error == io::kFileExists) continue;
    if (error) return error;
    path_ = std::move(between);
    hidden_ = true;
  }
  const IoError error = ::Replace(path_, path, true);
  hidden_ = error != 0;
  return error;
}
