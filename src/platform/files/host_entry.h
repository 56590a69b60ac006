// For platform/ only: from the host's stat to an Entry and back, and where the attributes are stored that the
// host does not know.
#pragma once

#include <sys/stat.h>

#include "platform/files/entry.h"

FileTime TimeOf(const timespec& time);
timespec HostTime(FileTime time);
// utimensat, or futimens of `at` without a name. Some FUSE volumes silently drop a change of one time alone.
bool SetTimes(int at, const char* name, int flags, FileTime modified, timespec accessed = {0, UTIME_NOW});
// fstatat with the flags of statx.
bool StatWith(int folder, const char* name, int flags, struct stat& status);
inline bool SameNode(const struct stat& a, const struct stat& b) {
  return a.st_dev == b.st_dev && a.st_ino == b.st_ino;
}
// All but the name, the link and the stored attributes.
void FillEntry(const struct stat& status, Entry& entry);
bool LacksWriteBits(const struct stat& status);  // of files only
std::string_view LastName(const std::string& host);
// SameEntry for host paths.
bool IsSameEntry(const std::string& a, const std::string& b);

// Hidden, system and archive have no place in the host's mode: they lie in one extended attribute, which is
// there only when it says something else than the default (archive for files, nothing for folders). To ask
// every file for it would take as long again as looking at it, and on network volumes far longer, so files
// that have it also bear the sticky bit, which the host ignores on files. It goes where the file goes, and
// nobody above sees it. A program that sets a whole new mode takes it away: the file is an ordinary one then.
constexpr const char* kStoredAttributes = "user.zarvane.attributes";
constexpr std::uint8_t kStorable = attr::kHidden | attr::kSystem | attr::kArchive;
inline bool MayStoreAttributes(const struct stat& status) {
  return S_ISDIR(status.st_mode) || (S_ISREG(status.st_mode) && (status.st_mode & S_ISVTX));
}
std::uint8_t DefaultAttributes(const struct stat& status);
// Changes the attributes to the stored ones, if any; false when the volume keeps none.
bool ReadStoredAttributes(const char* host, std::uint8_t& attributes);
bool ReadStoredAttributes(int fd, std::uint8_t& attributes);
// `kept`: the attribute exists now. On volumes without extended attributes that is false, and no error.
IoError StoreAttributes(const char* host, const struct stat& status, std::uint8_t attributes, bool& kept);
