#include "tools/sync/fresh_copies.h"

#include <algorithm>
#include <sstream>
#include <unordered_set>
#include <vector>

#include "foundation/settings.h"
#include "foundation/text/file_date.h"
#include "foundation/text/path_text.h"
#include "foundation/text/short_text.h"
#include "platform/clock.h"

namespace tools {

namespace {

constexpr char kSection[] = "FreshCopies";
constexpr FileTime kMinute = 60'000'000'000;

std::string PlaceOf(const SyncSide& side, const std::string& name) {
  const Location& base = side.base;
  return AddSlash(ReplaceChar(base.url.empty() ? base.FullPath() : base.url, '\\', "/")) +
         ReplaceChar(name, '\\', "/");
}

std::string KeyOf(const SyncSide& from, const std::string& original, const SyncSide& to,
                  const std::string& copy) {
  return std::to_string(std::hash<std::string>()(PlaceOf(from, original) + '\n' + PlaceOf(to, copy)));
}

}  // namespace

void NoteFreshCopies(std::span<const Transfer> transfers, const SyncSide& from, const SyncSide& to,
                     FileTime compared) {
  constexpr FileTime kFresh = 10 * kMinute;  // by a server's clock, too
  constexpr std::size_t kMost = 500;
  const Pairs former = MainSettings().Section(kSection);
  std::vector<const Transfer*> fresh;
  std::unordered_set<std::string> copiedAgain;
  for (const Transfer& each : transfers) {
    if (!each.file.link && each.file.Modified() > compared - kFresh) fresh.push_back(&each);
    if (!former.empty()) copiedAgain.insert(KeyOf(from, each.file.name, to, each.target));
  }
  std::ranges::stable_sort(fresh, std::greater(), [](const Transfer* each) { return each->file.Modified(); });
  if (fresh.size() > kMost) fresh.resize(kMost);
  Pairs notes;
  const std::string now = std::to_string(FileTimeNow());
  for (const Transfer* each : fresh)
    notes.emplace_back(
        KeyOf(from, each->file.name, to, each->target),
        std::to_string(each->file.size) + ' ' + std::to_string(each->file.Modified()) + ' ' + now);
  std::ranges::copy_if(former, std::back_inserter(notes),
                       [&](const auto& note) { return !copiedAgain.contains(note.first); });
  if (notes.size() > kMost) notes.resize(kMost);
  if (notes != former) (void)MainSettings().ReplaceSection(kSection, notes);
}

FreshCopies::FreshCopies() {
  for (const auto& [key, note] : MainSettings().Section(kSection)) notes_.emplace(key, note);
}

bool FreshCopies::IsPart(const SyncRow& pair, Side newer,
                         const std::array<std::shared_ptr<SyncSide>, 2>& sides) const {
  if (notes_.empty()) return false;
  const SyncFile &copy = pair.files[newer], &original = pair.files[Other(newer)];
  const auto note = notes_.find(KeyOf(*sides[Other(newer)], original.name, *sides[newer], copy.name));
  if (note == notes_.end()) return false;
  std::int64_t size = 0;
  FileTime modified = 0, copied = 0;
  std::istringstream(note->second) >> size >> modified >> copied;
  const FileTime clocksDiffer =
      sides[kLeft]->IsRemote() || sides[kRight]->IsRemote() ? 2 * kMinute : kFatStep;
  const bool untouched =
      copy.Modified() >= modified - clocksDiffer && copy.Modified() <= copied + clocksDiffer;
  const bool changed = original.size != size || std::abs(original.Modified() - modified) > kFatStep;
  return untouched && changed && original.size >= copy.size;
}

}  // namespace tools
