#include <mutex>

#include "archives/bytes.h"
#include "archives/decoders/buffer.h"
#include "archives/formats/readers.h"
#include "archives/tar/tar_walk.h"
#include "foundation/files/checksums.h"

namespace archives {
namespace {

// A wiped header looks like the end, and so does the seam of two archives. Other bytes behind a proper end
// are padding, and so is a line end behind a single zero block.
bool GoesOnBehindEnd(const File& file, std::int64_t end) {
  constexpr std::int64_t kPiece = 1 << 20, kFarthest = 64 << 20;
  constexpr std::string_view kPadding{"\0\r\n", 3};
  for (std::int64_t at = end; at < end + kFarthest; at += kPiece) {
    const std::string bytes = BytesAt(file, at, kPiece);
    for (std::size_t i = 0; i + kTarBlock <= bytes.size(); i += kTarBlock) {
      const std::string_view block = Slice(bytes, i, kTarBlock);
      if (block.find_first_not_of(kPadding) == block.npos) continue;
      if ((at == end && i == kTarBlock) || TarHeaderValid(block)) return true;
    }
    if (bytes.size() < kPiece) break;
  }
  return false;
}

class TarArchive : public Archive {
 public:
  explicit TarArchive(ArchiveFile source) : Archive(std::move(source)), walk_(source_.file) {}
  bool SideBySide() const override { return true; }

 private:
  Step Read(ArchiveEntry& entry) override {
    TarRecord record;
    Step step;
    do step = walk_.Next(record);
    while (step == Step::Entry && !record.listed);
    entry = std::move(record.entry);
    return step == Step::Ended && GoesOnBehindEnd(source_.file, walk_.Position()) ? Step::BrokeOff : step;
  }

  // No sum covers the data. If another program has rewritten the archive in place since it was listed, they
  // are those of another file.
  Result Decode(const ArchiveEntry& entry, Sink& sink) override {
    const Result result = Pass(entry, sink);
    const bool isSame = Crc32(BytesAt(source_.file, entry.locator, kTarBlock)) == entry.formatFlags;
    return result == Result::Ok && !isSame ? Result::Damaged : result;
  }

  Result Pass(const ArchiveEntry& entry, Sink& sink) {
    const std::int64_t data = entry.locator + kTarBlock;
    if (entry.size <= static_cast<std::int64_t>(Buffer::kPiece))
      return PassRange(source_.file, data, entry.size, sink);
    const std::lock_guard lock(position_);
    return sink.Copy(source_.file, data, entry.size);
  }

  TarWalk walk_;
  std::mutex position_;  // of the file
};

}  // namespace

std::unique_ptr<Archive> ReadTar(ArchiveFile source) {
  return std::make_unique<TarArchive>(std::move(source));
}

}  // namespace archives
