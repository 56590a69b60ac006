#include "viewer/contents.h"

#include <algorithm>

namespace viewer {
namespace {

constexpr Position kBlockSize = 128 << 10, kBefore = 48 << 10;  // the reader may be going backwards
constexpr std::size_t kBlocks = 4;
static_assert(kBefore + Contents::kMostAtOnce <= kBlockSize);

Contents::Block ReadBlock(const Source& source, Position start) {
  SourceReader reader(source);
  Contents::Block block{.start = start, .bytes = reader.Read(start, kBlockSize)};
  block.error = reader.Error();
  if (block.error) return block;
  const Position end = start + std::ssize(block.bytes);
  if (block.bytes.empty())
    block.sizeOfAll = std::min(reader.Size(), start);
  else
    block.sizeOfAll = std::ssize(block.bytes) < kBlockSize ? end : std::max(reader.Size(), end);
  return block;
}

}  // namespace

Source Source::OfText(std::string text) {
  return {.text = std::make_shared<const std::string>(std::move(text))};
}

SourceReader::SourceReader(const Source& source) : text_(source.text) {
  if (!text_) error_ = file_.Open(source.path, Access::Read);
}

std::size_t SourceReader::Read(Position at, char* to, std::size_t count) {
  if (text_) return at < Size() ? text_->copy(to, count, at) : 0;
  std::size_t done = 0;
  if (!error_) error_ = file_.ReadAt(at, to, count, done);
  return done;
}

std::string SourceReader::Read(Position at, std::size_t count) {
  std::string bytes(count, '\0');
  bytes.resize(Read(at, bytes.data(), count));
  return bytes;
}

Position SourceReader::Size() const {
  return text_ ? std::ssize(*text_) : static_cast<Position>(file_.OpenedSize());
}

Contents::Contents(Source source) : source_(std::move(source)) {
  ReadAround(0);
}

std::string_view Contents::Bytes(Position at, std::size_t count) {
  if (at >= size_) return {};
  const Position end = std::min<Position>(at + count, size_);
  const auto cached = std::ranges::find_if(blocks_, [&](const Block& block) {
    return block.start <= at && end <= block.start + std::ssize(block.bytes);
  });
  if (cached == blocks_.end())
    ReadAround(at);
  else
    blocks_.splice(blocks_.begin(), blocks_, cached);
  const Block& block = blocks_.front();
  const auto offset = std::min<std::size_t>(at - block.start, block.bytes.size());
  return std::string_view(block.bytes).substr(offset, count);
}

void Contents::MeasureAgain() {
  ReadAround(size_);
}

void Contents::ReadAround(Position at) {
  const auto read = [source = source_, start = std::max<Position>(at - kBefore, 0)] {
    return ReadBlock(source, start);
  };
  std::optional<Block> block = fetch_ && !source_.text ? fetch_(read) : read();
  if (!block || block->error) {
    error_ = block ? block->error : 0;
    source_ = Source::OfText("...");
    block = ReadBlock(source_, 0);
  }
  if (block->sizeOfAll != size_) blocks_.clear();
  size_ = block->sizeOfAll;
  blocks_.push_front(std::move(*block));
  if (blocks_.size() > kBlocks) blocks_.pop_back();
}

}  // namespace viewer
