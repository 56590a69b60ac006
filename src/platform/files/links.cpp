#include "platform/files/links.h"

#include <fcntl.h>
#include <linux/magic.h>
#include <sys/stat.h>
#include <sys/vfs.h>
#include <unistd.h>

#include <cerrno>
#include <string>

#include "platform/drives/volumes.h"
#include "platform/files/host_entry.h"
#include "platform/host_path.h"
#include "platform/paths.h"

namespace {

// False on sshfs, which follows the link and would change date and owner of the file behind it, wherever that
// lies.
bool CanChangeLinkItself(std::string_view link) {
  const std::string folder = ParentOf(HostPath(link));
  struct statfs mount;
  if (statfs(folder.c_str(), &mount) != 0 || mount.f_type != FUSE_SUPER_MAGIC) return true;
  Volume volume;
  return VolumeOf(ProgramPath(folder), volume) != 0 || volume.system != "fuse.sshfs";
}

// chown. A user may not give files away, but set the group to one of his own.
bool GiveToOwnerOf(const struct stat& source, int copy) {
  return fchownat(copy, "", source.st_uid, source.st_gid, AT_EMPTY_PATH) == 0 ||
         fchownat(copy, "", -1, source.st_gid, AT_EMPTY_PATH) == 0;
}

constexpr int kMostLinks = 40;

// What the link's text names, without links in its folder; the entry may be one itself. "": it is no link, or
// the folder is missing.
std::string OneLinkFurther(const std::string& link) {
  const std::string text = ReadLink(link);
  if (text.empty()) return "";
  const std::string named = text[0] == '/' ? text : ParentOf(link) + "/" + text;
  // The text may hold ".." behind further links, so realpath resolves it.
  char* folder = realpath(ParentOf(named).c_str(), nullptr);
  if (!folder) return "";
  std::string further = folder + named.substr(named.rfind('/'));
  free(folder);
  return further;
}

bool IsMadeByAnother(const std::string& host) {
  const std::string folder = ParentOf(host);
  const uid_t user = geteuid();
  struct stat link, above;
  if (lstat(host.c_str(), &link) != 0 || !S_ISLNK(link.st_mode)) return false;
  if (link.st_uid == user || link.st_uid == 0) return false;
  // sshfs shows the numbers that users have on the server. Where only the owner may write, and yet this user
  // may, he is the owner.
  constexpr mode_t kOthersMayWrite = 022;
  const bool isOwner = user != 0 && stat(folder.c_str(), &above) == 0 && above.st_uid == link.st_uid &&
                       !(above.st_mode & kOthersMayWrite) &&
                       faccessat(AT_FDCWD, folder.c_str(), W_OK, AT_EACCESS) == 0;
  return !isOwner;
}

}  // namespace

IoError MakeLink(std::string_view text, std::string_view path, FileTime modified) {
  std::string host;
  if (IoError error = ToHost(path, host)) return error;
  if (text.empty() || text.find('\0') != text.npos) return io::kBadName;
  if (symlink(std::string(text).c_str(), host.c_str()) != 0) {
    if (errno == EPERM || errno == EOPNOTSUPP) return io::kNotSupported;
    return errno == EEXIST ? io::kFileExists : ErrorFromErrno(errno, host.c_str());
  }
  if (modified != 0 && CanChangeLinkItself(path))
    SetTimes(AT_FDCWD, host.c_str(), AT_SYMLINK_NOFOLLOW, modified);
  return 0;
}

