#include "archives/zip/zip_writer.h"

#include <algorithm>
#include <deque>
#include <memory>
#include <optional>

#include "archives/archive.h"
#include "archives/bytes.h"
#include "archives/pack/archive_writer.h"
#include "archives/pack/deflate.h"
#include "archives/password_spellings.h"
#include "archives/zip/zip_cipher.h"
#include "archives/zip/zip_records.h"
#include "archives/zip/zip_spanning.h"
#include "archives/zip/zip_verifying.h"
#include "foundation/files/checksums.h"
#include "foundation/files/look_up.h"
#include "foundation/settings.h"
#include "foundation/text/path_text.h"
#include "foundation/text/program_variables.h"
#include "foundation/text_ids.h"
#include "foundation/texts.h"
#include "platform/files/contents.h"
#include "platform/files/file.h"

namespace archives {
namespace {

using namespace zip_field;
constexpr char kStubName[] = "sfxhead.sfx";
constexpr std::uint16_t kVersion = 20, kStored = 0, kDeflated = 8, kBestEffortFlag = 2;
// Files up to this size are read and compressed in one piece, larger ones in blocks.
constexpr std::uint64_t kWholeFile = 2 << 20;
constexpr std::int64_t kBytesAhead = 64 << 20;
constexpr std::size_t kFilesAhead = 1024;

struct PackedData {
  std::string bytes;
  std::uint32_t crc = 0;
  std::uint64_t size = 0;
};

// The header's own time is even, and that of this place. Nothing for a year that does not fit.
std::string UnixTimeField(FileTime time) {
  constexpr std::uint16_t kSize = 5;
  const std::int64_t seconds = time / 1'000'000'000;
  const auto stored = static_cast<std::int32_t>(seconds);
  if (stored != seconds) return {};
  return BytesOf(kUnixTimeBlock) + BytesOf(kSize) + kZipHasModified + BytesOf(stored);
}

// Nothing when it cannot be read, or is no longer as large as it was.
std::optional<PackedData> PackWhole(const File& file, int level) {
  std::string bytes(file.OpenedSize() + 1, '\0');
  std::size_t done = 0;
  if (file.ReadAt(0, bytes.data(), bytes.size(), done) || done != file.OpenedSize()) return std::nullopt;
  bytes.pop_back();
  const std::uint32_t crc = Crc32(bytes);
  std::optional<std::string> packed = level ? DeflateWhole(bytes, level) : std::move(bytes);
  return packed ? std::optional(PackedData{std::move(*packed), crc, done}) : std::nullopt;
}

// Helpers pack small files before their turn. They ask nothing: what fails here is left to the writer.
class PackAhead {
 public:
  struct Packed {
    Entry entry;
    std::optional<PackedData> data;
  };

  PackAhead(std::span<const ListItem> items, int level, ThreadPool& pool)
      : items_(items), level_(level), pool_(pool) {}

  // For each item with a source, in their order.
  Packed Take(const ListItem& item) {
    Fill();
    if (jobs_.empty() || jobs_.front().item != &item) return {};
    const Job job = std::move(jobs_.front());
    jobs_.pop_front();
    bytes_ -= item.source->Size();
    pool_.Await(job.ticket);
    return std::move(*job.packed);
  }

 private:
  struct Job {
    const ListItem* item;
    std::shared_ptr<Packed> packed;
    ThreadPool::Ticket ticket;
  };

  void Fill() {
    for (; next_ < items_.size() && bytes_ < kBytesAhead && jobs_.size() < kFilesAhead; ++next_) {
      const Source* source = items_[next_].source;
      if (!source || !source->entry.IsPlainFile() || source->entry.size > kWholeFile) continue;
      const auto packed = std::make_shared<Packed>(Packed{.entry = source->entry});
      const auto pack = [packed, source, level = level_] {
        File file;
        if (source->Open(file, packed->entry) == 0 && packed->entry.size <= kWholeFile)
          packed->data = PackWhole(file, level);
      };
      bytes_ += source->Size();
      jobs_.push_back({&items_[next_], packed, pool_.Add(pack)});
    }
  }

  const std::span<const ListItem> items_;
  const int level_;
  ThreadPool& pool_;
  std::size_t next_ = 0;
  std::int64_t bytes_ = 0;
  std::deque<Job> jobs_;
};

// The data of one entry, behind the encryption header when there is a password.
class DataOutput : public PackOutput {
 public:
  DataOutput(PackOutput& to, const std::string& password, std::uint32_t crc) : to_(to) {
    if (!password.empty()) encrypted_ = cipher_.emplace(password).MakeHeader(crc >> 16);
  }
  PackError Write(std::string_view bytes) override {
    if (!cipher_) return to_.Write(bytes);
    encrypted_ += bytes;
    cipher_->Encrypt(std::span(encrypted_).last(bytes.size()));
    return Finish();
  }
  PackError Finish() override { return to_.Write(std::exchange(encrypted_, {})); }

