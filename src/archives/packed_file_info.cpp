#include "archives/packed_file_info.h"

#include <cmath>
#include <span>

#include "archives/packers/plugin_registry.h"
#include "foundation/text/number_text.h"
#include "platform/paths.h"

namespace archives {
namespace {

using Names = std::span<const char* const>;
constexpr const char* kZipMethods[] = {"stored ", "shrunk ",  "reduced",   "reduced",  "reduced",
                                       "reduced", "imploded", "tokenized", "deflated", "deflate64(TM)"};
constexpr const char* kArjMethods[] = {"0: stored ", "1: best", "2: good", "3: fast", "4: fastest"};
constexpr const char* kLhaMethods[] = {"-lh0-", "-lh1-", "-lh2-", "-lh3-", "-lh4-",
                                       "-lh5-", "-lzs-", "-lz5-", "-lz4-"};
constexpr const char* kRarMethods[] = {"0: stored ", "1: fastest", "2: fast",
                                       "3: normal",  "4: good",    "5: best"};
constexpr const char* kCabMethods[] = {"cab"};

constexpr struct Packer {
  int type;
  const char* name;
  Names methods;
  std::size_t width;  // of a method that has no name
} kPackers[] = {
    {kZip, "zip", kZipMethods, 7},           {kArj, "arj", kArjMethods, 5}, {kLha, "lha", kLhaMethods, 5},
    {kRar, "rar", kRarMethods, 5},           {kUc2, "uc2", {}, 0},          {kGz, "gz", kZipMethods, 7},
    {kTar, "tar", Names(kZipMethods, 1), 7}, {kCab, "cab", kCabMethods, 5}, {kAce, "ace", kRarMethods, 5}};

std::string MethodText(const Packer& packer, std::size_t method) {
  if (packer.type == kRar || packer.type == kAce) method &= 0xF;
  if (method < packer.methods.size()) return packer.methods[method];
  const std::string number = std::to_string(method);
  return std::string(packer.width - std::min(packer.width, number.size()), ' ') + number;
}

std::string SizeText(std::int64_t size) {
  return size < 0 ? "?" : Int64ToStrSep(size) + " Bytes";
}

}  // namespace

PackedFileInfo DescribePackedFile(int type, const ArchiveEntry& entry) {
  const auto letter = [&](std::uint8_t bit, char set) { return entry.attr & bit ? set : '-'; };
  PackedFileInfo info{.file = DisplayName(entry.name),
                      .packer = IsPluginType(type) ? GetPluginExtension(type) : "?",
                      .size = SizeText(entry.size),
                      .packedSize = SizeText(entry.packedSize),
                      .date = FormatDosDate(entry.time, true),
                      .time = FormatDosTime(entry.time, true),
                      .attributes = {letter(attr::kReadOnly, 'r'), letter(attr::kArchive, 'a'),
                                     letter(attr::kHidden, 'h'), letter(attr::kSystem, 's')}};
  if (entry.packedSize >= 0 && entry.size >= 0) {
    const double left = entry.size == 0 ? 100 : std::min(100.0 * entry.packedSize / entry.size, 1e15);
    info.ratio = std::to_string(100 - std::llround(left)) + "%";
  }
  for (const Packer& packer : kPackers) {
    if (packer.type != type) continue;
    info.packer = packer.name;
    if (!packer.methods.empty()) info.method = MethodText(packer, entry.method);
  }
  return info;
}

}  // namespace archives
