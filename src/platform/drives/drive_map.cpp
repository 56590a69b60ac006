#include "platform/drives/drive_map.h"

#include <fcntl.h>
#include <linux/cdrom.h>
#include <sys/ioctl.h>
#include <unistd.h>

#include <algorithm>
#include <chrono>
#include <mutex>

#include "platform/ascii.h"
#include "platform/drives/mount_table.h"
#include "platform/ini_file.h"
#include "platform/paths.h"

namespace {

using Clock = std::chrono::steady_clock;
constexpr auto kValidFor = std::chrono::milliseconds(100);

struct MappedDrive {
  Drive drive;
  std::string folder;  // "" when nothing is mounted
  std::string device;  // of a disc drive
};

struct DriveMap {
  std::vector<MappedDrive> drives;  // by letter
  Pairs shares;                     // \\server\share to folder

  bool Has(char letter) const {
    return std::any_of(drives.begin(), drives.end(),
                       [&](const auto& each) { return each.drive.letter == letter; });
  }
  bool HasFolder(std::string_view folder) const {
    return std::any_of(drives.begin(), drives.end(), [&](const auto& each) { return each.folder == folder; });
  }
  std::string FolderOfShare(std::string_view share) const {
    for (const auto& [name, folder] : shares) {
      if (SameNoCase(name, share)) return folder;
    }
    return {};
  }
};

// Converts each name of a folder's path. drives.ini holds UTF-8, so other names are stored in the program's
// spelling.
std::string EachName(std::string_view folder, std::string (*convert)(std::string_view)) {
  std::string result;
  while (!folder.empty()) {
    const std::size_t end = std::min(folder.find('/'), folder.size());
    if (end > 0) result += "/" + convert(folder.substr(0, end));
    folder.remove_prefix(std::min(end + 1, folder.size()));
  }
  return result.empty() ? "/" : result;
}

std::string FolderFromFile(std::string_view text) {
  return text.starts_with('/') ? EachName(text, NameToHost) : HostPath(text);
}

char LetterFrom(std::string_view text) {
  const char letter = text.empty() ? '\0' : LowerAscii(text[0]);
  const bool alone = text.size() == 1 || text.substr(1) == ":";
  return alone && letter >= 'a' && letter <= 'z' && letter != 'c' ? letter : '\0';
}

void AddShares(DriveMap& map, const IniFile& file, const MountTable& table) {
  for (const auto& [share, folder] : file.Section("Shares"))
    map.shares.emplace_back(share, FolderFromFile(folder));
  for (const Mount& mount : table.mounts) {
    if (!mount.share.empty()) map.shares.emplace_back(mount.share, mount.folder);
  }
}

void AddUserDrives(DriveMap& map, const IniFile& file, const MountTable& table) {
  for (const auto& [name, target] : file.Section("Drives")) {
    const char letter = LetterFrom(name);
    if (!letter || map.Has(letter)) continue;
    MappedDrive mapped;
    mapped.drive.letter = letter;
    if (target.starts_with("\\\\")) {
      mapped.folder = map.FolderOfShare(target);
      mapped.drive.kind = VolumeKind::Network;
      mapped.drive.share = target;
    } else {
      mapped.folder = FolderFromFile(target);
      const Mount& mount = table.Holding(mapped.folder);
      mapped.drive.kind = mount.kind;
      if (mount.folder == mapped.folder) mapped.drive.share = mount.share, mapped.drive.label = mount.label;
    }
    mapped.drive.mounted = !mapped.folder.empty();
    map.drives.push_back(std::move(mapped));
  }
}

// The removable and network mounts, and disc drives with or without a disc: what gets a letter by itself.
std::vector<MappedDrive> OwnDrives(const MountTable& table) {
  std::vector<MappedDrive> drives;
  for (const std::string& device : table.discDrives) {
    drives.push_back({{0, VolumeKind::Cd, {}, {}, false}, {}, device});
  }
  for (const Mount& mount : table.mounts) {
    if (!mount.ownDrive) continue;
    const std::string device = mount.source.starts_with("/dev/sr") ? mount.source : "";
    auto place = std::find_if(drives.begin(), drives.end(), [&](const MappedDrive& each) {
      return each.folder == mount.folder || (!device.empty() && each.device == device);
    });
    if (place == drives.end()) place = drives.insert(drives.end(), MappedDrive());
    *place = {{0, mount.kind, mount.label, mount.share, true}, mount.folder, device};
  }
  return drives;
}

// The letter that the file remembers, else the next free one from D on. When all are taken, a letter goes
// whose mount is not there now.
char LetterFor(const std::string& key, const DriveMap& map, const Pairs& remembered) {
  const auto isFree = [&](char letter) { return letter && !map.Has(letter); };
  for (const auto& [name, owner] : remembered) {
    if (owner == key && isFree(LetterFrom(name))) return LetterFrom(name);
  }
  char second = '\0';
  for (char letter = 'd'; letter <= 'z'; ++letter) {
    if (!isFree(letter)) continue;
    const bool kept = std::any_of(remembered.begin(), remembered.end(),
                                  [&](const auto& pair) { return LetterFrom(pair.first) == letter; });
    if (!kept) return letter;
    if (!second) second = letter;
  }
  return second;
}

void AddOwnDrives(DriveMap& map, IniFile& file, const MountTable& table) {
  // The letters given in this run, in case drives.ini cannot be written.
  static std::mutex mutex;
  static Pairs& unsaved = *new Pairs;
  std::lock_guard guard(mutex);

  Pairs remembered = file.Section("Mounts");
  remembered.insert(remembered.end(), unsaved.begin(), unsaved.end());
  for (int known = 1; known >= 0; --known) {  // those with a letter first: a new mount never takes it away
    for (MappedDrive& own : OwnDrives(table)) {
      const std::string key = own.device.empty() ? EachName(own.folder, NameFromHost) : own.device;
      const bool isKnown = std::any_of(remembered.begin(), remembered.end(),
                                       [&](const auto& pair) { return pair.second == key; });
      if (isKnown != (known == 1) || (own.drive.mounted && map.HasFolder(own.folder))) continue;
      const char letter = LetterFor(key, map, remembered);
      if (!letter) continue;
      const std::string name(1, letter);
      const bool asBefore =
          std::find(remembered.begin(), remembered.end(), std::pair(name, key)) != remembered.end();
      if (!asBefore) {
        std::erase_if(remembered, [&](const auto& pair) { return pair.first == name || pair.second == key; });
        remembered.emplace_back(name, key);
        if (file.Set("Mounts", name, key) != 0) unsaved.emplace_back(name, key);
      }
      own.drive.letter = letter;
      map.drives.push_back(std::move(own));
    }
  }
}

std::shared_ptr<const DriveMap> MakeMap() {
  auto map = std::make_shared<DriveMap>();
  const auto table = ReadMountTable();
  IniFile file("drives.ini");
  const Mount& root = table->Holding("/");
  map->drives.push_back({{'c', VolumeKind::Fixed, root.label, {}, true}, "/", {}});
  AddShares(*map, file, *table);
  AddUserDrives(*map, file, *table);
  AddOwnDrives(*map, file, *table);
  std::sort(map->drives.begin(), map->drives.end(),
            [](const auto& a, const auto& b) { return a.drive.letter < b.drive.letter; });
  return map;
}

std::mutex mapMutex;
auto& lastMap = *new std::shared_ptr<const DriveMap>;  // a worker may outlive the end of main
Clock::time_point madeAt;

// Making the map reads drives.ini, and opening that file asks for the map again. This inner call gets a map
// with C: alone.
std::shared_ptr<const DriveMap> CurrentMap() {
  static thread_local bool making = false;
  static const auto onlyC =
      std::make_shared<const DriveMap>(DriveMap{{{{'c', VolumeKind::Fixed, {}, {}, true}, "/", {}}}, {}});
  if (making) return onlyC;
  {
    std::lock_guard guard(mapMutex);
    if (lastMap && Clock::now() - madeAt < kValidFor) return lastMap;
  }
  making = true;
  auto map = MakeMap();
  making = false;
  std::lock_guard guard(mapMutex);
  madeAt = Clock::now();
  return lastMap = std::move(map);
}

}  // namespace

