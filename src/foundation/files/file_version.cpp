#include "foundation/files/file_version.h"

#include <algorithm>
#include <array>
#include <cstring>
#include <optional>
#include <vector>

#include "foundation/text/number_text.h"
#include "foundation/text/path_text.h"
#include "platform/ascii.h"
#include "platform/files/file.h"
#include "platform/unicode.h"

namespace {

constexpr std::string_view kProgramFileExtensions =
    ".exe.dll.fon.ttf.scr.drv.vxd.ocx.vbx.386.286.cpl.mpd.pdr.acm.scr.tlb.tsp.sys.2gr.3gr.d32.tsk";
constexpr std::uint32_t kVersionResource = 16, kMostResource = 1 << 20;
constexpr int kMostSections = 96, kMostEntries = 4096;

// Reads numbers from the file at any offset. Offsets come from the file itself and may be wrong: one outside
// of it gives no number.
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

// In one directory of the resources: the offset of the entry with this number, or of the first entry.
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

// The version resource; "" when there is none.
std::string VersionBlock(std::string_view path) {
  File opened;
  if (opened.Open(path, Access::Read) != 0) return {};
  const Numbers file(opened);
  if (file.At<std::uint16_t>(0) != 0x5A4D) return {};  // MZ
  const std::uint64_t header = file.At<std::uint32_t>(0x3C).value_or(0);
  if (file.At<std::uint32_t>(header) != 0x4550) return {};  // PE
  const bool wide = file.At<std::uint16_t>(header + 24) == 0x20B;
  const std::uint32_t address = file.At<std::uint32_t>(header + 24 + (wide ? 112 : 96) + 2 * 8).value_or(0);
  const std::vector<Section> sections = SectionsOf(file, header);
  const auto root = PlaceOf(sections, address);
  if (!address || !root) return {};

  std::uint64_t directory = *root;
  std::optional<std::uint32_t> number = kVersionResource;
  for (int level = 0; level < 3; ++level, number.reset()) {
    const auto entry = ResourceEntry(file, directory, number);
    if (!entry || (level < 2) != ((*entry & 0x80000000) != 0)) return {};
    directory = *root + (*entry & 0x7FFFFFFF);
  }
  const auto data = PlaceOf(sections, file.At<std::uint32_t>(directory).value_or(0));
  const std::uint32_t size = std::min(file.At<std::uint32_t>(directory + 4).value_or(0), kMostResource);
  std::string block(size, '\0');
  return data && file.Bytes(*data, block.data(), size) ? block : std::string();
}

// 0 behind the end.
std::uint32_t WordAt(std::string_view bytes, std::size_t at) {
  if (at + 2 > bytes.size()) return 0;
  return static_cast<unsigned char>(bytes[at]) | static_cast<unsigned char>(bytes[at + 1]) << 8;
}

// Of UTF-16 text, in bytes, without the 0 that ends it.
std::size_t TextLength(std::string_view bytes) {
  std::size_t length = 0;
  while (WordAt(bytes, length) != 0) length += 2;
  return length;
}

std::string WideText(std::string_view bytes) {
  constexpr int kUtf16 = 1200;
  return Decode(bytes.substr(0, TextLength(bytes)), kUtf16);
}

// The resource is a tree. A node: its length, that of its value, its type, its key, the value, the children;
// the last two begin at multiples of four.
struct Node {
  std::string key;
  std::string_view value, children;
};

std::vector<Node> NodesIn(std::string_view bytes) {
  constexpr std::size_t kHead = 6;
  const auto from = [](std::string_view all, std::size_t at) {
    return all.substr(std::min((at + 3) / 4 * 4, all.size()));
  };
  std::vector<Node> nodes;
  while (bytes.size() > kHead && WordAt(bytes, 0) > kHead) {
    const std::string_view node = bytes.substr(0, WordAt(bytes, 0));
    const std::string_view value = from(node, kHead + TextLength(node.substr(kHead)) + 2);
    nodes.push_back({WideText(node.substr(kHead)), value, from(value, WordAt(node, 2))});
    bytes = from(bytes, node.size());
  }
  return nodes;
}

Node NodeNamed(std::string_view bytes, std::string_view key) {
  for (const Node& node : NodesIn(bytes))
    if (SameNoCase(node.key, key)) return node;
  return {};
}

// A table is named by language and code page, in whichever order.
std::vector<std::string> TableNames(std::string_view translations, bool german) {
  constexpr std::uint32_t kEnglish = 1033, kWestern = 1252, kGerman = 1031, kSwiss = 2055;
  std::pair wanted(kEnglish, kWestern), first(WordAt(translations, 0), WordAt(translations, 2));
  for (std::size_t at = 0; german && at < translations.size(); at += 2) {
    if (WordAt(translations, at) != kGerman && WordAt(translations, at) != kSwiss) continue;
    wanted = {WordAt(translations, at / 4 * 4), WordAt(translations, at / 4 * 4 + 2)};
    break;
  }
  std::vector<std::string> names;
  for (const auto& [a, b] : {wanted, first}) {
    names.push_back(IntToHex(a, 4) + IntToHex(b, 4));
    names.push_back(IntToHex(b, 4) + IntToHex(a, 4));
  }
  return names;
}

}  // namespace

std::uint64_t FileVersion(std::string_view path) {
  const std::string block = VersionBlock(path);
  const std::size_t fixed = block.find("\xBD\x04\xEF\xFE");  // the signature of the fixed part
  if (fixed == block.npos || block.size() - fixed < 16) return 0;
  std::uint64_t version = 0;
  for (const int at : {10, 8, 14, 12}) version = version << 16 | WordAt(block, fixed + at);
  return version;
}

VersionTexts FileVersionTexts(std::string_view path, bool german) {
  const std::string block = VersionBlock(path);
  const std::string_view parts = NodeNamed(block, "VS_VERSION_INFO").children;
  const std::string_view translations =
      NodeNamed(NodeNamed(parts, "VarFileInfo").children, "Translation").value;
  VersionTexts best;
  for (const std::string& name : TableNames(translations, german)) {
    VersionTexts texts;
    for (const Node& text : NodesIn(NodeNamed(NodeNamed(parts, "StringFileInfo").children, name).children))
      texts[text.key] = WideText(text.value);
    if (texts.contains("FileDescription")) return texts;
    if (best.empty()) best = std::move(texts);
  }
  return best;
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
