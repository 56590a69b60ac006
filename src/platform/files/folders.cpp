#include "platform/files/folders.h"

#include <dirent.h>
#include <fcntl.h>
#include <sys/stat.h>
#include <unistd.h>

#include <algorithm>
#include <atomic>
#include <cerrno>
#include <cstring>
#include <system_error>
#include <thread>
#include <vector>

#include "platform/drives/mount_table.h"
#include "platform/files/host_entry.h"
#include "platform/files/open_folder.h"
#include "platform/host_path.h"
#include "platform/paths.h"
#include "platform/unicode.h"

namespace {

// Files that are looked at ahead of the caller: at first, and at most. So many of them make one more thread
// worth while.
constexpr std::size_t kFirstLook = 64, kLongestLook = 16384, kPerThread = 1024, kThreads = 8;

bool IsPlain(mode_t mode) {
  return S_ISREG(mode) || S_ISDIR(mode) || S_ISLNK(mode);
}

std::uint64_t Lead(std::string_view name) {
  std::uint64_t lead = 0;
  for (std::size_t i = 0; i < 8; ++i)
    lead = lead << 8 | (i < name.size() ? static_cast<unsigned char>(name[i]) : 0);
  return lead;
}

// Stat of a subfolder from the kernel's cache (AT_STATX_DONT_SYNC). A dead mount would never answer, and the
// listing of the folder around it would hang.
bool LookAtFolder(int parent, const char* name, int flags, struct stat& status) {
  return StatWith(parent, name, flags | AT_STATX_DONT_SYNC | AT_NO_AUTOMOUNT, status);
}

// Asks for the stored attributes of files in one folder, as long as their volume keeps any.
class AttributeReader {
 public:
  explicit AttributeReader(const std::string& folder) : path_(folder), length_(folder.size()) {}

  void AddTo(Entry& entry, const char* name) {
    if (entry.volume != volume_) volume_ = entry.volume, keeps_ = true;
    if (!keeps_) return;
    path_.replace(length_, path_.npos, name);
    keeps_ = ReadStoredAttributes(path_.c_str(), entry.attr);
  }

 private:
  std::string path_;
  std::size_t length_;
  std::uint64_t volume_ = 0;
  bool keeps_ = true;
};

}  // namespace

struct DirReader::State {
  struct Name {
    std::uint64_t lead;  // the first bytes as a number: most names differ there
    std::uint32_t start;
    std::uint8_t type;
  };
  std::string host;  // ends in "/"
  int folder = -1;
  dev_t volume = 0;
  bool namesOnly = false, root = false;
  std::string text;           // all names, each with its final zero
  std::vector<Name> names;    // in byte order
  std::size_t looked = 0;     // names looked at, or being looked at just now
  std::vector<Entry> ahead;   // for the caller; without a name: gone since the names were read
  std::size_t given = 0;      // of `ahead`
  std::vector<Entry> coming;  // looked at by `helpers` while the caller takes what is in `ahead`
  std::vector<std::thread> helpers;
  std::atomic<bool> stop = false;
  int dots = 0;        // of "." and ".." given out
  IoError broken = 0;  // why the listing ends early

  ~State() {
    stop = true;
    for (std::thread& helper : helpers) helper.join();
    if (folder >= 0) close(folder);
  }
  IoError Begin(std::string_view path, bool onlyNames);
  IoError ReadNames();
  void LookAhead();
  void StartLook();
  void Look(std::size_t from, std::size_t to, Entry* entries) const;
  void Look(const Name& name, Entry& entry, AttributeReader& attributes) const;
};

IoError DirReader::State::Begin(std::string_view path, bool onlyNames) {
  struct stat status;
  if (fstat(folder, &status) == 0) volume = status.st_dev;
  if (!host.ends_with('/')) host += '/';
  namesOnly = onlyNames;
  root = IsDriveRoot(path);
  return ReadNames();
}

IoError DirReader::State::ReadNames() {
  int copy = fcntl(folder, F_DUPFD_CLOEXEC, 0);
  DIR* listing = copy >= 0 ? fdopendir(copy) : nullptr;
  if (!listing) {
    IoError error = ErrorFromErrno(errno);
    if (copy >= 0) close(copy);
    return error;
  }
  errno = 0;
  while (dirent* each = readdir(listing)) {
    std::string_view name = each->d_name;
    if (name != "." && name != "..") {
      names.push_back({Lead(name), static_cast<std::uint32_t>(text.size()), each->d_type});
      text.append(name).push_back('\0');
    }
    errno = 0;
  }
  broken = ErrorFromErrno(errno);
  closedir(listing);
  const char* all = text.data();
  std::sort(names.begin(), names.end(), [all](const Name& a, const Name& b) {
    return a.lead != b.lead ? a.lead < b.lead : strcmp(all + a.start, all + b.start) < 0;
  });
  return 0;
}

