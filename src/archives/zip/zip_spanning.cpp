#include "archives/zip/zip_spanning.h"

#include "archives/bytes.h"
#include "archives/pack/sources.h"
#include "foundation/files/checksums.h"
#include "foundation/text_ids.h"
#include "foundation/texts.h"
#include "platform/files/changing.h"

namespace archives {
namespace {
constexpr std::uint64_t kPiece = 256 << 10;
}  // namespace

ZipSpanner::ZipSpanner(std::string archive, Operation& operation)
    : archive_(std::move(archive)), operation_(operation), meter_(*operation.progress) {}

ZipSpanner::~ZipSpanner() {
  if (!file_.IsOpen()) return;
  (void)file_.Close();
  (void)Remove(archive_);
}

PackError ZipSpanner::Write(const File& whole, std::vector<ZipMember> members, std::uint64_t end) {
  meter_.Restart(end);
  if (file_.Open(archive_, Access::Write, How::CreateNew)) return pack::kCannotWrite;
  if (PackError error = PutRecord([](ZipPosition) { return std::string(kZipDescriptorMark); })) return error;
  for (std::size_t i = 0; i < members.size(); ++i)
    if (PackError error =
            WriteMember(whole, members[i], i + 1 < members.size() ? members[i + 1].place.offset : end))
      return error;
  if (PackError error = WriteZipDirectory(members, {}, [this](const auto& make) { return PutRecord(make); }))
    return error;
  return CloseVolume();
}

PackError ZipSpanner::WriteMember(const File& whole, ZipMember& member, std::uint64_t end) {
  const std::uint64_t begin = member.place.offset;
  if (PackError error = meter_.Begin(end - begin)) return error;
  const std::string header = BytesAt(whole, begin, member.localSize);
  if (header.size() != member.localSize) return pack::kCannotReadOld;
  if (PackError error = PutRecord([&](ZipPosition at) { return member.place = at, header; })) return error;
  for (std::uint64_t at = begin + header.size(); at < end;) {
    const std::string piece = BytesAt(whole, at, std::min(kPiece, end - at));
    if (piece.empty()) return pack::kCannotReadOld;
    if (PackError error = PutData(piece)) return error;
    if (PackError error = meter_.Reached((at += piece.size()) - begin)) return error;
  }
  return 0;
}

PackError ZipSpanner::PutRecord(const std::function<std::string(ZipPosition)>& make) {
  for (;;) {
    const std::string record =
        make({static_cast<int>(finished_.size()), static_cast<std::int64_t>(current_.size)});
    const IoError error = file_.Write(record.data(), record.size());
    if (error == 0) return Count(record), 0;
    if (error != io::kDiskFull || file_.SetSize(current_.size)) return pack::kCannotWrite;
    if (PackError stop = NextDisk()) return stop;
  }
}

PackError ZipSpanner::PutData(std::string_view bytes) {
  for (;;) {
    const IoError error = file_.Write(bytes.data(), bytes.size());
    if (error == 0) return Count(bytes), 0;
    if (error != io::kDiskFull) return pack::kCannotWrite;
    const std::string_view taken = bytes.substr(0, file_.Position() - current_.size);
    Count(taken);
    bytes.remove_prefix(taken.size());
    if (PackError stop = NextDisk()) return stop;
  }
}

void ZipSpanner::Count(std::string_view bytes) {
  current_ = {current_.size + bytes.size(), Crc32(bytes, current_.crc)};
}

// A disk that took nothing does not count.
PackError ZipSpanner::CloseVolume() {
  if (file_.Flush() || file_.Close()) return pack::kCannotWrite;
  if (current_.size == 0) return Remove(archive_) ? pack::kCannotWrite : 0;
  finished_.push_back(std::exchange(current_, {}));
  return 0;
}

// While the name is taken, the disk has not been changed.
PackError ZipSpanner::NextDisk() {
  if (PackError error = CloseVolume()) return error;
  do {
    if (!AskForDisk(finished_.size() + 1)) return pack::kAborted;
  } while (file_.Open(archive_, Access::Write, How::CreateNew) != 0);
  return 0;
}

bool ZipSpanner::AskForDisk(std::size_t number) {
  operation_.host.Beep(BeepKind::Warning);
  return operation_.host.Box({.text = FormatText(text::kInsertDiskNumber, number),
                              .caption = "Zip",
                              .buttons = BoxButtons::OkCancel,
                              .icon = BoxIcon::Warning}) == kOk;
}

PackError ZipSpanner::Verify() {
  operation_.progress->Action(LoadLangString(text::kVerifyAction));
  for (std::size_t disk = 0; disk < finished_.size(); ++disk) {
    File file;
    for (bool ask = finished_.size() > 1; !file.IsOpen(); ask = true) {
      if (ask && !AskForDisk(disk + 1)) return pack::kDeclined;
      if (file.Open(archive_, Access::Read) == 0 && file.OpenedSize() != finished_[disk].size) file = File();
    }
    if (PackError error = VerifyVolume(file, finished_[disk])) return error;
  }
  return 0;
}

PackError ZipSpanner::VerifyVolume(const File& file, const Written& written) {
  meter_.Restart(written.size);
  std::uint32_t crc = 0;
  const auto sum = [&](std::string_view piece) { return crc = Crc32(piece, crc), 0; };
  if (meter_.Begin(written.size) || ReadSource(file, written.size, meter_, sum) == pack::kAborted)
    return pack::kVerifyAborted;
  return crc == written.crc ? 0 : pack::kVerifyFailed;
}

}  // namespace archives
