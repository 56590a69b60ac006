#include "tools/find/search.h"

#include <algorithm>
#include <atomic>
#include <map>
#include <mutex>
#include <set>
#include <span>
#include <utility>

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

constexpr std::size_t kBatch = 32;
constexpr int kMostAhead = 4096;

using Identity = std::pair<std::uint64_t, std::uint64_t>;  // volume and inode

// An entry whose name fits, or an archive to look into.
struct Candidate {
  std::string path;
  bool nameFits = true, archive = false;
  bool listedFile = false;  // a listing has shown it as neither folder nor link
  bool named = false;       // the user chose it, so it counts even when it is hidden
};

// One job: some entries to look at, then a folder to list. What the listing brings are pieces of their own.
struct Piece {
  std::vector<Candidate> candidates = {};
  std::string folder = {};  // "": none
  bool isStart = false;     // the user chose the folder, so it may be hidden or a link
  bool wholeDrive = false;  // see TreeOptions
  bool ofPlugin = false;    // an archive for a plug-in

  std::atomic<bool> dropped = false;  // lies below a folder that was searched by another path
  ThreadPool::Ticket ticket = {};     // null: not given to a helper

  std::vector<Hit> hits = {};
  std::optional<Identity> listed = {};              // which folder `folder` is; none: it was not entered
  std::vector<std::shared_ptr<Piece>> inside = {};  // of the folder: its files, then its subfolders

  bool IsDone() const { return candidates.empty() && folder.empty(); }
};
using Pieces = std::vector<std::shared_ptr<Piece>>;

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

// Helpers list folders and look into files, each at the place that comes next in the tree. The thread that
// runs the search takes their hits in the order of the tree, and works like a helper while it waits.
class Search {
 public:
  Search(const SearchOrder& order, Progress& progress, const std::function<void(const Hit&)>& found)
      : order_(order), progress_(progress), found_(found), matcher_(order.options), pool_(order.helpers) {}

