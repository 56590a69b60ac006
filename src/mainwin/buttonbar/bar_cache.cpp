#include "mainwin/buttonbar/bar_cache.h"

#include <zlib.h>

#include "foundation/text/path_text.h"
#include "platform/ascii.h"
#include "platform/files/contents.h"
#include "platform/files/entry.h"

namespace {

std::string LittleEndian(std::initializer_list<std::uint32_t> numbers) {
  std::string bytes;
  for (const std::uint32_t number : numbers)
    for (int shift = 0; shift < 32; shift += 8) bytes += static_cast<char>(number >> shift);
  return bytes;
}

}  // namespace

std::string BarCacheFileName(std::string_view barFile) {
  const std::string_view name = NameOf(barFile);
  return std::string(FolderOf(barFile)).append(name.substr(0, name.rfind('.'))) + ".br1";
}

std::uint32_t ComputeBarCacheKey(std::string_view barFile, const BarStyle& style, const BarColors& colors) {
  constexpr std::size_t kMostBytes = 30000;
  std::string bytes;
  if (ReadContents(barFile, bytes) != 0) bytes.clear();
  bytes = LowerAscii(std::string_view(bytes).substr(0, kMostBytes));
  if (style.flat || style.smallIcons) {
    bytes += LittleEndian({colors.face, colors.shadow, colors.light, style.flat + 2u * style.smallIcons});
    return adler32_z(0xFFFFFFFF, reinterpret_cast<const Bytef*>(bytes.data()), bytes.size());
  }
  std::uint32_t key = colors.face + 2 * colors.shadow + 3 * colors.light + 7;
  for (std::uint32_t i = 0; i < bytes.size(); ++i) key += i * static_cast<unsigned char>(bytes[i]);
  return key;
}

// The key, then the header of a bitmap.
std::string BarCache::Header() const {
  constexpr std::uint32_t kHeaderSize = 40, kOnePlaneOf24Bits = 24 << 16 | 1, kPixelsPerMeter = 1000;
  return LittleEndian({key, kHeaderSize, static_cast<std::uint32_t>(width),
                       static_cast<std::uint32_t>(height), kOnePlaneOf24Bits, 0, Bytes(), kPixelsPerMeter,
                       kPixelsPerMeter, 0, 0});
}

std::optional<std::string> BarCache::Load(FileTime notBefore) const {
  const std::string header = Header();
  Entry entry;
  std::string bytes;
  if (Stat(file, entry) != 0 || entry.modified < notBefore || entry.size != header.size() + Bytes())
    return {};
  if (ReadContents(file, bytes) != 0 || bytes.size() != entry.size || !bytes.starts_with(header)) return {};
  return bytes.substr(header.size());
}

void BarCache::Save(std::string_view pixels) const {
  (void)ReplaceContents(file, Header().append(pixels));
}
