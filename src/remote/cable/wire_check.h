// The cable test. Both computers run it at the same time: each sends a pattern in which one bit walks over
// the five wires, and holds what arrives against it.
#pragma once

#include <array>
#include <cstdint>
#include <optional>
#include <vector>

#include "platform/ports/lpt_port.h"
#include "remote/transport_events.h"

namespace remote::cable {

using Round = std::array<std::uint8_t, 16>;  // the peer's lines, once for each step of the pattern

struct Analysis {
  std::optional<int> start;  // where the walking bit begins
  std::vector<int> badBits;
  bool Right() const { return start && badBits.empty(); }
};
Analysis Analyse(const Round& values);

class CableTest {
 public:
  CableTest(LptPort& port, const TransportJob& job);
  void Pass();  // both ends call it at the same pace
  bool Received() const { return received_; }

 private:
  void Record(std::uint8_t value, int passes);
  void Judge();
  void Say(const std::string& line) const { job_.events.Status(line, StatusKind::Traffic); }

  LptPort& port_;
  const TransportJob job_;
  Round values_ = {};
  std::size_t recorded_ = 0;
  int passes_ = 0, changedAt_ = 0;
  std::uint8_t lines_;
  bool received_ = false, right_ = false, doubted_ = false;
};

void RunCableTest(LptPort& port, const TransportJob& job);  // until the job is cancelled

}  // namespace remote::cable
