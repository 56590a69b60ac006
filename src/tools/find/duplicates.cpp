#include "tools/find/duplicates.h"

#include <algorithm>
#include <cstring>
#include <deque>
#include <map>
#include <set>
#include <unordered_map>
#include <utility>

#include "archives/archive.h"
#include "foundation/files/checksums.h"
#include "foundation/text_ids.h"
#include "foundation/texts.h"
#include "foundation/work/thread_pool.h"
#include "platform/files/file.h"
#include "platform/files/open_limit.h"
#include "platform/unicode.h"

namespace tools {

namespace {

constexpr std::size_t kHead = 4096, kBlock = 1 << 20, kHeadsInAJob = 16;

using Group = std::vector<Hit*>;

// The sets of two or more with one key, in the order of their first members. An empty key equals none.
template <class Member, class Key>
std::vector<std::vector<Member>> SetsOf(const std::vector<Member>& members, Key keyOf) {
  std::vector<std::vector<Member>> sets;
  std::unordered_map<std::string, std::size_t> places;
  for (const Member& member : members) {
    std::string key = keyOf(member);
    if (key.empty()) continue;
    const auto [place, added] = places.try_emplace(std::move(key), sets.size());
    if (added) sets.emplace_back();
    sets[place->second].push_back(member);
  }
  std::erase_if(sets, [](const auto& set) { return set.size() < 2; });
  return sets;
}

// Pairs of files with one MD5 are passed around as curiosities: the CRC tells them apart.
class Digest {
 public:
  void Add(std::string_view bytes) {
    md5_.Update(bytes);
    crc_ = Crc32(bytes, crc_);
  }
  std::string Final() { return md5_.Final() + std::to_string(crc_); }

 private:
  Md5 md5_;
  std::uint32_t crc_ = 0;
};

// Of the first `count` bytes; "" when the file is not as it was listed, or on a stop.
std::string DigestOfFile(const Hit& hit, std::uint64_t count, const std::stop_token& stop) {
  thread_local const auto buffer = std::make_unique_for_overwrite<char[]>(kBlock);
  File file;
  Entry entry;
  if (file.OpenListed(hit.Name, entry) || entry.size != static_cast<std::uint64_t>(hit.Size)) return {};
  Digest digest;
  for (std::uint64_t at = 0;;) {
    const bool toTheEnd = count == entry.size;  // one byte more shows a file that is longer than it says
    const std::size_t left = std::min<std::uint64_t>(count - at, kBlock - 1),
                      wanted = left + (toTheEnd && at + left == count);
    std::size_t done = 0;
    if (stop.stop_requested() || file.ReadAt(at, buffer.get(), wanted, done) || done != left) return {};
    digest.Add({buffer.get(), done});
    if ((at += done) == count) return digest.Final();
  }
}

class DigestSink : public archives::Sink {
 public:
  explicit DigestSink(std::stop_token stop) : stop_(std::move(stop)) {}
  archives::Result Write(std::string_view bytes) override {
    if (count < kHead) head.Add(bytes.substr(0, kHead - count));
    whole.Add(bytes);
    count += bytes.size();
    return Reached(0, 1);
  }
  archives::Result Reached(std::int64_t, std::int64_t) override {
    return stop_.stop_requested() ? archives::Result::Aborted : archives::Result::Ok;
  }
  Digest head, whole;
  std::uint64_t count = 0;

 private:
  const std::stop_token stop_;
};

// The bytes behind one hit, or behind several hard links.
struct Contents {
  const Hit* hit = nullptr;
  std::string head = {};  // digest of the first kHead bytes; "": unread
  std::string contentsKey =
      {};  // a digest, or "equal to PATH" after a comparison; "": unread or without twin
  bool interrupted = false;
};

// Files of one size that have been equal up to `at`.
struct EqualSoFar {
  struct Member {
    Contents* contents;
    File file;
  };
  std::vector<Member> files = {};
  std::uint64_t at = 0;
};

// Reads the files side by side, block by block. Where blocks differ, the set is parted; a file that differs
// from all others is read no further.
void CompareInStep(const std::vector<Contents*>& set, const std::stop_token& stop) {
  constexpr std::size_t kPiece = 128 << 10;  // two stay in the processor's cache
  thread_local std::string buffer(2 * kPiece, '\0');
  char *const ofFirst = buffer.data(), *const ofOther = ofFirst + kPiece;

  std::vector<EqualSoFar> sets(1);
  for (Contents* each : set) {
    File file;
    Entry entry;
    if (file.OpenListed(each->hit->Name, entry) == 0 &&
        entry.size == static_cast<std::uint64_t>(each->hit->Size))
      sets[0].files.push_back({each, std::move(file)});
  }
  while (!sets.empty() && !stop.stop_requested()) {
    EqualSoFar before = std::move(sets.back());
    sets.pop_back();
    if (before.files.size() < 2) continue;
    EqualSoFar same{.at = before.at}, others{.at = before.at};
    std::size_t read = 0;
    for (EqualSoFar::Member& member : before.files) {
      const bool isFirst = same.files.empty();
      std::size_t done = 0;
      if (member.file.ReadAt(before.at, isFirst ? ofFirst : ofOther, kPiece, done)) continue;
      if (isFirst) read = done;
      const bool equal = isFirst || (done == read && std::memcmp(ofFirst, ofOther, done) == 0);
      (equal ? same : others).files.push_back(std::move(member));
    }
    if (read < kPiece && same.files.size() > 1)
      for (const auto& [contents, file] : same.files)
        contents->contentsKey = "equal to " + same.files[0].contents->hit->Name;
    same.at += read;
    sets.push_back(std::move(others));
    if (read == kPiece) sets.push_back(std::move(same));
  }
}

class ContentsComparison {
 public:
  ContentsComparison(Progress& progress, int helpers)
      : progress_(progress), mostInStep_(std::max(2, FoldersToHold(256) / (helpers + 1))), pool_(helpers) {}

