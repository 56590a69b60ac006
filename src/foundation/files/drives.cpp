#include "foundation/files/drives.h"

#include <algorithm>
#include <array>
#include <limits>
#include <mutex>
#include <optional>

#include "foundation/settings.h"
#include "foundation/text/path_text.h"
#include "platform/clock.h"
#include "platform/files/entry.h"
#include "platform/paths.h"

namespace {
constexpr int kTraySeconds = 10;  // closing, spinning up and mounting

std::mutex mutex;
std::array<std::string, 26> driveDirs;

std::optional<int> DriveIndex(std::string_view path) {
  if (path.empty() || (path.size() > 1 && path[1] != ':')) return {};
  char letter = path[0] | 0x20;
  if (letter < 'a' || letter > 'z') return {};
  return letter - 'a';
}

std::optional<Drive> DriveOf(char letter) {
  for (Drive& drive : Drives())
    if (drive.letter == (letter | 0x20)) return drive;
  return {};
}

bool HasDisc(char letter) {
  std::optional<Drive> drive = DriveOf(letter);
  return drive && drive->mounted;
}

bool WaitForDisc(char letter, std::stop_token stop) {
  if (HasDisc(letter)) return true;
  if (!CurrentSettings()->cdCloseDoor || CloseTray(letter)) return false;
  for (int i = 0; i < kTraySeconds * 4 && Sleep(250, stop); i++)
    if (HasDisc(letter)) return true;
  return false;
}
}  // namespace

std::string GetDriveDir(char letter) {
  std::optional<int> index = DriveIndex({&letter, 1});
  if (!index) return {};
  std::lock_guard lock(mutex);
  const std::string& folder = driveDirs[*index];
  return folder.empty() ? std::string{static_cast<char>('A' + *index), ':', '\\'} : folder;
}

void RememberDriveDir(std::string_view path) {
  std::optional<int> index = DriveIndex(path);
  if (!index || path.size() < 2 || path.find("\\_zv") != path.npos) return;
  std::lock_guard lock(mutex);
  driveDirs[*index] = path;
}

IoError ChangeDir(std::string_view path) {
  if (path.size() == 2 && DriveIndex(path)) return SetCurrentDir(GetDriveDir(path[0]));
  if (IsPluginFsPath(path)) return io::kNoPath;
  IoError error = SetCurrentDir(path);
  if (!error) RememberDriveDir(CurrentDir());
  return error;
}

IoError ChangeDirCheckReady(std::string& path, std::stop_token stop) {
  if (path.size() > 1 && DriveIndex(path) && IsCdRomDrive(path[0]) && !WaitForDisc(path[0], stop))
    return kCdNotReady;
  Entry entry;
  if (const IoError error = Stat(path, entry)) return error == io::kNotFound ? io::kNoPath : error;
  if (!entry.IsFolder()) return io::kNotAFolder;
  const IoError error = ChangeDir(path);
  if (!error) path = CurrentDir();
  return error;
}

IoError GetDiskSpace(std::string_view path, DiskSpace& space) {
  Volume volume;
  IoError error = VolumeOf(path, volume);
  if (!error) space = {volume.free, volume.total};
  return error;
}

std::uint64_t GetDiskFree(std::string_view path) {
  DiskSpace space;
  // Phones (MTP) and some network volumes do not tell their space: both numbers are 0 then.
  const bool known = GetDiskSpace(path, space) == 0 && (space.free || space.total);
  return known ? space.free : std::numeric_limits<std::uint64_t>::max();
}

std::int64_t GetClusterSize(std::string_view path) {
  Volume volume;
  return VolumeOf(path, volume) ? -1 : static_cast<std::int64_t>(volume.cluster);
}

std::int64_t ClusteredSize(std::int64_t size, std::int64_t cluster) {
  return cluster > 0 ? (size + cluster - 1) / cluster * cluster : size;
}

VolumeKind GetPathDriveType(std::string_view path) {
  Volume volume;
  return VolumeOf(path, volume) ? VolumeKind::None : volume.kind;
}

bool IsCdRomDrive(char letter) {
  std::optional<Drive> drive = DriveOf(letter);
  return drive && drive->kind == VolumeKind::Cd;
}

namespace {

char Capital(char c) {
  return c >= 'a' && c <= 'z' ? static_cast<char>(c - 'a' + 'A') : c;
}

bool HasLetter(std::string_view letters, char letter) {
  return std::any_of(letters.begin(), letters.end(), [&](char c) { return Capital(c) == Capital(letter); });
}

}  // namespace

bool IsCdDrive(char letter) {
  return HasLetter(CurrentSettings()->driveIsCd, letter);
}

bool IsAutoRereadAllowed(std::string_view path) {
  if (path.empty()) return true;
  return !HasLetter(CurrentSettings()->noReread, path[0]) && !IsFtpConnectionPath(path) &&
         !IsPluginFsPath(path);
}

bool IsDriveAllowed(char letter) {
  auto settings = CurrentSettings();
  bool isDrive = letter == '\\' || (Capital(letter) >= 'A' && Capital(letter) <= 'Z');
  return settings->allowed.empty() || !isDrive || HasLetter(settings->allowed, letter);
}

char FindNewDrive(std::string_view shown) {
  for (const Drive& drive : Drives())
    if (drive.kind != VolumeKind::None && !HasLetter(shown, drive.letter) && IsDriveAllowed(drive.letter))
      return drive.letter;
  return 0;
}

std::string StartRoot() {
  const std::string allowed = CurrentSettings()->allowed;
  if (IsDriveAllowed(DefaultRoot[0])) return DefaultRoot;
  const auto drive = std::find_if(allowed.begin(), allowed.end(), [](char c) { return c > 'B' && c <= 'Z'; });
  if (drive == allowed.end()) return DefaultRoot;
  return std::string(1, static_cast<char>(*drive | 0x20)) + ":\\";
}
