#include "foundation/files/tree_walk.h"

#include <algorithm>
#include <utility>

#include "foundation/text/path_text.h"
#include "platform/paths.h"
#include "platform/volumes.h"

TreeWalk::TreeWalk(std::string_view start, TreeOptions options) : options_(std::move(options)) {
  step_.path = FullPath(start);
}

const TreeStep* TreeWalk::Next() {
  if (Stopped()) return nullptr;
  if (state_ == State::Start) return Start();
  if (state_ == State::Done) return nullptr;

  Level& level = levels_.back();
  if (state_ == State::Open) {
    state_ = State::List;
    if (IoError error = reader_.Open(step_.path, options_.namesOnly)) {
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

const TreeStep* TreeWalk::Start() {
  state_ = State::Done;
  if (IoError error = Stat(step_.path, step_.entry)) return Give(TreeStep::Failed, 0, error);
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