  std::vector<Group> Split(const std::vector<Group>& groups) {
    std::vector<std::vector<Contents*>> distinct;
    for (const Group& group : groups) distinct.push_back(DistinctContents(group));
    ReadHeads(distinct);
    for (const auto& all : distinct) {
      if (IsPairOfFiles(all))
        ReadInStep(all);
      else
        for (const auto& set : SetsOf(all, [](Contents* each) { return each->head; })) ReadWhole(set);
    }
    AwaitJobs(kShareOfHeads, 100);

    std::vector<Group> twins;
    for (std::size_t i = 0; i < groups.size(); ++i)
      if (std::ranges::none_of(distinct[i], &Contents::interrupted))
        for (Group& set : SetsOf(groups[i], [&](Hit* hit) { return KeyOf(*hit); }))
          twins.push_back(std::move(set));
    return twins;
  }

 private:
  static constexpr int kShareOfHeads = 20;  // percent

  static bool IsPairOfFiles(const std::vector<Contents*>& set) {
    return set.size() == 2 && !set[0]->hit->InArchive() && !set[1]->hit->InArchive();
  }

  // Hard links are twins of each other without being read.
  std::string KeyOf(const Hit& hit) const {
    const Contents& contents = *of_.at(&hit);
    return contents.contentsKey.empty() ? "inode of " + contents.hit->Name + std::to_string(contents.hit->Seq)
                                        : contents.contentsKey;
  }

  std::vector<Contents*> DistinctContents(const Group& group) {
    std::vector<Contents*> distinct;
    std::map<std::pair<std::uint64_t, std::uint64_t>, Contents*> files;
    for (const Hit* hit : group) {
      Contents*& known = files[{hit->volume, hit->inode}];
      if (!known || hit->InArchive()) distinct.push_back(known = &all_.emplace_back(Contents{hit}));
      of_[hit] = known;
    }
    return distinct;
  }

  void ReadHeads(const std::vector<std::vector<Contents*>>& distinct) {
    std::map<std::string_view, std::vector<Contents*>> members;  // by archive
    std::vector<Contents*> files;
    const auto readFiles = [&] {
      AddJob(std::exchange(files, {}), [this](const std::vector<Contents*>& some) {
        for (Contents* each : some) {
          const auto size = static_cast<std::uint64_t>(each->hit->Size);
          each->head = DigestOfFile(*each->hit, std::min<std::uint64_t>(size, kHead), stop_);
          if (size <= kHead) each->contentsKey = each->head;
        }
      });
    };
    for (const auto& all : distinct) {
      if (all.size() < 2 || IsPairOfFiles(all)) continue;
      for (Contents* each : all) {
        (each->hit->InArchive() ? members[each->hit->ArchiveFile()] : files).push_back(each);
        if (files.size() == kHeadsInAJob) readFiles();
      }
    }
    readFiles();
    for (auto& [archive, wanted] : members)
      AddJob(std::move(wanted), [this](const auto& some) { ReadMembers(some); });
    AwaitJobs(0, kShareOfHeads);
  }

  void ReadMembers(const std::vector<Contents*>& members) const {
    std::map<std::pair<std::int64_t, std::string_view>, Contents*> wanted;
    for (Contents* each : members) wanted[{each->hit->locator, each->hit->NameInArchive()}] = each;
    const auto archive = archives::OpenArchive(members[0]->hit->ArchiveFile(), {.progress = &progress_});
    archives::ArchiveEntry entry;
    while (archive && !wanted.empty() && !stop_.stop_requested() &&
           archive->Next(entry) == archives::Step::Entry) {
      const auto member = wanted.extract({entry.locator, entry.name});
      DigestSink sink(stop_);
      if (!member || archive->Extract(entry, sink) != archives::Result::Ok) continue;
      Contents& contents = *member.mapped();
      if (sink.count != static_cast<std::uint64_t>(contents.hit->Size)) continue;
      contents.head = sink.head.Final();
      contents.contentsKey = sink.whole.Final();
    }
  }

