#include "platform/desktop/trash.h"

#include <fcntl.h>
#include <sys/stat.h>
#include <unistd.h>

#include <algorithm>
#include <chrono>
#include <cstring>
#include <ctime>
#include <filesystem>
#include <fstream>
#include <future>
#include <iterator>
#include <set>
#include <string>
#include <thread>

#include "platform/drives/mount_table.h"
#include "platform/escapes.h"
#include "platform/files/changing.h"
#include "platform/host_path.h"
#include "platform/paths.h"

namespace {

struct Place {
  std::string folder;  // holds "files" and "info"
  std::string top;  // paths in the info files count from here, without its "/"; those of the user's own trash
  bool own = false;  // are absolute
};

// Refuses a link: where all users may write ($topdir/.Trash), one planted by somebody else would lead deleted
// files to his folder.
bool IsOwnFolder(const std::string& folder) {
  struct stat status;
  return lstat(folder.c_str(), &status) == 0 && S_ISDIR(status.st_mode) && status.st_uid == geteuid();
}

bool MakeOwnFolder(const std::string& folder) {
  const bool made = mkdir(folder.c_str(), 0700) == 0;
  if (IsOwnFolder(folder)) return true;
  if (made) rmdir(folder.c_str());
  return false;
}

std::string TopOfVolume(std::string folder, dev_t volume) {
  struct stat status;
  while (folder != "/" && stat(ParentOf(folder).c_str(), &status) == 0 && status.st_dev == volume)
    folder = ParentOf(folder);
  return folder == "/" ? "" : folder;
}

std::string HomeTrash() {
  return XdgFolder("XDG_DATA_HOME", "/.local/share") + "/Trash";
}

// The entry's path with the links to its folders resolved. Only this path tells the top folder of its volume
// and where to restore it.
std::string BehindLinkedFolders(const std::string& host) {
  const std::string folder = RealPath(ParentOf(host));
  return (folder == "/" ? "" : folder) + host.substr(host.rfind('/'));
}

bool Touches(const std::string& host) {
  struct stat status;
  const std::string home = RealPath(HomeTrash());
  if (lstat(home.c_str(), &status) == 0 && (IsBelow(host, home) || IsBelow(home, host))) return true;
  if (host.find("/.Trash") == host.npos || lstat(host.c_str(), &status) != 0) return false;
  const std::string top = TopOfVolume(ParentOf(host), status.st_dev);
  return IsBelow(host, top + "/.Trash") || host.starts_with(top + "/.Trash-");
}

// Whether the volume's own trash is used, and then also listed.
bool HasTrash(const Mount& mount) {
  return mount.kind != VolumeKind::Network && (!mount.isVirtual || mount.system == "tmpfs");
}

bool FindPlace(const std::string& host, dev_t volume, Place& place) {
  struct stat status;
  const std::string home = HomeTrash();
  std::string existing = home;
  while (stat(existing.c_str(), &status) != 0 && existing != "/") existing = ParentOf(existing);
  if (status.st_dev == volume) {
    place.folder = home;
    place.own = true;
    return MakeHostFolders(home) && IsOwnFolder(home);
  }
  if (!HasTrash(ReadMountTable()->Holding(host))) return false;
  place.top = TopOfVolume(ParentOf(host), volume);
  std::string user = std::to_string(geteuid());
  std::string shared = place.top + "/.Trash";
  if (lstat(shared.c_str(), &status) == 0 && S_ISDIR(status.st_mode) && (status.st_mode & S_ISVTX)) {
    place.folder = shared + "/" + user;
    if (MakeOwnFolder(place.folder)) return true;
  }
  place.folder = place.top + "/.Trash-" + user;
  return MakeOwnFolder(place.folder);
}

std::string InfoText(const Place& place, const std::string& host) {
  std::string path = place.own ? host : host.substr(place.top.size() + 1);
  char date[32];
  time_t now = time(nullptr);
  tm local;
  strftime(date, sizeof date, "%Y-%m-%dT%H:%M:%S", localtime_r(&now, &local));
  return "[Trash Info]\nPath=" + PercentEncoded(path) + "\nDeletionDate=" + date + "\n";
}

// Shortens the name so that a number and ".trashinfo" fit behind it, by whole characters: not every volume
// takes a name that ends in half of one.
std::string WithRoomBehind(const std::string& name) {
  constexpr std::size_t kLongest = 230, kLongestCharacter = 4;
  if (name.size() <= kLongest) return name;
  std::size_t end = kLongest;
  while (end > kLongest - kLongestCharacter && (name[end] & 0xC0) == 0x80) --end;
  return name.substr(0, end);
}

bool WriteNew(const std::string& host, const std::string& text, int& error) {
  int fd = open(host.c_str(), O_WRONLY | O_CREAT | O_EXCL | O_CLOEXEC, 0600);
  error = fd < 0 ? errno : 0;
  if (fd < 0) return false;
  bool written = write(fd, text.data(), text.size()) == static_cast<ssize_t>(text.size());
  written = close(fd) == 0 && written;
  if (!written) unlink(host.c_str());
  return written;
}

// Reading

struct Info {
  std::string path;  // as the file says
  FileTime deleted = 0;
};

// `host` is "trash/files/name".
std::string InfoFileOf(const std::string& host) {
  return ParentOf(ParentOf(host)) + "/info" + host.substr(host.rfind('/')) + ".trashinfo";
}

Info ReadInfo(const std::string& host) {
  constexpr std::string_view kPath = "Path=", kDate = "DeletionDate=";
  constexpr off_t kLongest = 65536;
  Info info;
  const std::string file = InfoFileOf(host);
  struct stat status;
  if (lstat(file.c_str(), &status) != 0 || !S_ISREG(status.st_mode) || status.st_size > kLongest) return info;
  std::ifstream lines(file);
  for (std::string line; std::getline(lines, line);) {
    if (line.starts_with(kPath) && info.path.empty())
      info.path = Unescaped(line.substr(kPath.size()), "%", 2, 16);
    tm local{};
    local.tm_isdst = -1;
    constexpr int kLastYear = 2200 - 1900;
    if (line.starts_with(kDate) && strptime(line.c_str() + kDate.size(), "%Y-%m-%dT%H:%M:%S", &local) &&
        local.tm_year > 0 && local.tm_year < kLastYear)
      info.deleted = mktime(&local) * FileTime{1'000'000'000};
  }
  while (info.path.ends_with('/')) info.path.pop_back();
  const std::string parts = "/" + info.path + "/";
  if (parts.find('\0') != parts.npos || parts.find("/../") != parts.npos || parts.ends_with("/./"))
    info.path.clear();
  return info;
}

struct Found {
  std::string folder;
  std::pair<dev_t, ino_t> id;
};

void AddIfThere(const std::string& folder, std::vector<Found>& found) {
  struct stat status;
  if (IsOwnFolder(folder) && IsOwnFolder(folder + "/files") && IsOwnFolder(folder + "/info") &&
      stat(folder.c_str(), &status) == 0)
    found.push_back({folder, {status.st_dev, status.st_ino}});
}

std::vector<Found> TrashesOf(const std::string& mount) {
  std::vector<Found> found;
  const std::string top = mount == "/" ? "" : mount, user = std::to_string(geteuid());
  struct stat shared;
  if (lstat((top + "/.Trash").c_str(), &shared) == 0 && S_ISDIR(shared.st_mode) && (shared.st_mode & S_ISVTX))
    AddIfThere(top + "/.Trash/" + user, found);
  AddIfThere(top + "/.Trash-" + user, found);
  return found;
}

// Asked in a thread of its own with a time limit: a FUSE daemon that does not answer (a cloud drive without
// its network) must not hold up the list of the other trashes.
std::vector<Found> TrashesOfDaemon(const std::string& mount) {
  constexpr auto kPatience = std::chrono::seconds(1);
  std::packaged_task look([mount] { return TrashesOf(mount); });
  auto answer = look.get_future();
  std::thread(std::move(look)).detach();
  return answer.wait_for(kPatience) == std::future_status::ready ? answer.get() : std::vector<Found>();
}

std::vector<std::string> TrashFolders() {
  std::vector<Found> found;
  AddIfThere(RealPath(HomeTrash()), found);
  const auto table = ReadMountTable();
  for (const Mount& mount : table->mounts) {
    if (!HasTrash(mount)) continue;
    const bool ofDaemon = mount.system == "fuse" || mount.system.starts_with("fuse.");
    std::ranges::move(ofDaemon ? TrashesOfDaemon(mount.folder) : TrashesOf(mount.folder),
                      std::back_inserter(found));
  }
  std::vector<std::string> folders;
  std::set<std::pair<dev_t, ino_t>> seen;  // one volume may be mounted twice
  for (Found& each : found)
    if (seen.insert(each.id).second) folders.push_back(std::move(each.folder));
  return folders;
}

// Whether the path stays in the volume also after the links on it are followed.
bool LeadsIntoVolume(const std::string& host, const std::string& top) {
  std::string existing = ParentOf(host);
  struct stat status, volume;
  while (lstat(existing.c_str(), &status) != 0 && existing != "/") existing = ParentOf(existing);
  return stat(existing.c_str(), &status) == 0 && stat(top.c_str(), &volume) == 0 &&
         status.st_dev == volume.st_dev && IsBelow(RealPath(existing), top);
}

// Restoring a folder merges it with one that exists. True when a link or a mount stands there or below,
// through which files would land elsewhere.
bool MeetsLinkOrMount(const std::string& host, const std::string& origin) {
  struct stat trashed, there;
  if (lstat(origin.c_str(), &there) != 0) return errno == ENAMETOOLONG;
  if (lstat(host.c_str(), &trashed) != 0) return true;
  if (!S_ISDIR(trashed.st_mode)) return false;
  if (S_ISLNK(there.st_mode) || there.st_dev != trashed.st_dev) return true;
  std::error_code error;
  for (std::filesystem::directory_iterator each(host, error), end; !error && each != end;
       each.increment(error))
    if (MeetsLinkOrMount(each->path(), origin / each->path().filename())) return true;
  return bool(error);
}

}  // namespace

std::vector<TrashEntry> ListTrash(const std::stop_token& stop) {
  std::vector<TrashEntry> entries;
  for (const std::string& folder : TrashFolders()) {
    std::error_code error;
    for (std::filesystem::directory_iterator each(folder + "/files", error), end;
         !error && each != end && !stop.stop_requested(); each.increment(error)) {
      const std::string host = each->path();
      const Info info = ReadInfo(host);
      const std::string& named = info.path.empty() ? host : info.path;
      TrashEntry entry{ProgramPath(host), NameFromHost(named.substr(named.rfind('/') + 1)), info.deleted};
      if (Stat(entry.path, entry.entry) == 0) entries.push_back(std::move(entry));
    }
  }
  return entries;
}

std::string OriginOfTrashed(std::string_view path) {
  const std::string host = HostPath(path), trash = ParentOf(ParentOf(host));
  if (host.empty()) return {};
  std::string origin = ReadInfo(host).path;
  if (origin.empty()) return {};
  const bool own = trash == RealPath(HomeTrash());
  const std::string top = ParentOf(trash).ends_with("/.Trash") ? ParentOf(ParentOf(trash)) : ParentOf(trash);
  if (!origin.starts_with('/')) origin.insert(0, top == "/" ? top : top + "/");
  return own || (LeadsIntoVolume(origin, top) && !MeetsLinkOrMount(host, origin)) ? ProgramPath(origin) : "";
}

void ForgetTrashed(std::string_view path) {
  const std::string host = HostPath(path);
  struct stat status;
  if (!host.empty() && lstat(host.c_str(), &status) != 0 && errno == ENOENT) unlink(InfoFileOf(host).c_str());
}

bool TouchesTrash(std::string_view path) {
  std::string host;
  return ToHost(path, host) == 0 && Touches(BehindLinkedFolders(host));
}

bool IsTrash(std::string_view folder) {
  const std::string_view name = folder.substr(folder.rfind('\\') + 1);
  std::string host;
  if (name.starts_with(".Trash")) return TouchesTrash(folder);
  return name == "Trash" && ToHost(folder, host) == 0 && BehindLinkedFolders(host) == RealPath(HomeTrash());
}

IoError Trash(std::string_view path) {
  std::string host;
  struct stat status, parent;
  if (ToHost(path, host) || IsNullDevice(host) || lstat(host.c_str(), &status) != 0) return io::kDenied;
  // A mount point cannot be moved to the trash.
  if (host == "/" || stat(ParentOf(host).c_str(), &parent) != 0 || parent.st_dev != status.st_dev)
    return io::kDenied;
  host = BehindLinkedFolders(host);
  if (Touches(host) || faccessat(AT_FDCWD, ParentOf(host).c_str(), W_OK, AT_EACCESS) != 0) return io::kDenied;
  Place place;
  if (!FindPlace(host, status.st_dev, place) || !MakeOwnFolder(place.folder + "/files") ||
      !MakeOwnFolder(place.folder + "/info"))
    return io::kNotSupported;

  const std::string name = host.substr(host.rfind('/') + 1), text = InfoText(place, host);
  const std::string start = WithRoomBehind(name);
  for (int i = 1; i < 10000; ++i) {
    std::string taken = start + (i == 1 && start == name ? "" : "." + std::to_string(i));
    std::string info = place.folder + "/info/" + taken + ".trashinfo";
    int error;
    if (!WriteNew(info, text, error)) {
      if (error == EEXIST) continue;
      return io::kNotSupported;
    }
    IoError moved = Rename(path, ProgramPath(place.folder + "/files/" + taken));
    if (moved == 0) return 0;
    unlink(info.c_str());
    if (moved != io::kAlreadyExists) return moved == io::kOtherVolume ? io::kNotSupported : io::kDenied;
  }
  return io::kNotSupported;
}
