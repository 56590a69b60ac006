#include "panels/selection.h"

#include <algorithm>
#include <deque>
#include <memory>
#include <mutex>

#include "foundation/settings.h"
#include "foundation/text/mask_list.h"
#include "foundation/text/path_text.h"
#include "foundation/text/short_text.h"
#include "foundation/texts.h"
#include "foundation/work/worker_thread.h"
#include "panels/load.h"
#include "panels/model/match_file.h"
#include "panels/model/shell_place.h"
#include "panels/place_provider.h"
#include "panels/result_list.h"
#include "panels/write_errors.h"
#include "platform/drives/volumes.h"
#include "platform/files/contents.h"
#include "platform/paths.h"
#include "platform/unicode.h"

namespace {

bool MayTake(const tfileitem& item, bool select) {
  return !item.IsParent() && (!item.IsDir() || !select || CurrentSettings()->markDirectories);
}

// Gives the number of matches, also of those that had the wanted state before.
int SetMatches(PanelState& panel, const std::vector<char>& matches, bool select) {
  panel.SetWhere([&](int row) { return matches[row] != 0; }, select);
  return static_cast<int>(std::ranges::count(matches, 1));
}

// Which of the panel's entries a saved search finds. Searching contents takes time, so a worker does it, with
// copies of the entries.
int SelectByMatcher(PanelState& panel, std::shared_ptr<const TMatchFile> matcher, bool select) {
  std::vector<FileData> entries;
  std::vector<char> settled;  // it has the wanted state
  for (int row = 0; row < panel.List().Count(); row++) {
    const tfileitem& item = panel.List()[row];
    entries.push_back(MayTake(item, select) ? WithRealPath(item) : FileData());
    settled.push_back(panel.Has(row) == select);
  }
  const std::uint32_t number = panel.listNumber;
  auto match = [=, entries = std::move(entries), place = PlaceOfEntries(panel)](Progress& progress,
                                                                                OperationHost&) {
    std::stop_token stop = progress.StopToken();
    std::vector<char> found(entries.size());
    bool any = false;
    for (std::size_t i = 0; i < entries.size() && !stop.stop_requested(); i++) {
      const FileData& entry = entries[i];
      if (entry.Name.empty() || (any && settled[i])) continue;
      LocalContents local;
      auto contents = [&] {
        local = ContentsOf(place, {&entry, 1}, progress, nullptr);
        return local.files.empty() ? std::string() : local.files.front().path;
      };
      found[i] = matcher->Match(entry, {.get = contents, .stop = [&] { return stop.stop_requested(); }});
      any |= found[i];
    }
    return found;
  };
  const std::optional<std::vector<char>> found = AwaitForPanel(std::move(match));
  return found && panel.listNumber == number ? SetMatches(panel, *found, select) : 0;
}

int SelectMatching(PanelState& panel, bool select,
                   const std::function<bool(std::string_view name)>& matches) {
  std::vector<char> found;
  for (const FileItemPtr& item : panel.List())
    found.push_back(MayTake(*item, select) && matches(item->LastPart()));
  return SetMatches(panel, found, select);
}

}  // namespace

int SelectByMask(PanelState& panel, std::string_view mask, bool select) {
  if (std::shared_ptr<TMatchFile> matcher = CreateMatcherFromFilter(mask))
    return SelectByMatcher(panel, std::move(matcher), select);
  MaskList masks(mask);
  return SelectMatching(panel, select, [&](std::string_view name) { return masks.Matches(name); });
}

int SelectByExtension(PanelState& panel, bool select) {
  const tfileitem* item = panel.CursorItem();
  if (!item) return 0;
  std::string_view name = item->LastPart();
  std::size_t dot = name.rfind('.');
  Mask mask("*" + (dot == std::string_view::npos ? "." : std::string(name.substr(dot))));
  return SelectMatching(panel, select,
                        [&](std::string_view other) { return mask.Matches(FoldedName(other)); });
}

void SelectAllFiles(PanelState& panel) {
  panel.SetWhere([&](int row) { return MayTake(panel.List()[row], true); }, true);
}

void UnselectAllFiles(PanelState& panel) {
  if (panel.SelectedCount() == 0) return;
  panel.RememberSelection();
  panel.SetAll(false);
}

void InvertSelection(PanelState& panel) {
  std::vector<bool> selected(panel.List().Count());
  for (int row = 0; row < panel.List().Count(); row++) selected[row] = panel.Has(row);
  for (bool on : {true, false})
    panel.SetWhere([&](int row) { return selected[row] != on && MayTake(panel.List()[row], true); }, on);
}