 private:
  PackOutput& to_;
  std::optional<ZipCipher> cipher_;
  std::string encrypted_;
};

// The password in the bytes that the archive's entries are encrypted with, where it opens them: other
// programs know only one spelling for an archive.
std::string SpelledAsIn(const std::string& path, const std::string& password) {
  std::vector<std::string> spellings = PasswordSpellings(password);
  if (spellings.size() == 1) return password;
  const std::unique_ptr<Archive> archive = OpenArchive(path, {.type = kZip});
  std::optional<ArchiveEntry> smallest;
  for (ArchiveEntry entry; archive && archive->Next(entry) == Step::Entry;)
    if ((entry.flags & flag::kEncrypted) && entry.size > 0 && (!smallest || entry.size < smallest->size))
      smallest = entry;
  // UTF-8 comes last, as the reader tries the others by itself then.
  for (; smallest && spellings.size() > 1; spellings.pop_back()) {
    archive->SetPassword(spellings.back());
    Sink nothing;
    if (archive->Extract(*smallest, nothing) == Result::Ok) return spellings.back();
  }
  return password;
}

class ZipWriter : public ArchiveWriter {
 public:
  ZipWriter(const PackRequest& request, Operation& operation, bool spanning)
      : ArchiveWriter(request, operation), spanning_(spanning) {}

 private:
  PackError ReadOld(File& old) override {
    if (old.OpenedSize() == 0) return pack::kCannotReadOld;
    ZipVolumes volumes(old);
    if (directory_.Read(volumes) != Result::Ok || directory_.IsVolume()) return pack::kOldDamaged;
    ZipRecord record;
    Step step;
    while ((step = directory_.Next(record)) == Step::Entry) {
      list_.AddOld(record.entry, old_.size());
      old_.push_back({record.header, record.name, record.extra, record.comment, record.entry.locator,
                      record.entry.packedSize});
      oldStarts_.push_back(record.entry.locator);
    }
    oldStarts_.push_back(directory_.Begin());
    std::ranges::sort(oldStarts_);
    return step == Step::Ended && oldStarts_[0] >= 0 ? 0 : pack::kOldDamaged;
  }

  bool Compresses() const override { return true; }

  PackError Write() override {
    operation_.progress->Action("ZIP:");
    if (PackError error = transaction_.CreateNew(spanning_)) return error;
    if (transaction_.Old()) password_ = SpelledAsIn(request_.archive, password_);
    if (!spanning_)
      if (PackError error = WritePrefix()) return error;
    PackAhead ahead(list_.Items(), level_, pool_);
    for (ListItem& item : list_.Items()) {
      if (item.removed) continue;
      const PackError error = item.source ? WriteSource(item, ahead.Take(item)) : pack::kSkipped;
      if (error != 0 && error != pack::kSkipped) return error;
      if (error == pack::kSkipped && item.old >= 0)
        if (PackError failure = CopyOld(item)) return failure;
    }
    dataEnd_ = output_.Position();
    const auto put = [this](const auto& make) { return output_.Write(make(Here())); };
    if (PackError error = WriteZipDirectory(members_, directory_.Comment(), put)) return error;
    return output_.Finish();
  }

  PackError Verify() override {
    if (!verifies_) return 0;
    return VerifyZipArchive(transaction_.NewPath(), newFiles_, request_.password, *operation_.progress);
  }

  PackError Commit(std::optional<FileTime> time) override {
    if (!spanning_) return ArchiveWriter::Commit(time);
    operation_.progress->Action("ZIP:");
    ZipSpanner spanner(request_.archive, operation_);
    if (PackError error = spanner.Write(transaction_.New(), std::move(members_), dataEnd_)) return error;
    return verifies_ ? spanner.Verify() : 0;
  }

  PlacedArchive Placed() const override {
    return spanning_ ? PlacedArchive(request_.archive) : ArchiveWriter::Placed();
  }

  ZipPosition Here() const { return {0, static_cast<std::int64_t>(output_.Position())}; }

  // What stood in front of the old entries stays, but for the mark of an archive that was meant to be split.
  PackError WritePrefix() {
    if (File* old = transaction_.Old()) {
      const std::string mark = BytesAt(*old, 0, 4);
      const bool onlyMark = oldStarts_[0] == 4 && (mark == kZipDescriptorMark || mark == "PK00");
      if (oldStarts_[0] > 0 && !onlyMark) return output_.Copy(*old, 0, oldStarts_[0]);
    }
    if (!HasExt(request_.archive, "exe")) return 0;
    std::string stub;
    if (ReadContents(GetProgramDir() + kStubName, stub) != 0)
      return Refuse(operation_.host, LoadLangString(text::kFileNotFound), kStubName), 0;
    transaction_.MakeExecutable();
    return output_.Write(stub);
  }

