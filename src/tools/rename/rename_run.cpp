#include "tools/rename/rename_run.h"

#include <algorithm>
#include <utility>

#include "fileops/job/operation.h"
#include "fileops/job/overwrite.h"
#include "foundation/files/look_up.h"
#include "foundation/text/path_text.h"
#include "foundation/text/short_text.h"
#include "foundation/text_ids.h"
#include "foundation/texts.h"
#include "foundation/work/warn.h"
#include "platform/files/changing.h"
#include "platform/paths.h"
#include "platform/unicode.h"
#include "tools/file_tool.h"

namespace tools {

namespace {

constexpr int kMostRemarks = 10;

// Of the entries of rows or pairs; most lie in one folder.
template <class List>
std::vector<std::string_view> FolderPaths(const List& list) {
  std::vector<std::string_view> folders;
  for (const auto& each : list)
    if (const std::string_view folder = FolderOf(each.entry.Name);
        folders.empty() || folders.back() != folder)
      folders.push_back(folder);
  return folders;
}

template <class List>
SeenFolders NoteFolders(const List& list) {
  SeenFolders folders;
  for (const std::string_view folder : FolderPaths(list))
    if (IsDirectory(folder)) folders.Note(folder);
  return folders;
}

template <class List>
bool AreInPlace(const List& list, const SeenFolders& seen, OperationHost& host) {
  const auto swapped = [&](std::string_view folder) { return seen.Swapped(folder); };
  if (std::ranges::none_of(FolderPaths(list), swapped)) return true;
  Warn(host, text::kFolderHasChanged);
  return false;
}

class RenameRun {
 public:
  RenameRun(const Location& place, std::vector<RenameRow>& rows, OperationHost& host, Progress& progress)
      : place_(place), rows_(rows), host_(host), progress_(progress) {}

  std::vector<PathChange> Run(const SeenFolders& seen, const RenameRule& rule, UndoList& undo) {
    for (RenameRow& row : rows_) row.failed = false;
    if (!rule.Valid()) {
      Warn(host_, text::kErrorInDefinition);
      return {};
    }
    for (const RenameRow& row : rows_) {
      states_.push_back({rule.NewName(row.entry.Name, row.entry.DateTime, static_cast<int>(states_.size()))});
    }
    std::vector<std::string> names;
    if (!ListNames(names) || !CheckNewNames(names) || !progress_.GoOn()) return {};
    if (!AreInPlace(rows_, seen, host_)) return {};
    if (!renamer_.emplace(place_, rows_, names, host_).Begin(progress_)) {
      TellUnreadable();
      return {};
    }
    // After Cancel it goes on until no entry waits under a temporary name.
    for (current_ = 0; current_ < rows_.size() && (progress_.GoOn() || waiting_ > 0); ++current_) {
      if (!states_[current_].done) TakeTurn();
      ShowPercent(progress_, current_ + 1, rows_.size());
    }
    std::vector<PathChange> changes = std::move(renamer_->changes);
    renamer_.reset();
    if (!pairs_.empty()) {  // a vain second try keeps the way back
      SeenFolders folders = NoteFolders(pairs_);
      undo = {place_, std::move(pairs_), std::move(folders)};
    }
    DropDoneRows();
    return changes;
  }

 private:
  struct State {
    std::optional<std::string> newName;
    std::string nameBeforeRun =
        {};  // set while it waits under a temporary name, because another entry needs its old one
    bool done = false;
  };

  std::string_view Name(std::size_t row) const { return NameOf(rows_[row].entry.Name); }
  std::string Beside(std::size_t row, std::string_view name) const {
    return std::string(FolderOf(rows_[row].entry.Name)).append(name);
  }

  void TellUnreadable() {
    if (progress_.GoOn()) Warn(host_, FormatText(text::kCannotRead, ShortPath(place_.FullPath())));
  }

  bool ListNames(std::vector<std::string>& names) {
    const IoError error = ProviderOf(place_.Kind())->AllNames(place_, names, progress_, host_);
    if (error == io::kNotSupported)
      ShowNotSupported(host_);
    else if (error)
      TellUnreadable();
    return !error;
  }

