#include "platform/files/new_file.h"

#include <fcntl.h>
#include <sys/random.h>
#include <sys/stat.h>
#include <unistd.h>

#include <atomic>
#include <cerrno>
#include <charconv>
#include <utility>

#include "platform/files/changing.h"
#include "platform/files/contents.h"
#include "platform/files/host_entry.h"
#include "platform/host_path.h"
#include "platform/paths.h"

namespace {

constexpr std::string_view kHiddenStart = ".zv";

// A path split into the descriptor of an open folder and a name, for openat and linkat. Going through
// /proc/self/fd costs as much time as copying a small file.
struct AtFolder {
  explicit AtFolder(const std::string& host) : name(host.c_str()) {
    constexpr std::string_view kHandles = "/proc/self/fd/";
    if (!host.starts_with(kHandles)) return;
    int fd = -1;
    const char* end = std::from_chars(name + kHandles.size(), name + host.size(), fd).ptr;
    if (fd < 0 || (*end && *end != '/')) return;
    folder = fd;
    name = *end ? end + 1 : ".";
  }
  int folder = AT_FDCWD;
  const char* name;
};

int NameHandle(int fd, const std::string& host) {
  const AtFolder at(host);
  // linkat with AT_EMPTY_PATH is quicker, but needs Linux 6.10 or CAP_DAC_READ_SEARCH.
  static std::atomic<bool> direct = true;
  if (direct && linkat(fd, "", at.folder, at.name, AT_EMPTY_PATH) == 0) return 0;
  if (direct && errno != ENOENT && errno != EPERM) return -1;
  if (linkat(AT_FDCWD, HostOfHandle(fd).c_str(), at.folder, at.name, AT_SYMLINK_FOLLOW) != 0) return -1;
  direct = false;
  return 0;
}

std::string OwnHiddenStart() {
  return std::string(kHiddenStart) + std::to_string(getpid()) + "-";
}

std::string HiddenName() {
  static std::atomic<unsigned> count;
  return HiddenNameWith(count++);
}

std::string RandomName() {
  unsigned char bytes[8];
  if (getentropy(bytes, sizeof bytes) != 0) return {};
  std::string name = "zv";
  for (unsigned char byte : bytes)
    name += "0123456789abcdef"[byte >> 4], name += "0123456789abcdef"[byte & 15];
  return name;
}

// The program that a process runs; "" when it has ended.
std::string ProgramOfProcess(std::string_view process) {
  std::string name;
  return ReadContents("c:\\proc\\" + std::string(process) + "\\comm", name) == 0 ? name : "";
}

}  // namespace

bool CanNameHandles() {
  static const bool can = access("/proc/self/fd", X_OK) == 0;
  return can;
}

std::string HiddenNameWith(std::uint64_t number) {
  return OwnHiddenStart() + std::to_string(number);
}

bool IsOwnHiddenName(std::string_view name) {
  return name.starts_with(OwnHiddenStart());
}

bool IsHiddenNameInUse(std::string_view name) {
  if (!name.starts_with(kHiddenStart)) return false;
  name.remove_prefix(kHiddenStart.size());
  const auto isNumber = [](std::string_view text) {
    return !text.empty() && text.find_first_not_of("0123456789") == text.npos;
  };
  const std::size_t dash = name.find('-');
  if (dash == name.npos || !isNumber(name.substr(0, dash)) || !isNumber(name.substr(dash + 1))) return false;
  const std::string program = ProgramOfProcess(name.substr(0, dash));
  return !program.empty() && program == ProgramOfProcess("self");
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
  if (!hidden_.empty()) (void)Remove(std::exchange(hidden_, {}), true);
}

IoError NewFile::Create(std::string_view folder, std::uint32_t mode) {
  std::string host;
  if (IoError error = ToHost(folder, host)) return error;
  folder_ = folder;
  if (!folder_.ends_with('\\')) folder_ += '\\';
  if (CanNameHandles()) {
    const AtFolder at(host);
    file_.fd_ = openat(at.folder, at.name, O_TMPFILE | O_RDWR | O_CLOEXEC, mode);
    if (file_.fd_ >= 0) return 0;
    if (errno != EOPNOTSUPP && errno != EISDIR && errno != EINVAL && errno != ENOSYS) {
      const IoError error = ErrorFromErrno(errno, host.c_str());
      return error == io::kNotFound || error == io::kNotAFolder ? io::kNoPath : error;
    }
  }
  for (;;) {
    const std::string path = folder_ + HiddenName();
    const IoError error = file_.Open(path, Access::Both, How::CreateNew, mode);
    if (!error) hidden_ = path;
    if (error != io::kFileExists) return error;
  }
}

IoError NewFile::Finish(FileTime modified) {
  IoError error = 0;
  if (!hidden_.empty()) {
    if ((error = file_.Close())) return error;
    // AT_SYMLINK_NOFOLLOW: somebody may have put a link in the file's place.
    const std::string host = HostPath(hidden_);
    if (!SetTimes(AT_FDCWD, host.c_str(), AT_SYMLINK_NOFOLLOW, modified))
      error = ErrorFromErrno(errno, host.c_str());
  } else {
    if (std::uint64_t reserved = std::exchange(file_.reserved_, 0)) {
      if (std::uint64_t size = file_.Size(); reserved > size) (void)file_.SetSize(size);
    }
    error = file_.SetTime(modified);
  }
  // On shares and sticks new files may belong to another user, and only the owner may set their time. Some
  // volumes keep no times. Both are no error.
  return error == io::kDenied || error == io::kNotSupported ? 0 : error;
}

IoError NewFile::GiveName(std::string_view path) {
  if (!hidden_.empty()) {
    const IoError error = Rename(hidden_, path);
    if (!error) hidden_.clear();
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
  while (hidden_.empty()) {
    std::string between = folder_ + HiddenName();
    const IoError error = GiveName(between);
    if (error == io::kFileExists) continue;
    if (error) return error;
    hidden_ = std::move(between);
  }
  const IoError error = ::Replace(hidden_, path, true);
  if (!error) hidden_.clear();
  return error;
}

TempFile::TempFile(TempFile&& other) noexcept
    : file_(std::move(other.file_)), path_(std::exchange(other.path_, {})) {}

TempFile& TempFile::operator=(TempFile&& other) noexcept {
  std::swap(file_, other.file_);
  std::swap(path_, other.path_);
  return *this;
}

TempFile::~TempFile() {
  (void)file_.Close();
  if (!path_.empty()) (void)Remove(path_, true);
}

IoError TempFile::Create(std::string_view folder, std::string_view extension) {
  std::string place = FullPath(folder.empty() ? KnownDir(Known::Temporary) : std::string(folder));
  if (!place.ends_with('\\')) place += '\\';
  for (int i = 0; i < 10; ++i) {
    std::string path = place + RandomName() + std::string(extension);
    IoError error = file_.Open(path, Access::Both, How::CreateNew, 0600);
    if (error == io::kFileExists) continue;
    if (error == 0) path_ = path;
    return error;
  }
  return io::kFileExists;
}

std::string TempFile::Keep() {
  return std::exchange(path_, {});
}
