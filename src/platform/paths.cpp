#include "platform/paths.h"

#include <pwd.h>
#include <sys/stat.h>
#include <unistd.h>

#include <algorithm>
#include <array>
#include <climits>
#include <cstring>
#include <vector>

#include "platform/ascii.h"
#include "platform/drives/drive_map.h"
#include "platform/host_path.h"
#include "platform/invisible.h"
#include "platform/process/environment.h"
#include "platform/unicode.h"

namespace {

using Byte = unsigned char;

constexpr std::string_view kUnholdable = "\\:*?\"<>|";  // what the path language cannot hold in a name

bool IsControl(Byte byte) {
  return byte < 0x20 || byte == 0x7F;
}
// Bytes that need no mapping, unless they end a name.
constexpr std::array<bool, 256> kPlain = [] {
  std::array<bool, 256> plain = {};
  for (int byte = 0x20; byte < 0x7F; ++byte)
    plain[byte] = kUnholdable.find(static_cast<char>(byte)) == kUnholdable.npos;
  return plain;
}();
bool IsSeparator(char c) {
  return c == '\\' || c == '/';
}

// The length of the UTF-8 character that begins here, 0 when these bytes form none.
std::size_t CharacterLength(std::string_view text) {
  std::size_t length = 0;
  const char32_t character = NextCharacter(text, length);
  return character >= 0xDC80 && character <= 0xDCFF ? 0 : length;
}

// U+F000 to U+F0FF are the bytes EF 80 80 to EF 83 BF.
bool IsMapped(std::string_view text) {
  return text.size() >= 3 && text[0] == '\xEF' && static_cast<Byte>(text[1]) >= 0x80 &&
         static_cast<Byte>(text[1]) <= 0x83 && (static_cast<Byte>(text[2]) & 0xC0) == 0x80;
}
char MappedByte(std::string_view text) {
  return static_cast<char>((static_cast<Byte>(text[1]) & 3) << 6 | (static_cast<Byte>(text[2]) & 0x3F));
}
void AppendMapped(std::string& name, Byte byte) {
  name += '\xEF';
  name += static_cast<char>(0x80 | byte >> 6);
  name += static_cast<char>(0x80 | (byte & 0x3F));
}

std::string Unmapped(std::string_view name) {
  std::string bytes;
  bytes.reserve(name.size());
  for (std::size_t i = 0; i < name.size();) {
    if (IsMapped(name.substr(i)) && MappedByte(name.substr(i)) != 0) {
      bytes += MappedByte(name.substr(i));
      i += 3;
    } else {
      bytes += name[i++];
    }
  }
  return bytes;
}

bool Deceives(std::string_view character, std::string_view before) {
  std::size_t at = 0;
  return DeceivesInName(NextCharacter(character, at), before.empty() ? 0 : static_cast<Byte>(before.back()));
}

// A path in pieces: the root as it is written ("c:\", "\\server\share", "\" of the current drive, "" for a
// relative path) and the names below it.
struct Pieces {
  std::string root;
  std::vector<std::string_view> names;
};

// Connections ("0:/pub"), plug-ins ("\\\name") and addresses.
bool IsForeign(std::string_view path) {
  if (path.starts_with("\\\\\\")) return true;
  if (path.size() >= 2 && path[1] == ':' && !IsLetter(path[0])) return true;
  return path.size() > 3 && path.substr(1).find("://") != path.npos;
}

// Whether the path does not depend on the current folder. CurrentDir must not be called for these: at the
// program's start it asks the drive map, which opens drives.ini by its full path and would come back here
// without end.
bool IsFull(std::string_view path) {
  if (path.size() >= 2 && IsSeparator(path[0]) && IsSeparator(path[1])) return true;
  return HasDrive(path) && path.size() > 2 && IsSeparator(path[2]);
}
std::string CurrentDirFor(std::string_view path) {
  return IsFull(path) ? std::string() : CurrentDir();
}

std::string_view TakeName(std::string_view& path) {
  while (!path.empty() && IsSeparator(path[0])) path.remove_prefix(1);
  std::size_t end = path.find_first_of("\\/");
  std::string_view name = path.substr(0, end);
  path.remove_prefix(end == path.npos ? path.size() : end);
  return name;
}

// A name of dots and blanks alone keeps them: without them it would be empty and mean its folder.
std::string_view DropFinalDots(std::string_view name) {
  std::size_t last = name.find_last_not_of(". ");
  return last == name.npos ? name : name.substr(0, last + 1);
}

void AddNames(std::vector<std::string_view>& names, std::string_view path) {
  for (std::string_view name = TakeName(path); !name.empty(); name = TakeName(path)) {
    if (name == ".") continue;
    if (name != "..") {
      names.push_back(DropFinalDots(name));
    } else if (!names.empty()) {
      names.pop_back();
    }
  }
}

std::string TakeShare(std::string_view& path) {
  std::string_view server = TakeName(path), share = TakeName(path);
  return share.empty() ? "\\\\" + std::string(server)
                       : "\\\\" + std::string(server) + "\\" + std::string(share);
}

// `current` must outlive the result: the names point into it and into `path`.
Pieces Split(std::string_view path, const std::string& current) {
  Pieces pieces;
  if (path.size() >= 2 && IsSeparator(path[0]) && IsSeparator(path[1])) {
    pieces.root = TakeShare(path);
  } else if (HasDrive(path)) {
    pieces.root = {static_cast<char>(path[0] | 0x20), ':', '\\'};
    path.remove_prefix(2);
    bool here = path.empty() || !IsSeparator(path[0]);
    if (here && current.starts_with(pieces.root)) AddNames(pieces.names, std::string_view(current).substr(3));
  } else {
    std::string_view rest = current;
    if (HasDrive(rest)) {
      pieces.root = rest.substr(0, 3);
      rest.remove_prefix(3);
    } else {
      pieces.root = TakeShare(rest);
    }
    if (path.empty() || !IsSeparator(path[0])) AddNames(pieces.names, rest);
  }
  AddNames(pieces.names, path);
  return pieces;
}

std::string Join(const Pieces& pieces) {
  std::string path = pieces.root;
  for (std::string_view name : pieces.names) {
    if (!path.ends_with('\\')) path += '\\';
    path += name;
  }
  return path;
}

// "" when nothing is mapped there; the host's root comes without its slash.
bool FolderOfRoot(const std::string& root, std::string& folder) {
  if (root.starts_with('\\')) {
    std::string_view rest = root;
    std::string_view server = TakeName(rest), share = TakeName(rest);
    folder = FolderOfShare(server, share);
  } else {
    folder = FolderOfDrive(root[0]);
  }
  if (folder.empty()) return false;
  if (folder == "/") folder.clear();
  return true;
}

bool CanBeHeld(std::string_view name) {
  if (name.find_last_not_of(". ") == name.npos) return false;
  for (char c : name)
    if (IsControl(c) || kUnholdable.find(c) != kUnholdable.npos) return false;
  return true;
}

IoError Translate(std::string_view path, std::string& host, bool strict) {
  host.clear();
  if (IsForeign(path)) return io::kNoPath;
  std::string current = CurrentDirFor(path);
  Pieces pieces = Split(path, current);
  if (!FolderOfRoot(pieces.root, host)) return io::kNoPath;
  if (pieces.names.size() == 1 && pieces.root.size() == 3 && SameNoCase(pieces.names[0], "nul")) {
    host = "/dev/null";
    return 0;
  }
  for (std::string_view name : pieces.names) {
    if (strict && !CanBeHeld(name)) return io::kBadName;
    host += '/';
    if (name.find('\xEF') == name.npos) {
      host += name;
    } else {
      host += NameToHost(name);
    }
  }
  if (host.empty()) host = "/";
  return 0;
}

const std::string& FolderAtStart() {
  static const std::string folder = [] {
    char* now = getcwd(nullptr, 0);
    std::string path = now && now[0] == '/' ? ProgramPath(now) : "c:\\";
    free(now);
    return path;
  }();
  return folder;
}

thread_local std::string currentDir;

std::string HomeFolder() {
  std::string home = HostEnv("HOME");
  while (home.size() > 1 && home.ends_with('/')) home.pop_back();
  if (home.starts_with('/')) return home;
  passwd entry, *found = nullptr;
  std::vector<char> buffer(16384);
  getpwuid_r(geteuid(), &entry, buffer.data(), buffer.size(), &found);
  return found && found->pw_dir[0] == '/' ? found->pw_dir : "/";
}

}  // namespace

