// Blocks over the cable, four bits at a time, each half-byte acknowledged on the fifth line. A block is four
// bytes of sync, its length, its number, the data and two check sums; the receiver acknowledges its last byte
// with a verdict. Nothing is kept between two blocks.
#pragma once

#include <cstdint>
#include <functional>
#include <optional>
#include <stop_token>
#include <string>
#include <string_view>

#include "platform/ports/lpt_port.h"

namespace remote::cable {

constexpr std::size_t kLargestBlock = 4096;
// Data blocks count from 1.
constexpr std::int32_t kTextBlock = 0;
constexpr std::int32_t kGiveUp = -1;  // sent: the transfer ends here. Expected: whatever comes is refused

enum class BlockResult {
  Done = 0,
  Refused = 1,    // the receiver did not want it
  Abandoned = 3,  // one side gave up, or the block's number is a near miss
  TimeOut = 4,
  Failed = 5,
};

// The peer's lines D0 to D4 from a port's status.
constexpr std::uint8_t PeerLines(std::uint8_t status) {
  return (status >> 3) ^ 0x10;
}

class BlockLine {
 public:
  // After a stop a block that is under way still ends in order, if it does so within a second.
  BlockLine(LptPort& port, std::stop_token stop) : port_(port), stop_(std::move(stop)) {}

  BlockResult Send(std::int32_t number, std::string_view data);
  // `take` gets the data of a sound block before the verdict; false refuses it.
  using Taker = std::function<bool(std::string_view data)>;
  BlockResult Receive(std::int32_t expected, const Taker& take, std::size_t longest = kLargestBlock);

  void Idle();              // all lines low
  bool WaitForAttention();  // takes the first byte of a command; false only after a stop
  bool SendAttention();     // that byte alone: is a server there?
  void SignalUnknownCommand();

 private:
  struct Block {
    std::int32_t number = 0;
    std::string data;
    bool sound = false;
  };
  bool StoppedLongAgo();
  template <class Reached>
  std::optional<std::uint8_t> WaitForLines(Reached reached);
  std::optional<std::uint8_t> WaitForStrobe(bool high);
  std::optional<std::uint8_t> SendByte(std::uint8_t byte, bool last);
  bool ReceiveBytes(std::string& bytes, std::size_t count);
  bool ReceiveHeader(std::string& header);
  std::optional<Block> ReceiveUpToVerdict(std::size_t longest);
  void HoldRefusal(std::uint8_t verdict);
  BlockResult SignalReceiveError();

  LptPort& port_;
  const std::stop_token stop_;
  std::optional<std::int64_t> stoppedAt_;
  bool owesAcknowledgement_ = false;
};

}  // namespace remote::cable
