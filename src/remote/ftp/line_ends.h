// Text transfers: CR LF on the wire, LF on this host. A lone CR stays, and a pair may be split between
// blocks.
#pragma once

#include <cstdint>
#include <string>
#include <string_view>

namespace remote {

// What is returned holds until the next call.
class LineEnds {
 public:
  std::string_view FromWire(std::string_view block);
  std::string_view HeldBack() const { return afterCr_ ? "\r" : ""; }  // after the last block from the wire
  std::string_view ToWire(std::string_view block);
  std::uint64_t KeptCrs() const { return keptCrs_; }  // of lines that ended in CR LF before they went there

 private:
  std::string converted_;
  std::uint64_t keptCrs_ = 0;
  bool afterCr_ = false;
};

}  // namespace remote
