#include "fileops/copy/copy_properties.h"

#include <string>

#include "foundation/files/drives.h"
#include "foundation/settings.h"
#include "platform/files/changing.h"

namespace {

constexpr std::uint32_t kRights = 0777, kRightsOfOwner = 0700, kOwnerMayWrite = 0600;

std::uint32_t ModeOf(const Entry& entry, const CopyStyle& style) {
  return (entry.mode & kRights) | (style.makesWritable && (entry.attr & attr::kReadOnly) ? 0200 : 0);
}

}  // namespace

CopyStyle StyleOf(Operation& operation, std::uint64_t sourceVolume, std::string_view source) {
  const bool disc = operation.VolumeFacts(sourceVolume, source).kind == VolumeKind::Cd ||
                    (source.size() > 1 && source[1] == ':' && IsCdDrive(source[0]));
  return {.access = operation.copyAccess || operation.kind == OperationKind::Move,
          .userAttributes = CurrentSettings()->copyStreams,
          .makesWritable = disc};
}

// Where a later chmod fails (some shares), the copy keeps this mode, so it has the execute bits from the
// start.
std::uint32_t FirstMode(const Entry& source, const CopyStyle& style) {
  return (ModeOf(source, style) & (style.access ? kRightsOfOwner : kRights)) | kOwnerMayWrite;
}

void CopyFileProperties(std::string_view source, const File& from, const Entry& entry, const CopyStyle& style,
                        NewFile& copy) {
  const std::string original = from.Reach(source);  // by its path another file could be reached by now
  const std::string target = copy.Path();
  if (style.userAttributes && from.HasUserAttributes()) (void)CopyUserAttributes(original, target);
  const std::uint8_t attributes = entry.OwnAttributes();
  if (attributes & (attr::kHidden | attr::kSystem))
    (void)SetAttributes(target, (attributes | attr::kArchive) & ~attr::kReadOnly);
  Entry now;
  if (style.access) {
    (void)CopyAccess(original, target);
    if (ModeOf(entry, style) != (entry.mode & kRights)) (void)SetMode(target, entry.mode | 0200);
  } else if (const std::uint32_t mode = ModeOf(entry, style);
             (mode & kOwnerMayWrite) != kOwnerMayWrite && copy.Contents().Stat(now) == 0) {
    (void)SetMode(target, now.mode & (mode | ~kOwnerMayWrite) & kRights);
  }
}

void CopyFolderProperties(const OpenFolder& from, const Entry& entry, const CopyStyle& style,
                          const OpenFolder& copy) {
  const std::string source = from.Reach(), target = copy.Reach();
  if (style.userAttributes) (void)CopyUserAttributes(source, target);
  const std::uint8_t stored = entry.OwnAttributes() & (attr::kHidden | attr::kSystem | attr::kArchive);
  if (stored) (void)SetAttributes(target, stored);
  Entry now;
  if (style.access) {
    (void)CopyAccess(source, target);
    if (from.IsUnlocked()) (void)SetMode(target, entry.mode);  // the source has lent its owner all rights
  } else if ((entry.mode & kRightsOfOwner) != kRightsOfOwner && copy.Stat(now) == 0) {
    (void)SetMode(target, now.mode & (entry.mode | ~kRightsOfOwner));
  }
  if (CurrentSettings()->copyDirTimeStamp) (void)SetTime(target, entry.modified);
}