namespace {

struct FolderToCount {
  Side side = kRight;
  std::uint32_t listNumber = 0;
  int row = 0;  // where it stood
  Location place;
  std::string name;
  std::stop_token stop;
  bool sortAfter = false;
  std::optional<std::int64_t> size = {};
};

// What is being counted for a panel.
struct Counting {
  std::uint32_t listNumber = 0;
  std::stop_source stop;
} counting[2];

// Counts one folder after the other and ends when none is left.
class FolderCounter {
 public:
  void Add(FolderToCount folder) {
    std::lock_guard lock(mutex_);
    waiting_.push_back(std::move(folder));
    if (std::exchange(running_, true)) return;
    std::make_shared<Worker>(*this)->Resume();
  }
  std::vector<FolderToCount> TakeCounted() {
    std::lock_guard lock(mutex_);
    return std::exchange(counted_, {});
  }

 private:
  class Worker : public TMiniThread {
   public:
    explicit Worker(FolderCounter& counter) : counter_(counter) {}

   private:
    void Execute() override {
      while (counter_.CountNext(Terminated())) PostToMainWindow({UM_FOLDERSIZE});
    }
    FolderCounter& counter_;
  };

  bool CountNext(std::stop_token stop) {
    FolderToCount folder;
    {
      std::lock_guard lock(mutex_);
      running_ = !waiting_.empty();
      if (!running_) return false;
      folder = std::move(waiting_.front());
      waiting_.pop_front();
    }
    if (folder.stop.stop_requested()) return true;
    std::stop_source either;
    const std::stop_callback atEnd(stop, [&] { either.request_stop(); });
    const std::stop_callback byUser(folder.stop, [&] { either.request_stop(); });
    const PlaceKind kind = IsAbsolutePath(folder.name) ? PlaceKind::Folder : folder.place.Kind();
    const auto sum = ProviderOf(kind)->SumOfFolder(folder.place, folder.name, 0, either.get_token());
    if (either.stop_requested()) return true;
    if (sum) folder.size = sum->size;
    std::lock_guard lock(mutex_);
    counted_.push_back(std::move(folder));
    return true;
  }

  std::mutex mutex_;
  std::deque<FolderToCount> waiting_;
  std::vector<FolderToCount> counted_;
  bool running_ = false;
};

FolderCounter& Counter() {
  static FolderCounter& counter = *new FolderCounter;  // a worker may outlive the end of main
  return counter;
}

void CountFolder(Side side, int row, bool sortAfter = false) {
  const PanelState& panel = Panel(side);
  const tfileitem& item = panel.List()[row];
  if (!item.IsDir() || item.IsParent() || panel.view == PanelView::Tree) return;
  StopCountingFormerList(side);
  Counter().Add({.side = side,
                 .listNumber = panel.listNumber,
                 .row = row,
                 .place = panel.location,
                 .name = item.Name,
                 .stop = counting[side].stop.get_token(),
                 .sortAfter = sortAfter});
}

}  // namespace

void CountFolderUnderCursor(Side side) {
  const PanelState& panel = Panel(side);
  const int row = panel.rows.Cursor();
  if (panel.IsValidPanelItem(row) && !panel.Has(row) && CurrentSettings()->countOnSpace)
    CountFolder(side, row);
}

void CountAllFolders(Side side) {
  const tfilecollection& list = Panel(side).List();
  int last = list.Count() - 1;
  while (last >= 0 && !list[last].IsDir()) --last;
  for (int row = 0; row <= last; row++) CountFolder(side, row, row == last);
}

void StopCounting(Side side) {
  counting[side].stop.request_stop();
  counting[side] = {Panel(side).listNumber, {}};
}

void StopCountingFormerList(Side side) {
  if (counting[side].listNumber != Panel(side).listNumber) StopCounting(side);
}

void ShowFolderSizes() {
  for (const FolderToCount& folder : Counter().TakeCounted()) {
    PanelState& panel = Panel(folder.side);
    if (panel.listNumber != folder.listNumber) continue;
    const bool same = panel.IsValidPanelItem(folder.row) && panel.List()[folder.row].Name == folder.name;
    if (folder.size)
      panel.SetItemSize(same ? folder.row : panel.List().FindItemExact(folder.name), *folder.size);
    if (folder.sortAfter) panel.Resort();
  }
}