  void ReadInStep(const std::vector<Contents*>& files) {
    AddJob(files, [this](const std::vector<Contents*>& set) { CompareInStep(set, stop_); });
  }

  // Archive members have been read to their end, so files are compared with them by digests.
  void ReadWhole(const std::vector<Contents*>& set) {
    if (std::ssize(set) <= mostInStep_ &&
        std::ranges::all_of(set, [](Contents* each) { return each->contentsKey.empty(); }))
      return ReadInStep(set);
    for (Contents* each : set)
      if (each->contentsKey.empty())
        AddJob({each}, [this, each](const auto&) {
          each->contentsKey = DigestOfFile(*each->hit, each->hit->Size, stop_);
        });
  }

  void AddJob(std::vector<Contents*> some, std::function<void(const std::vector<Contents*>&)> work) {
    jobs_.push_back(pool_.Add([this, some = std::move(some), work = std::move(work)] {
      if (!stop_.stop_requested()) work(some);
      if (stop_.stop_requested())
        for (Contents* each : some) each->interrupted = true;
    }));
  }

  void AwaitJobs(std::size_t fromPercent, std::size_t toPercent) {
    const std::string caption = LoadLangString(text::kComparisonHeading) + " ";
    for (std::size_t i = 0; i < jobs_.size(); ++i) {
      progress_.Text(caption + std::to_string(fromPercent + (toPercent - fromPercent) * i / jobs_.size()) +
                     " %");
      pool_.Await(jobs_[i]);
    }
    jobs_.clear();
  }

  Progress& progress_;
  const std::stop_token stop_ = progress_.StopToken();
  std::deque<Contents> all_;
  std::unordered_map<const Hit*, Contents*> of_;
  const int mostInStep_;  // files that one job may have open
  std::vector<ThreadPool::Ticket> jobs_;
  ThreadPool pool_;  // last: its threads use the others
};

// A file that is mounted in a second place looks like a hard link, but has one name and goes with it. Neither
// place is listed: the list cannot show which of them is the file itself.
void DropMountedTwice(Group& group) {
  std::set<std::pair<std::uint64_t, std::uint64_t>> seen, twice;
  for (const Hit* hit : group)
    if (Entry entry; !hit->InArchive() && !seen.emplace(hit->volume, hit->inode).second &&
                     (Stat(hit->Name, entry) || entry.hardLinks < 2))
      twice.emplace(hit->volume, hit->inode);
  std::erase_if(group, [&](const Hit* hit) { return twice.contains({hit->volume, hit->inode}); });
}

}  // namespace

std::vector<Hit> FindDuplicates(std::vector<Hit> hits, const SearchOptions::Duplicates& same,
                                Progress& progress, int helpers) {
  if (same.sameContents && !progress.GoOn()) return {};
  const bool bySize = same.sameSize || same.sameContents;
  const auto keyOf = [&](const Hit* hit) -> std::string {
    if (!hit->ownContents || (bySize && hit->Size < 0)) return {};
    return (same.sameName ? FoldCase(hit->LastPart()) : "") + '\\' +
           (bySize ? std::to_string(hit->Size) : "");
  };
  Group all;
  for (Hit& hit : hits) all.push_back(&hit);
  std::vector<Group> groups = SetsOf(all, keyOf);
  for (Group& group : groups) DropMountedTwice(group);
  std::erase_if(groups, [](const Group& group) { return group.size() < 2; });
  if (same.sameContents) groups = ContentsComparison(progress, helpers).Split(groups);

  // Only what has a twin is sorted. Each group then stands where its first member does.
  std::vector<Hit> twins;
  std::vector<std::size_t> groupOf(hits.size());
  for (std::size_t group = 0; group < groups.size(); ++group)
    for (Hit* hit : groups[group]) {
      hit->Seq = hit - hits.data();
      groupOf[hit->Seq] = group;
      twins.push_back(std::move(*hit));
    }
  twins = SortedHits(std::move(twins), {.type = same.sameName ? kSortResults : kSortSize});
  all.clear();
  for (Hit& hit : twins) all.push_back(&hit);
  std::vector<Hit> listed;
  for (const Group& group : SetsOf(all, [&](const Hit* hit) { return std::to_string(groupOf[hit->Seq]); })) {
    for (Hit* hit : group) listed.push_back(std::move(*hit));
    listed.back().Flags |= flag::kGroupEnd;
  }
  return listed;
}

}  // namespace tools
