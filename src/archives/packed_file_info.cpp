#include "archives/packed_file_info.h"

#include <cmath>

#include "archives/formats/formats.h"
#include "archives/packers/plugin_registry.h"
#include "foundation/text/number_text.h"
#include "foundation/text/shown_time.h"
#include "platform/paths.h"

namespace archives {
namespace {

std::string MethodText(const ArchiveFormat& format, std::size_t method) {
  if (format.type == kRar || format.type == kAce) method &= 0xF;
  if (method < format.methods.size()) return format.methods[method];
  const std::string number = std::to_string(method);
  return std::string(format.numberWidth - std::min(format.numberWidth, number.size()), ' ') + number;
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
                      .time = ShownTime(entry.time, true),
                      .attributes = {letter(attr::kReadOnly, 'r'), letter(attr::kArchive, 'a'),
                                     letter(attr::kHidden, 'h'), letter(attr::kSystem, 's')}};
  if (entry.packedSize >= 0 && entry.size >= 0) {
    const double left = entry.size == 0 ? 100 : std::min(100.0 * entry.packedSize / entry.size, 1e15);
    info.ratio = std::to_string(100 - std::llround(left)) + "%";
  }
  if (const ArchiveFormat* format = FindFormat(type)) {
    info.packer = format->name;
    if (!format->methods.empty()) info.method = MethodText(*format, entry.method);
  }
  return info;
}

}  // namespace archives
