#include "remote/ftp/line_ends.h"

namespace remote {

std::string_view LineEnds::FromWire(std::string_view block) {
  converted_.clear();
  for (const char c : block) {
    if (afterCr_ && c != '\n') converted_ += '\r';
    afterCr_ = c == '\r';
    if (!afterCr_) converted_ += c;
  }
  return converted_;
}

std::string_view LineEnds::ToWire(std::string_view block) {
  converted_.clear();
  for (const char c : block) {
    if (c == '\n' && !afterCr_) converted_ += '\r';
    if (c == '\n' && afterCr_) ++keptCrs_;
    afterCr_ = c == '\r';
    converted_ += c;
  }
  return converted_;
}

}  // namespace remote
