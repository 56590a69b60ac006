#include "tools/find/search.h"

#include <algorithm>
#include <atomic>
#include <deque>
#include <map>
#include <set>

#include "archives/detection.h"
#include "archives/packers/plugin_registry.h"
#include "foundation/files/drives.h"
#include "foundation/files/tree_walk.h"
#include "foundation/text/path_text.h"
#include "foundation/text/short_text.h"
#include "foundation/text_ids.h"
#include "foundation/texts.h"
#include "foundation/work/thread_pool.h"
#include "panels/model/match_file.h"
#include "platform/files/file.h"
#include "platform/paths.h"
#include "remote/plugins/plugin_path.h"
#include "remote/plugins/plugin_walk.h"
#include "tools/find/archive_search.h"
#include "tools/find/duplicates.h"
#include "tools/find/search_start.h"

namespace tools {

namespace {

constexpr std::size_t kBatch = 32, kMostPending = 4096;

using Identity = std::pair<std::uint64_t, std::uint64_t>;  // volume and inode

// An entry whose name fits, or an archive to look into.
struct Candidate {
  std::string path;
  bool nameFits = true, archive = false;
  bool listedFile = false;  // a listing has shown it as neither folder nor link
  bool named = false;       // the user chose it, so it counts even when it is hidden
};

struct Batch {
  std::vector<Candidate> candidates;
  std::vector<Hit> hits;
  std::atomic<bool> done = false;
  ThreadPool::Ticket ticket;
};

struct Start {
  enum Kind { Missing, Folder, Archive, SelectedFile, Plugin } kind;
  std::string path;
};

Start StartAt(const std::string& path, bool selected) {
  if (IsPluginFsPath(path)) return {Start::Plugin, path};
  Entry entry;
  if (path.empty() || !IsDriveAllowed(path[0]) || Stat(path, entry)) return {Start::Missing, path};
  if (entry.IsFolder()) return {Start::Folder, path};
  if (selected) return {Start::SelectedFile, path};
  return {archives::GetArchiveType(path) == archives::kNoArchive ? Start::Missing : Start::Archive, path};
}

Hit HitOf(const std::string& path, const Entry& entry) {
  Hit hit;
  hit.Name = path;
  hit.Size = static_cast<std::int64_t>(entry.size);
  hit.DateTime = FileTimeToPacked(entry.modified);
  hit.Attr = entry.attr | (NameOf(path).starts_with('.') ? attr::kHidden : 0);
  hit.Flags =
      (entry.link ? flag::kLink : 0) | (entry.IsPlainFile() && (entry.mode & 0111) ? flag::kExecutable : 0);
  hit.volume = entry.volume;
  hit.inode = entry.inode;
  hit.ownContents = entry.IsPlainFile() && !entry.link;
  return hit;
}

class Search {
 public:
  Search(const SearchOrder& order, Progress& progress, const std::function<void(const Hit&)>& found)
      : order_(order), progress_(progress), found_(found), matcher_(order.options), pool_(order.helpers) {}

  SearchResult Run() {
    const std::vector<Start> starts = Starts();
    result_.inArchives = matcher_.SearchArchives;
    result_.startFound = order_.options.onlySelected || starts.front().kind != Start::Missing;
    if (!result_.startFound) return result_;
    for (const Start& start : starts) Begin(start);
    HandOver();
    TakeFinished(0);
    if (matcher_.DupeFinder)
      result_.hits =
          FindDuplicates(std::move(result_.hits), order_.options.duplicates, progress_, order_.helpers);
    else
      result_.hits = SortedHits(std::move(result_.hits), order_.order);
    result_.stopped = stop_.stop_requested();
    return std::move(result_);
  }