// Each file costs two system calls, which on a network volume are two round trips. So several threads share a
// long folder, and go on while the caller works with what they have found.
void DirReader::State::LookAhead() {
  if (coming.empty()) StartLook();
  for (std::thread& helper : helpers) helper.join();
  helpers.clear();
  std::swap(ahead, coming);
  coming.clear();
  given = 0;
  if (!namesOnly && looked >= 2 * kPerThread && looked < names.size()) StartLook();
}

void DirReader::State::StartLook() {
  std::size_t first = looked;
  std::size_t count = std::min(std::clamp(looked, kFirstLook, kLongestLook), names.size() - looked);
  coming.resize(count);
  looked += count;
  std::size_t threads = namesOnly ? 0 : std::min(count / kPerThread, kThreads);
  std::size_t done = 0;
  for (std::size_t i = 1; i <= threads; ++i) {
    std::size_t from = done, to = count * i / threads;
    try {
      helpers.emplace_back([=, this] { Look(first + from, first + to, &coming[from]); });
    } catch (const std::system_error&) {
      break;  // the system gives no more threads: the rest is done here
    }
    done = to;
  }
  if (done < count) Look(first + done, first + count, &coming[done]);
}

void DirReader::State::Look(std::size_t from, std::size_t to, Entry* entries) const {
  AttributeReader attributes(host);
  for (std::size_t i = from; i < to && !stop; ++i) Look(names[i], *entries++, attributes);
}

void DirReader::State::Look(const Name& name, Entry& entry, AttributeReader& attributes) const {
  const char* bytes = text.data() + name.start;
  struct stat status = {}, target = {};
  bool look = !namesOnly || name.type == DT_UNKNOWN || name.type == DT_LNK;
  bool known = look && (name.type == DT_DIR ? LookAtFolder(folder, bytes, AT_SYMLINK_NOFOLLOW, status)
                                            : fstatat(folder, bytes, &status, AT_SYMLINK_NOFOLLOW) == 0);
  if (look && !known && errno == ENOENT) return entry.name.clear();
  if (!known) status.st_mode = DTTOIF(name.type);  // all that is wanted, or all that the folder tells
  entry.link = S_ISLNK(status.st_mode);
  if (entry.link && LookAtFolder(folder, bytes, 0, target)) status = target;
  FillEntry(status, entry);
  if (!entry.IsFolder()) entry.attr |= attr::kArchive;
  const bool mounted = S_ISDIR(status.st_mode) && status.st_dev != volume;
  if (known && !namesOnly && !mounted && MayStoreAttributes(status)) attributes.AddTo(entry, bytes);
  if (bytes[0] == '.') entry.attr |= attr::kHidden;
  if (!IsPlain(status.st_mode)) entry.attr |= attr::kSystem;
  entry.name = root ? NameInRoot(bytes) : NameFromHost(bytes);
}

DirReader::DirReader() = default;
DirReader::DirReader(DirReader&&) noexcept = default;
DirReader& DirReader::operator=(DirReader&&) noexcept = default;
DirReader::~DirReader() = default;

IoError DirReader::Open(std::string_view folder, bool namesOnly) {
  state_ = std::make_unique<State>();
  State& state = *state_;
  if (IoError error = ToHost(folder, state.host)) return error;
  state.folder = open(state.host.c_str(), O_RDONLY | O_DIRECTORY | O_CLOEXEC);
  if (state.folder < 0) {
    IoError error = ErrorFromErrno(errno, state.host.c_str());
    return error == io::kNotFound ? io::kNoPath : error;
  }
  return state.Begin(folder, namesOnly);
}

IoError DirReader::Open(const OpenFolder& folder, bool namesOnly) {
  state_ = std::make_unique<State>();
  State& state = *state_;
  state.folder = openat(folder.fd_, ".", O_RDONLY | O_DIRECTORY | O_CLOEXEC);
  if (state.folder < 0) return ErrorFromErrno(errno);
  state.host = CanNameHandles() ? HostOfHandle(state.folder) : HostPath(folder.path_);
  return state.Begin(folder.path_, namesOnly);
}

std::size_t DirReader::Count() const {
  if (!state_) return 0;
  const State& state = *state_;
  return state.names.size() - state.looked + state.coming.size() + state.ahead.size() - state.given + 2;
}

