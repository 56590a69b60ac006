#include "archives/archive_entry.h"

#include <algorithm>

#include "archives/formats/formats.h"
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
  const ArchiveFormat* format = FindFormat(type);
  if (!format) return IsPluginType(type);
  if (format->decoded == kDecodesAll) return true;
  return method >= 0 && method < 32 && (format->decoded >> method & 1);
}

}  // namespace archives