  SearchResult Run() {
    const std::vector<Start> starts = Starts();
    result_.inArchives = matcher_.SearchArchives;
    result_.startFound = order_.options.onlySelected || starts.front().kind != Start::Missing;
    if (!result_.startFound) return result_;
    Pieces pieces;
    for (const Start& start : starts)
      if (start.kind == Start::Plugin) {
        TakeAll(std::exchange(pieces, {}));
        WalkPlugin(start.path);
      } else {
        AddStart(start, pieces);
      }
    TakeAll(std::move(pieces));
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

  void AddStart(const Start& start, Pieces& pieces) {
    if (start.kind == Start::Folder) {
      pieces.push_back(std::make_shared<Piece>());
      pieces.back()->folder = start.path;
      pieces.back()->isStart = true;
      pieces.back()->wholeDrive = IsRootPath(start.path);
    }
    if (Candidate file{.path = start.path, .named = true};
        start.kind == Start::SelectedFile && Consider(file, false))
      Add(std::move(file), pieces);
    if (start.kind == Start::Archive) {
      result_.inArchives = true;
      Add({.path = start.path, .nameFits = false, .archive = true, .named = true}, pieces);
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

  void TakeAll(Pieces pieces) {
    GiveToHelpers(pieces);
    std::ranges::reverse(pieces);  // the next one stands last
    while (!pieces.empty()) {
      const std::shared_ptr<Piece> piece = std::move(pieces.back());
      pieces.pop_back();
      if (!piece->folder.empty() && !piece->dropped) progress_.Text(piece->folder);
      // A job holds its piece, so the piece must not hold on to the job.
      const ThreadPool::Ticket job = std::exchange(piece->ticket, nullptr);
      job ? pool_.Await(job) : Work(*piece);
      if (!piece->dropped)
        for (Hit& hit : piece->hits) Take(std::move(hit));
      ahead_ -= static_cast<int>(piece->inside.size());
      if (piece->dropped || (piece->listed && !entered_.insert(*piece->listed).second))
        for (const auto& each : piece->inside) each->dropped = true;
      else
        GiveToHelpers(piece->inside);
      pieces.insert(pieces.end(), piece->inside.rbegin(), piece->inside.rend());
    }
  }

  // Plug-ins take one call at a time, so helpers would only wait for them.
  void GiveToHelpers(std::span<const std::shared_ptr<Piece>> pieces) {
    for (auto piece = pieces.rbegin(); piece != pieces.rend(); ++piece)
      if (!(*piece)->ticket && !(*piece)->ofPlugin && !(*piece)->IsDone())
        (*piece)->ticket = pool_.AddFirst([this, piece = *piece] { Work(*piece); });
  }

  void Work(Piece& piece) {
    for (const Candidate& candidate : std::exchange(piece.candidates, {}))
      if (!stop_.stop_requested() && !piece.dropped) Examine(candidate, piece.hits);
    if (piece.folder.empty() || piece.dropped) return;
    List(piece);
    const std::span inside = piece.inside;
    const bool filesFirst = !inside.empty() && inside[0]->folder.empty() && !inside[0]->ofPlugin;
    // Who is too far ahead leaves the rest to the thread that takes the hits.
    if ((ahead_ += static_cast<int>(inside.size())) < kMostAhead) GiveToHelpers(inside.subspan(filesFirst));
    if (filesFirst) Work(*inside[0]);
  }

  // Each folder is opened by its path: those that wait are too many to be held open, and a search only reads.
  void List(Piece& piece) {
    TreeWalk walk(
        piece.folder,
        {.stop = stop_, .namesOnly = true, .enterStart = piece.isStart, .wholeDrive = piece.wholeDrive});
    const TreeStep* step = walk.Next();
    if (!step || step->kind != TreeStep::Folder || (!piece.isStart && IsHidden(step->entry))) return;
    piece.listed = Identity(step->entry.volume, step->entry.inode);
    while ((step = walk.Next())) {
      const std::string& name = step->entry.name;
      const bool folder = step->kind == TreeStep::Folder, staysOut = folder && walk.StaysOut();
      if (folder) walk.SkipFolder();
      if ((!folder && step->kind != TreeStep::File) || (!order_.withHidden && name.starts_with('.')))
        continue;
      Candidate entry{.path = step->path, .listedFile = !step->entry.link && !step->entry.IsFolder()};
      const bool counts = Consider(entry, step->entry.IsFolder());
      if (!folder) {
        if (counts) Add(std::move(entry), piece.inside);
        continue;
      }
      const auto& subfolder = piece.inside.emplace_back(std::make_shared<Piece>());
      if (!staysOut && matcher_.MatchDirName(name) && (!order_.options.onlySelected || order_.belowSelected))
        subfolder->folder = step->path;
      if (counts) subfolder->candidates.push_back(std::move(entry));
    }
  }

  bool IsHidden(const Entry& entry) const {
    const bool special = !entry.IsFolder() && !entry.link && !entry.IsPlainFile();  // listed as a system file
    return !order_.withHidden && (special || (entry.attr & (attr::kHidden | attr::kSystem)));
  }

  // Whether the name alone makes it worth a look.
  bool Consider(Candidate& candidate, bool folder) {
    if (folder && (matcher_.FindText || matcher_.DupeFinder)) return false;
    const std::string_view name = NameOf(candidate.path);
    candidate.nameFits = matcher_.MatchName({.Name = std::string(name)});
    candidate.archive = matcher_.SearchArchives && !folder &&
                        IsSearchableArchiveName(
                            name, [&](std::string_view) { return IsOfPlugin(name); }, furtherArchives_);
    return candidate.nameFits || candidate.archive;
  }

  bool IsOfPlugin(std::string_view name) {
    const std::lock_guard lock(ofPluginMutex_);
    const auto [known, added] = ofPlugin_.try_emplace(std::string(StrAfterLast(name, '.')));
    if (added) known->second = archives::GetPluginTypeOfFile(name) != archives::kNoArchive;
    return known->second;
  }

  // Files share a piece, but an archive has its own.
  void Add(Candidate candidate, Pieces& pieces) {
    const bool fits = !candidate.archive && !pieces.empty() && pieces.back()->folder.empty() &&
                      pieces.back()->candidates.size() < kBatch && !pieces.back()->candidates[0].archive;
    if (!fits) pieces.push_back(std::make_shared<Piece>());
    pieces.back()->ofPlugin = candidate.archive && IsOfPlugin(NameOf(candidate.path));
    pieces.back()->candidates.push_back(std::move(candidate));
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
  std::mutex ofPluginMutex_;
  std::map<std::string, bool> ofPlugin_;  // by extension
  std::atomic<int> ahead_ = 0;            // pieces that were listed and not yet taken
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