  bool CheckNewNames(const std::vector<std::string>& names) {
    std::unordered_set<std::string> others, targets;
    for (const std::string& name : names) others.insert(place_.PathOf(name));
    for (const RenameRow& row : rows_) others.erase(row.entry.Name);
    bool duplicatesAccepted = false;
    for (std::size_t row = 0; row < rows_.size(); ++row) {
      if (!states_[row].newName) continue;
      const std::string target = Beside(row, *states_[row].newName);
      if (!duplicatesAccepted && !targets.insert(FoldCase(target)).second) {
        duplicatesAccepted = host_.Box({LoadLangString(text::kDuplicateNamesContinue), DisplayName(target),
                                        BoxButtons::YesNo, BoxIcon::Question, 2}) == kYes;
        if (!duplicatesAccepted) return false;
      }
      if (others.contains(target)) {
        host_.Box({.text = LoadLangString(text::kNameExistsInFolder),
                   .caption = DisplayName(NameOf(target)),
                   .icon = BoxIcon::Warning});
        return false;
      }
    }
    return true;
  }

  void TakeTurn() {
    State& state = states_[current_];
    if (!state.nameBeforeRun.empty()) --waiting_;
    if (state.newName) {
      progress_.Names(rows_[current_].entry.Name, Beside(current_, *state.newName));
      IoError error = Rename(current_, *state.newName);
      if (error == io::kAlreadyExists && ClearWay(Beside(current_, *state.newName)))
        error = Rename(current_, *state.newName);
      state.done = !error;
    }
    rows_[current_].failed = !state.done;
    if (!state.done && !state.nameBeforeRun.empty())
      Rename(current_, state.nameBeforeRun);  // else the list shows its true name
  }

  IoError Rename(std::size_t row, const std::string& name) {
    if (name == Name(row)) return 0;
    UndoList::Pair pair{rows_[row].entry, name};
    const IoError error = renamer_->Rename(pair.entry, name);
    if (!error) pairs_.push_back(std::move(pair));
    return error;
  }

  std::optional<std::size_t> LaterRowAt(const std::string& path) const {
    const auto row = renamer_->RowAt(path);
    return row && *row > current_ && !states_[*row].done ? row : std::nullopt;
  }

  // The later entry that bears this name gets its new one now, or waits under a temporary one.
  bool ClearWay(const std::string& path) {
    const auto later = LaterRowAt(path);
    if (!later || !states_[*later].newName) return false;
    State& state = states_[*later];
    const std::string& newName = *state.newName;
    const IoError error = Rename(*later, newName);
    if (!error) {
      if (!state.nameBeforeRun.empty()) --waiting_;
      return state.done = true;
    }
    return error == io::kAlreadyExists && LaterRowAt(Beside(*later, newName)) && MoveAside(*later);
  }

  bool MoveAside(std::size_t row) {
    constexpr int kTries = 101, kNumbers = 1000;
    State& state = states_[row];
    const std::string before(Name(row));
    IoError error = io::kAlreadyExists;
    for (int tries = 0; tries < kTries && error == io::kAlreadyExists; ++tries) {
      const std::string name = std::string(BaseOf(*state.newName)) + "." + std::to_string(asideNumber_);
      asideNumber_ = (asideNumber_ + 1) % kNumbers;
      if (name != before) error = Rename(row, name);
    }
    if (error) return false;
    if (state.nameBeforeRun.empty()) {
      state.nameBeforeRun = before;
      ++waiting_;
    }
    pairs_.back().nameBeforeRun = state.nameBeforeRun;
    return true;
  }

  void DropDoneRows() {
    std::vector<RenameRow> left;
    for (std::size_t row = 0; row < rows_.size(); ++row)
      if (!states_[row].done) left.push_back(std::move(rows_[row]));
    rows_ = std::move(left);
  }

