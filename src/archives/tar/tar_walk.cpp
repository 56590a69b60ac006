#include "archives/tar/tar_walk.h"

#include <algorithm>
#include <charconv>
#include <numeric>
#include <optional>

#include <utility>
#include "archives/bytes.h"
#include "foundation/files/checksums.h"
#include "foundation/text/number_text.h"

namespace archives {
namespace {

constexpr std::size_t kSumAt = 148, kSumSize = 8;
constexpr std::int64_t kLargest = 1ll << 62;
constexpr std::int64_t kLongestRecord = 64 << 20;  // names of any length, but no way to fill the memory

bool IsOctal(char c) {
  return c >= '0' && c <= '7';
}

// Octal, or binary with a sign when the first bit is set. Nothing when it is too large.
std::optional<std::int64_t> NumberIn(std::string_view field) {
  if (!(U8(field, 0) & 0x80)) return ParseOctal(field);
  std::int64_t number = U8(field, 0) & 0x40 ? -1 : 0;
  for (unsigned char byte : field.substr(1)) {
    if (std::abs(number) >= kLargest / 256) return std::nullopt;
    number = number * 256 + byte;
  }
  return number;
}

std::int64_t Padded(std::int64_t size) {
  return (size + kTarBlock - 1) / kTarBlock * kTarBlock;
}

// What the records in front of a member say about it.
struct Extensions {
  std::optional<std::string> name, link, sparseName;
  std::optional<std::int64_t> size;
  bool sparse = false;

  bool Take(char type, std::string_view data) {
    if (type == 'L') name = UpToNul(data);
    if (type == 'K') link = UpToNul(data);
    return type != 'x' || TakePax(data);
  }

  // Lines "length key=value".
  bool TakePax(std::string_view data) {
    while (!data.empty() && data[0] != '\0') {
      std::size_t length = 0;
      const std::size_t key = std::from_chars(data.begin(), data.end(), length).ptr - data.begin() + 1;
      const std::size_t equals = data.find('=');
      if (length > data.size() || equals < key || equals >= length || equals + 2 > length) return false;
      if (!TakeValue(data.substr(key, equals - key), data.substr(equals + 1, length - equals - 2)))
        return false;
      data.remove_prefix(length);
    }
    return true;
  }

  bool TakeValue(std::string_view key, std::string_view value) {
    if (key == "path") name = value;
    if (key == "linkpath") link = value;
    if (key == "GNU.sparse.name") sparseName = value;
    sparse |= key.starts_with("GNU.sparse");
    return key != "size" || std::from_chars(value.begin(), value.end(), size.emplace()).ec == std::errc();
  }
};

std::string NameIn(std::string_view block) {
  const std::string_view name = UpToNul(block.substr(0, 100)), prefix = UpToNul(block.substr(345, 155));
  const bool holdsTimes = block.substr(257).starts_with("ustar  ") && prefix.size() >= 11 &&
                          std::ranges::all_of(prefix.substr(0, 11), IsOctal);
  return prefix.empty() || holdsTimes ? std::string(name) : std::string(prefix) + "/" + std::string(name);
}

void Describe(std::string_view block, const Extensions& extensions, TarRecord& record) {
  ArchiveEntry& entry = record.entry;
  const char type = record.type;
  record.name = UpToNul(extensions.sparseName.value_or(extensions.name.value_or(NameIn(block))));
  entry.SetName(record.name, kHostUnix);
  if (type == '5') entry.kind = EntryKind::Folder;
  if (type == '1' || type == '2') {
    entry.kind = type == '1' ? EntryKind::HardLink : EntryKind::SymbolicLink;
    entry.link = extensions.link.value_or(std::string(UpToNul(block.substr(157, 100))));
  }
  entry.mode = ParseOctal(block.substr(100, 8)) & 07777;
  entry.attr = entry.IsFolder() ? attr::kFolder : attr::kArchive;
  entry.SetUnixTime(NumberIn(block.substr(136, 12)).value_or(0));
  // 'M' is the rest of a file from another volume.
  if (extensions.sparse || type == 'S' || type == 'M') entry.method = kTarSparse;
  record.listed = type == '\0' || std::string_view("012567SM").find(type) != std::string_view::npos;
}

// The old form of sparse members has further header blocks.
std::int64_t SparseMapSize(const File& file, std::string_view block, std::int64_t position) {
  std::int64_t size = 0;
  for (bool more = block[482]; more; size += kTarBlock) more = U8(BytesAt(file, position + size + 504, 1), 0);
  return size;
}

}  // namespace

std::uint32_t TarHeaderSum(std::string_view block) {
  const auto sum = [](std::string_view bytes) {
    return std::accumulate(bytes.begin(), bytes.end(), 0u, [](unsigned a, unsigned char b) { return a + b; });
  };
  return sum(block) - sum(block.substr(kSumAt, kSumSize)) + kSumSize * ' ';
}

bool TarHeaderValid(std::string_view block) {
  if (block.size() != kTarBlock) return false;
  const std::string_view field = block.substr(kSumAt, kSumSize - 1);
  if (!std::ranges::all_of(field, [](char c) { return c == '\0' || c == ' ' || IsOctal(c); })) return false;
  const std::uint64_t stored = ParseOctal(field), sum = TarHeaderSum(block);
  // Some programs sum up signed bytes.
  const auto highBytes = std::ranges::count_if(block, [](char c) { return (c & 0x80) != 0; });
  return stored == sum || stored == sum - kSumSize * ' ' || stored == sum - 256 * highBytes;
}

Step TarWalk::Next(TarRecord& record) {
  record = {.begin = position_};
  Extensions extensions;
  for (std::int64_t at = position_;;) {
    const Step atEnd = at == record.begin ? Step::Ended : Step::BrokeOff;
    if (at == size_) return atEnd;
    const std::string block = BytesAt(file_, at, kTarBlock);
    if (!TarHeaderValid(block)) return Step::BrokeOff;
    if (block.find_first_not_of('\0') == block.npos) return atEnd;
    const char type = record.type = block[156];
    std::int64_t size = NumberIn(block.substr(124, 12)).value_or(-1);
    record.entry.locator = std::exchange(at, at + kTarBlock);

    if (type == 'L' || type == 'K' || type == 'x') {
      if (size < 0 || size > std::min(kLongestRecord, size_ - at)) return Step::BrokeOff;
      if (!extensions.Take(type, BytesAt(file_, at, size))) return Step::BrokeOff;
      at += Padded(size);
      continue;
    }
    const bool hasData = type < '1' || type > '6';
    size = hasData ? extensions.size.value_or(size) : 0;
    if (size < 0 || size > kLargest) return Step::BrokeOff;
    if (type == 'S') at += SparseMapSize(file_, block, at);
    record.entry.size = record.entry.packedSize = size;
    record.entry.formatFlags = Crc32(block);
    Describe(block, extensions, record);
    position_ = record.end = at + Padded(size);
    return Step::Entry;
  }
}

}  // namespace archives
