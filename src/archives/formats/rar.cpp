// The listing is our own. libarchive decodes a member when it stands on its own; solid and encrypted ones go
// to unar, and so does what libarchive gives with a wrong checksum: it decodes some sound members wrongly.
#include <archive.h>

#include <algorithm>
#include <deque>

#include <utility>
#include "archives/bytes.h"
#include "archives/decoders/buffer.h"
#include "archives/formats/outside_reader.h"
#include "archives/formats/rar_headers.h"
#include "archives/formats/readers.h"
#include "archives/formats/volumes.h"
#include "foundation/text_ids.h"
#include "foundation/texts.h"

namespace archives {
namespace {

struct Range {
  std::size_t volume;
  std::int64_t begin, end;
};

// Gives libarchive an archive of one member, joined from ranges of the volumes. So neither its way of
// spelling names nor the order of the requests matters.
class LoneMember {
 public:
  LoneMember(const RarBlock& main, VolumeSet& volumes, std::deque<Range> ranges)
      : head_(std::string(kRarMark) + main.header), volumes_(volumes), ranges_(std::move(ranges)) {}

  Result Decode(std::int64_t size, CheckedSink& sink) {
    const std::unique_ptr<::archive, int (*)(::archive*)> reader(archive_read_new(), archive_read_free);
    archive_read_support_format_rar(reader.get());
    archive_entry* entry = nullptr;
    if (archive_read_open(reader.get(), this, nullptr, Feed, nullptr) != ARCHIVE_OK) return failure_;
    if (const int status = archive_read_next_header(reader.get(), &entry);
        status != ARCHIVE_OK && status != ARCHIVE_WARN)
      return failure_;
    const Buffer piece;
    while (sink.Count() < size) {
      const la_ssize_t count = archive_read_data(reader.get(), piece.Bytes(), Buffer::kPiece);
      if (count <= 0) return failure_;
      Result result = sink.Write({piece.Chars(), static_cast<std::size_t>(count)});
      if (result == Result::Ok) result = sink.Reached(sink.Count(), size);
      if (result != Result::Ok) return result;
    }
    return Result::Ok;
  }

 private:
  static la_ssize_t Feed(::archive*, void* self, const void** bytes) {
    auto& member = *static_cast<LoneMember*>(self);
    *bytes = member.buffer_.Bytes();
    return member.Fill();
  }

  la_ssize_t Fill() {
    std::size_t filled = head_.copy(buffer_.Chars(), Buffer::kPiece);
    head_.erase(0, filled);
    while (!ranges_.empty() && filled < Buffer::kPiece) {
      Range& range = ranges_.front();
      const std::size_t wanted = std::min<std::int64_t>(range.end - range.begin, Buffer::kPiece - filled);
      std::size_t done = 0;
      const File* file = volumes_.At(range.volume);
      if (!file || file->ReadAt(range.begin, buffer_.Chars() + filled, wanted, done) != 0 || done < wanted) {
        failure_ = Result::CannotRead;
        return -1;
      }
      filled += done;
      if ((range.begin += done) == range.end) ranges_.pop_front();
    }
    // libarchive reads a few bytes ahead.
    constexpr std::string_view kEndBlock{"\xC4\x3D\x7B\0\x40\7\0", 7};
    if (ranges_.empty() && !std::exchange(ended_, true))
      filled += kEndBlock.copy(buffer_.Chars() + filled, kEndBlock.size());
    return filled;
  }

  std::string head_;
  VolumeSet& volumes_;
  std::deque<Range> ranges_;
  Buffer buffer_;
  bool ended_ = false;
  Result failure_ = Result::Damaged;
};

ArchiveFile FromFirstVolume(ArchiveFile source) {
  const std::string first = source.how.wholeSet ? GetRarFirstVolume(source.path) : source.path;
  if (File file; first != source.path && file.Open(first, Access::Read) == 0) {
    source.file = std::move(file);
    source.path = first;
    source.detected.offset = DetectArchiveType(source.file, first).offset;
  }
  return source;
}

class RarArchive : public Archive {
 public:
  explicit RarArchive(ArchiveFile source) : Archive(FromFirstVolume(std::move(source))) {
    next_ = source_.detected.offset + kRarMark.size();
    opened_ = main_.Read(source_.file, next_) == Step::Entry && main_.type == RarBlock::kMain;
  }

  bool IsVolume() const override { return opened_ && (main_.flags & RarBlock::kVolume); }
  bool HeadersEncrypted() const override { return opened_ && (main_.flags & RarBlock::kHeadersEncrypted); }

 private:
  // Counted from the one that was opened. Null: it is missing.
  const File* VolumeAt(std::size_t index) {
    while (volumes_.Last() < index) {
      const std::string path = NextRarVolume(volumes_.LastPath());
      std::string prompt = LoadLangString(text::kInsertDiskNumber);
      const std::size_t number = std::min(prompt.find("%i"), prompt.find("%I"));
      prompt = number == prompt.npos ? "Next RAR file:" : prompt.replace(number, 2, RarVolumeLabel(path));
      if (!volumes_.Add(path, prompt)) return nullptr;
    }
    return volumes_.At(index);
  }