 private:
  // Without files that are named twice.
  std::vector<Start> Starts() {
    const bool selected = order_.options.onlySelected;
    const std::string& typed = matcher_.StartDir.empty() ? order_.options.searchIn : matcher_.StartDir;
    if (selected && !order_.selected.empty() && IsPluginFsPath(order_.panelPath))
      return {{Start::Plugin, order_.panelPath}};
    std::vector<Start> starts;
    for (const std::string& path : selected ? order_.selected : StartFolders(typed, order_.panelPath)) {
      const Start start = StartAt(path, selected);
      if (Entry entry;
          (start.kind == Start::Archive || start.kind == Start::SelectedFile) && !Stat(path, entry)) {
        if (IsNamed(path, entry)) continue;
        named_.emplace(Identity(entry.volume, entry.inode), path);
      }
      starts.push_back(start);
    }
    return starts;
  }

  bool IsNamed(const std::string& path, const Entry& entry) const {
    const auto [first, last] = named_.equal_range({entry.volume, entry.inode});
    return std::any_of(first, last, [&](const auto& named) { return SameEntry(named.second, path); });
  }

  void Begin(const Start& start) {
    if (start.kind == Start::Plugin) WalkPlugin(start.path);
    if (start.kind == Start::Folder) Walk(start.path);
    if (start.kind == Start::SelectedFile) Consider({.path = start.path, .named = true}, false);
    if (start.kind == Start::Archive) {
      result_.inArchives = true;
      Add({.path = start.path, .nameFits = false, .archive = true, .named = true});
    }
  }

  void WalkPlugin(const std::string& folder) {
    fsplugin::PluginSearch search{.folder = fsplugin::ResolvePath(folder, {}), .matcher = matcher_};
    for (const std::string& path : order_.selected) search.selected.emplace_back(NameOf(path));
    search.found = [this](FileData entry) {
      Hit hit{std::move(entry)};
      hit.inode = result_.hits.size();  // each is a file of its own
      Take(std::move(hit));
    };
    if (!SearchInFsPlugin(search, progress_, order_.host.get()) && result_.hits.empty())
      result_.startFound = false;
  }

  void Walk(const std::string& folder) {
    TreeWalk walk(folder,
                  {.stop = stop_, .namesOnly = true, .enterStart = true, .wholeDrive = IsRootPath(folder)});
    while (const TreeStep* step = walk.Next()) {
      if (step->kind != TreeStep::File && step->kind != TreeStep::Folder) continue;
      const Entry& entry = step->entry;
      const bool shown = order_.withHidden || !entry.name.starts_with('.');
      if (step->depth > 0 && shown)
        Consider({.path = step->path, .listedFile = !entry.link && !entry.IsFolder()}, entry.IsFolder());
      if (step->kind == TreeStep::Folder && !((step->depth == 0 || shown) && Enters(*step)))
        walk.SkipFolder();
    }
  }

  bool Enters(const TreeStep& step) {
    Entry folder;
    if (Stat(step.path, folder)) return false;
    if (step.depth > 0 && (IsHidden(folder) || !matcher_.MatchDirName(step.entry.name) ||
                           (order_.options.onlySelected && !order_.belowSelected)))
      return false;
    if (!entered_.emplace(folder.volume, folder.inode).second) return false;
    progress_.Text(step.path);
    TakeFinished(kMostPending);
    if (pending_.empty()) HandOver();  // rare hits must not wait for a full batch
    return true;
  }

  bool IsHidden(const Entry& entry) const {
    const bool special = !entry.IsFolder() && !entry.link && !entry.IsPlainFile();  // listed as a system file
    return !order_.withHidden && (special || (entry.attr & (attr::kHidden | attr::kSystem)));
  }

  void Consider(Candidate candidate, bool folder) {
    if (folder && (matcher_.FindText || matcher_.DupeFinder)) return;
    const std::string_view name = NameOf(candidate.path);
    candidate.nameFits = matcher_.MatchName({.Name = std::string(name)});
    candidate.archive = matcher_.SearchArchives && !folder &&
                        IsSearchableArchiveName(
                            name, [&](std::string_view) { return IsOfPlugin(name); }, furtherArchives_);
    if (candidate.nameFits || candidate.archive) Add(std::move(candidate));
  }

  bool IsOfPlugin(std::string_view name) {
    const auto [known, added] = ofPlugin_.try_emplace(std::string(StrAfterLast(name, '.')));
    if (added) known->second = archives::GetPluginTypeOfFile(name) != archives::kNoArchive;
    return known->second;
  }

