#include "platform/trash.h"

#include <fcntl.h>
#include <sys/stat.h>
#include <unistd.h>

#include <cstring>
#include <ctime>
#include <string>

#include "platform/files.h"
#include "platform/host_path.h"
#include "platform/mount_table.h"
#include "platform/paths.h"

namespace {

struct Place {
  std::string folder;  // holds "files" and "info"
  std::string top;  // paths in the info files count from here, without its "/"; those of the user's own trash
  bool own = false;  // are absolute
};

// Follows no link: in folders that all users share, a planted one would lead the files elsewhere.
bool IsOwnFolder(const std::string& folder) {
  struct stat status;
  return lstat(folder.c_str(), &status) == 0 && S_ISDIR(status.st_mode) && status.st_uid == geteuid();
}

bool MakeOwnFolder(const std::string& folder) {
  mkdir(folder.c_str(), 0700);
  return IsOwnFolder(folder);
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

// The entry's path without links on the way: only that tells its volume's top, and where to restore it.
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

std::string PercentEncoded(std::string_view path) {
  std::string text;
  for (unsigned char byte : path) {
    char code[4];
    snprintf(code, sizeof code, "%%%02X", byte);
    text += isalnum(byte) || strchr("/-_.~", byte) ? std::string(1, static_cast<char>(byte)) : code;
  }
  return text;
}

std::string InfoText(const Place& place, const std::string& host) {
  std::string path = place.own ? host : host.substr(place.top.size() + 1);
  char date[32];
  time_t now = time(nullptr);
  tm local;
  strftime(date, sizeof date, "%Y-%m-%dT%H:%M:%S", localtime_r(&now, &local));
  return "[Trash Info]\nPath=" + PercentEncoded(path) + "\nDeletionDate=" + date + "\n";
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

}  // namespace

bool TouchesTrash(std::string_view path) {
  std::string host;
  return ToHost(path, host) == 0 && Touches(BehindLinkedFolders(host));
}

IoError Trash(std::string_view path) {
  std::string host;
  struct stat status, parent;
  if (ToHost(path, host) || IsNullDevice(host) || lstat(host.c_str(), &status) != 0) return io::kDenied;
  // What is mounted here stays: the trash takes entries of folders, not volumes.
  if (host == "/" || stat(ParentOf(host).c_str(), &parent) != 0 || parent.st_dev != status.st_dev)
    return io::kDenied;
  host = BehindLinkedFolders(host);
  Place place;
  if (Touches(host) || !FindPlace(host, status.st_dev, place)) return io::kDenied;
  if (!MakeOwnFolder(place.folder + "/files") || !MakeOwnFolder(place.folder + "/info")) return io::kDenied;

  std::string name = host.substr(host.rfind('/') + 1), text = InfoText(place, host);
  for (int i = 1; i < 10000; ++i) {
    // A long name leaves room for the number and ".trashinfo".
    std::string taken = name.substr(0, 230) + (i == 1 && name.size() <= 230 ? "" : "." + std::to_string(i));
    std::string info = place.folder + "/info/" + taken + ".trashinfo";
    int error;
    if (!WriteNew(info, text, error)) {
      if (error == EEXIST) continue;
      return io::kDenied;
    }
    IoError moved = Rename(path, ProgramPath(place.folder + "/files/" + taken));
    if (moved == 0) return 0;
    unlink(info.c_str());
    if (moved != io::kAlreadyExists) return io::kDenied;
  }
  return io::kDenied;
}
