#include <algorithm>
#include <optional>
#include <vector>

#include "archives/bytes.h"
#include "archives/decoders/decoders.h"
#include "archives/formats/readers.h"
#include "archives/password_spellings.h"
#include "archives/zip/zip_cipher.h"
#include "archives/zip/zip_directory.h"
#include "foundation/settings.h"
#include "foundation/text_ids.h"
#include "foundation/texts.h"

namespace archives {
namespace {

Result DecodeZipMember(const ArchiveEntry& entry, Input& input, Sink& sink) {
  constexpr std::uint16_t kBigWindow = 2, kLiteralTree = 4;
  if (entry.size == 0 && entry.packedSize == 0) return Result::Ok;
  switch (entry.method) {
    case 0:
      return input.PassAll(sink);
    case 1:
      return Unshrink(input, sink, entry.size);
    case 6:
      return Explode(input, sink, entry.size, entry.formatFlags & kBigWindow,
                     entry.formatFlags & kLiteralTree);
    case 8:
    case 9:
      return Inflate(input, sink, entry.method == 9);
    default:
      return Unreduce(input, sink, entry.size, entry.method - 1);
  }
}

// The keys behind the header, when its check byte takes the password.
std::optional<ZipCipher> Unlock(std::string header, const ArchiveEntry& entry, std::string_view password) {
  ZipCipher cipher(password);
  cipher.Decrypt(header);
  const auto check = static_cast<std::uint8_t>(header.back());
  const bool byTime = (entry.formatFlags & kZipHasDescriptor) && check == entry.formatFlags >> kZipCheckShift;
  if (check == entry.crc >> 24 || byTime) return cipher;
  return std::nullopt;
}

// Keeps nothing, while it is tried whether a password is the right one. It can be cancelled.
class Trial : public Sink {
 public:
  explicit Trial(Sink& sink) : sink_(sink) {}
  Result Reached(std::int64_t /*done*/, std::int64_t /*whole*/) override { return sink_.Reached(0, 1); }

 private:
  Sink& sink_;
};

// The entries of an archive that has lost its directory, by their local headers.
class LocalHeaderWalk {
 public:
  explicit LocalHeaderWalk(const File& file) : file_(file) {
    if (BytesAt(file, 0, 4) == kZipDescriptorMark) position_ = 4;
  }

  Step Next(ArchiveEntry& entry) {
    const std::string header = BytesAt(file_, position_, kZipLocalSize);
    if (header.size() < kZipLocalSize || !header.starts_with(kZipLocalMark)) return Step::BrokeOff;
    entry = {.locator = position_,
             .size = U32(header, 22),
             .packedSize = U32(header, 18),
             .time = U32(header, 10),
             .crc = U32(header, 14),
             .flags = U16(header, 6) & kZipEncrypted ? flag::kEncrypted : 0,
             .method = U16(header, 8),
             .formatFlags = ZipFlags(header, 6)};
    entry.SetName(BytesAt(file_, position_ + kZipLocalSize, U16(header, 26)), kHostDos,
                  entry.formatFlags & kZipUtf8);
    const std::int64_t data = position_ + kZipLocalSize + U16(header, 26) + U16(header, 28);
    position_ = entry.formatFlags & kZipHasDescriptor ? FindDescriptor(data, entry) : data + entry.packedSize;
    return Step::Entry;
  }

 private:
  // The first one that tells its own distance from the data. Answers what lies behind it.
  std::int64_t FindDescriptor(std::int64_t data, ArchiveEntry& entry) const {
    constexpr std::int64_t kStep = 1 << 14, kShort = 16, kLong = 24;
    const auto size = static_cast<std::int64_t>(file_.Size());
    for (std::int64_t block = data; block < size; block += kStep) {
      const std::string bytes = BytesAt(file_, block, kStep + kLong);
      for (auto at = bytes.find(kZipDescriptorMark); at < kStep;
           at = bytes.find(kZipDescriptorMark, at + 1)) {
        const std::int64_t packed = block + at - data;
        if (U32(bytes, at + 8) != packed) continue;
        const bool wide = !Slice(bytes, at + kShort).starts_with("PK") && U32(bytes, at + 12) == 0;
        entry.crc = U32(bytes, at + 4);
        entry.packedSize = packed;
        entry.size = U32(bytes, at + (wide ? 16 : 12));
        return block + at + (wide ? kLong : kShort);
      }
    }
    entry.size = kSizeUnknown;
    entry.packedSize = size + 1 - data;  // it is cut off
    return size;
  }

