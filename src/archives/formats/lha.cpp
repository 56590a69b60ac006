#include <algorithm>
#include <array>

#include "archives/bytes.h"
#include "archives/decoders/decoders.h"
#include "archives/formats/readers.h"
#include "foundation/text/unix_time.h"

namespace archives {
namespace {

constexpr std::string_view kMethods[] = {"-lh0-", "-lh1-", "-lh2-", "-lh3-", "-lh4-",
                                         "-lh5-", "-lzs-", "-lz5-", "-lz4-"};
constexpr int kLh0 = 0, kLh1 = 1, kLz5 = 7, kLz4 = 8, kUnknownMethod = 31;
constexpr std::size_t kShortestHeader = 22, kLongestBase = 257;

class Crc16Sink : public Sink {
 public:
  explicit Crc16Sink(Sink& next) : next_(next) {}
  Result Write(std::string_view bytes) override {
    static constexpr auto kTable = [] {
      std::array<std::uint16_t, 256> table{};
      for (unsigned byte = 0; byte < 256; ++byte) {
        table[byte] = byte;
        for (int bit = 0; bit < 8; ++bit) table[byte] = table[byte] >> 1 ^ (table[byte] & 1 ? 0xA001 : 0);
      }
      return table;
    }();
    std::uint16_t sum = crc;
    for (unsigned char byte : bytes) sum = kTable[(sum ^ byte) & 0xFF] ^ sum >> 8;
    crc = sum;
    return next_.Write(bytes);
  }
  std::uint16_t crc = 0;

 private:
  Sink& next_;
};

struct Header {
  ArchiveEntry entry;
  std::int64_t data = 0;
  bool hasCrc = true;
  std::string folder, name;
  int system = 0;  // a letter
};

// Levels 0 and 1. Answers the size of the first extended header.
std::size_t TakeOldBase(std::string_view base, Header& header) {
  const std::size_t length = U8(base, 21), rest = 22 + length;
  header.name = Slice(base, 22, length);
  std::ranges::replace(header.name, '\\', '/');
  header.hasCrc = base.size() >= rest + 2;
  header.entry.crc = U16(base, rest);
  header.system = U8(base, rest + 2);
  if (U8(base, 20) == 1) return base.size() >= rest + 5 ? U16(base, base.size() - 2) : 0;
  if (header.system == 'U') header.entry.SetMode(U16(base, rest + 8));
  return 0;
}

// Each ends with the size of the next one. Answers what lies behind the last; -1 for a broken chain.
std::int64_t TakeExtended(const File& file, std::int64_t position, std::size_t size, Header& header) {
  constexpr int kName = 1, kFolder = 2, kAttributes = 0x40, kMode = 0x50;
  while (size != 0) {
    const std::string bytes = BytesAt(file, position, size);
    if (size < 3 || bytes.size() < size) return -1;
    const std::string_view data = Slice(bytes, 1, size - 3);
    if (bytes[0] == kName) header.name = data;
    if (bytes[0] == kFolder) header.folder = data;
    if (bytes[0] == kAttributes) header.entry.attr = U8(data, 0);
    if (bytes[0] == kMode) header.entry.SetMode(U16(data, 0));
    position += size;
    size = U16(bytes, size - 2);
  }
  return position;
}

void TakeName(std::string_view method, Header& header) {
  ArchiveEntry& entry = header.entry;
  std::string path = header.folder;
  if (!path.empty() && !path.ends_with('\xFF')) path += '/';
  path += UpToNul(header.name);
  std::ranges::replace(path, '\xFF', '/');
  const std::size_t bar = path.find('|');
  if (entry.kind == EntryKind::SymbolicLink && bar != path.npos) {
    entry.link = path.substr(bar + 1);
    path.resize(bar);
  } else if (method == "-lhd-" || ((entry.attr & attr::kFolder) && entry.size == 0)) {
    entry.kind = EntryKind::Folder;
  }
  const bool fromUnix = header.system == 'U' || header.system == 'J';  // Java
  entry.SetName(path, fromUnix ? kHostUnix : kHostDos);
  const auto known = std::ranges::find(kMethods, method);
  entry.method = method == "-lhd-" ? kLh0 : known == std::end(kMethods) ? kUnknownMethod : known - kMethods;
}

Step ReadHeader(const File& file, std::int64_t position, Header& header) {
  const std::string bytes = BytesAt(file, position, kLongestBase);
  if (!LhaHeaderValid(bytes)) {
    const bool ends = bytes.empty() ? static_cast<std::uint64_t>(position) == file.Size() : bytes[0] == 0;
    return ends ? Step::Ended : Step::BrokeOff;
  }
  ArchiveEntry& entry = header.entry;
  entry = {.locator = position,
           .size = U32(bytes, 11),
           .packedSize = U32(bytes, 7),
           .time = U32(bytes, 15),
           .attr = U8(bytes, 19)};
  if (U8(bytes, 20) == 2) {
    entry.time = UnixToDosTime(U32(bytes, 15), false);
    entry.crc = U16(bytes, 21);
    header.system = U8(bytes, 23);
    header.data = position + U16(bytes, 0);
    const std::int64_t end = TakeExtended(file, position + 26, U16(bytes, 24), header);
    if (end < 0 || end > header.data) return Step::BrokeOff;
  } else {
    const std::string_view base = Slice(bytes, 0, U8(bytes, 0) + 2);
    const std::int64_t extended = position + base.size();
    header.data = TakeExtended(file, extended, TakeOldBase(base, header), header);
    entry.packedSize -= header.data - extended;
    if (header.data < 0 || entry.packedSize < 0) return Step::BrokeOff;
  }
  TakeName(Slice(bytes, 2, 5), header);
  return Step::Entry;
}

Result DecodeLhaMember(const ArchiveEntry& entry, Input& input, Sink& sink) {
  switch (entry.method) {
    case kLh0:
    case kLz4:
      return entry.packedSize == entry.size ? input.PassAll(sink) : Result::Damaged;
    case kLh1:
      return DecodeLh1(input, sink, entry.size);
    case kLz5:
      return DecodeLz5(input, sink, entry.size);
    default:
      return DecodeStaticLzh(input, sink, entry.size, LzhKind::Lha);
  }
}

class LhaArchive : public Archive {
 public:
  using Archive::Archive;
  bool SideBySide() const override { return true; }

