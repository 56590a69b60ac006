#include "remote/cable/wire_check.h"

#include <algorithm>
#include <bit>
#include <utility>

#include "foundation/text_ids.h"
#include "foundation/texts.h"
#include "platform/clock.h"
#include "remote/cable/block_line.h"

namespace remote::cable {
namespace {

constexpr Round kPattern = {0, 0x1F, 0, 0x1F, 0, 1, 0, 2, 0, 4, 0, 8, 0, 0x10, 0, 0x1F};
constexpr int kSteps = kPattern.size(), kPassesPerStep = 4, kPassMs = 55, kHintAfterMs = 5000;
constexpr int kWires = 5, kInputPins[kWires] = {15, 13, 12, 10, 11}, kFirstDataPin = 2;

std::uint8_t At(const Round& values, int position) {
  return values[(position + kSteps) % kSteps];
}

// Two steps behind the last of the three marks, which most wires still carry in a bad cable.
std::optional<int> FindStart(const Round& values) {
  const auto isMark = [&](int position) { return std::popcount(At(values, position)) >= 3; };
  std::optional<int> start;
  for (int position = 0; position < kSteps; ++position) {
    if (!isMark(position)) continue;
    start = position + 2;
    if (!isMark(*start)) break;
  }
  const auto first = std::ranges::find(values, 1);
  return start || first == values.end() ? start : static_cast<int>(first - values.begin());
}

}  // namespace

Analysis Analyse(const Round& values) {
  Analysis analysis{.start = FindStart(values), .badBits = {}};
  unsigned wrong = 0;
  for (int bit = 0; bit < kWires; ++bit)
    wrong |= At(values, analysis.start.value_or(0) + 2 * bit) ^ (1u << bit);
  for (int bit = 0; bit < kWires; ++bit)
    if (wrong >> bit & 1) analysis.badBits.push_back(bit);
  return analysis;
}

CableTest::CableTest(LptPort& port, const TransportJob& job)
    : port_(port), job_(job), lines_(PeerLines(port.ReadStatus())) {
  BlockLine(port, {}).Idle();
  Say(LoadLangString(text::kCableSending));
}

void CableTest::Pass() {
  if (++passes_ == kHintAfterMs / kPassMs + 1 && !received_) {
    job_.host.Beep(BeepKind::Default);
    Say(LoadLangString(text::kStartCableTestOnOther));
  }
  if (passes_ % kPassesPerStep == 0) port_.WriteData(At(kPattern, passes_ / kPassesPerStep - 1));
  const std::uint8_t lines = PeerLines(port_.ReadStatus());
  if (lines == lines_) return;
  received_ ? Record(lines_, passes_ - changedAt_) : Say(LoadLangString(text::kCableReceiving));
  received_ = true;
  lines_ = lines;
  changedAt_ = passes_;
}

// A broken wire makes neighbouring steps look alike, so a value counts as often as it has lasted.
void CableTest::Record(std::uint8_t value, int passes) {
  for (int steps = std::clamp((passes + kPassesPerStep / 2) / kPassesPerStep, 1, kSteps); steps > 0;
       --steps) {
    values_[recorded_++ % kSteps] = value;
    if (recorded_ % kSteps == 0) Judge();
  }
}

// One bad round proves nothing: the peer may have begun or ended within it.
void CableTest::Judge() {
  const Analysis analysis = Analyse(values_);
  if (analysis.Right() && !right_) Say(LoadLangString(text::kCableSideOk));
  right_ = analysis.Right();
  const bool again = std::exchange(doubted_, !right_);
  if (right_) return;
  if (!again) return Say("...");
  Say(LoadLangString(text::kCableNotOk));
  std::string received = LoadLangString(text::kCableReceived);
  for (int step = 0; step < kSteps; ++step)
    received += " - " + std::to_string(At(values_, analysis.start.value_or(-1) + step));
  Say(received);
  Say(LoadLangString(text::kCableBadPins));
  for (const int bit : analysis.badBits)
    Say(std::to_string(kInputPins[bit]) + " <-> " + std::to_string(kFirstDataPin + bit) + " ");
}

void RunCableTest(LptPort& port, const TransportJob& job) {
  CableTest test(port, job);
  while (Sleep(kPassMs, job.progress.StopToken())) test.Pass();
  port.WriteData(0);
  if (!test.Received()) job.host.Box({.text = LoadLangString(text::kCableNoData), .icon = BoxIcon::Warning});
}

}  // namespace remote::cable
