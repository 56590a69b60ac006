#include "archives/pack/deflate.h"

#include <libdeflate.h>
#include <zlib.h>

#include <algorithm>

#include "foundation/settings.h"

namespace archives {
namespace {

constexpr std::size_t kBlockSize = 256 << 10, kWindowSize = 32 << 10;
constexpr int kRawWindowBits = -15, kMemoryLevel = 9;

libdeflate_compressor* CompressorOfThread(int level) {
  thread_local std::unique_ptr<libdeflate_compressor, void (*)(libdeflate_compressor*)> compressor(
      nullptr, libdeflate_free_compressor);
  thread_local int madeFor = 0;
  if (!compressor || madeFor != level) compressor.reset(libdeflate_alloc_compressor(madeFor = level));
  return compressor.get();
}

// A sync flush ends the block on a whole byte, without the mark of a last block.
std::optional<std::string> DeflateBlock(std::string_view window, std::string_view bytes, int level,
                                        bool last) {
  z_stream stream{};
  if (deflateInit2(&stream, level, Z_DEFLATED, kRawWindowBits, kMemoryLevel, Z_DEFAULT_STRATEGY) != Z_OK)
    return std::nullopt;
  deflateSetDictionary(&stream, reinterpret_cast<const Bytef*>(window.data()), window.size());
  constexpr std::size_t kFlushRoom = 16;
  std::string packed(deflateBound(&stream, bytes.size()) + kFlushRoom, '\0');
  stream.next_in = reinterpret_cast<Bytef*>(const_cast<char*>(bytes.data()));
  stream.avail_in = bytes.size();
  stream.next_out = reinterpret_cast<Bytef*>(packed.data());
  stream.avail_out = packed.size();
  const int answer = deflate(&stream, last ? Z_FINISH : Z_SYNC_FLUSH);
  const bool complete = last ? answer == Z_STREAM_END : answer == Z_OK && stream.avail_out > 0;
  packed.resize(stream.total_out);
  deflateEnd(&stream);
  return complete ? std::optional(std::move(packed)) : std::nullopt;
}

}  // namespace

int PackLevel(int lowest) {
  return std::clamp(MainSettings().GetInt("Packer", "InternalZipRate", 6), lowest, 9);
}

std::optional<std::string> DeflateWhole(std::string_view bytes, int level) {
  libdeflate_compressor* compressor = CompressorOfThread(level);
  if (!compressor) return std::nullopt;
  std::string packed(libdeflate_deflate_compress_bound(compressor, bytes.size()), '\0');
  packed.resize(
      libdeflate_deflate_compress(compressor, bytes.data(), bytes.size(), packed.data(), packed.size()));
  return packed.empty() ? std::nullopt : std::optional(std::move(packed));
}

struct DeflateStream::Block {
  std::string input;  // with its window in front
  std::optional<std::string> packed;
};

PackError DeflateStream::Write(std::string_view bytes) {
  while (!bytes.empty()) {
    if (next_.size() == window_ + kBlockSize) {
      StartBlock(false);
      if (PackError error = PassOn(4 * CoreCount())) return error;
    }
    const std::string_view piece = bytes.substr(0, window_ + kBlockSize - next_.size());
    next_ += piece;
    bytes.remove_prefix(piece.size());
  }
  return 0;
}

PackError DeflateStream::Finish() {
  StartBlock(true);
  return PassOn(0);
}

void DeflateStream::StartBlock(bool last) {
  const auto block = std::make_shared<Block>();
  block->input.swap(next_);
  const auto compress = [block, window = window_, level = level_, last] {
    const std::string_view input = block->input;
    block->packed = DeflateBlock(input.substr(0, window), input.substr(window), level, last);
  };
  window_ = std::min(block->input.size(), kWindowSize);
  next_.reserve(window_ + kBlockSize);
  next_.assign(block->input, block->input.size() - window_);
  running_.emplace_back(pool_.Add(compress), block);
}

PackError DeflateStream::PassOn(std::size_t mayWait) {
  for (; running_.size() > mayWait; running_.pop_front()) {
    const auto& [ticket, block] = running_.front();
    pool_.Await(ticket);
    if (!block->packed) return pack::kCompressorFailed;
    if (PackError error = to_.Write(*block->packed)) return error;
  }
  return 0;
}

}  // namespace archives