bool HasDrive(std::string_view path) {
  return path.size() >= 2 && IsLetter(path[0]) && path[1] == ':';
}

std::string XdgFolder(const char* variable, const char* below) {
  std::string folder = HostEnv(variable);
  return folder.starts_with('/') ? folder : HomeFolder() + below;
}

namespace {

// A folder where nobody else can plant or read files. Made when missing.
bool IsPrivate(const std::string& host) {
  struct stat status;
  return MakeHostFolders(host) && stat(host.c_str(), &status) == 0 && S_ISDIR(status.st_mode) &&
         status.st_uid == geteuid() && (status.st_mode & 022) == 0;
}

std::string TemporaryFolder() {
  for (const char* variable : {"temp", "TEMP", "TMP"}) {
    std::string folder = HostEnv(variable);
    if (folder.starts_with('/') && IsPrivate(folder)) return folder;
  }
  return XdgFolder("XDG_CACHE_HOME", "/.cache") + "/zarvane/temp";
}

// Where all windows of a user find each other and share their locks. Programs that "su" or cron starts have
// no XDG_RUNTIME_DIR, or that of another user.
std::string RuntimeFolder() {
  const std::string usual = "/run/user/" + std::to_string(geteuid());
  for (const std::string& folder : {HostEnv("XDG_RUNTIME_DIR"), usual}) {
    if (folder == usual && access(usual.c_str(), F_OK) != 0) continue;  // it is the system that makes it
    if (folder.starts_with('/') && IsPrivate(folder) && IsPrivate(folder + "/zarvane"))
      return folder + "/zarvane";
  }
  return XdgFolder("XDG_CACHE_HOME", "/.cache") + "/zarvane/run";
}

// Beside the program in a build folder, in share/zarvane when it is installed.
std::string ProgramFolder() {
  const std::string beside = ParentOf(ReadLink("/proc/self/exe"));
  const std::string installed = ParentOf(beside) + "/share/zarvane";
  const auto holdsData = [](const std::string& folder) {
    return access((folder + "/zarvane.inc").c_str(), F_OK) == 0;
  };
  return !holdsData(beside) && holdsData(installed) ? installed : beside;
}

}  // namespace

