#include "tools/split/split_info.h"

#include "foundation/text/number_text.h"
#include "foundation/text/short_text.h"
#include "platform/ascii.h"
#include "platform/unicode.h"
#include "tools/file_tool.h"

namespace tools {

std::string SplitInfoName(std::string_view fileName) {
  const std::string base(BaseOf(fileName));
  return base + (Upper(base) == base ? ".CRC" : ".crc");
}

std::string WriteSplitInfo(std::string_view name, std::uint64_t size, std::uint32_t crc) {
  return "filename=" + NameForContents(name) + "\r\nsize=" + std::to_string(size) +
         "\r\ncrc32=" + IntToHex(crc, 8) + "\r\n";
}

SplitInfo ReadSplitInfo(std::string_view text) {
  SplitInfo info;
  const std::string lines = ReplaceChar(text, '\r', "\n");
  for (const std::string_view line : Split(lines, '\n')) {
    const std::string_view value = line.substr(line.find('=') + 1);
    if (line.starts_with("filename=")) info.name = NameFromContents(value);
    if (line.starts_with("size=")) info.size = WholeNumber<std::uint64_t>(Trimmed(value));
    if (line.starts_with("crc32=")) info.crc = WholeNumber<std::uint32_t>(Trimmed(value), 16);
  }
  return info;
}

}  // namespace tools