IoError CopySpecial(std::string_view from, std::string_view to, bool withAccess) {
  std::string source, target;
  if (IoError error = ToHost(from, source)) return error;
  if (IoError error = ToHost(to, target)) return error;
  struct stat status;
  if (lstat(source.c_str(), &status) != 0) return ErrorFromErrno(errno, source.c_str());
  // An ordinary file has taken the place of the special one. mknod would make an empty file of it.
  if (S_ISREG(status.st_mode) || S_ISLNK(status.st_mode)) return io::kNotSupported;
  if (mknod(target.c_str(), status.st_mode & ~07000, status.st_rdev) != 0) {
    // exFAT makes an empty file and reports an error: remove that.
    struct stat wrong;
    if (errno == EIO && lstat(target.c_str(), &wrong) == 0 && S_ISREG(wrong.st_mode) && wrong.st_size == 0)
      return unlink(target.c_str()) == 0 ? io::kNotSupported : ErrorFromErrno(errno, target.c_str());
    if (errno == EPERM || errno == EOPNOTSUPP || errno == ENOSYS) return io::kNotSupported;
    return errno == EEXIST ? io::kFileExists : ErrorFromErrno(errno, target.c_str());
  }
  SetTimes(AT_FDCWD, target.c_str(), AT_SYMLINK_NOFOLLOW, TimeOf(status.st_mtim));
  const int fd = withAccess ? open(target.c_str(), O_PATH | O_NOFOLLOW | O_CLOEXEC) : -1;
  struct stat made;
  if (fd >= 0 && fstat(fd, &made) == 0 && (made.st_mode & S_IFMT) == (status.st_mode & S_IFMT)) {
    (void)GiveToOwnerOf(status, fd);
    (void)chmod(HostOfHandle(fd).c_str(), status.st_mode & 0777);
  }
  if (fd >= 0) close(fd);
  return 0;
}

IoError CopyLinkOwner(std::string_view from, std::string_view to) {
  if (!CanChangeLinkItself(to)) return io::kNotSupported;
  struct stat wanted, made;
  if (lstat(HostPath(from).c_str(), &wanted) != 0) return ErrorFromErrno(errno);
  const int fd = open(HostPath(to).c_str(), O_PATH | O_NOFOLLOW | O_CLOEXEC);
  if (fd < 0) return ErrorFromErrno(errno);
  const bool done = fstat(fd, &made) == 0 && S_ISLNK(made.st_mode) && GiveToOwnerOf(wanted, fd);
  close(fd);
  return done ? 0 : io::kDenied;
}

IoError CopyLink(std::string_view from, std::string_view to) {
  std::string source;
  if (IoError error = ToHost(from, source)) return error;
  struct stat status;
  if (lstat(source.c_str(), &status) != 0) return ErrorFromErrno(errno, source.c_str());
  const std::string text = ReadLink(source);
  return text.empty() ? ErrorFromErrno(errno, source.c_str()) : MakeLink(text, to, TimeOf(status.st_mtim));
}

IoError ReadLinkText(std::string_view path, std::string& text, Entry& link) {
  std::string host;
  if (IoError error = ToHost(path, host)) return error;
  struct stat status;
  if (lstat(host.c_str(), &status) != 0) return ErrorFromErrno(errno, host.c_str());
  if (!S_ISLNK(status.st_mode)) return io::kDenied;
  text = ReadLink(host);
  if (text.empty()) return ErrorFromErrno(errno, host.c_str());
  FillEntry(status, link);
  link.link = true;
  return 0;
}

// Follows the link as the system does, one name after the other.
bool IsLinkOfAnotherUser(std::string_view path) {
  const std::string host = HostPath(path);
  std::string at = RealPath(ParentOf(host)), names = host.substr(host.rfind('/') + 1);
  for (int links = 0; !names.empty() && links < kMostLinks;) {
    const std::size_t end = std::min(names.find('/'), names.size());
    const std::string name = names.substr(0, end);
    names.erase(0, end + 1);
    if (name.empty() || name == ".") continue;
    const std::string entry = (at == "/" ? "" : at) + "/" + name;
    const std::string text = name == ".." ? "" : ReadLink(entry);
    if (text.empty()) {
      at = name == ".." ? ParentOf(at) : entry;
      continue;
    }
    if (IsMadeByAnother(entry)) return true;
    names = text + "/" + names;
    if (text[0] == '/') at = "/";
    ++links;
  }
  return false;
}

IoError MakeHardLink(std::string_view file, std::string_view path) {
  if (link(HostPath(file).c_str(), HostPath(path).c_str()) == 0) return 0;
  return errno == EEXIST ? io::kFileExists : ErrorFromErrno(errno);
}

std::string BehindLinks(std::string_view path) {
  std::string host;
  if (ToHost(path, host) != 0) return FullPath(path);
  for (int i = 0; i < kMostLinks; ++i) {
    if (ReadLink(host).empty()) return i == 0 ? FullPath(path) : ProgramPath(host);
    host = OneLinkFurther(host);
    if (host.empty()) break;
  }
  return FullPath(path);
}
