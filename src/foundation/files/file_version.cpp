#include "foundation/files/file_version.h"

#include <algorithm>
#include <array>
#include <cstring>
#include <optional>
#include <vector>

#include "foundation/text/path_text.h"
#include "platform/ascii.h"
#include "platform/files.h"

namespace {

constexpr std::string_view kProgramFileExtensions =
    ".exe.dll.fon.ttf.scr.drv.vxd.ocx.vbx.386.286.cpl.mpd.pdr.acm.scr.tlb.tsp.sys.2gr.3gr.d32.tsk";
constexpr std::uint32_t kVersionResource = 16, kMostResource = 1 << 20;
constexpr int kMostSections = 96, kMostEntries = 4096;

// Numbers of a file at any place: every offset in it may lie.
class Numbers {
 public:
  explicit Numbers(const File& file) : file_(file) {}
  bool Bytes(std::uint64_t at, void* to, std::size_t count) const {
    std::size_t done = 0;
    return file_.ReadAt(at, to, count, done) == 0 && done == count;
  }
  template <class T>
  std::optional<T> At(std::uint64_t place) const {
    std::array<unsigned char, sizeof(T)> bytes;
    if (!Bytes(place, bytes.data(), bytes.size())) return std::nullopt;
    T value = 0;
    for (std::size_t i = bytes.size(); i-- > 0;) value = static_cast<T>(value << 8 | bytes[i]);
    return value;
  }

 private:
  const File& file_;
};

struct Section {
  std::uint32_t size, address, rawSize, rawAt;
};

std::vector<Section> SectionsOf(const Numbers& file, std::uint64_t header) {
  std::vector<Section> sections;
  const int count = std::min<int>(file.At<std::uint16_t>(header + 6).value_or(0), kMostSections);
  const std::uint64_t first = header + 24 + file.At<std::uint16_t>(header + 20).value_or(0);
  for (int i = 0; i < count; ++i) {
    std::array<std::uint32_t, 4> values;
    for (int k = 0; k < 4; ++k) {
      const auto value = file.At<std::uint32_t>(first + i * 40ULL + 8 + k * 4);
      if (!value) return sections;
      values[k] = *value;
    }
    sections.push_back({values[0], values[1], values[2], values[3]});
  }
  return sections;
}

std::optional<std::uint64_t> PlaceOf(const std::vector<Section>& sections, std::uint32_t address) {
  for (const Section& each : sections)
    if (address >= each.address && address - each.address < std::max(each.size, each.rawSize))
      return std::uint64_t{each.rawAt} + (address - each.address);
  return std::nullopt;
}

// The offset of the entry with this number, or of the first one, in a directory of the resources.
std::optional<std::uint32_t> ResourceEntry(const Numbers& file, std::uint64_t directory,
                                           std::optional<std::uint32_t> number) {
  const int named = file.At<std::uint16_t>(directory + 12).value_or(0);
  const int count = std::min(named + file.At<std::uint16_t>(directory + 14).value_or(0), kMostEntries);
  for (int i = 0; i < count; ++i) {
    const auto id = file.At<std::uint32_t>(directory + 16 + i * 8ULL);
    if (!id) return std::nullopt;
    if (!number || *id == *number) return file.At<std::uint32_t>(directory + 20 + i * 8ULL);
  }
  return std::nullopt;
}

std::uint64_t VersionIn(const Numbers& file) {
  if (file.At<std::uint16_t>(0) != 0x5A4D) return 0;  // MZ
  const std::uint64_t header = file.At<std::uint32_t>(0x3C).value_or(0);
  if (file.At<std::uint32_t>(header) != 0x4550) return 0;  // PE
  const bool wide = file.At<std::uint16_t>(header + 24) == 0x20B;
  const std::uint32_t address = file.At<std::uint32_t>(header + 24 + (wide ? 112 : 96) + 2 * 8).value_or(0);
  const std::vector<Section> sections = SectionsOf(file, header);
  const auto root = PlaceOf(sections, address);
  if (!address || !root) return 0;

  std::uint64_t directory = *root;
  std::optional<std::uint32_t> number = kVersionResource;
  for (int level = 0; level < 3; ++level, number.reset()) {
    const auto entry = ResourceEntry(file, directory, number);
    if (!entry || (level < 2) != ((*entry & 0x80000000) != 0)) return 0;
    directory = *root + (*entry & 0x7FFFFFFF);
  }
  const auto data = PlaceOf(sections, file.At<std::uint32_t>(directory).value_or(0));
  const std::uint32_t size = std::min(file.At<std::uint32_t>(directory + 4).value_or(0), kMostResource);
  std::vector<unsigned char> block(size);
  if (!data || size < 24 || !file.Bytes(*data, block.data(), size)) return 0;
  constexpr unsigned char kSignature[] = {0xBD, 0x04, 0xEF, 0xFE};  // of the fixed part
  const auto fixed = std::search(block.begin(), block.end(), std::begin(kSignature), std::end(kSignature));
  if (block.end() - fixed < 16) return 0;
  const std::uint64_t at = *data + (fixed - block.begin());
  return std::uint64_t{file.At<std::uint32_t>(at + 8).value_or(0)} << 32 |
         file.At<std::uint32_t>(at + 12).value_or(0);
}

}  // namespace

std::uint64_t FileVersion(std::string_view path) {
  File file;
  return file.Open(path, Access::Read) == 0 ? VersionIn(Numbers(file)) : 0;
}

std::string VersionText(std::uint64_t version) {
  std::string text;
  for (int shift = 48; shift >= 0; shift -= 16)
    text += std::to_string(version >> shift & 0xFFFF) + (shift > 0 ? "." : "");
  return text;
}

bool IsProgramFileName(std::string_view name) {
  name = NameOf(name);
  const std::size_t dot = name.rfind('.');
  if (dot == name.npos || dot + 1 == name.size()) return false;
  return kProgramFileExtensions.find(LowerAscii(name.substr(dot))) != kProgramFileExtensions.npos;
}