  Step Read(ArchiveEntry& entry) override {
    if (!opened_) return Step::BrokeOff;
    if (HeadersEncrypted()) return ReadUnlocked(entry);
    for (RarBlock block;;) {
      const File* file = VolumeAt(volume_);
      const Step step = file ? block.Read(*file, next_) : Step::BrokeOff;
      if (step == Step::BrokeOff) return step;
      if (step == Step::Ended || block.type == RarBlock::kEnd) {
        goesOn_ |= step == Step::Entry && (block.flags & RarBlock::kNextVolume);
        if (!std::exchange(goesOn_, false) || !source_.how.wholeSet) return Step::Ended;
        ++volume_;
        next_ = kRarMark.size();
        continue;
      }
      next_ = block.End();
      if (block.type != RarBlock::kFile) continue;
      goesOn_ = block.flags & RarBlock::kGoesOn;
      if (block.flags & RarBlock::kBeganEarlier) continue;
      block.Describe(entry);
      entry.disk = volume_;
      if (IsVolume()) entry.flags |= flag::kMultiVolume;
      return Step::Entry;
    }
  }

  // With encrypted headers the entries are what unar has written.
  Step ReadUnlocked(ArchiveEntry& entry) {
    if (password_.empty()) return Step::BrokeOff;
    if (!unlocked_) {
      Progress* progress = source_.how.progress;
      if (RunUnar(false, [&] { return !progress || progress->GoOn(); }) != Result::Ok) return Step::BrokeOff;
      unlocked_ = unar_.Written();
      if (unlocked_->empty()) return Step::BrokeOff;
      std::ranges::reverse(*unlocked_);
    }
    if (unlocked_->empty()) return Step::Ended;
    entry = std::move(unlocked_->back());
    unlocked_->pop_back();
    return Step::Entry;
  }

  Result RunUnar(bool oemNames, const std::function<bool()>& goOn) {
    return unar_.Run(GetRarFirstVolume(source_.path), password_, oemNames, goOn);
  }

  bool NeedsUnar(const ArchiveEntry& entry) const {
    return (entry.flags & flag::kEncrypted) || ((main_.flags & RarBlock::kSolid) && entry.method != 0);
  }
  bool CanDecode(const ArchiveEntry& entry) const override { return hasUnar_ || !NeedsUnar(entry); }

  // The member's blocks in this volume and the following ones. `block` is then the last, which has the CRC.
  Result FindParts(const ArchiveEntry& entry, RarBlock& block, std::deque<Range>& parts) {
    std::int64_t at = entry.locator;
    for (std::size_t index = entry.disk;; ++index, at = kRarMark.size()) {
      const File* file = VolumeAt(index);
      if (!file) return Result::CannotRead;
      do {
        if (block.Read(*file, at) != Step::Entry) return Result::Damaged;
        at = block.End();
      } while (block.type != RarBlock::kFile);
      if (!parts.empty() && !(block.flags & RarBlock::kBeganEarlier)) return Result::CannotRead;
      parts.push_back({index, block.position, block.End()});
      if (!(block.flags & RarBlock::kGoesOn)) return Result::Ok;
    }
  }

  Result Decode(const ArchiveEntry& entry, Sink& sink) override {
    if (HeadersEncrypted()) return unar_.Pass(entry, sink);
    RarBlock last;
    std::deque<Range> parts;
    if (const Result result = FindParts(entry, last, parts); result != Result::Ok) return result;
    if (NeedsUnar(entry)) return DecodeByUnar(entry, last, sink);
    // libarchive gives no data for a link, but here the text of the link is the data.
    if (entry.kind == EntryKind::SymbolicLink && entry.method == 0 && parts.size() == 1) {
      CheckedSink checked(sink, entry.size);
      return checked.Verdict(PassRange(*VolumeAt(entry.disk), last.Data(), last.dataSize, checked),
                             last.Crc());
    }
    const Result result = DecodeAlone(entry, last, parts, sink);
    const bool isWrong = result == Result::BadCrc || result == Result::Damaged;
    if (!isWrong || entry.method == 0 || !hasUnar_) return result;
    (void)sink.StartAnew();
    const Result again = DecodeByUnar(entry, last, sink);
    return again == Result::Ok || again == Result::Aborted || again == Result::CannotWrite ? again : result;
  }

  Result DecodeAlone(const ArchiveEntry& entry, const RarBlock& last, const std::deque<Range>& parts,
                     Sink& sink) {
    const auto decode = [&](Sink& to) {
      CheckedSink checked(to, entry.size);
      return checked.Verdict(LoneMember(main_, volumes_, parts).Decode(entry.size, checked), last.Crc());
    };
    if (entry.method == 0 || !hasUnar_ || sink.StartAnew()) return decode(sink);
    WatchedOnly trial(sink);
    const Result result = decode(trial);
    return result == Result::Ok ? decode(sink) : result;
  }

  Result DecodeByUnar(const ArchiveEntry& entry, const RarBlock& last, Sink& sink) {
    const Result run = RunUnar(!last.FromUnix(), [&] { return sink.Seeking() == Result::Ok; });
    return run == Result::Ok || run == Result::Damaged ? unar_.PassChecked(entry, last.Crc(), sink) : run;
  }

  // Lets the sink see how far the decoder is, and stop it, but gives it no data.
  class WatchedOnly : public Sink {
   public:
    explicit WatchedOnly(Sink& watcher) : watcher_(watcher) {}
    Result Reached(std::int64_t done, std::int64_t whole) override { return watcher_.Reached(done, whole); }

   private:
    Sink& watcher_;
  };

  RarBlock main_;
  bool opened_ = false;
  VolumeSet volumes_{source_.file, source_.path, source_.how.host, "UnRAR"};
  std::size_t volume_ = 0;  // the cursor: this volume, that position
  std::int64_t next_ = 0;
  bool goesOn_ = false;
  const bool hasUnar_ = Unar::Installed();
  Unar unar_;
  std::optional<std::vector<ArchiveEntry>> unlocked_;  // the last one first
};

}  // namespace

std::unique_ptr<Archive> ReadRar(ArchiveFile source) {
  return std::make_unique<RarArchive>(std::move(source));
}

}  // namespace archives