  // Old entries

  struct OldEntry {
    std::string_view header, name, extra, comment;
    std::int64_t locator, packedSize;
  };

  PackError CopyOld(const ListItem& item) {
    const OldEntry& old = old_[item.old];
    File& file = *transaction_.Old();
    std::string local = BytesAt(file, old.locator, kZipLocalSize);
    if (local.size() < kZipLocalSize || !local.starts_with(kZipLocalMark)) return pack::kOldDamaged;
    const std::int64_t extraAt = old.locator + kZipLocalSize + U16(local, kNameLength - kLocalShift);
    const std::int64_t dataAt = extraAt + U16(local, kExtraLength - kLocalShift);
    if (old.packedSize < 0 || old.packedSize > directory_.Begin() - dataAt) return pack::kOldDamaged;
    const auto localExtra = [&] { return BytesAt(file, extraAt, dataAt - extraAt); };
    std::int64_t end = dataAt + old.packedSize;
    if (U16(local, kFlags - kLocalShift) & kZipHasDescriptor) end += DescriptorSize(old, end, localExtra());

    ZipMember& member =
        members_.emplace_back(ZipMember{std::string(old.header), std::string(old.name),
                                        std::string(old.extra), std::string(old.comment), Here()});
    if (item.newName.empty()) return output_.Copy(file, old.locator, end - old.locator);
    member.SetName(item.newName + (item.folder ? "\\" : ""));
    if (member.name.size() > kZipLongestField) return pack::kDoesNotFit;
    member.extra = WithoutExtraBlock(member.extra, kUnicodeNameBlock);
    const std::string extra = WithoutExtraBlock(localExtra(), kUnicodeNameBlock);
    const std::uint16_t flags =
        (U16(local, kFlags - kLocalShift) & ~kZipUtf8) | (U16(member.header, kFlags) & kZipUtf8);
    local.replace(kFlags - kLocalShift, 2, BytesOf(flags));
    local.replace(kNameLength - kLocalShift, 4,
                  BytesOf<std::uint16_t>(member.name.size()) + BytesOf<std::uint16_t>(extra.size()));
    if (PackError error = output_.Write(local + member.name + extra)) return error;
    return output_.Copy(file, dataAt, end - dataAt);
  }

  // Its mark is optional, and its sizes have 4 or 8 bytes. Mostly the room up to the next entry tells.
  std::int64_t DescriptorSize(const OldEntry& old, std::int64_t at, std::string_view localExtra) {
    const std::int64_t room = *std::ranges::lower_bound(oldStarts_, at) - at;
    if (room <= 24) return room;
    const bool wide = FindExtraBlock(localExtra, kZip64Block) || U32(old.header, kSize) == 0xFFFFFFFF ||
                      U32(old.header, kPackedSize) == 0xFFFFFFFF;
    return (BytesAt(*transaction_.Old(), at, 4) == kZipDescriptorMark ? 4 : 0) + (wide ? 20 : 12);
  }

  // New entries

  PackError WriteSource(ListItem& item, PackAhead::Packed ahead) {
    if (PackError error = output_.CopyWaitingRange()) return error;
    Source& source = *item.source;
    File file;
    if (ahead.data) {
      source.entry = std::move(ahead.entry);
      ShowSource(source);
      if (PackError error = meter_.Begin(source.Size())) return error;
    } else if (PackError error = BeginSource(item, file)) {
      return error;
    }
    std::optional<PackedData> data = std::move(ahead.data);
    if (!source.entry.IsPlainFile()) data = PackedData{source.link, Crc32(source.link), source.link.size()};
    if (!data && source.entry.size <= kWholeFile) data = PackWhole(file, level_);

    ZipMember member = MemberFor(item);
    if (member.name.size() > kZipLongestField) return pack::kDoesNotFit;
    if (PackError error = data ? WriteWhole(member, *data) : WriteInBlocks(member, file)) return error;
    if (!source.IsFolder()) newFiles_.insert(member.place.offset);
    members_.push_back(std::move(member));
    source.packed = true;
    return 0;
  }

