#include "archives/archive_entry.h"

#include <algorithm>

#include "foundation/files/entry_target.h"
#include "foundation/text/charset.h"
#include "foundation/text/unix_time.h"

namespace archives {

void ArchiveEntry::SetName(std::string_view bytes, int host, bool isUtf8) {
  bytes = bytes.substr(0, bytes.find('\0'));
  const bool ascii = std::ranges::all_of(bytes, [](unsigned char byte) { return byte < 0x80; });
  if (ascii)
    stored = bytes;
  else
    stored = ArchiveNameToText(host, bytes, isUtf8);
  name = CleanEntryName(stored, host != kHostUnix);
  if (stored.ends_with('/') || (host != kHostUnix && stored.ends_with('\\'))) kind = EntryKind::Folder;
}

void ArchiveEntry::SetMode(std::uint32_t unixMode) {
  constexpr std::uint32_t kKindBits = 0170000, kFolderBits = 0040000, kLinkBits = 0120000;
  mode = static_cast<std::uint16_t>(unixMode);
  if ((mode & kKindBits) == kFolderBits) kind = EntryKind::Folder;
  if ((mode & kKindBits) == kLinkBits) kind = EntryKind::SymbolicLink;
}

void ArchiveEntry::SetUnixTime(std::int64_t seconds) {
  constexpr std::int64_t kSecond = 1'000'000'000, kLatest = INT64_MAX / kSecond;
  seconds = std::clamp(seconds, -kLatest, kLatest);
  time = UnixToDosTime(seconds);
  exactTime = seconds * kSecond;
}

FileData ArchiveEntry::AsFileData() const {
  return {.Name = name,
          .Size = IsFolder() ? 0 : size,
          .Seq = locator,
          .DateTime = time,
          .Flags = flags | (kind == EntryKind::SymbolicLink ? flag::kLink : 0),
          .Source = disk,
          .UnixMode = mode,
          .Attr = attr};
}

bool IsInsideFolder(std::string_view name, std::string_view folder) {
  return name.size() > folder.size() && name[folder.size()] == '\\' && name.starts_with(folder);
}

bool CanUnpackMethod(int type, int method) {
  static constexpr struct {
    int type;
    std::uint32_t methods;  // bit n: method n
  } kDecoded[] = {{kZip, 0x37F}, {kArj, 0x1F}, {kLha, 0x1B3}, {kGz, 0x100}, {kTar, 1}, {kCab, 1}};
  if (type == kRar || type == kAce || IsPluginType(type)) return true;
  for (const auto& row : kDecoded)
    if (row.type == type) return method >= 0 && method < 32 && (row.methods >> method & 1);
  return false;
}

}  // namespace archives
