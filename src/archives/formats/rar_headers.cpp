#include "archives/formats/rar_headers.h"

#include <algorithm>

#include "archives/bytes.h"
#include "archives/formats/readers.h"
#include "archives/formats/volumes.h"
#include "foundation/files/checksums.h"
#include "foundation/text/path_text.h"
#include "foundation/text/short_text.h"
#include "platform/ascii.h"
#include "platform/files/file.h"
#include "platform/unicode.h"

namespace archives {
namespace {

constexpr std::size_t kShortestBlock = 7, kShortestFileHeader = 32;
constexpr int kService = 0x7A;  // laid out like a file header
constexpr std::uint16_t kHasComment = 8, kFolderBits = 0xE0, kLarge = 0x100, kUnicode = 0x200,
                        kHasData = 0x8000;

// Two bits for each character or run tell how it differs from the plain name.
std::string UnpackedName(std::string_view plain, std::string_view packed) {
  std::string wide;
  const auto add = [&](int low, int high) { wide += {static_cast<char>(low), static_cast<char>(high)}; };
  std::size_t at = 0;
  const auto next = [&] { return U8(packed, at++); };
  const int page = next();
  for (int flags = 0, left = 0; at < packed.size(); flags = flags << 2 & 0xFF, --left) {
    if (left == 0) flags = next(), left = 4;
    const int kind = flags >> 6, byte = next();
    if (kind < 3) {
      add(byte, kind == 0 ? 0 : kind == 1 ? page : next());
      continue;
    }
    const bool shifted = byte & 0x80;
    const int shift = shifted ? next() : 0;
    for (int run = (byte & 0x7F) + 2; run > 0 && wide.size() / 2 < plain.size(); --run)
      add(U8(plain, wide.size() / 2) + shift, shifted ? page : 0);
  }
  constexpr int kUtf16 = 1200;
  return Decode(wide, kUtf16);
}

// Where the digits of "x.part03.rar" stand; an empty range for other names.
std::pair<std::size_t, std::size_t> PartNumber(std::string_view path) {
  constexpr std::string_view kPart = ".part";
  const std::size_t mark = LowerAscii(path).rfind(kPart);
  if (mark == path.npos || mark < FolderOf(path).size()) return {};
  const std::size_t first = mark + kPart.size();
  return {first, std::min(path.find_first_not_of("0123456789", first), path.size()) - first};
}

bool IsOldVolume(std::string_view extension) {
  return extension.size() == 3 && IsDigit(extension[1]) && IsDigit(extension[2]);
}

}  // namespace

Step RarBlock::Read(const File& file, std::int64_t at) {
  if (static_cast<std::uint64_t>(at) == file.Size()) return Step::Ended;
  const std::string start = BytesAt(file, at, kShortestBlock);
  position = at;
  type = U8(start, 2);
  flags = U16(start, 3);
  const std::size_t size = U16(start, 5);
  if (size == 0 && type == 0 && start.size() == kShortestBlock) return Step::Ended;  // padding
  header = BytesAt(file, at, size);
  if (size < (type == kFile ? kShortestFileHeader : kShortestBlock) || header.size() < size)
    return Step::BrokeOff;
  const bool summed = type == kFile && !(flags & kHasComment);  // old comments do not count
  if (summed && U16(header, 0) != (Crc32(Slice(header, 2)) & 0xFFFF)) return Step::BrokeOff;
  dataSize = type == kFile || (flags & kHasData) ? U32(header, 7) : 0;
  if ((type == kFile || type == kService) && (flags & kLarge))
    dataSize += static_cast<std::int64_t>(U32(header, 32) & 0x3FFFFFFF) << 32;
  return Step::Entry;
}

bool RarBlock::FromUnix() const {
  return U8(header, 15) == kHostUnix;
}

std::uint32_t RarBlock::Crc() const {
  return U32(header, 16);
}

void RarBlock::Describe(ArchiveEntry& entry) const {
  const bool large = flags & kLarge;
  entry.locator = position;
  entry.packedSize = dataSize;
  entry.size = U32(header, 11) + (large ? static_cast<std::int64_t>(U32(header, 36) & 0x3FFFFFFF) << 32 : 0);
  entry.crc = Crc();
  entry.time = U32(header, 20);
  entry.method = U8(header, 25) & 0xF;
  entry.formatFlags = flags;
  entry.attr = FromUnix() ? attr::kArchive : U8(header, 28);
  if (FromUnix()) entry.SetMode(U32(header, 28));
  if ((flags & kFolderBits) == kFolderBits || (entry.attr & attr::kFolder)) entry.kind = EntryKind::Folder;
  if (flags & kEncrypted) entry.flags |= flag::kEncrypted;
  if (flags & kGoesOn) entry.flags |= flag::kMultiVolume | flag::kContinued;

  const std::string_view field = Slice(header, large ? 40 : 32, U16(header, 26)), plain = UpToNul(field);
  const bool packed = (flags & kUnicode) && plain.size() + 1 < field.size();
  std::string name = packed ? UnpackedName(plain, field.substr(plain.size() + 1)) : std::string(plain);
  std::ranges::replace(name, '\\', '/');  // it is RAR's separator on every system
  entry.SetName(name, FromUnix() ? kHostUnix : kHostDos, flags & kUnicode);
}

std::string NextRarVolume(std::string_view path) {
  std::string next(path);
  const auto [first, count] = PartNumber(path);
  if (count > 0) {
    for (std::size_t at = first + count; at-- > first; next[at] = '0')
      if (next[at] != '9') return ++next[at], next;
    return next.insert(first, "1");
  }
  if (!IsOldVolume(ExtensionOf(path))) return WithExtension(path, "r00");
  std::size_t at = next.size() - 1;
  while (next[at] == '9' && at > next.size() - 3) next[at--] = '0';
  ++next[at];
  return next;
}

std::string RarVolumeLabel(std::string_view path) {
  std::string_view name = NameOf(path);
  if (HasExt(name, "rar")) name.remove_suffix(4);
  return std::string(StrAfterLast(name, '.'));
}

std::string GetRarFirstVolume(std::string_view path) {
  std::optional<std::string> found;
  if (const auto [first, count] = PartNumber(path); count > 0) {
    found = FindVolume(std::string(path).replace(first, count, "1"));
    if (!found)
      found = FindVolume(std::string(path).replace(first, count, std::string(count - 1, '0') + "1"));
  } else if (IsOldVolume(ExtensionOf(path))) {
    found = FindVolume(WithExtension(path, "rar"));
  }
  return found.value_or(std::string(path));
}

}  // namespace archives