std::string UserFolder(const char* variable, const char* below) {
  std::string list;
  const std::string home = HomeFolder(), key = std::string(variable) + "=\"";
  if (FILE* file = fopen((XdgFolder("XDG_CONFIG_HOME", "/.config") + "/user-dirs.dirs").c_str(), "re")) {
    char line[PATH_MAX];
    while (fgets(line, sizeof line, file)) {
      std::string_view text = line;
      if (!text.starts_with(key)) continue;
      text = text.substr(key.size(), text.rfind('"') - key.size());
      list = text.starts_with("$HOME") ? home + std::string(text.substr(5)) : std::string(text);
    }
    fclose(file);
  }
  return list.starts_with('/') ? list : home + below;
}

std::string ParentOf(const std::string& host) {
  std::size_t slash = host.rfind('/');
  return slash == 0 || slash == host.npos ? "/" : host.substr(0, slash);
}

bool MakeHostFolders(const std::string& host) {
  if (mkdir(host.c_str(), 0700) == 0 || errno == EEXIST) return true;
  if (errno != ENOENT || host.size() < 2) return false;
  return MakeHostFolders(ParentOf(host)) && (mkdir(host.c_str(), 0700) == 0 || errno == EEXIST);
}

std::string ReadLink(const std::string& host) {
  char text[PATH_MAX];
  const ssize_t length = readlink(host.c_str(), text, sizeof text);
  return length > 0 ? std::string(text, length) : std::string();
}

std::string RealPath(const std::string& host) {
  char* real = realpath(host.c_str(), nullptr);
  std::string path = real ? real : host;
  free(real);
  return path;
}

IoError ToHost(std::string_view path, std::string& host) {
  return Translate(path, host, true);
}

bool IsNullDevice(const std::string& host) {
  return host == "/dev/null";
}

bool IsDriveRoot(std::string_view path) {
  std::string full = FullPath(path);
  return full.size() == 3 && full[1] == ':';
}

std::string NameInRoot(std::string_view bytes) {
  std::string name = NameFromHost(bytes);
  if (!SameNoCase(name, "nul")) return name;
  Byte last = name.back();
  name.pop_back();
  AppendMapped(name, last);
  return name;
}

std::string HostPath(std::string_view path) {
  std::string host;
  return Translate(path, host, false) == 0 ? host : std::string();
}

std::string ProgramPath(std::string_view hostPath) {
  DriveRoot nearest = NearestDrive(hostPath);
  std::string path = nearest.root + "\\";
  std::string_view rest = hostPath.substr(std::min(nearest.folder.size(), hostPath.size()));
  while (!rest.empty()) {
    std::size_t end = rest.find('/');
    std::string_view name = rest.substr(0, end);
    rest.remove_prefix(end == rest.npos ? rest.size() : end + 1);
    if (name.empty()) continue;
    bool inRoot = path.ends_with('\\');
    if (!inRoot) path += '\\';
    path += inRoot ? NameInRoot(name) : NameFromHost(name);
  }
  return path;
}

