#include <mutex>

#include "archives/decoders/buffer.h"
#include "archives/formats/readers.h"
#include "archives/tar/tar_walk.h"

namespace archives {
namespace {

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
    return step;
  }

  Result Decode(const ArchiveEntry& entry, Sink& sink) override {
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