IoError DirReader::Next(Entry& entry) {
  if (!state_ || state_->folder < 0) return io::kNoMoreFiles;
  State& state = *state_;
  if (!state.root && state.dots < 2) {
    // "." and ".." both get the dates of the folder itself: the parent may lie on a dead mount.
    struct stat status;
    if (fstat(state.folder, &status) != 0) return ErrorFromErrno(errno);
    FillEntry(status, entry);
    entry.link = false;
    entry.name = state.dots++ == 0 ? "." : "..";
    return 0;
  }
  while (state.given < state.ahead.size() || !state.coming.empty() || state.looked < state.names.size()) {
    if (state.given == state.ahead.size()) state.LookAhead();
    std::swap(entry, state.ahead[state.given++]);
    if (!entry.name.empty()) return 0;
  }
  return state.broken ? state.broken : io::kNoMoreFiles;
}

IoError MakeDir(std::string_view path, std::uint32_t mode) {
  std::string host;
  if (IoError error = ToHost(path, host)) return error;
  if (mkdir(host.c_str(), mode) == 0) return 0;
  return errno == ENOENT || errno == ENOTDIR ? io::kNoPath : ErrorFromErrno(errno);
}

IoError RemoveDir(std::string_view path) {
  std::string host;
  if (IoError error = ToHost(path, host)) return error;
  struct stat status;
  bool link = lstat(host.c_str(), &status) == 0 && S_ISLNK(status.st_mode);
  int result = link ? unlink(host.c_str()) : rmdir(host.c_str());
  return result == 0 ? 0 : errno == EEXIST ? io::kNotEmpty : ErrorFromErrno(errno, host.c_str());
}

bool HasSubDirs(std::string_view folder) {
  std::string host;
  if (ToHost(folder, host)) return false;
  const auto table = ReadMountTable();
  const Mount& mount = table->Holding(host);
  if (mount.folder == host && mount.kind == VolumeKind::Network) return true;
  DIR* listing = opendir(host.c_str());
  bool found = false;
  while (dirent* each = found || !listing ? nullptr : readdir(listing)) {
    const std::string_view name = each->d_name;
    if (name == "." || name == "..") continue;
    struct stat status;
    const bool look = each->d_type == DT_LNK || each->d_type == DT_UNKNOWN;
    found = look ? fstatat(dirfd(listing), each->d_name, &status, 0) == 0 && S_ISDIR(status.st_mode)
                 : each->d_type == DT_DIR;
  }
  if (listing) closedir(listing);
  return found;
}

bool IsInside(std::string_view path, std::string_view folder) {
  std::string inner, outer;
  struct stat wanted, status;
  if (ToHost(path, inner) || ToHost(folder, outer) || stat(outer.c_str(), &wanted) != 0) return false;
  while (stat(inner.c_str(), &status) != 0) {
    if (inner == "/") return false;
    inner = ParentOf(inner);
  }
  if (!S_ISDIR(status.st_mode)) {
    if (SameNode(status, wanted)) return true;
    inner = ParentOf(inner);
  }
  // Goes up by opening "..": the text of the path may lead through links.
  int at = open(inner.c_str(), O_PATH | O_DIRECTORY | O_CLOEXEC);
  bool found = false;
  while (at >= 0 && !found && fstat(at, &status) == 0) {
    found = SameNode(status, wanted);
    struct stat above;
    int parent = openat(at, "..", O_PATH | O_DIRECTORY | O_CLOEXEC);
    bool top = parent < 0 || fstat(parent, &above) != 0 || SameNode(above, status);
    close(at);
    at = parent;
    if (top) break;
  }
  if (at >= 0) close(at);
  return found;
}

bool IsMounted(std::string_view path) {
  std::string host;
  struct statx status;
  if (ToHost(path, host) || statx(AT_FDCWD, host.c_str(), AT_SYMLINK_NOFOLLOW, 0, &status) != 0) return false;
  if (status.stx_attributes_mask & STATX_ATTR_MOUNT_ROOT)
    return status.stx_attributes & STATX_ATTR_MOUNT_ROOT;
  return ReadMountTable()->Holding(host).folder == host;
}

std::optional<std::string> FindName(std::string_view folder, std::string_view name) {
  std::string host;
  std::string path = std::string(folder) + "\\" + std::string(name);
  struct stat status;
  if (ToHost(path, host) == 0 && lstat(host.c_str(), &status) == 0) return std::string(name);
  DirReader reader;
  if (reader.Open(folder, true) != 0) return std::nullopt;
  std::string folded = FoldCase(name);
  Entry entry;
  while (reader.Next(entry) == 0)
    if (FoldCase(entry.name) == folded) return entry.name;
  return std::nullopt;
}
