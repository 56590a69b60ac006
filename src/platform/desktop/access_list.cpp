#include "platform/desktop/access_list.h"

#include <endian.h>
#include <fcntl.h>
#include <grp.h>
#include <pwd.h>
#include <sys/stat.h>
#include <sys/xattr.h>
#include <unistd.h>

#include <cerrno>
#include <charconv>
#include <cstring>
#include <vector>

#include "platform/desktop/tools.h"
#include "platform/files/links.h"
#include "platform/host_path.h"

namespace {

// The attribute holds a version number and such records, ordered by tag and number, all little-endian.
constexpr char kListAttribute[] = "system.posix_acl_access";
constexpr std::uint32_t kVersion = 2, kNoId = UINT32_MAX;
enum Tag : std::uint16_t { kOwner = 1, kUser = 2, kOwningGroup = 4, kGroup = 8, kMask = 16, kOthers = 32 };
struct Record {
  std::uint16_t tag, rights;
  std::uint32_t id;
};
constexpr std::size_t kLongestAttribute = 65536;

std::string ListBytes(const Rights& rights) {
  const std::uint32_t version = htole32(kVersion);
  std::string bytes(reinterpret_cast<const char*>(&version), sizeof version);
  const auto add = [&](Tag tag, std::uint32_t bits, std::uint32_t id = kNoId) {
    const Record record{htole16(tag), htole16(bits & 7), htole32(id)};
    bytes.append(reinterpret_cast<const char*>(&record), sizeof record);
  };
  add(kOwner, rights.mode >> 6);
  for (const auto& [account, bits] : rights.named)
    if (!account.group) add(kUser, bits, account.id);
  add(kOwningGroup, rights.mode >> 3);
  for (const auto& [account, bits] : rights.named)
    if (account.group) add(kGroup, bits, account.id);
  if (!rights.named.empty()) add(kMask, rights.mask);
  add(kOthers, rights.mode);
  return bytes;
}

// The rights after the change. The mask is widened only by the bits that this change grants.
Rights Changed(Rights rights, RightsChange change) {
  if (!rights.folder) {  // on files this bit belongs to the stored attributes
    change.mode.set &= ~S_ISVTX;
    change.mode.clear &= ~S_ISVTX;
  }
  rights.mode = change.mode.On(rights.mode);
  rights.mask |= change.mode.set >> 3 & 7;
  for (const Account& account : change.removed) rights.named.erase(account);
  for (const auto& [account, bits] : change.named) {
    rights.named[account] = bits.On(rights.named[account]);
    rights.mask |= bits.set;
  }
  return rights;
}

IoError ChangeOwner(const std::string& host, const RightsChange& change) {
  if (chown(host.c_str(), change.owner.value_or(kNoId), change.group.value_or(kNoId)) == 0) return 0;
  if (errno != EPERM) return ErrorFromErrno(errno, host.c_str());
  const std::string accounts = (change.owner ? "+" + std::to_string(*change.owner) : "") +
                               (change.group ? ":+" + std::to_string(*change.group) : "");
  // The elevated program gets the descriptor's path below /proc, not the file's own: while the user types the
  // password, that could be made to lead elsewhere.
  constexpr std::string_view kSelf = "/proc/self";
  const std::string file =
      host.starts_with(kSelf) ? "/proc/" + std::to_string(getpid()) + host.substr(kSelf.size()) : host;
  const ToolResult result = StartElevated(Tool("chown", {"--", accounts, file}));
  return result.Done() ? 0 : result.error == io::kNotFound ? io::kNoProgram : io::kDenied;
}

IoError ChangeBits(std::string_view path, const std::string& host, const RightsChange& change) {
  if (change.mode.None() && change.named.empty() && change.removed.empty()) return 0;
  Rights before;
  if (const IoError error = ReadRights(path, before)) return error;
  const Rights after = Changed(before, change);
  if (!before.named.empty() || !after.named.empty()) {
    const std::string list = ListBytes(after);
    if (setxattr(host.c_str(), kListAttribute, list.data(), list.size(), 0) != 0)
      return ErrorFromErrno(errno, host.c_str());
  } else {
    removexattr(host.c_str(), kListAttribute);  // a list that holds only a mask
  }
  const mode_t mode = after.named.empty() ? after.mode : (after.mode & ~S_IRWXG) | after.mask << 3;
  return chmod(host.c_str(), mode) == 0 ? 0 : ErrorFromErrno(errno, host.c_str());
}

// Changes the owner last: who has given a file away may no longer change its rights.
IoError ChangeAll(std::string_view path, const std::string& host, const RightsChange& change) {
  const IoError error = ChangeBits(path, host, change);
  if (!change.owner && !change.group) return error;
  if (const IoError refused = ChangeOwner(host, change)) return refused;
  const bool again = error != 0 || (change.mode.set & (S_ISUID | S_ISGID));  // chown clears these bits
  return again ? ChangeBits(path, host, change) : 0;
}

}  // namespace