  const Location& place_;
  std::vector<RenameRow>& rows_;
  OperationHost& host_;
  Progress& progress_;
  std::vector<State> states_;
  std::optional<Renamer> renamer_;
  std::vector<UndoList::Pair> pairs_;
  std::size_t current_ = 0;
  int waiting_ = 0, asideNumber_ = 0;
};

// An entry under a temporary name cannot have its old one back, so it gets one like a copy of that. Returns
// the words that say so.
std::string NameLikeACopy(Renamer& renamer, const FileData& entry, const std::string& oldName) {
  std::string name = oldName;
  IoError error = io::kAlreadyExists;
  while (error == io::kAlreadyExists) error = renamer.Rename(entry, name = NextCopyName(name));
  return FormatText(text::kNameTakenAtUndo, DisplayName(oldName),
                    DisplayName(error ? NameOf(entry.Name) : name));
}

// False: some of them failed. They stay, for another try, but for those of entries that have neither their
// old name nor their new one, of which `remarks` tell.
bool UndoPairs(UndoList& undo, Renamer& renamer, Progress& progress, std::string& remarks) {
  enum Retry { Later, Never };
  std::unordered_map<std::string, Retry> notRestored;  // what bears such a path now is a stranger
  std::vector<UndoList::Pair> left;                    // the last one first
  const std::size_t all = undo.pairs.size();
  for (; !undo.pairs.empty() && progress.GoOn(); undo.pairs.pop_back()) {
    UndoList::Pair& pair = undo.pairs.back();
    FileData entry = pair.entry;
    const std::string oldPath = std::exchange(entry.Name, pair.NewPath());
    progress.Names(entry.Name, oldPath);
    const auto stranger = notRestored.find(entry.Name);
    const IoError error =
        stranger != notRestored.end() ? io::kNotFound : renamer.Rename(entry, std::string(NameOf(oldPath)));
    Retry retry = stranger != notRestored.end() ? stranger->second : Later;
    if (error == io::kAlreadyExists && !pair.nameBeforeRun.empty()) {
      const std::string remark = NameLikeACopy(renamer, entry, pair.nameBeforeRun);
      if (std::ranges::count(remarks, '\n') < kMostRemarks) remarks += "\n" + remark;
      retry = Never;
    }
    if (error) notRestored[oldPath] = retry;
    if (error && retry == Later) left.push_back(std::move(pair));
    ShowPercent(progress, all - undo.pairs.size(), all);
  }
  undo.pairs.insert(undo.pairs.end(), left.rbegin(), left.rend());
  return notRestored.empty();
}

}  // namespace

std::string UndoList::Pair::NewPath() const {
  return std::string(FolderOf(entry.Name)) + newName;
}

bool UndoList::WorksFrom(const Location& shown) const {
  // The number of a connection may belong to another server by now.
  const auto server = [](std::string_view url) { return url.substr(0, url.find('/', url.find("//") + 2)); };
  return place.Kind() == PlaceKind::Folder ||
         (place.Root().path == shown.Root().path && server(place.url) == server(shown.url));
}

std::string UndoList::Question() const {
  constexpr std::size_t kMostShown = 10;
  std::string text = LoadLangString(text::kUndoRename) + "\n";
  for (std::size_t i = 0; i < std::min(pairs.size(), kMostShown); ++i)
    text += "\n" + DisplayName(NameOf(pairs[i].entry.Name)) + " -> " + DisplayName(pairs[i].newName);
  return pairs.size() > kMostShown ? text + "\n..." : text;
}

std::string UndoList::Log() const {
  std::string text;
  for (const Pair& pair : pairs)
    text +=
        AddQuotes(DisplayName(pair.entry.Name)) + " -> " + AddQuotes(DisplayName(pair.NewPath())) + "\r\n";
  return text;
}

SeenFolders FoldersOf(const std::vector<RenameRow>& rows) {
  return NoteFolders(rows);
}

std::vector<PathChange> RunRenames(const Location& place, std::vector<RenameRow>& rows,
                                   const SeenFolders& seen, const RenameRule& rule, UndoList& undo,
                                   OperationHost& host, Progress& progress) {
  return RenameRun(place, rows, host, progress).Run(seen, rule, undo);
}

std::vector<PathChange> UndoRenames(UndoList& undo, std::vector<RenameRow>& rows, OperationHost& host,
                                    Progress& progress) {
  if (!AreInPlace(undo.pairs, undo.folders, host)) return {};
  // A server replaces without a word, so its names must be known.
  std::vector<std::string> names;
  std::string remarks;
  std::vector<PathChange> changes;
  bool done = undo.place.Kind() == PlaceKind::Folder ||
              ProviderOf(undo.place.Kind())->AllNames(undo.place, names, progress, host) == 0;
  if (done) {
    Renamer renamer(undo.place, rows, names, host);
    done = renamer.Begin(progress) && UndoPairs(undo, renamer, progress, remarks);
    changes = std::move(renamer.changes);
  }
  done ? host.Beep(BeepKind::Default) : Warn(host, LoadLangString(text::kSomeFilesNotRenamed) + remarks);
  return changes;
}

}  // namespace tools
