#include "tools/sync/fresh_copies.h"

#include <algorithm>
#include <unordered_set>
#include <vector>

#include "foundation/settings.h"
#include "foundation/text/path_text.h"
#include "foundation/text/short_text.h"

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

std::string Describe(const SyncFile& original) {
  return std::to_string(original.size) + ' ' + std::to_string(original.Modified());
}

bool IsFresh(const Transfer& transfer, FileTime compared) {
  constexpr FileTime kFresh = 600'000'000'000;  // by a server's clock, too
  return !transfer.file.link && transfer.file.Modified() > compared - kFresh;
}

}  // namespace

FreshCopies::FreshCopies() {
  for (const auto& [key, note] : MainSettings().Section(kSection)) notes_.emplace(key, note);
}

Suspicion FreshCopies::Suspect(const SyncRow& pair, Side newer,
                               const std::array<std::shared_ptr<SyncSide>, 2>& sides) const {
  const SyncFile &copy = pair.files[newer], &original = pair.files[Other(newer)];
  if (notes_.empty() || original.size < copy.size) return {};
  const auto note = notes_.find(KeyOf(*sides[Other(newer)], original.name, *sides[newer], copy.name));
  if (note == notes_.end() || note->second == Describe(original)) return {};
  return {Leftover::Part, Leftover::Unclear};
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
    notes.emplace_back(KeyOf(from, each->file.name, to, each->target), Describe(each->file));
  std::ranges::copy(MainSettings().Section(kSection), std::back_inserter(notes));
  if (notes.size() > kMost) notes.resize(kMost);
  (void)MainSettings().ReplaceSection(kSection, notes);
}

void ForgetFreshCopies(std::span<const Transfer> transfers, const SyncSide& from, const SyncSide& to,
                       FileTime compared) {
  Pairs notes = MainSettings().Section(kSection);
  if (notes.empty()) return;
  std::unordered_set<std::string> others;
  for (const Transfer& each : transfers)
    if (!IsFresh(each, compared)) others.insert(KeyOf(from, each.file.name, to, each.target));
  if (std::erase_if(notes, [&](const auto& note) { return others.contains(note.first); }) > 0)
    (void)MainSettings().ReplaceSection(kSection, notes);
}

}  // namespace tools