 private:
  Step Read(ArchiveEntry& entry) override {
    Header header;
    const Step step = ReadHeader(source_.file, position_, header);
    position_ = header.data + header.entry.packedSize;
    entry = std::move(header.entry);
    return step;
  }

  Result Decode(const ArchiveEntry& entry, Sink& sink) override {
    Header header;
    if (ReadHeader(source_.file, entry.locator, header) != Step::Entry) return Result::Damaged;
    Input input(source_.file, header.data, entry.packedSize, sink);
    Crc16Sink summed(sink);
    const Result result = DecodeLhaMember(entry, input, summed);
    return result == Result::Ok && header.hasCrc && summed.crc != entry.crc ? Result::BadCrc : result;
  }

  std::int64_t position_ = source_.detected.offset;  // of the next header
};

}  // namespace

bool LhaHeaderValid(std::string_view bytes) {
  if (bytes.size() < kShortestHeader || bytes.substr(2, 2) != "-l" || bytes[6] != '-') return false;
  if (U8(bytes, 20) == 2) return U16(bytes, 0) >= kShortestHeader;
  const std::size_t size = U8(bytes, 0);
  if (size < kShortestHeader || bytes.size() < size + 2) return false;
  std::uint8_t sum = 0;
  for (char byte : bytes.substr(2, size)) sum += byte;
  return sum == U8(bytes, 1);
}

std::unique_ptr<Archive> ReadLha(ArchiveFile source) {
  return std::make_unique<LhaArchive>(std::move(source));
}

}  // namespace archives