  ZipMember MemberFor(const ListItem& item) const {
    const Source& source = *item.source;
    ZipMember member{.header = std::string(kZipCentralMark), .place = Here()};
    member.header.resize(kZipCentralSize);
    member.Set16(kMadeBy, kHostUnix << 8 | kVersion);
    member.Set16(kNeeded, kVersion);
    member.Set16(kFlags,
                 kBestEffortFlag | (request_.password.empty() || source.IsFolder() ? 0 : kZipEncrypted));
    member.Set16(kMethod, level_ > 0 && source.entry.IsPlainFile() ? kDeflated : kStored);
    member.Set32(kTime, FileTimeToPacked(source.entry.modified));
    member.Set32(kExternal, source.Mode() << 16 | (source.entry.OwnAttributes() & 0x3F) | attr::kArchive);
    member.SetName(source.name + (source.IsFolder() ? "\\" : ""));
    if (item.old >= 0) TakeOver(old_[item.old], item.keepsName, member);
    member.extra += UnixTimeField(source.entry.modified);
    member.localSize = kZipLocalSize + member.name.size() + member.extra.size();
    return member;
  }

  static void TakeOver(const OldEntry& old, bool nameAndMode, ZipMember& member) {
    member.comment = old.comment;
    member.Set16(kInternal, U16(old.header, kInternal));
    if (!nameAndMode) return;
    member.name = old.name;
    member.Set16(kFlags, (U16(member.header, kFlags) & ~kZipUtf8) | (U16(old.header, kFlags) & kZipUtf8));
    member.Set16(kMadeBy, U16(old.header, kMadeBy));
    member.Set32(kExternal, U32(old.header, kExternal));
    if (const auto block = FindExtraBlock(old.extra, kUnicodeNameBlock))
      member.extra = BytesOf(kUnicodeNameBlock) + BytesOf<std::uint16_t>(block->size()) + std::string(*block);
  }

  static void SetSums(ZipMember& member, std::uint32_t crc, std::uint64_t packedSize, std::uint64_t size) {
    member.Set32(kCrc, crc);
    member.Set32(kPackedSize, packedSize);
    member.Set32(kSize, size);
  }

  PackError WriteWhole(ZipMember& member, const PackedData& data) {
    const bool encrypted = U16(member.header, kFlags) & kZipEncrypted;
    SetSums(member, data.crc, data.bytes.size() + (encrypted ? ZipCipher::kHeaderSize : 0), data.size);
    if (PackError error = output_.Write(member.LocalHeader())) return error;
    if (!encrypted) return output_.Write(data.bytes);
    return DataOutput(output_, password_, data.crc).Write(data.bytes);
  }

  // Encryption needs the CRC first, so such a file is read twice. The header is written again at the end.
  PackError WriteInBlocks(ZipMember& member, const File& file) {
    std::uint32_t announced = 0, crc = 0;
    std::uint64_t size = 0;
    const bool encrypted = !request_.password.empty();
    const auto sum = [&](std::string_view piece) { return announced = Crc32(piece, announced), 0; };
    if (PackError error = encrypted ? ReadSource(file, kFileSizeLimit, meter_, sum) : 0) return error;
    if (PackError error = output_.Write(member.LocalHeader())) return error;

    DataOutput data(output_, password_, announced);
    DeflateStream deflated(level_, pool_, data);
    PackOutput& to = level_ > 0 ? static_cast<PackOutput&>(deflated) : data;
    const auto take = [&](std::string_view piece) {
      crc = Crc32(piece, crc);
      size += piece.size();
      return to.Write(piece);
    };
    if (PackError error = ReadSource(file, kFileSizeLimit, meter_, take)) return error;
    if (size >= kFileSizeLimit) return pack::kFileTooLarge;
    if (encrypted && crc != announced) return pack::kCannotReadSource;
    if (PackError error = to.Finish()) return error;

    const std::uint64_t end = output_.Position();
    SetSums(member, crc, end - member.place.offset - member.localSize, size);
    if (PackError error = output_.MoveTo(member.place.offset)) return error;
    if (PackError error = output_.Write(member.LocalHeader())) return error;
    return output_.MoveTo(end);
  }

  const bool spanning_, verifies_ = MainSettings().GetInt("Packer", "VerifyZip", 1) != 0;
  const int level_ = PackLevel(0);
  std::string password_ = request_.password;  // its bytes
  ZipDirectory directory_;
  std::vector<OldEntry> old_;
  std::vector<std::int64_t> oldStarts_;  // of the old entries and their directory, sorted
  FileOutput output_{transaction_.New(), meter_};
  ThreadPool pool_{CoreCount()};
  std::vector<ZipMember> members_;
  std::unordered_set<std::int64_t> newFiles_;  // by their place
  std::uint64_t dataEnd_ = 0;
};

}  // namespace

PackError UpdateZipArchive(const PackRequest& request, Operation& operation, bool spanning) {
  if (spanning && PathExists(request.archive))
    return Refuse(operation.host, LoadLangString(text::kOldArchiveCannotSpan), ShortPath(request.archive));
  operation.progress->Action("ZIP prep:");
  return ZipWriter(request, operation, spanning).Update();
}

}  // namespace archives
