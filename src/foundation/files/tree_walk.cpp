#include "foundation/files/tree_walk.h"

#include <algorithm>
#include <utility>

#include "foundation/text/path_text.h"
#include "platform/drives/volumes.h"
#include "platform/files/entry.h"
#include "platform/files/open_limit.h"
#include "platform/paths.h"

namespace {
// Deeper down only the last two folders are kept open: a process may have few open files.
constexpr int kKeptOpen = 32;
}  // namespace

TreeWalk::TreeWalk(const HeldPath& start, TreeOptions options)
    : options_(std::move(options)), above_(start.Folder()) {
  step_.path = FullPath(start.Path());
}

const TreeStep* TreeWalk::Next() {
  left_.reset();
  if (unwinding_) return levels_.empty() ? nullptr : Leave();
  if (Stopped()) return nullptr;
  if (state_ == State::Start) return Start();
  if (state_ == State::Done) return nullptr;

  Level& level = levels_.back();
  if (state_ == State::Open) {
    state_ = State::List;
    IoError error = OpenLevel();
    if (!error) error = reader_.Open(*level.open, options_.namesOnly);
    if (error) {
      state_ = State::Subfolders;
      level.complete = false;
      return Give(TreeStep::Failed, levels_.size() - 1, error);
    }
  }
  if (state_ == State::List)
    if (const TreeStep* step = List()) return step;

  if (level.subfolders.empty()) return Leave();
  Entry folder = std::move(level.subfolders.back());
  level.subfolders.pop_back();
  SetPath(level.pathLength, folder.name);
  return Enter(std::move(folder));
}

void TreeWalk::SkipFolder() {
  state_ = State::Subfolders;
  levels_.back().complete = false;
}

const std::shared_ptr<OpenFolder>& TreeWalk::Folder() {
  if (step_.kind != TreeStep::FolderEnd) {
    OpenLevel();
    return levels_.back().open;
  }
  if (!left_) (void)(left_ = std::make_shared<OpenFolder>())->Open(step_.Held());
  return left_;
}

void TreeWalk::Unwind() {
  unwinding_ = true;
  for (Level& level : levels_) level.complete = false;
}

// The folder of the last Folder step.
IoError TreeWalk::OpenLevel() {
  Level& level = levels_.back();
  if (level.open) return level.error;
  level.open = std::make_shared<OpenFolder>();
  level.error = level.open->Open(step_.Held(), options_.enterStart && levels_.size() == 1);
  if (!level.error && std::ssize(levels_) > FoldersToHold(kKeptOpen)) {
    Level& far = levels_[levels_.size() - 3];
    if (far.open && !far.open->IsUnlocked() && far.open->Stat(far.closed) == 0) far.open.reset();
  }
  return level.error;
}

const TreeStep* TreeWalk::Start() {
  state_ = State::Done;
  if (IoError error = Stat(HeldPath(step_.path, above_).Reach(), step_.entry))
    return Give(TreeStep::Failed, 0, error);
  if (!step_.entry.IsFolder() || (step_.entry.link && !options_.enterStart)) return Give(TreeStep::File, 0);
  return Enter(std::move(step_.entry));
}

// The next file of the folder that is being read; null when only its subfolders remain.
const TreeStep* TreeWalk::List() {
  Level& level = levels_.back();
  for (;;) {
    IoError error = reader_.Next(step_.entry);
    if (error) {
      reader_ = DirReader();
      std::reverse(level.subfolders.begin(), level.subfolders.end());
      state_ = State::Subfolders;
      if (error == io::kNoMoreFiles) return nullptr;
      level.complete = false;
      SetPath(level.pathLength, {});
      step_.entry = level.folder;
      return Give(TreeStep::Failed, levels_.size() - 1, error);
    }
    if (IsDotDir(step_.entry.name)) continue;
    if (step_.entry.IsFolder() && !step_.entry.link) {
      level.subfolders.push_back(std::move(step_.entry));
      continue;
    }
    SetPath(level.pathLength, step_.entry.name);
    return Give(TreeStep::File, levels_.size());
  }
}

const TreeStep* TreeWalk::Enter(Entry folder) {
  bool out = options_.wholeDrive && !levels_.empty() && StaysOutOf(folder);
  step_.entry = folder;
  levels_.push_back({std::move(folder), step_.path.size(), {}, !out});
  state_ = out ? State::Subfolders : State::Open;
  return Give(TreeStep::Folder, levels_.size() - 1);
}

const TreeStep* TreeWalk::Leave() {
  Level level = std::move(levels_.back());
  levels_.pop_back();
  if (levels_.empty())
    state_ = State::Done;
  else if (!level.complete)
    levels_.back().complete = false;
  left_ = std::move(level.open);
  // When ".." no longer leads to the folder above, that one stays closed and the walk finds nothing more in
  // it.
  if (Level* above = levels_.empty() ? nullptr : &levels_.back(); above && !above->open)
    (void)(above->open = std::make_shared<OpenFolder>())->OpenAbove(*left_, above->closed);
  SetPath(level.pathLength, {});
  step_.entry = std::move(level.folder);
  Give(TreeStep::FolderEnd, levels_.size());
  step_.complete = level.complete;
  return &step_;
}

const TreeStep* TreeWalk::Give(TreeStep::Kind kind, std::size_t depth, IoError error) {
  step_.kind = kind;
  step_.depth = static_cast<int>(depth);
  step_.error = error;
  const OpenFolder* in = depth == 0 ? above_.get() : levels_[depth - 1].open.get();
  if (step_.in.get() != in) step_.in = depth == 0 ? above_ : levels_[depth - 1].open;
  step_.complete = true;
  return &step_;
}

void TreeWalk::SetPath(std::size_t folderLength, std::string_view name) {
  step_.path.resize(folderLength);
  if (name.empty()) return;
  if (step_.path.back() != '\\') step_.path += '\\';
  step_.path += name;
}

bool TreeWalk::StaysOutOf(Entry& folder) {
  if (options_.namesOnly) {
    Entry look;
    if (Stat(step_.path, look)) return false;  // opening it will tell why
    folder.volume = look.volume;
  }
  if (folder.volume == levels_.back().folder.volume) return false;
  Volume volume;
  if (VolumeOf(step_.path, volume) == 0 && volume.isVirtual) return true;
  return IsRootPath(ProgramPath(HostPath(step_.path)));
}
