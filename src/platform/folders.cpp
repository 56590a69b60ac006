#include "platform/folders.h"

#include <dirent.h>
#include <fcntl.h>
#include <unistd.h>

#include <algorithm>
#include <cerrno>
#include <cstring>
#include <vector>

#include "platform/host_entry.h"
#include "platform/host_path.h"
#include "platform/paths.h"
#include "platform/unicode.h"

struct DirReader::State {
  struct Name {
    std::uint32_t start;
    std::uint8_t type;
  };
  std::string host;  // ends in "/"
  int folder = -1;
  bool namesOnly = false, root = false;
  std::string text;         // all names, each with its final zero
  std::vector<Name> names;  // in byte order
  std::size_t next = 0;
  int dots = 0;              // of "." and ".." given out
  IoError broken = 0;        // why the listing ends early
  std::uint64_t volume = 0;  // the last one asked for stored attributes,
  bool stores = true;        // and whether it keeps any

  ~State() {
    if (folder >= 0) close(folder);
  }
  IoError ReadNames();
  bool Look(const Name& name, Entry& entry);
  void AddStoredAttributes(const char* name, Entry& entry);
};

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
      names.push_back({static_cast<std::uint32_t>(text.size()), each->d_type});
      text.append(name).push_back('\0');
    }
    errno = 0;
  }
  broken = ErrorFromErrno(errno);
  closedir(listing);
  const char* all = text.data();
  std::sort(names.begin(), names.end(),
            [all](Name a, Name b) { return strcmp(all + a.start, all + b.start) < 0; });
  return 0;
}

void DirReader::State::AddStoredAttributes(const char* name, Entry& entry) {
  if (!S_ISREG(entry.mode) && !S_ISDIR(entry.mode)) return;
  if (entry.volume != volume) volume = entry.volume, stores = true;
  if (!stores) return;
  std::size_t length = host.size();
  host += name;
  stores = ReadStoredAttributes(host.c_str(), entry.attr);
  host.resize(length);
}

// False when the file is gone since its name was read.
bool DirReader::State::Look(const Name& name, Entry& entry) {
  const char* bytes = text.data() + name.start;
  std::uint8_t type = name.type;
  struct stat status = {};
  bool known = namesOnly && type != DT_UNKNOWN && type != DT_LNK;
  if (!known && fstatat(folder, bytes, &status, AT_SYMLINK_NOFOLLOW) != 0) {
    if (errno == ENOENT) return false;
    status.st_mode = DTTOIF(type);  // its name can be read, nothing else
    known = true;
  }
  if (known) status.st_mode = DTTOIF(type);
  entry.link = S_ISLNK(status.st_mode);
  struct stat target;
  if (entry.link && !known && fstatat(folder, bytes, &target, 0) == 0) status = target;
  FillEntry(status, entry);
  if (!S_ISDIR(status.st_mode)) entry.attr |= attr::kArchive;
  if (!known && !namesOnly) AddStoredAttributes(bytes, entry);
  if (bytes[0] == '.') entry.attr |= attr::kHidden;
  if (!S_ISREG(status.st_mode) && !S_ISDIR(status.st_mode) && !S_ISLNK(status.st_mode))
    entry.attr |= attr::kSystem;
  entry.name = NameFromHost(bytes);
  return true;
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
  if (!state.host.ends_with('/')) state.host += '/';
  state.namesOnly = namesOnly;
  state.root = IsDriveRoot(folder);
  return state.ReadNames();
}

IoError DirReader::Next(Entry& entry) {
  if (!state_ || state_->folder < 0) return io::kNoMoreFiles;
  State& state = *state_;
  if (!state.root && state.dots < 2) {
    // Both carry the dates of the folder itself; the one above may lie on a dead mount.
    struct stat status;
    if (fstat(state.folder, &status) != 0) return ErrorFromErrno(errno);
    FillEntry(status, entry);
    entry.link = false;
    entry.name = state.dots++ == 0 ? "." : "..";
    return 0;
  }
  while (state.next < state.names.size())
    if (state.Look(state.names[state.next++], entry)) return 0;
  return state.broken ? state.broken : io::kNoMoreFiles;
}

IoError MakeDir(std::string_view path) {
  std::string host;
  if (IoError error = ToHost(path, host)) return error;
  if (mkdir(host.c_str(), 0777) == 0) return 0;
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

bool IsInside(std::string_view path, std::string_view folder) {
  std::string inner, outer;
  struct stat wanted, status;
  if (ToHost(path, inner) || ToHost(folder, outer) || stat(outer.c_str(), &wanted) != 0) return false;
  while (stat(inner.c_str(), &status) != 0) {
    if (inner == "/") return false;
    inner = ParentOf(inner);
  }
  if (!S_ISDIR(status.st_mode)) {
    if (status.st_dev == wanted.st_dev && status.st_ino == wanted.st_ino) return true;
    inner = ParentOf(inner);
  }
  // The parents as the host sees them: the text of the path may go through links.
  int at = open(inner.c_str(), O_PATH | O_DIRECTORY | O_CLOEXEC);
  bool found = false;
  while (at >= 0 && !found && fstat(at, &status) == 0) {
    found = status.st_dev == wanted.st_dev && status.st_ino == wanted.st_ino;
    struct stat above;
    int parent = openat(at, "..", O_PATH | O_DIRECTORY | O_CLOEXEC);
    bool top = parent < 0 || fstat(parent, &above) != 0 ||
               (above.st_dev == status.st_dev && above.st_ino == status.st_ino);
    close(at);
    at = parent;
    if (top) break;
  }
  if (at >= 0) close(at);
  return found;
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
