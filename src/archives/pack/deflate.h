// Compressing with deflate, at levels 1 to 9. The bytes that come out depend on data and level alone.
#pragma once

#include <cstdint>
#include <deque>
#include <memory>
#include <optional>
#include <string>
#include <string_view>

#include "archives/pack/pack_output.h"
#include "foundation/work/thread_pool.h"

namespace archives {

int PackLevel(int lowest);  // as the user has set it

std::optional<std::string> DeflateWhole(std::string_view bytes, int level);  // nothing: out of memory

// Compresses blocks side by side; joined they are one stream. Finish does not finish `to`.
class DeflateStream : public PackOutput {
 public:
  DeflateStream(int level, ThreadPool& pool, PackOutput& to) : level_(level), pool_(pool), to_(to) {}
  PackError Write(std::string_view bytes) override;
  PackError Finish() override;

 private:
  struct Block;
  void StartBlock(bool last);
  PackError PassOn(std::size_t mayWait);

  const int level_;
  ThreadPool& pool_;
  PackOutput& to_;
  std::string next_;  // the window, and behind it what is not yet in a block
  std::size_t window_ = 0;
  std::deque<std::pair<ThreadPool::Ticket, std::shared_ptr<Block>>> running_;
};

}  // namespace archives
