#include "tools/find/archive_search.h"

#include "archives/archive.h"

namespace tools {

namespace {

using archives::Result;

// Ends the decoding at the first hit.
class SearchingSink : public archives::Sink {
 public:
  SearchingSink(const TextPattern& pattern, std::stop_token stop)
      : pattern_(pattern), stop_(std::move(stop)) {}

  Result Write(std::string_view bytes) override {
    held_ += bytes;
    if (held_.size() >= kBlock) Search(false);
    return Reached(0, 1);
  }
  Result Reached(std::int64_t, std::int64_t) override {
    return found_ || stop_.stop_requested() ? Result::Aborted : Result::Ok;
  }
  // std::nullopt: the entry could not be read far enough to tell.
  std::optional<bool> Found(Result decoded) {
    if (!found_ && decoded == Result::Ok) Search(true);
    return found_ || decoded == Result::Ok ? std::optional(found_) : std::nullopt;
  }

 private:
  static constexpr std::size_t kBlock = 256 * 1024;

  void Search(bool ends) {
    if (block_.begins) block_.bigEndian = pattern_.IsUtf16() && held_.starts_with("\xFE\xFF");
    block_.bytes = held_;
    block_.ends = ends;
    found_ = found_ || pattern_.Find(block_).has_value();
    if (ends) return;
    const std::size_t done =
        (held_.size() - std::min(held_.size(), pattern_.Overlap(block_))) & ~std::size_t{1};
    held_.erase(0, done);
    block_.begins = block_.begins && done == 0;
  }

  const TextPattern& pattern_;
  const std::stop_token stop_;
  std::string held_;
  TextBlock block_;
  bool found_ = false;
};

bool MatchesText(archives::Archive& archive, const archives::ArchiveEntry& entry, const TMatchFile& matcher,
                 const std::stop_token& stop) {
  if (entry.kind != archives::EntryKind::File || (entry.flags & flag::kEncrypted) ||
      !matcher.Pattern().Valid())
    return false;
  SearchingSink sink(matcher.Pattern(), stop);
  return sink.Found(archive.Extract(entry, sink)) == !matcher.NotContaining;
}

}  // namespace

bool SearchArchiveFile(const std::string& path, const TMatchFile& matcher, Progress& progress,
                       std::vector<Hit>& hits) {
  const auto archive = archives::OpenArchive(path, {.progress = &progress});
  if (!archive || archive->Type() == archives::kUc2) return false;
  const std::stop_token stop = progress.StopToken();
  for (archives::ArchiveEntry entry;
       !stop.stop_requested() && archive->Next(entry) == archives::Step::Entry;) {
    Hit hit{entry.AsFileData()};
    if (!matcher.MatchDirPath(entry.name) || !matcher.MatchName(hit) || !matcher.MatchProperties(hit))
      continue;
    if (matcher.FindText && !MatchesText(*archive, entry, matcher, stop)) continue;
    hit.Name = path + '/' + entry.name;
    hit.archiveLength = path.size();
    hit.locator = entry.locator;
    hit.ownContents = entry.kind == archives::EntryKind::File;
    hits.push_back(std::move(hit));
  }
  return true;
}

}  // namespace tools
