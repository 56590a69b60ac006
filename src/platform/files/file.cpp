#include <fcntl.h>
#include <linux/magic.h>
#include <sys/stat.h>
#include <sys/vfs.h>
#include <sys/xattr.h>
#include <unistd.h>

#include <algorithm>
#include <cerrno>
#include <csignal>
#include <cstring>
#include <memory>
#include <utility>

#include "platform/files/file.h"
#include "platform/files/host_entry.h"
#include "platform/files/open_folder.h"
#include "platform/host_path.h"

namespace {

constexpr std::size_t kBlock = 1 << 20, kHole = 64 << 10;

IoError Refusal(const struct stat& status, bool writes) {
  return !S_ISREG(status.st_mode) || (writes && LacksWriteBits(status)) ? io::kDenied : 0;
}

int HostFlags(Access access, How how) {
  int flags = O_CLOEXEC | O_NOCTTY | O_NONBLOCK;
  flags |= access == Access::Both || (access == Access::Read && how != How::Existing) ? O_RDWR
           : access == Access::Write                                                  ? O_WRONLY
                                                                                      : O_RDONLY;
  if (how != How::Existing) flags |= O_CREAT;
  if (how == How::CreateNew) flags |= O_EXCL;
  return flags;
}

// Repeats `readMore` until `count` bytes have come or the file ends: one read() may give less.
template <class ReadMore>
IoError ReadAll(std::size_t count, std::size_t& done, ReadMore readMore) {
  done = 0;
  while (done < count) {
    const ssize_t now = readMore();
    if (now == 0) return 0;
    if (now > 0) {
      done += now;
    } else if (errno != EINTR) {
      return ErrorFromErrno(errno);
    }
  }
  return 0;
}

// Writes all of it, or returns an error; `done` then tells how much was written before.
IoError WriteAll(int fd, const void* from, std::size_t count, std::size_t& done) {
  for (done = 0; done < count;) {
    const ssize_t now = write(fd, static_cast<const char*>(from) + done, count - done);
    if (now > 0) {
      done += now;
    } else if (now == 0 || errno != EINTR) {
      return now == 0 ? io::kDiskFull : ErrorFromErrno(errno);
    }
  }
  return 0;
}

}  // namespace

File::File(File&& other) noexcept
    : fd_(std::exchange(other.fd_, -1)),
      null_(other.null_),
      reserved_(std::exchange(other.reserved_, 0)),
      openedSize_(other.openedSize_),
      settled_(other.settled_),
      begun_(other.begun_) {}

File& File::operator=(File&& other) noexcept {
  if (this != &other) {
    (void)Close();
    fd_ = std::exchange(other.fd_, -1);
    null_ = other.null_;
    reserved_ = std::exchange(other.reserved_, 0);
    openedSize_ = other.openedSize_;
    settled_ = other.settled_;
    begun_ = other.begun_;
  }
  return *this;
}

File::~File() {
  (void)Close();
}

IoError File::Open(std::string_view path, Access access, How how, std::uint32_t mode) {
  (void)Close();
  std::string host;
  if (IoError error = ToHost(path, host)) return error;
  null_ = IsNullDevice(host);
  bool writes = access != Access::Read || how != How::Existing;
  bool isFile = false;
  struct stat status;
  if (null_) {
    how = How::Existing;
  } else if (how != How::CreateNew && stat(host.c_str(), &status) == 0) {
    // Looks before it opens: opening a pipe blocks, and opening a device can make it act (a tape rewinds).
    if (IoError error = Refusal(status, writes)) return error;
    // For reading this look is enough. It saves a call for each file when a search opens a whole tree.
    isFile = !writes;
  }
  fd_ = open(host.c_str(), HostFlags(access, how), mode);
  if (fd_ < 0) {
    if (errno == EEXIST) return io::kFileExists;
    const IoError error = ErrorFromErrno(errno, host.c_str());
    // exFAT through FUSE does not find a name with ":", even when the file is to be created.
    return error == io::kNotFound && how == How::CreateNew ? io::kBadName : error;
  }
  openedSize_ = settled_ = begun_ = 0;
  if (null_) return 0;
  if (!isFile && (fstat(fd_, &status) != 0 || !S_ISREG(status.st_mode))) {
    (void)Close();
    return io::kDenied;
  }
  openedSize_ = status.st_size;
  if (how == How::CreateAlways && status.st_size > 0) {
    if (IoError error = SetSize(0)) {
      (void)Close();
      return error;
    }
  }
  return 0;
}

IoError File::OpenListed(std::string_view path, Entry& entry) {
  std::string host;
  if (IoError error = ToHost(path, host)) return error;
  return OpenListed(AT_FDCWD, host, entry);
}

IoError File::OpenListed(const std::string& name, const OpenFolder& folder, Entry& entry) {
  return OpenListed(folder.fd_, NameToHost(name), entry);
}

