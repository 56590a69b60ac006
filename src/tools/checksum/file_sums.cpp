#include "tools/checksum/file_sums.h"

#include <algorithm>

#include <zlib.h>

#include "foundation/files/checksums.h"
#include "foundation/files/drives.h"
#include "foundation/text/number_text.h"
#include "platform/ascii.h"
#include "tools/file_tool.h"

namespace tools {

namespace {

constexpr std::uint64_t kPieceSize = 16 << 20;
constexpr std::size_t kFilesPerJob = 16;

// Discs and sticks are slowed down by reading in several places at once.
int HelpersFor(const std::vector<FileToSum>& files) {
  const auto found = std::ranges::find_if(files, [](const FileToSum& file) { return !file.path.empty(); });
  if (found == files.end()) return 0;
  const VolumeKind kind = GetPathDriveType(found->path);
  if (kind == VolumeKind::Removable || kind == VolumeKind::Cd) return 0;
  return CoreCount();
}

}  // namespace

FileSums::FileSums(std::vector<FileToSum> files, Progress& progress)
    : files_(std::move(files)),
      progress_(progress),
      helpers_(HelpersFor(files_)),
      sums_(files_.size()),
      pool_(helpers_) {
  for (const FileToSum& file : files_) total_ += file.size;
  for (std::size_t first = 0, end = 0; first < files_.size(); first = end) {
    std::uint64_t bytes = 0;
    while (end < files_.size() && end - first < kFilesPerJob && bytes < kBlockSize)
      bytes += files_[end++].size;
    tickets_.resize(end, pool_.Add([this, first, end] {
      for (std::size_t i = first; i < end; ++i) sums_[i] = Sum(files_[i]);
    }));
  }
}

FileSums::~FileSums() {
  over_ = true;
  pool_.Drop();
}

const FileSum& FileSums::Take(std::size_t index) {
  pool_.Await(tickets_[index]);
  return sums_[index];
}

const FileSum& FileSums::Retry(std::size_t index) {
  return sums_[index] = Sum(files_[index]);
}

FileSum FileSums::Sum(const FileToSum& wanted) {
  File file;
  Entry entry;
  if (wanted.path.empty() || file.Open(wanted.path, Access::Read) != 0 || file.Stat(entry) != 0)
    return {FileSum::NotOpened};
  FileSum sum{.file = {entry.volume, entry.inode}};
  if (wanted.kind == SumKind::Md5) {
    Md5 md5;
    sum.outcome = Read(file, 0, UINT64_MAX, [&](std::string_view bytes) { md5.Update(bytes); });
    sum.digits = HexDigits(md5.Final());
    return sum;
  }
  std::uint32_t crc = 0;
  // A file that is most of the work would leave the other cores idle.
  if (entry.size > 2 * kPieceSize && entry.size > total_ / 2 && helpers_ > 0)
    sum.outcome = SumInPieces(file, entry.size, crc);
  else
    sum.outcome = Read(file, 0, UINT64_MAX, [&](std::string_view bytes) { crc = Crc32(bytes, crc); });
  sum.digits = LowerAscii(IntToHex(crc, 8));
  return sum;
}

FileSum::Outcome FileSums::SumInPieces(const File& file, std::uint64_t size, std::uint32_t& crc) {
  struct Piece {
    std::uint32_t crc = 0;
    std::uint64_t length = 0;
    FileSum::Outcome outcome = FileSum::Stopped;
    ThreadPool::Ticket ticket;
  };
  std::vector<Piece> pieces((size + kPieceSize - 1) / kPieceSize);
  ThreadPool pool(helpers_);
  for (std::size_t i = 0; i < pieces.size(); ++i)
    pieces[i].ticket = pool.Add([&, i] {
      Piece& piece = pieces[i];
      piece.outcome = Read(file, i * kPieceSize, (i + 1) * kPieceSize, [&](std::string_view bytes) {
        piece.crc = Crc32(bytes, piece.crc);
        piece.length += bytes.size();
      });
    });
  for (const Piece& piece : pieces) {
    pool.Await(piece.ticket);
    if (piece.outcome != FileSum::Done) return piece.outcome;
    crc = crc32_combine(crc, piece.crc, piece.length);
  }
  return FileSum::Done;
}

// From the second block on, a helper reads the next one while this one is taken.
FileSum::Outcome FileSums::Read(const File& file, std::uint64_t from, std::uint64_t end,
                                const std::function<void(std::string_view)>& take) {
  constexpr std::size_t kBlock = 1 << 20;
  struct Block {
    std::unique_ptr<char[]> bytes = std::make_unique_for_overwrite<char[]>(kBlock);
    std::size_t count = 0;
    IoError error = 0;
  };
  thread_local std::array<Block, 2> blocks;
  Block *now = &blocks[0], *next = &blocks[1];
  const auto fill = [&](Block* block) {
    block->error =
        file.ReadAt(from, block->bytes.get(), std::min<std::uint64_t>(kBlock, end - from), block->count);
    from += block->count;
  };
  ThreadPool reader(1);
  for (fill(now);; std::swap(now, next)) {
    if (over_ || !progress_.GoOn()) return FileSum::Stopped;
    if (now->error) return FileSum::NotRead;
    const bool last = now->count < kBlock || from == end;
    const ThreadPool::Ticket ahead = last ? nullptr : reader.Add([&] { fill(next); });
    take({now->bytes.get(), now->count});
    ShowPercent(progress_, done_ += now->count, total_);
    if (last) return FileSum::Done;
    reader.Await(ahead);
  }
}

}  // namespace tools