  const File& file_;
  std::int64_t position_ = 0;
};

class ZipArchive : public Archive {
 public:
  explicit ZipArchive(ArchiveFile source)
      : Archive(std::move(source)), volumes_(source_.file, source_.path, source_.how.host) {
    // A disk from the middle of a set is known by its name alone.
    if (!source_.detected.volume && BytesAt(source_.file, 0, 4) == kZipLocalMark) return;
    std::optional<ZipEnd> end = FindZipEnd(source_.file);
    while (!end && AskForLastDisk()) end = FindZipEnd(source_.file);
    if (!end) return;
    volumes_.SetLastDisk(end->disk);
    source_.detected.volume = end->disk != 0;
  }

  bool SideBySide() const override { return !source_.detected.volume; }

 private:
  bool AskForLastDisk() {
    if (!volumes_.MayChangeDisks()) return false;
    (void)source_.file.Close();  // so that the medium can be changed
    const BoxText box{LoadLangString(text::kInsertLastDisk), "Unzip", BoxButtons::OkCancel, BoxIcon::Warning};
    return source_.how.host->Box(box) == kOk && source_.file.Open(source_.path, Access::Read) == 0;
  }

  Step Read(ArchiveEntry& entry) override {
    if (!opened_) {
      opened_ = directory_.Read(volumes_);
      if (opened_ == Result::Damaged && CurrentSettings()->openPartial) partial_.emplace(source_.file);
    }
    if (partial_) return partial_->Next(entry);
    if (opened_ != Result::Ok) return Step::BrokeOff;
    const Step step = directory_.Next(record_);
    entry = std::move(record_.entry);
    return step;
  }

  Result Decode(const ArchiveEntry& entry, Sink& sink) override {
    ZipPosition at;
    if (const Result result = FindZipData(volumes_, entry, at); result != Result::Ok) return result;
    if (!(entry.flags & flag::kEncrypted)) return DecodeData(entry, at, std::nullopt, sink);

    std::vector<ZipCipher> fitting;
    if (const Result result = ReadCipherHeader(at, entry, fitting); result != Result::Ok) return result;
    const auto isRight = [&](const ZipCipher& keys) {
      Trial trial(sink);
      return DecodeData(entry, at, keys, trial) == Result::Ok;
    };
    auto keys = fitting.begin();
    if (fitting.size() > 1) keys = std::ranges::find_if(fitting, isRight);
    return DecodeData(entry, at, keys == fitting.end() ? fitting.front() : *keys, sink);
  }

  Result DecodeData(const ArchiveEntry& entry, ZipPosition at, std::optional<ZipCipher> cipher, Sink& sink) {
    const auto read = [&](char* to, std::size_t count, std::size_t& done) {
      const Result result = volumes_.Read(at, to, count, done);
      if (cipher) cipher->Decrypt({to, done});
      return result;
    };
    Input input(std::ref(read), entry.packedSize - (cipher ? ZipCipher::kHeaderSize : 0), sink);
    CheckedSink checked(sink, entry.size);
    return checked.Verdict(DecodeZipMember(entry, input, checked), entry.crc);
  }

  // The header tells a wrong password by one byte, which fits by chance once in 256 entries. So several
  // spellings may fit; only the checksum of the data tells the right one.
  Result ReadCipherHeader(ZipPosition& at, const ArchiveEntry& entry, std::vector<ZipCipher>& fitting) {
    std::string header(ZipCipher::kHeaderSize, '\0');
    std::size_t done = 0;
    if (volumes_.Read(at, header.data(), header.size(), done) != Result::Ok || done < header.size())
      return Result::CannotRead;
    for (const std::string& spelling : PasswordSpellings(password_))
      if (const auto cipher = Unlock(header, entry, spelling)) fitting.push_back(*cipher);
    return fitting.empty() ? Result::Encrypted : Result::Ok;
  }

  ZipVolumes volumes_;
  ZipDirectory directory_;
  ZipRecord record_;
  std::optional<Result> opened_;
  std::optional<LocalHeaderWalk> partial_;
};

}  // namespace

std::unique_ptr<Archive> ReadZip(ArchiveFile source) {
  return std::make_unique<ZipArchive>(std::move(source));
}

}  // namespace archives