IoError File::OpenListed(int folder, const std::string& host, Entry& entry) {
  (void)Close();
  null_ = false;
  openedSize_ = settled_ = begun_ = 0;
  fd_ = openat(folder, host.c_str(), O_RDONLY | O_CLOEXEC | O_NOCTTY | O_NONBLOCK | O_NOFOLLOW);
  if (fd_ < 0) return ErrorFromErrno(errno, host.c_str());
  IoError error = Stat(entry);
  if (!error && !S_ISREG(entry.mode)) error = io::kDenied;
  if (error) (void)Close();
  openedSize_ = entry.size;
  return error;
}

std::string File::Reach(std::string_view path) const {
  return CanNameHandles() ? PathOfHandle(fd_) : std::string(path);
}

IoError File::Read(void* to, std::size_t count, std::size_t& done) {
  return ReadAll(count, done, [&] { return read(fd_, static_cast<char*>(to) + done, count - done); });
}

IoError File::ReadAt(std::uint64_t position, void* to, std::size_t count, std::size_t& done) const {
  return ReadAll(count, done,
                 [&] { return pread(fd_, static_cast<char*>(to) + done, count - done, position + done); });
}

IoError File::Write(const void* from, std::size_t count) {
  std::size_t done = 0;
  return WriteAll(fd_, from, count, done);
}

IoError File::Seek(std::uint64_t position) {
  return null_ || lseek(fd_, position, SEEK_SET) >= 0 ? 0 : ErrorFromErrno(errno);
}

std::uint64_t File::Position() const {
  off_t position = lseek(fd_, 0, SEEK_CUR);
  return position < 0 ? 0 : position;
}

std::uint64_t File::Size() const {
  struct stat status;
  return !null_ && fstat(fd_, &status) == 0 ? status.st_size : 0;
}

void File::WriteOnlyAtEnd() {
  fcntl(fd_, F_SETFL, O_APPEND);
}

IoError File::SetSize(std::uint64_t size) {
  while (!null_ && ftruncate(fd_, size) != 0)
    if (errno != EINTR) return ErrorFromErrno(errno);
  return 0;
}

IoError File::Reserve(std::uint64_t bytes) {
  if (null_ || bytes == 0) return 0;
  while (fallocate(fd_, FALLOC_FL_KEEP_SIZE, 0, bytes) != 0) {
    if (errno == EINTR) continue;
    return errno == EOPNOTSUPP || errno == ENOSYS ? 0 : ErrorFromErrno(errno);
  }
  reserved_ = bytes;
  return 0;
}

IoError File::Stat(Entry& entry) const {
  struct stat status;
  if (fstat(fd_, &status) != 0) return ErrorFromErrno(errno);
  FillEntry(status, entry);
  entry.attr |= attr::kArchive;
  if (MayStoreAttributes(status)) ReadStoredAttributes(fd_, entry.attr);
  return 0;
}

bool File::IsBeingWritten() const {
  // The system grants no lease on a file that is open for writing. It tells the holder of one when a writer
  // comes, by SIGIO, which would end the program; SIGURG is ignored.
  if (fcntl(fd_, F_SETSIG, SIGURG) != 0 || fcntl(fd_, F_SETLEASE, F_RDLCK) != 0) return errno == EAGAIN;
  fcntl(fd_, F_SETLEASE, F_UNLCK);
  return false;
}

bool File::HasUserAttributes() const {
  return !null_ && flistxattr(fd_, nullptr, 0) > 0;
}

IoError File::SetTime(FileTime modified) {
  return null_ || SetTimes(fd_, nullptr, 0, modified) ? 0 : ErrorFromErrno(errno);
}

IoError File::WriteOut() {
  if (null_) return 0;
  const std::uint64_t end = Position();
  int failed = 0;
  if (end > begun_) failed = sync_file_range(fd_, begun_, end - begun_, SYNC_FILE_RANGE_WRITE);
  if (!failed && begun_ > settled_)
    failed =
        sync_file_range(fd_, settled_, begun_ - settled_,
                        SYNC_FILE_RANGE_WAIT_BEFORE | SYNC_FILE_RANGE_WRITE | SYNC_FILE_RANGE_WAIT_AFTER);
  if (failed && errno != EINVAL && errno != ENOSYS && errno != ESPIPE) return ErrorFromErrno(errno);
  settled_ = begun_;
  begun_ = end;
  return 0;
}

IoError File::Flush() {
  return null_ || fsync(fd_) == 0 || errno == EINVAL ? 0 : ErrorFromErrno(errno);
}

IoError File::Close() {
  if (fd_ < 0) return 0;
  // Gives back what Reserve kept and nobody has written: it would stay allocated behind the end of the file.
  if (std::uint64_t reserved = std::exchange(reserved_, 0)) {
    if (std::uint64_t size = Size(); reserved > size) (void)SetSize(size);
  }
  int fd = std::exchange(fd_, -1);
  return close(fd) == 0 || errno == EINTR ? 0 : ErrorFromErrno(errno);
}