std::string NameOfAccount(Account account) {
  std::vector<char> room(kLongestAttribute);
  passwd user, *foundUser = nullptr;
  group team, *foundTeam = nullptr;
  if (account.group)
    getgrgid_r(account.id, &team, room.data(), room.size(), &foundTeam);
  else
    getpwuid_r(account.id, &user, room.data(), room.size(), &foundUser);
  return foundTeam ? team.gr_name : foundUser ? user.pw_name : std::to_string(account.id);
}

std::optional<Account> FindAccount(std::string_view nameOrNumber, bool isGroup) {
  const std::string name(nameOrNumber);
  std::vector<char> room(kLongestAttribute);
  passwd user, *foundUser = nullptr;
  group team, *foundTeam = nullptr;
  if (isGroup)
    getgrnam_r(name.c_str(), &team, room.data(), room.size(), &foundTeam);
  else
    getpwnam_r(name.c_str(), &user, room.data(), room.size(), &foundUser);
  if (foundTeam || foundUser) return Account{isGroup, foundTeam ? team.gr_gid : user.pw_uid};
  std::uint32_t id = kNoId;
  const char* end = name.data() + name.size();
  if (std::from_chars(name.data(), end, id).ptr != end || id == kNoId) return std::nullopt;
  return Account{isGroup, id};
}

IoError ReadRights(std::string_view path, Rights& rights) {
  std::string host;
  if (const IoError error = ToHost(path, host)) return error;
  struct stat status;
  if (stat(host.c_str(), &status) != 0) return ErrorFromErrno(errno, host.c_str());
  rights = {status.st_uid,           status.st_gid, status.st_mode & 07777, S_ISDIR(status.st_mode), {},
            status.st_mode >> 3 & 7, status.st_dev, status.st_ino};
  char bytes[kLongestAttribute];
  const ssize_t size = getxattr(host.c_str(), kListAttribute, bytes, sizeof bytes);
  if (size < 0) return errno == ENODATA || errno == EOPNOTSUPP ? 0 : ErrorFromErrno(errno, host.c_str());
  for (std::size_t at = sizeof kVersion; at + sizeof(Record) <= static_cast<std::size_t>(size);
       at += sizeof(Record)) {
    Record record;
    std::memcpy(&record, bytes + at, sizeof record);
    const std::uint32_t tag = le16toh(record.tag), bits = le16toh(record.rights) & 7;
    if (tag == kOwningGroup) rights.mode = (rights.mode & ~S_IRWXG) | bits << 3;
    if (tag == kUser || tag == kGroup) rights.named[{tag == kGroup, le32toh(record.id)}] = bits;
  }
  return 0;
}

IoError ChangeRights(std::string_view path, const Rights& shown, const RightsChange& change) {
  if (IsLinkOfAnotherUser(path)) return io::kDenied;
  std::string host;
  if (const IoError error = ToHost(path, host)) return error;
  const int fd = open(host.c_str(), O_PATH | O_CLOEXEC);  // held, so that no link can take its place
  if (fd < 0) return ErrorFromErrno(errno, host.c_str());
  struct stat status;
  IoError error = io::kNotFound;
  if (fstat(fd, &status) == 0 && status.st_dev == shown.volume && status.st_ino == shown.inode)
    error = CanNameHandles() ? ChangeAll(PathOfHandle(fd), HostOfHandle(fd), change)
                             : ChangeAll(path, host, change);
  close(fd);
  return error;
}
