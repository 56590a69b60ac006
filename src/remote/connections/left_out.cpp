#include "remote/connections/left_out.h"

#include <utility>

#include "archives/pack/listed_deletion.h"
#include "foundation/text_ids.h"
#include "foundation/texts.h"
#include "remote/connections/boxes.h"

namespace remote {

void EventsOfTrees::Status(const std::string& line, StatusKind kind) {
  const auto note = [&](std::string_view words, std::vector<FileData>& names) {
    if (const std::size_t at = line.find(words); at != line.npos && kind == StatusKind::Error)
      names.push_back({.Name = line.substr(at + words.size())});
  };
  note("Left out: ", leftOut_);
  note("Not all was listed: ", notAllListed_);
  JobEvents::Status(line, kind);
}

std::string EventsOfTrees::TakeLeftOut() {
  const std::vector<FileData> names = std::exchange(leftOut_, {}), folders = std::exchange(notAllListed_, {});
  std::string told;
  if (!names.empty()) told = FormatText(text::kLeftOutInAll, names.size()) + archives::FirstNames(names);
  if (!folders.empty())
    told += (told.empty() ? "" : "\n\n") + LoadLangString(text::kListingIncomplete) +
            archives::FirstNames(folders);
  return told;
}

void EventsOfTrees::TellLeftOut(OperationHost& host, std::string failure) {
  const std::string names = TakeLeftOut();
  if (!failure.empty() && !names.empty()) failure += "\n\n";
  if (failure += names; !failure.empty()) Warn(host, std::move(failure), kFtpCaption);
}

}  // namespace remote
