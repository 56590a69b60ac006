#include "remote/connections/left_out.h"

#include "archives/pack/listed_deletion.h"
#include "foundation/text_ids.h"
#include "remote/connections/boxes.h"

namespace remote {

void EventsOfTrees::Log(const std::string& line, StatusKind kind) {
  constexpr std::string_view kLeftOut = "Left out: ";
  if (const std::size_t at = line.find(kLeftOut); at != line.npos && kind == StatusKind::Error)
    leftOut_.push_back({.Name = line.substr(at + kLeftOut.size())});
  JobEvents::Log(line, kind);
}

void EventsOfTrees::TellLeftOut(OperationHost& host) const {
  if (!leftOut_.empty())
    Warn(host, FormatText(text::kLeftOutInAll, leftOut_.size()) + archives::FirstNames(leftOut_));
}

}  // namespace remote
