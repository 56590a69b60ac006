#include "archives/zip/zip_directory.h"

#include <algorithm>

#include "archives/bytes.h"
#include "foundation/files/checksums.h"

namespace archives {
namespace {

constexpr std::uint32_t kInZip64 = 0xFFFFFFFF;
constexpr std::uint64_t kLargest = 1ull << 62;  // sums of sizes and positions stay in range

bool MarkAt(const File& file, std::int64_t position, std::string_view mark) {
  return position >= 0 && BytesAt(file, position, mark.size()) == mark;
}

// The last record whose comment ends with the file, else the last one.
std::size_t FindEndRecord(std::string_view tail) {
  if (tail.size() < kZipEndSize) return tail.npos;
  const std::size_t last = tail.rfind(kZipEndMark, tail.size() - kZipEndSize);
  for (std::size_t at = last; at != tail.npos; at = at ? tail.rfind(kZipEndMark, at - 1) : tail.npos)
    if (at + kZipEndSize + U16(tail, at + 20) == tail.size()) return at;
  return last;
}

void ReadZip64End(const File& file, ZipEnd& end) {
  constexpr std::int64_t kLocatorSize = 20, kRecordSize = 56;
  const std::int64_t locatorAt = end.position - kLocatorSize;
  if (locatorAt < 0) return;
  const std::string locator = BytesAt(file, locatorAt, kLocatorSize);
  if (!locator.starts_with(kZip64LocatorMark)) return;
  // With data in front, the stored position is wrong.
  std::int64_t at = static_cast<std::int64_t>(U64(locator, 8));
  if (at > locatorAt || !MarkAt(file, at, kZip64EndMark)) at = locatorAt - kRecordSize;
  if (!MarkAt(file, at, kZip64EndMark)) return;
  const std::string record = BytesAt(file, at, kRecordSize);
  end.disk = U16(record, 16);
  end.directory = {U16(record, 20), static_cast<std::int64_t>(std::min(U64(record, 48), kLargest))};
  end.count = U64(record, 32);
  end.directorySize = std::min(U64(record, 40), kLargest);
  end.position = at;
}

// The first local header from which the stored offset leads to the directory.
std::optional<std::int64_t> FindZipOffsetFix(const File& file, std::int64_t stored, std::int64_t end) {
  constexpr std::int64_t kStep = 1 << 16;
  for (std::int64_t block = 0; block + stored < end; block += kStep) {
    const std::string bytes = BytesAt(file, block, kStep + kZipLocalMark.size() - 1);
    for (auto at = bytes.find(kZipLocalMark); at != bytes.npos; at = bytes.find(kZipLocalMark, at + 1))
      if (MarkAt(file, block + at + stored, kZipCentralMark)) return block + at;
  }
  return std::nullopt;
}

std::optional<std::int64_t> FindFront(const File& file, const ZipEnd& end) {
  const std::int64_t begin = end.position - static_cast<std::int64_t>(end.directorySize);
  const bool empty = end.count == 0 && end.directorySize == 0;
  if (empty || MarkAt(file, begin, kZipCentralMark)) return begin - end.directory.offset;
  if (MarkAt(file, end.directory.offset, kZipCentralMark)) return 0;
  return FindZipOffsetFix(file, end.directory.offset, end.position);
}

// The block holds only the fields that read all ones, in this order.
bool TakeZip64(std::string_view extra, ArchiveEntry& entry) {
  const std::string_view block = FindExtraBlock(extra, kZip64Block).value_or("");
  std::size_t at = 0;
  for (std::int64_t* field : {&entry.size, &entry.packedSize, &entry.locator}) {
    if (*field != kInZip64 || at + 8 > block.size()) continue;
    if (U64(block, at) > kLargest) return false;
    *field = static_cast<std::int64_t>(U64(block, at));
    at += 8;
  }
  return true;
}

// Of the programs for NTFS only those of version 5.0 write names in the code page of DOS.
int HostOfName(int host, int version) {
  return host == kHostNtfs && version == 50 ? kHostDos : host;
}

void TakeName(const ZipRecord& record, int host, ArchiveEntry& entry) {
  const std::string_view unicode = FindExtraBlock(record.extra, kUnicodeNameBlock).value_or("");
  if (unicode.size() > 5 && U32(unicode, 1) == Crc32(record.name))
    entry.SetName(unicode.substr(5), host, true);
  else
    entry.SetName(record.name, host, entry.formatFlags & kZipUtf8);
}

// The ordinary time is even, and that of the place where the archive was made.
void TakeExactTime(std::string_view extra, ArchiveEntry& entry) {
  const std::string_view times = FindExtraBlock(extra, kUnixTimeBlock).value_or("");
  if (times.size() >= 5 && (U8(times, 0) & kZipHasModified))
    entry.SetUnixTime(static_cast<std::int32_t>(U32(times, 1)));
}

void TakeAttributes(std::uint32_t external, int host, ArchiveEntry& entry) {
  constexpr int kHostHpfs = 6, kHostVfat = 14;
  if (host == kHostUnix) entry.SetMode(external >> 16);
  if (host != kHostDos && host != kHostHpfs && host != kHostNtfs && host != kHostVfat) return;
  entry.attr = static_cast<std::uint8_t>(external);
  if ((entry.attr & attr::kFolder) && entry.size == 0) entry.kind = EntryKind::Folder;
}

}  // namespace

std::uint32_t ZipFlags(std::string_view header, std::size_t at) {
  return U16(header, at) | U8(header, at + 5) << kZipCheckShift;
}

std::optional<ZipEnd> FindZipEnd(const File& file) {
  const std::uint64_t size = file.Size(), count = std::min<std::uint64_t>(size, kZipEndSize + 0xFFFF);
  const std::string tail = BytesAt(file, size - count, count);
  const std::size_t at = FindEndRecord(tail);
  if (at == tail.npos) return std::nullopt;
  const std::string_view record = Slice(tail, at);
  ZipEnd end{.disk = U16(record, 4),
             .directory = {U16(record, 6), U32(record, 16)},
             .directorySize = U32(record, 12),
             .count = U16(record, 10),
             .position = static_cast<std::int64_t>(size - count + at),
             .comment = std::string(Slice(record, kZipEndSize, U16(record, 20)))};
  ReadZip64End(file, end);
  return end;
}

Result ZipDirectory::Read(ZipVolumes& volumes) {
  const File& file = volumes.Last();
  std::optional<ZipEnd> end = FindZipEnd(file);
  if (!end) return Result::Damaged;
  end_ = std::move(*end);
  volumes.SetLastDisk(end_.disk);
  if (IsVolume()) return ReadAcrossVolumes(volumes);

  const std::optional<std::int64_t> front = FindFront(file, end_);
  if (!front) return Result::Damaged;
  front_ = *front;
  // An archive inside one that was cut off: its end record is the last one that is left.
  const bool inner = front_ > 0 && MarkAt(file, 0, kZipLocalMark) &&
                     BytesAt(file, file.Size() - end_.comment.size() - kZipEndSize, 4) != kZipEndMark;
  if (inner || Begin() > end_.position) return Result::Damaged;
  const std::size_t size = std::min<std::uint64_t>(end_.position - Begin(), end_.directorySize);
  bytes_ = BytesAt(file, Begin(), size);
  if (bytes_.size() != size) return Result::CannotRead;
  return size == 0 && end_.count != 0 ? Result::Damaged : Result::Ok;
}

// In pieces, since nothing tells yet whether the size is true.
Result ZipDirectory::ReadAcrossVolumes(ZipVolumes& volumes) {
  ZipPosition at = end_.directory;
  while (bytes_.size() < end_.directorySize) {
    const std::size_t before = bytes_.size();
    const std::size_t wanted = std::min<std::uint64_t>(end_.directorySize - before, 1 << 20);
    std::size_t done = 0;
    bytes_.resize(before + wanted);
    if (const Result result = volumes.Read(at, &bytes_[before], wanted, done); result != Result::Ok)
      return result;
    if (done < wanted) return Result::Damaged;
  }
  return Result::Ok;
}

Step ZipDirectory::Next(ZipRecord& record) {
  constexpr std::string_view kSignatureMark = "PK\5\5";
  const std::string_view rest = Slice(bytes_, at_);
  if (rest.empty() || rest.starts_with(kSignatureMark)) return Step::Ended;
  const std::size_t extraAt = kZipCentralSize + U16(rest, 28), commentAt = extraAt + U16(rest, 30),
                    size = commentAt + U16(rest, 32);
  if (!rest.starts_with(kZipCentralMark) || size > rest.size()) return Step::BrokeOff;
  record.header = rest.substr(0, kZipCentralSize);
  record.name = rest.substr(kZipCentralSize, extraAt - kZipCentralSize);
  record.extra = rest.substr(extraAt, commentAt - extraAt);
  record.comment = rest.substr(commentAt, size - commentAt);

  ArchiveEntry& entry = record.entry;
  entry = {.locator = U32(rest, 42),
           .size = U32(rest, 24),
           .packedSize = U32(rest, 20),
           .time = U32(rest, 12),
           .crc = U32(rest, 16),
           .method = U16(rest, 10),
           .formatFlags = ZipFlags(rest, 8),
           .disk = U16(rest, 34)};
  if (!TakeZip64(record.extra, entry)) return Step::BrokeOff;
  entry.locator += front_;
  if (entry.formatFlags & kZipEncrypted) entry.flags |= flag::kEncrypted;
  if (IsVolume()) entry.flags |= flag::kMultiVolume;
  const int host = U8(rest, 5);
  TakeAttributes(U32(rest, 38), host, entry);
  TakeName(record, HostOfName(host, U8(rest, 4)), entry);
  TakeExactTime(record.extra, entry);
  at_ += size;
  return Step::Entry;
}

std::optional<std::string_view> FindExtraBlock(std::string_view extra, std::uint16_t tag) {
  for (std::size_t at = 0; at + 4 <= extra.size(); at += 4 + U16(extra, at + 2))
    if (U16(extra, at) == tag) return Slice(extra, at + 4, U16(extra, at + 2));
  return std::nullopt;
}

Result FindZipData(ZipVolumes& volumes, const ArchiveEntry& entry, ZipPosition& data) {
  data = {entry.disk, entry.locator};
  std::string header(kZipLocalSize, '\0');
  std::size_t done = 0;
  if (const Result result = volumes.Read(data, header.data(), header.size(), done); result != Result::Ok)
    return result;
  if (done < header.size() || !header.starts_with(kZipLocalMark)) return Result::Damaged;
  const std::size_t rest = U16(header, 26) + U16(header, 28);
  if (data.disk >= volumes.LastDisk()) {
    data.offset += rest;
    return Result::Ok;
  }
  header.resize(rest);  // the volume may end in it
  return volumes.Read(data, header.data(), rest, done);
}

}  // namespace archives
