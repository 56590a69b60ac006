#include "remote/connections/left_out.h"

#include <utility>

#include "archives/pack/listed_deletion.h"
#include "foundation/text_ids.h"
#include "foundation/texts.h"
#include "remote/connections/boxes.h"

namespace remote {

void EventsOfTrees::Status(const std::string& line, StatusKind kind) {
  constexpr std::string_view kLeftOut = "Left out: ";
  if (const std::size_t at = line.find(kLeftOut); at != line.npos && kind == StatusKind::Error)
    leftOut_.push_back({.Name = line.substr(at + kLeftOut.size())});
  JobEvents::Status(line, kind);
}

std::string EventsOfTrees::TakeLeftOut() {
  const std::vector<FileData> names = std::exchange(leftOut_, {});
  return names.empty() ? "" : FormatText(text::kLeftOutInAll, names.size()) + archives::FirstNames(names);
}

void EventsOfTrees::TellLeftOut(OperationHost& host) {
  if (const std::string names = TakeLeftOut(); !names.empty()) Warn(host, names, kFtpCaption);
}

}  // namespace remote