std::string NameFromHost(std::string_view bytes) {
  bool plain = std::all_of(bytes.begin(), bytes.end(), [](Byte byte) { return kPlain[byte]; });
  if (bytes == "." || bytes == ".." || (plain && !bytes.ends_with('.') && !bytes.ends_with(' ')))
    return std::string(bytes);
  std::string name;
  name.reserve(bytes.size() + 8);
  for (std::size_t i = 0; i < bytes.size();) {
    std::string_view rest = bytes.substr(i);
    Byte byte = rest[0];
    std::size_t length = CharacterLength(rest);
    bool last = rest.size() == 1;
    if (length == 0 || IsControl(byte) || kUnholdable.find(byte) != kUnholdable.npos || IsMapped(rest) ||
        (last && (byte == '.' || byte == ' '))) {
      length = IsMapped(rest) ? 3 : 1;
      for (char each : rest.substr(0, length)) AppendMapped(name, each);
    } else {
      name += rest.substr(0, length);
    }
    i += length;
  }
  return name;
}

std::string NameToHost(std::string_view name) {
  if (name.find('\xEF') == name.npos) return std::string(name);
  std::string bytes = Unmapped(name);
  // "..", "." or a "/" would lead out of the folder. NameFromHost never maps those, so the text was made by
  // somebody and stays as it is.
  bool leadsAway = bytes == "." || bytes == ".." || bytes.find('/') != bytes.npos;
  return leadsAway ? std::string(name) : bytes;
}

std::string WithHostNames(std::string_view typed) {
  std::string host;
  while (!typed.empty()) {
    const std::string_view name = typed.substr(0, typed.find('/'));
    host += name.empty() ? "/" : NameToHost(name);
    typed.remove_prefix(std::max<std::size_t>(name.size(), 1));
  }
  return host;
}

std::string TypedPath(std::string_view typed) {
  if (typed.starts_with('/') && !typed.starts_with("//")) return ProgramPath(WithHostNames(typed));
  if (typed == "~" || typed.starts_with("~/"))
    return ProgramPath(HomeFolder() + WithHostNames(typed.substr(1)));
  if (!typed.starts_with('~')) return std::string(typed);
  std::size_t end = typed.find('/');
  std::string user(typed.substr(1, end == typed.npos ? end : end - 1));
  passwd entry, *found = nullptr;
  std::vector<char> buffer(16384);
  getpwnam_r(user.c_str(), &entry, buffer.data(), buffer.size(), &found);
  if (!found) return std::string(typed);
  return ProgramPath(found->pw_dir + WithHostNames(end == typed.npos ? "" : typed.substr(end)));
}

std::string FullPath(std::string_view path) {
  if (IsForeign(path)) return std::string(path);
  std::string current = CurrentDirFor(path);
  return Join(Split(path, current));
}

std::string DisplayName(std::string_view name) {
  if (std::ranges::none_of(name, [](unsigned char byte) { return byte >= 0x80; })) return std::string(name);
  std::string bytes = Unmapped(name), shown;
  for (std::size_t i = 0; i < bytes.size();) {
    std::string_view rest = std::string_view(bytes).substr(i);
    std::size_t length = CharacterLength(rest);
    if (rest[0] == '\n') {
      shown += "\u00B6";  // pilcrow; the usual fonts lack the pictures of control characters
    } else if (length == 0 || IsControl(rest[0]) || Deceives(rest.substr(0, length), shown)) {
      shown += "\uFFFD";
    } else {
      shown += rest.substr(0, length);
    }
    i += length ? length : 1;
  }
  return shown;
}

std::string CurrentDir() {
  return currentDir.empty() ? FolderAtStart() : currentDir;
}

// Does not look at the folder: every worker calls this first, and a dead network volume would block it.
IoError SetCurrentDir(std::string_view path) {
  std::string host;
  if (IoError error = ToHost(path, host)) return error;
  currentDir = FullPath(path);
  return 0;
}

std::string KnownHostDir(Known which) {
  std::string folder;
  switch (which) {
    case Known::Settings:
      folder = XdgFolder("XDG_CONFIG_HOME", "/.config") + "/zarvane";
      break;
    case Known::Temporary:
      folder = TemporaryFolder();
      break;
    case Known::Program:
      folder = ProgramFolder();
      break;
    case Known::Desktop:
      folder = UserFolder("XDG_DESKTOP_DIR", "/Desktop");
      break;
    case Known::Cache:
      folder = XdgFolder("XDG_CACHE_HOME", "/.cache") + "/zarvane";
      break;
    case Known::Runtime:
      folder = RuntimeFolder();
      break;
    case Known::Home:
      folder = HomeFolder();
      break;
  }
  if (which != Known::Desktop) MakeHostFolders(folder);  // some have none, and need none
  return folder;
}

std::string KnownDir(Known which) {
  return ProgramPath(KnownHostDir(which));
}
