#include <charconv>

#include "archives/bytes.h"
#include "archives/decoders/decoders.h"
#include "archives/formats/readers.h"
#include "archives/formats/volumes.h"
#include "foundation/files/checksums.h"
#include "foundation/text_ids.h"
#include "foundation/texts.h"
#include "platform/ascii.h"

namespace archives {
namespace {

constexpr std::size_t kLongestHeader = 2600, kShortestHeader = 20;
constexpr int kGarbled = 1, kGoesOn = 4, kBeganEarlier = 8, kDualNames = 0x80;
constexpr int kFolderType = 3, kLabelType = 4, kChapterType = 5, kSpecialType = 6;
constexpr int kArjHostDos = 0, kArjHostUnix = 2, kArjHostWin32 = 10;

struct Header {
  std::string basic;      // from the mark on
  std::int64_t data = 0;  // behind the extended headers
  int Flags() const { return U8(basic, 8); }
  std::int64_t PackedSize() const { return U32(basic, 16); }
};

Step ReadHeader(const File& file, std::int64_t position, Header& header) {
  const std::string start = BytesAt(file, position, 4);
  if (start.size() < 4 || !start.starts_with(kArjMark)) return Step::BrokeOff;
  const std::size_t size = U16(start, 2);
  if (size == 0) return Step::Ended;
  header.basic = BytesAt(file, position, 4 + size + 4);
  if (!ArjHeaderValid(header.basic)) return Step::BrokeOff;
  header.basic.resize(4 + size);
  for (header.data = position + 4 + size + 4;;) {
    const std::string extended = BytesAt(file, header.data, 2);
    if (extended.size() < 2) return Step::BrokeOff;
    header.data += 2;
    if (U16(extended, 0) == 0) return Step::Entry;
    header.data += U16(extended, 0) + 4;
  }
}

// x.a03 is volume 3, x.arj volume 0.
int VolumeNumber(std::string_view path) {
  const std::string_view extension = ExtensionOf(path);
  std::uint16_t number = 0;
  if (!extension.empty() && LowerAscii(extension[0]) == 'a')
    std::from_chars(extension.begin() + 1, extension.end(), number);
  return number;
}

Result DecodePart(const File& file, const Header& header, Sink& sink) {
  if (header.Flags() & kGarbled) return Result::Encrypted;
  const int method = U8(header.basic, 9);
  if (!CanUnpackMethod(kArj, method)) return Result::Unsupported;
  const std::int64_t size = U32(header.basic, 20);
  Input input(file, header.data, header.PackedSize(), sink);
  CheckedSink checked(sink, size);
  const Result result = method == 0   ? input.PassAll(checked)
                        : method == 4 ? DecodeArjFastest(input, checked, size)
                                      : DecodeStaticLzh(input, checked, size, LzhKind::Arj);
  return checked.Verdict(result, U32(header.basic, 24));
}

class ArjArchive : public Archive {
 public:
  using Archive::Archive;
  bool SideBySide() const override { return !source_.detected.volume; }

 private:
  VolumeSet Volumes() {
    return {source_.file, source_.path, SideBySide() ? nullptr : source_.how.host, "ARJ"};
  }

  Step Read(ArchiveEntry& entry) override {
    if (!Volumes().At(0)) return Step::BrokeOff;
    Header header;
    if (position_ == 0) {
      if (ReadHeader(source_.file, source_.detected.offset, header) != Step::Entry) return Step::BrokeOff;
      dualNames_ = header.Flags() & kDualNames;
      position_ = header.data;
    }
    for (;;) {
      entry.locator = position_;
      if (const Step step = ReadHeader(source_.file, position_, header); step != Step::Entry) return step;
      position_ = header.data + header.PackedSize();
      const int type = U8(header.basic, 10);
      const bool continued = header.Flags() & kBeganEarlier;
      if (!continued && type != kLabelType && type != kChapterType) break;
    }
    Describe(header, entry);
    return Step::Entry;
  }

  void Describe(const Header& header, ArchiveEntry& entry) const {
    const std::string_view basic = header.basic, names = Slice(basic, 4 + U8(basic, 4));
    const std::string_view name = UpToNul(names), second = UpToNul(Slice(names, name.size() + 1));
    const int host = U8(basic, 7);
    entry.SetName(dualNames_ && !second.empty() ? second : name, host == kArjHostUnix ? kHostUnix : kHostDos);
    if (U8(basic, 10) == kFolderType) entry.kind = EntryKind::Folder;
    entry.size = U32(basic, 20);
    entry.packedSize = header.PackedSize();
    entry.time = U32(basic, 12);
    entry.crc = U32(basic, 24);
    entry.method = U8(basic, 9);
    entry.formatFlags = U8(basic, 10);
    entry.disk = VolumeNumber(source_.path);
    if (host == kArjHostDos || host == kArjHostWin32) entry.attr = U8(basic, 30);
    if (host == kArjHostUnix) {
      entry.SetUnixTime(U32(basic, 12));
      entry.mode = U16(basic, 30) & 0777;
    }
    if (header.Flags() & kGarbled) entry.flags |= flag::kEncrypted;
    if (header.Flags() & kGoesOn) entry.flags |= flag::kContinued;
    if (source_.detected.volume) entry.flags |= flag::kMultiVolume;
  }

  bool CanDecode(const ArchiveEntry& entry) const override {
    return Archive::CanDecode(entry) && entry.formatFlags != kSpecialType;
  }

  Result Decode(const ArchiveEntry& entry, Sink& sink) override {
    VolumeSet volumes = Volumes();
    if (!volumes.At(0)) return Result::CannotRead;
    Header header;
    if (ReadHeader(source_.file, entry.locator, header) != Step::Entry) return Result::Damaged;
    Result result = DecodePart(source_.file, header, sink);
    for (int number = entry.disk + 1; result == Result::Ok && (header.Flags() & kGoesOn); ++number) {
      const std::string extension = (number < 10 ? "a0" : number < 100 ? "a" : "") + std::to_string(number);
      if (!volumes.Add(WithExtension(volumes.LastPath(), extension),
                       FormatText(text::kInsertDiskNumber, number + 1)))
        return Result::CannotRead;
      const File& volume = *volumes.At(volumes.Last());
      const bool continues = ReadHeader(volume, 0, header) == Step::Entry &&
                             ReadHeader(volume, header.data, header) == Step::Entry &&
                             (header.Flags() & kBeganEarlier);
      ArchiveEntry part;
      if (continues) Describe(header, part);
      result = part.name == entry.name ? DecodePart(volume, header, sink) : Result::CannotRead;
    }
    return result;
  }

  std::int64_t position_ = 0;  // of the next header
  bool dualNames_ = false;
};

}  // namespace

bool ArjHeaderValid(std::string_view bytes) {
  const std::size_t size = U16(bytes, 2);
  return size >= kShortestHeader && size <= kLongestHeader && 4 + size + 4 <= bytes.size() &&
         Crc32(bytes.substr(4, size)) == U32(bytes, 4 + size);
}

std::unique_ptr<Archive> ReadArj(ArchiveFile source) {
  return std::make_unique<ArjArchive>(std::move(source));
}

}  // namespace archives
