#include "archives/bytes.h"
#include "archives/formats/outside_reader.h"
#include "archives/formats/readers.h"
#include "foundation/files/checksums.h"

namespace archives {
namespace {

constexpr int kFileHeader = 1;
constexpr std::uint16_t kHasData = 1, kBeganEarlier = 0x1000, kGoesOn = 0x2000, kPassword = 0x4000;
constexpr int kStored = 0, kFirstAce2Technique = 2;

// ACE stores a CRC-32 without its final inversion.
std::uint32_t AceCrc(std::uint32_t crc32) {
  return ~crc32;
}

class AceArchive : public Archive {
 public:
  using Archive::Archive;

 private:
  Step Read(ArchiveEntry& entry) override {
    for (;;) {
      if (static_cast<std::uint64_t>(position_) == source_.file.Size()) return Step::Ended;
      const std::size_t size = 4 + U16(BytesAt(source_.file, position_, 4), 2);
      const std::string header = BytesAt(source_.file, position_, size);
      if (size < 7 || header.size() < size || U16(header, 0) != (AceCrc(Crc32(Slice(header, 4))) & 0xFFFF))
        return Step::BrokeOff;
      const bool file = U8(header, 4) == kFileHeader;
      entry.locator = position_;
      position_ += size + (file || (U16(header, 5) & kHasData) ? U32(header, 7) : 0);
      if (!file) continue;
      Describe(header, entry);
      return Step::Entry;
    }
  }

  static void Describe(std::string_view header, ArchiveEntry& entry) {
    const std::uint16_t flags = U16(header, 5);
    entry.SetName(Slice(header, 35, U16(header, 33)), kHostDos);
    entry.packedSize = U32(header, 7);
    entry.size = U32(header, 11);
    entry.time = U32(header, 15);
    entry.attr = U8(header, 19);
    entry.crc = AceCrc(U32(header, 23));
    entry.formatFlags = U8(header, 27);
    entry.method = U8(header, 28);
    if (entry.attr & attr::kFolder) entry.kind = EntryKind::Folder;
    if (flags & kPassword) entry.flags |= flag::kEncrypted;
    if (flags & (kBeganEarlier | kGoesOn)) entry.flags |= flag::kMultiVolume;
    if (flags & kGoesOn) entry.flags |= flag::kContinued;
  }

  static bool IsPlain(const ArchiveEntry& entry) {
    return entry.formatFlags == kStored && !(entry.flags & flag::kEncrypted);
  }

  bool CanDecode(const ArchiveEntry& entry) const override {
    if (entry.flags & flag::kMultiVolume) return false;
    return IsPlain(entry) || (hasUnar_ && entry.formatFlags < kFirstAce2Technique);
  }

  Result Decode(const ArchiveEntry& entry, Sink& sink) override {
    if (IsPlain(entry)) {
      CheckedSink checked(sink, entry.size);
      const std::int64_t data = entry.locator + 4 + U16(BytesAt(source_.file, entry.locator, 4), 2);
      return checked.Verdict(PassRange(source_.file, data, entry.packedSize, checked), entry.crc);
    }
    const Result run = unar_.Run(source_.path, password_, true, [&] { return sink.Seeking() == Result::Ok; });
    return run == Result::Ok || run == Result::Damaged ? unar_.PassChecked(entry, entry.crc, sink) : run;
  }

  std::int64_t position_ = source_.detected.offset;  // of the next header
  const bool hasUnar_ = Unar::Installed();
  Unar unar_;
};

}  // namespace

std::unique_ptr<Archive> ReadAce(ArchiveFile source) {
  return std::make_unique<AceArchive>(std::move(source));
}

}  // namespace archives