namespace {

bool IsZero(const char* block, std::size_t size) {
  return block[0] == 0 && memcmp(block, block + 1, size - 1) == 0;
}

// With `findHoles` blocks of zeros become holes; the target must end where it is written.
IoError CopyThroughMemory(File& from, int to, std::uint64_t most, std::uint64_t& done,
                          bool findHoles = false) {
  std::size_t size = std::min<std::uint64_t>(most, findHoles ? kHole : kBlock);
  std::unique_ptr<char[]> block(new char[size]);
  while (done < most) {
    std::size_t read = 0;
    IoError error = from.Read(block.get(), std::min<std::uint64_t>(size, most - done), read);
    if (error) return error;
    if (read == 0) return 0;
    if (findHoles && IsZero(block.get(), read)) {
      const off_t end = lseek(to, static_cast<off_t>(read), SEEK_CUR);
      if (end < 0 || ftruncate(to, end) != 0) return ErrorFromErrno(errno);
      done += read;
      continue;
    }
    std::size_t written = 0;
    error = WriteAll(to, block.get(), read, written);
    done += written;
    if (error) return error;
  }
  return 0;
}

bool HasHoles(const struct stat& status) {
  return status.st_blocks * 512ULL < static_cast<std::uint64_t>(status.st_size);
}

// Whether the file has holes that lseek(SEEK_DATA) does not find: most FUSE volumes tell only the allocated
// size.
bool HidesHoles(int fd, const struct stat& status) {
  struct statfs volume;
  return HasHoles(status) && fstatfs(fd, &volume) == 0 && volume.f_type == FUSE_SUPER_MAGIC;
}

// How much of the next `most` bytes is a hole. This and DataAt move the position.
std::uint64_t HoleAt(int fd, const struct stat& status, std::uint64_t position, std::uint64_t most) {
  std::uint64_t size = status.st_size;
  if (position >= size || !HasHoles(status)) return 0;
  off_t data = lseek(fd, position, SEEK_DATA);
  std::uint64_t end = data >= 0 ? data : position;
  if (data < 0 && errno == ENXIO) {
    // ENXIO: no data up to the end. The file may have become shorter meanwhile.
    struct stat now;
    if (fstat(fd, &now) == 0) end = std::clamp<std::uint64_t>(now.st_size, position, size);
  }
  return std::min(end - position, most);
}

std::uint64_t DataAt(int fd, std::uint64_t position, std::uint64_t most) {
  off_t hole = lseek(fd, position, SEEK_HOLE);
  return hole > static_cast<off_t>(position) ? std::min<std::uint64_t>(hole - position, most) : most;
}

}  // namespace

IoError CopyRange(File& from, File& to, std::uint64_t most, std::uint64_t& done) {
  done = 0;
  if (from.null_) return 0;
  struct stat status;
  if (to.null_ || fstat(from.fd_, &status) != 0) return CopyThroughMemory(from, to.fd_, most, done);
  const off_t fromStart = lseek(from.fd_, 0, SEEK_CUR), toStart = lseek(to.fd_, 0, SEEK_CUR);
  if (fromStart < 0 || toStart < 0) return ErrorFromErrno(errno);
  std::uint64_t position = fromStart, target = toStart;
  const bool findHoles = HidesHoles(from.fd_, status) && target >= to.Size();
  while (done < most) {
    std::uint64_t hole = target >= to.Size() ? HoleAt(from.fd_, status, position, most - done) : 0;
    if (hole > 0) {
      if (IoError error = to.SetSize(target + hole)) return error;
      if (IoError error = from.Seek(position + hole)) return error;
      if (IoError error = to.Seek(target + hole)) return error;
      done += hole, position += hole, target += hole;
      continue;
    }
    std::uint64_t wanted = most - done;
    if (HasHoles(status)) {
      wanted = DataAt(from.fd_, position, wanted);
      if (IoError error = from.Seek(position)) return error;
    }
    const ssize_t now = findHoles ? 0
                                  : copy_file_range(from.fd_, nullptr, to.fd_, nullptr,
                                                    std::min<std::uint64_t>(wanted, 1 << 30), 0);
    if (now > 0) {
      done += now, position += now, target += now;
    } else if (now == 0 || errno == EXDEV || errno == EINVAL || errno == EOPNOTSUPP || errno == ENOSYS ||
               errno == EPERM || errno == EBADF) {
      // copy_file_range cannot copy between these two volumes, or this is the end. Files in /proc copy as
      // empty, so only a read tells.
      std::uint64_t read = 0;
      const IoError error = CopyThroughMemory(from, to.fd_, wanted, read, findHoles);
      done += read, position += read, target += read;
      if (error || read < wanted) return error;
    } else if (errno != EINTR) {
      return ErrorFromErrno(errno);
    }
  }
  return 0;
}
