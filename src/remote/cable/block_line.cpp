#include "remote/cable/block_line.h"

#include <bit>
#include <cstdlib>

#include "platform/clock.h"

namespace remote::cable {
namespace {

constexpr std::string_view kSync = "\x18\x24\x42\x81";
constexpr std::uint8_t kStrobe = 0x10, kHalfByte = 0x0F, kNormalControl = 4;
constexpr std::uint8_t kAttentionLow = kStrobe | 8, kAttentionHigh = 1;  // the halves of the first sync byte
enum Verdict : std::uint8_t { kAccepted = 0, kUnwanted = 13, kRejected = 14, kAgain = 15 };
constexpr int kPatienceMs = 3000, kPatienceAfterStopMs = 1000, kLookAtStopMs = 200, kIdleWaitMs = 60'000;
constexpr int kHoldMs = 100, kPulseMs = 50;
constexpr int kRepetitions = 10, kNearMiss = 2;

void AppendNumber(std::string& bytes, std::uint32_t number) {
  for (int shift = 0; shift < 32; shift += 8) bytes += static_cast<char>(number >> shift);
}

std::uint32_t NumberAt(std::string_view bytes, std::size_t position) {
  std::uint32_t number = 0;
  for (int i = 3; i >= 0; --i) number = number << 8 | static_cast<std::uint8_t>(bytes[position + i]);
  return number;
}

std::uint32_t CheckSums(std::string_view data) {
  std::uint16_t a = 1, b = 0;
  for (const std::uint8_t byte : data) b += a += byte;
  return std::uint32_t{b} << 16 | a;
}

}  // namespace

bool BlockLine::StoppedLongAgo() {
  if (!stop_.stop_requested()) return false;
  if (!stoppedAt_) stoppedAt_ = NowMs();
  return NowMs() - *stoppedAt_ > kPatienceAfterStopMs;
}

template <class Reached>
std::optional<std::uint8_t> BlockLine::WaitForLines(Reached reached) {
  std::optional<std::int64_t> since;  // the clock is asked only when the first change has not been the one
  for (std::uint8_t status = port_.ReadStatus(); !StoppedLongAgo();) {
    if (!reached(PeerLines(status))) status = port_.WaitForChange(status, kLookAtStopMs, {});
    // The five lines of a real port do not change at the same instant: the second look counts.
    if (reached(PeerLines(status)) && reached(PeerLines(status = port_.ReadStatus())))
      return PeerLines(status);
    if (!since) since = NowMs();
    if (NowMs() - *since > kPatienceMs) break;
  }
  return std::nullopt;
}

std::optional<std::uint8_t> BlockLine::WaitForStrobe(bool high) {
  return WaitForLines([high](std::uint8_t lines) { return (lines >= kStrobe) == high; });
}

void BlockLine::Idle() {
  port_.WriteControl(kNormalControl);
  port_.WriteData(0);
}

// Returns the verdict. Nobody acknowledges that of the last byte, so a peer that has accepted the block may
// have begun its own already. A verdict that noise has changed is told by its bits: "accepted" has none, the
// others have three or four.
std::optional<std::uint8_t> BlockLine::SendByte(std::uint8_t byte, bool last) {
  port_.WriteData(kStrobe | (byte & kHalfByte));
  if (!WaitForStrobe(true)) return std::nullopt;
  port_.WriteData(byte >> 4);
  const auto answer = WaitForLines(
      [last](std::uint8_t lines) { return lines < kStrobe || (last && lines == kAttentionLow); });
  if (answer == kAttentionLow) return kAccepted;
  if (!answer || answer >= kUnwanted) return answer;
  return std::popcount(*answer) > 1 ? kRejected : kAccepted;
}

BlockResult BlockLine::Send(std::int32_t number, std::string_view data) {
  std::string bytes(kSync);
  AppendNumber(bytes, static_cast<std::uint32_t>(data.size()));
  AppendNumber(bytes, static_cast<std::uint32_t>(number));
  bytes += data;
  AppendNumber(bytes, CheckSums(data));

  port_.WriteControl(kNormalControl);
  BlockResult result = BlockResult::Done;
  int repetitions = 0;
  for (std::size_t sent = 0; sent < bytes.size() && result == BlockResult::Done;) {
    const std::optional<std::uint8_t> verdict = SendByte(bytes[sent], sent + 1 == bytes.size());
    sent = verdict == kAgain ? 0 : sent + 1;
    if (verdict == kAgain) ++repetitions;
    if (!verdict) result = BlockResult::TimeOut;
    if (verdict == kUnwanted) result = BlockResult::Refused;
    if (verdict == kRejected || repetitions > kRepetitions + 1) result = BlockResult::Failed;
  }
  if (result == BlockResult::Done) return result;
  port_.WriteData(0);
  Sleep(kPulseMs);
  return result;
}

// Adds to `bytes`. A byte is acknowledged when the next one is wanted: the last one's turn is the verdict's.
bool BlockLine::ReceiveBytes(std::string& bytes, std::size_t count) {
  for (; count > 0; --count) {
    if (owesAcknowledgement_) port_.WriteData(kAccepted);
    const auto low = WaitForStrobe(true);
    if (!low) return false;
    port_.WriteData(kStrobe);
    const auto high = WaitForStrobe(false);
    if (!high) return false;
    owesAcknowledgement_ = true;
    bytes += static_cast<char>(*high << 4 | (*low & kHalfByte));
  }
  return true;
}

// Sync and length. A stray byte may come first, and WaitForAttention may have taken the first one.
bool BlockLine::ReceiveHeader(std::string& header) {
  if (!ReceiveBytes(header, kSync.size())) return false;
  if (header.ends_with(kSync.substr(0, 3))) header.erase(0, 1);
  if (header.starts_with(kSync.substr(1))) header.insert(0, 1, kSync[0]);
  return header.starts_with(kSync.substr(0, header.size())) && ReceiveBytes(header, 8 - header.size());
}

// The sums do not cover the length. One that has grown on its way would swallow the end of the block, whose
// sender then reads "accepted", and the blocks behind it. So it is held against what the caller can use, and
// a text ends where the sync of another block shows in it.
std::optional<BlockLine::Block> BlockLine::ReceiveUpToVerdict(std::size_t longest) {
  owesAcknowledgement_ = false;
  std::string header, data, sums;
  if (!ReceiveHeader(header)) return std::nullopt;
  const std::uint32_t length = NumberAt(header, 4);
  if (length > longest || !ReceiveBytes(header, 4)) return std::nullopt;
  const auto number = static_cast<std::int32_t>(NumberAt(header, 8));
  while (data.size() < length)
    if (!ReceiveBytes(data, 1) || (number == kTextBlock && data.ends_with(kSync))) return std::nullopt;
  if (!ReceiveBytes(sums, 4)) return std::nullopt;
  const bool sound = NumberAt(sums, 0) == CheckSums(data);
  return Block{number, std::move(data), sound};
}

BlockResult BlockLine::Receive(std::int32_t expected, const Taker& take, std::size_t longest) {
  port_.WriteControl(kNormalControl);
  for (int repetitions = 0; repetitions <= kRepetitions; ++repetitions) {
    const std::optional<Block> block = ReceiveUpToVerdict(longest);
    if (!block) break;
    if (!block->sound && block->number != kGiveUp) {
      port_.WriteData(kAgain);
    } else if (block->number == kGiveUp || expected == kGiveUp) {
      HoldRefusal(kUnwanted);
      return BlockResult::Abandoned;
    } else if (block->number != expected) {
      HoldRefusal(kRejected);
      const bool near = std::abs(std::int64_t{block->number} - expected) <= kNearMiss;
      return near ? BlockResult::Abandoned : SignalReceiveError();
    } else if (!take(block->data)) {
      HoldRefusal(kUnwanted);
      return BlockResult::Refused;
    } else {
      port_.WriteData(kAccepted);
      return BlockResult::Done;
    }
  }
  return SignalReceiveError();
}

// Clear lines read as "accepted", so a refusal stays on them until the next block: its sender may be held up
// for any time. That block must wait for the sender too, who clears its lines when it has seen the refusal.
// This shows unless they were clear before.
void BlockLine::HoldRefusal(std::uint8_t verdict) {
  constexpr int kSlowSenderMs = 1000;
  const std::uint8_t before = port_.ReadStatus();
  port_.WriteData(verdict);
  port_.WaitForChange(before, kSlowSenderMs, {});
  Sleep(kHoldMs);
}

// A sender in the middle of a byte sees the strobe move and reads "rejected".
BlockResult BlockLine::SignalReceiveError() {
  port_.WriteData(kStrobe | kRejected);
  Sleep(kHoldMs);
  HoldRefusal(kRejected);
  return BlockResult::Failed;
}

bool BlockLine::WaitForAttention() {
  while (!stop_.stop_requested()) {
    if (const std::uint8_t status = port_.ReadStatus(); PeerLines(status) != kAttentionLow) {
      port_.WaitForChange(status, kIdleWaitMs, stop_);
      continue;
    }
    port_.WriteData(kStrobe);
    const auto high = WaitForStrobe(false);
    if (high == kAttentionHigh) {
      port_.WriteData(kAccepted);
      return true;
    }
    HoldRefusal(kRejected);
  }
  return false;
}

bool BlockLine::SendAttention() {
  Idle();
  if (PeerLines(port_.ReadStatus()) < kStrobe && SendByte(kSync[0], false)) return true;
  port_.WriteData(0);
  return false;
}

void BlockLine::SignalUnknownCommand() {
  for (const int strobe : {0, +kStrobe, 0, +kStrobe}) {
    port_.WriteData(static_cast<std::uint8_t>(strobe | kRejected));
    Sleep(kPulseMs);
  }
  port_.WriteData(0);
}

}  // namespace remote::cable
