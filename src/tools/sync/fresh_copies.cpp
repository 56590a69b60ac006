#include "tools/sync/fresh_copies.h"

#include <algorithm>
#include <cstdlib>
#include <unordered_set>
#include <vector>

#include "foundation/settings.h"
#include "foundation/text/path_text.h"
#include "foundation/text/short_text.h"
#include "tools/sync/sides.h"

namespace tools {

namespace {

constexpr char kSection[] = "FreshCopies";

std::string PlaceOf(const SyncSide& side, const std::string& name) {
  const Location& base = side.base;
  return AddSlash(ReplaceChar(base.url.empty() ? base.FullPath() : base.url, '\\', "/")) +
         ReplaceChar(name, '\\', "/");
}

std::string KeyOf(const SyncSide& from, const std::string& original, const SyncSide& to,
                  const std::string& copy) {
  return std::to_string(std::hash<std::string>()(PlaceOf(from, original) + '\n' + PlaceOf(to, copy)));
}

bool IsFresh(const Transfer& transfer, FileTime compared) {
  constexpr FileTime kFresh = 600'000'000'000;  // by a server's clock, too, and after a pause
  return !transfer.file.link && transfer.file.Modified() > compared - kFresh;
}

}  // namespace

FreshCopies::FreshCopies() {
  for (const auto& [key, note] : MainSettings().Section(kSection))
    sizes_.emplace(key, std::atoll(note.c_str()));
}

Suspicion FreshCopies::Suspect(const SyncRow& pair, Side newer,
                               const std::array<std::shared_ptr<SyncSide>, 2>& sides) const {
  const SyncFile &copy = pair.files[newer], &original = pair.files[Other(newer)];
  if (sizes_.empty() || original.size <= copy.size) return {};
  const auto size = sizes_.find(KeyOf(*sides[Other(newer)], original.name, *sides[newer], copy.name));
  return {size != sizes_.end() && original.size > size->second ? Leftover::Part : Leftover::None};
}

void NoteFreshCopies(std::span<const Transfer> transfers, const SyncSide& from, const SyncSide& to,
                     FileTime compared) {
  constexpr std::size_t kMost = 500;
  std::vector<const Transfer*> fresh;
  for (const Transfer& each : transfers)
    if (IsFresh(each, compared)) fresh.push_back(&each);
  if (fresh.empty()) return;
  std::ranges::stable_sort(fresh, std::greater(), [](const Transfer* each) { return each->file.Modified(); });
  if (fresh.size() > kMost) fresh.resize(kMost);
  Pairs notes;  // the first of equal keys counts
  for (const Transfer* each : fresh)
    notes.emplace_back(KeyOf(from, each->file.name, to, each->target), std::to_string(each->file.size));
  std::ranges::copy(MainSettings().Section(kSection), std::back_inserter(notes));
  if (notes.size() > kMost) notes.resize(kMost);
  (void)MainSettings().ReplaceSection(kSection, notes);
}

void ForgetFreshCopies(std::span<const Transfer> transfers, SyncSide& from, const SyncSide& to,
                       FileTime compared, SyncRun& run) {
  Pairs notes = MainSettings().Section(kSection);
  if (notes.empty()) return;
  std::vector<SyncFile> fresh;
  for (const Transfer& each : transfers)
    if (IsFresh(each, compared)) fresh.push_back(each.file);
  const std::unordered_set<std::string> growing = from.ChangedAmong(fresh, run);
  std::unordered_set<std::string> others;
  for (const Transfer& each : transfers) {
    if (!growing.contains(each.file.name)) others.insert(KeyOf(from, each.file.name, to, each.target));
    others.insert(KeyOf(to, each.target, from, each.file.name));
  }
  if (std::erase_if(notes, [&](const auto& note) { return others.contains(note.first); }) > 0)
    (void)MainSettings().ReplaceSection(kSection, notes);
}

}  // namespace tools