void RefreshDriveMap() {
  std::lock_guard guard(mapMutex);
  lastMap.reset();
}

std::string FolderOfDrive(char letter) {
  letter = LowerAscii(letter);
  if (letter == 'c') return "/";
  const auto map = CurrentMap();
  for (const MappedDrive& each : map->drives) {
    if (each.drive.letter == letter) return each.folder;
  }
  return {};
}

std::string FolderOfShare(std::string_view server, std::string_view share) {
  return CurrentMap()->FolderOfShare("\\\\" + std::string(server) + "\\" + std::string(share));
}

Pairs MappedShares() {
  return CurrentMap()->shares;
}

DriveRoot NearestDrive(std::string_view hostPath) {
  DriveRoot nearest{"c:", "/"};
  const auto map = CurrentMap();
  for (const MappedDrive& each : map->drives) {
    const std::string& folder = each.folder;
    if (!folder.empty() && IsBelow(hostPath, folder) && folder.size() > nearest.folder.size())
      nearest = {std::string(1, each.drive.letter) + ":", folder};
  }
  return nearest;
}

std::vector<Drive> Drives() {
  std::vector<Drive> drives;
  const auto map = CurrentMap();
  for (const MappedDrive& each : map->drives) drives.push_back(each.drive);
  return drives;
}

IoError CloseTray(char letter) {
  const auto map = CurrentMap();
  for (const MappedDrive& each : map->drives) {
    if (each.drive.letter != LowerAscii(letter)) continue;
    if (each.device.empty()) return io::kNotSupported;
    const int fd = open(each.device.c_str(), O_RDONLY | O_NONBLOCK | O_CLOEXEC);
    if (fd < 0) return ErrorFromErrno(errno, each.device.c_str());
    const IoError error = ioctl(fd, CDROMCLOSETRAY) == 0 ? 0 : ErrorFromErrno(errno);
    close(fd);
    return error;
  }
  return io::kNoPath;
}