namespace {

// The connection's place as others write it, without the user's name and a final delimiter.
std::string ServerPath(const Location& place) {
  std::string_view host = place.url;
  const std::string scheme(host.substr(0, host.find("://") + 3));
  host.remove_prefix(scheme.size());
  host = host.substr(0, host.find('/'));
  host = host.substr(host.rfind('@') + 1);
  std::string_view folder = DelPathDelim(place.path);
  return scheme + std::string(host) + "/" +
         std::string(folder.substr(std::min<std::size_t>(3, folder.size())));
}

// A line end in a name would make two lines of it. It stays as the program writes it.
bool FitsOneLine(std::string_view name) {
  return !name.empty() && name.find_first_of("\r\n") == name.npos;
}

std::string PathForOthers(const std::string& path, NameList what) {
  std::string network = what == NameList::NetworkPaths ? DrivePathToUnc(path) : path;
  if (IsUncPath(network) && what == NameList::NetworkPaths) return network;
  std::string host = HostPath(path);
  return FitsOneLine(host) ? host : path;
}

// Each part of a stored name as the host has it.
std::string NameForOthers(std::string_view name) {
  std::string text;
  for (std::string_view part : Split(name, '\\')) text += (text.empty() ? "" : "\\") + NameToHost(part);
  return FitsOneLine(text) ? text : std::string(name);
}

std::string LineFor(const PanelState& panel, const tfileitem& item, NameList what, bool wholeNames) {
  std::string line;
  if (what == NameList::Names) {
    line = NameForOthers(wholeNames ? std::string_view(item.Name) : item.LastPart());
  } else if (panel.location.Kind() == PlaceKind::Connection) {
    line = AddSlash(ServerPath(panel.location)) + item.Name;
  } else {
    line = PathForOthers(PathOfEntry(panel, item), what);
  }
  if (!item.IsDir()) return line;
  bool slash = line.starts_with('/') || line.find("://") != std::string::npos;
  return line + (slash ? "/" : "\\");
}

std::string Lines(PanelState& panel, NameList what, bool wholeNames) {
  std::string text;
  for (int row : panel.PrepareSelection()) {
    if (!text.empty()) text += "\r\n";
    text += LineFor(panel, panel.List()[row], what, wholeNames);
  }
  return text;
}

// The entry that a line names; -1 when there is none.
int FindNamed(const PanelState& panel, NameIndex& index, std::string name, int after) {
  bool url = name.find("://") != std::string::npos;
  if (!url && name.starts_with('/')) name = ProgramPath(name);
  std::string folder = panel.GetPanelPath();
  if (!folder.empty() && name.starts_with(folder))
    name.erase(0, folder.size());
  else if (panel.listKind == PanelListKind::Location &&
           (url || (name.size() > 1 && (name[1] == ':' || name[1] == '\\'))))
    name = NameOf(name);
  int row = index.Find(name, after);
  return row >= 0 ? row : index.Find(NameFromHost(name), after);
}

}  // namespace

std::string NamesAsText(PanelState& panel, NameList what) {
  return Lines(panel, what, what != NameList::Names);
}

bool SaveSelectionToFile(OperationHost& host, PanelState& panel, std::string_view file) {
  bool generated = panel.listKind != PanelListKind::Location;
  std::string text = Lines(panel, generated ? NameList::Paths : NameList::Names, true);
  if (text.empty()) return false;
  const IoError error = ReplaceContents(file, text);
  if (error) host.Box({.text = UnwrittenText(error, file), .icon = BoxIcon::Error});
  return error == 0;
}

void SelectFromText(PanelState& panel, std::string_view bytes) {
  panel.SetAll(false);
  std::string text = TextFromFile(bytes);
  std::replace(text.begin(), text.end(), '\r', '\n');
  NameIndex index(panel.List());
  int found = -1;
  for (std::string_view line : Split(text, '\n')) {
    if (line.empty()) continue;
    const bool folder = line.ends_with('\\') || line.ends_with('/');
    const std::string name(folder ? line.substr(0, line.size() - 1) : line);
    const int row = FindNamed(panel, index, name, found);
    if (row < 0 && line.find_first_of("*?") != std::string_view::npos) {
      MaskList masks(line);
      panel.SetWhere([&](int other) { return masks.Matches(panel.List()[other].LastPart()); }, true);
      found = -1;
      continue;
    }
    if (row >= 0 && panel.List()[row].IsDir() == folder) panel.Set(row, row, true);
    found = row;
  }
}

bool LoadSelectionFromFile(PanelState& panel, std::string_view file) {
  std::string bytes;
  if (ReadContents(file, bytes) != 0 || bytes.empty()) return false;
  SelectFromText(panel, bytes);
  return true;
}

std::string PanelPathAsText(const PanelState& panel) {
  if (panel.location.Kind() == PlaceKind::Connection) return ServerPath(panel.location);
  std::string text = PathForOthers(panel.GetPanelPath(), NameList::Paths);
  return text.size() > 1 && text.starts_with('/') && text.ends_with('/') ? text.substr(0, text.size() - 1)
                                                                         : text;
}

std::string DrivePathToUnc(std::string_view path) {
  std::string nearest = ProgramPath(HostPath(path));
  if (nearest.size() < 3 || nearest[1] != ':') return std::string(path);
  for (const Drive& drive : Drives())
    if (drive.letter == (nearest[0] | 0x20) && !drive.share.empty())
      return AddBackslash(drive.share) + nearest.substr(3);
  return std::string(path);
}