  // An archive is a job of its own. Plug-ins take one call at a time, so helpers would only wait for them.
  void Add(Candidate candidate) {
    const bool archive = candidate.archive, here = archive && IsOfPlugin(NameOf(candidate.path));
    if (archive) HandOver();
    gathered_.push_back(std::move(candidate));
    if (archive || gathered_.size() == kBatch) HandOver(here);
  }

  void HandOver(bool here = false) {
    if (gathered_.empty()) return;
    Batch& batch = pending_.emplace_back();
    batch.candidates.swap(gathered_);
    const auto work = [this, &batch] {
      for (const Candidate& candidate : batch.candidates)
        if (!stop_.stop_requested()) Examine(candidate, batch.hits);
      batch.done = true;
    };
    if (here)
      work();
    else
      batch.ticket = pool_.Add(work);
    TakeFinished(kMostPending);
  }

  // In their order; waits while more than `most` are pending.
  void TakeFinished(std::size_t most) {
    for (; !pending_.empty() && (pending_.front().done || pending_.size() > most); pending_.pop_front()) {
      Batch& batch = pending_.front();
      if (!batch.done) pool_.Await(batch.ticket);
      for (Hit& hit : batch.hits) Take(std::move(hit));
    }
  }

  void Take(Hit hit) {
    hit.Seq = static_cast<std::int64_t>(result_.hits.size());
    hit.Flags |= flag::kSearchResult;
    if (found_ && !matcher_.DupeFinder) found_(hit);
    result_.hits.push_back(std::move(hit));
  }

  // In a helper.
  void Examine(const Candidate& candidate, std::vector<Hit>& hits) const {
    const std::string& path = candidate.path;
    File file;
    Entry entry;
    const bool opens = matcher_.FindText && candidate.listedFile && !candidate.archive;
    if (opens ? file.OpenListed(path, entry) : Stat(path, entry)) return;
    if (!candidate.named && (IsHidden(entry) || IsNamed(path, entry))) return;

    const std::size_t before = hits.size();
    const bool searchedInside = candidate.archive && SearchArchiveFile(path, matcher_, progress_, hits);
    for (std::size_t i = before; i < hits.size() && entry.link; ++i) hits[i].ownContents = false;
    if (!candidate.nameFits || (searchedInside && matcher_.FindText)) return;

    Hit hit = HitOf(path, entry);
    if (!matcher_.MatchProperties(hit)) return;
    if (matcher_.FindText) {
      if (!file.IsOpen() && file.Open(path, Access::Read)) return;
      if (matcher_.SearchText(file, [this] { return stop_.stop_requested(); }) < 0) return;
    }
    hits.push_back(std::move(hit));
  }

  const SearchOrder& order_;
  Progress& progress_;
  const std::function<void(const Hit&)>& found_;
  const std::stop_token stop_ = progress_.StopToken();
  const TMatchFile matcher_;
  const std::optional<MaskList> furtherArchives_ = SearchInFilesMasks();
  std::multimap<Identity, std::string> named_;  // files; complete before a helper runs
  std::set<Identity> entered_;
  std::map<std::string, bool> ofPlugin_;  // by extension
  std::vector<Candidate> gathered_;
  std::deque<Batch> pending_;
  SearchResult result_;
  ThreadPool pool_;  // last: its threads use the others
};

}  // namespace

SearchResult RunSearch(const SearchOrder& order, Progress& progress,
                       const std::function<void(const Hit&)>& found) {
  return Search(order, progress, found).Run();
}

std::string SearchSummary(const SearchResult& result) {
  const auto folders = std::ranges::count_if(result.hits, &Hit::IsDir);
  const std::string found = result.hits.empty()
                                ? LoadLangString(text::kSearchFoundNothing)
                                : FormatText(text::kSearchFound, std::ssize(result.hits) - folders, folders);
  return result.stopped ? found + LoadLangString(text::kSearchWasAborted) : found;
}

}  // namespace tools
