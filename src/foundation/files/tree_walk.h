// The one walk through local folder trees: copy, delete, count, attributes, find and tree scan all use it. It
// never enters a link, not even one that has just taken the place of a folder, since it descends relative to
// open folders. Of each folder it gives first the files and links, then the subfolders, both in byte order.
// Whoever deletes or changes what it gives uses `step->Held()`, not the path, for the same reason.
//
//   for (TreeWalk walk(folder, {.stop = token}); const TreeStep* step = walk.Next();)
//     if (step->kind == TreeStep::File && !step->entry.link) size += step->entry.size;
#pragma once

#include <cstddef>
#include <cstdint>
#include <memory>
#include <stop_token>
#include <string>
#include <string_view>
#include <vector>

#include "platform/files/file.h"
#include "platform/files/folders.h"
#include "platform/files/open_folder.h"

struct TreeStep {
  enum Kind {
    File,       // also every link, even one to a folder (entry.IsFolder() and entry.link)
    Folder,     // before its contents
    FolderEnd,  // after its contents
    Failed,     // `path` could not be looked at or listed to its end; the walk goes on behind it
  };
  Kind kind = File;
  std::string path;  // full program path
  Entry entry;
  int depth = 0;         // 0: where the walk began
  IoError error = 0;     // of Failed
  bool complete = true;  // FolderEnd: everything below was given, nothing failed or was left out
  std::shared_ptr<const OpenFolder> in;  // the folder that holds the entry; a root has none

  HeldPath Held() const { return {path, in}; }
};

struct TreeOptions {
  std::stop_token stop = {};
  bool namesOnly = false;   // entries have name, folder and link only; much faster where files need no look
  bool enterStart = false;  // the user stands in the start folder, so it is entered even when it is a link
  bool wholeDrive = false;  // stays out of virtual file systems and of mounts that have a letter of their own
};

class TreeWalk {
 public:
  explicit TreeWalk(const HeldPath& start, TreeOptions options = {});
  // The next step, valid until the next call; null at the end or when stopped.
  const TreeStep* Next();
  void SkipFolder();  // after a Folder step: straight to its FolderEnd
  // After a Folder step: `wholeDrive` leaves out what this folder holds.
  bool StaysOut() const { return state_ == State::Subfolders; }
  // Of a Folder or FolderEnd step the folder itself; it is not open when it is gone or no folder any more.
  const std::shared_ptr<OpenFolder>& Folder();
  // From now on Next gives only the FolderEnd of the folders that the walk is in, even when it is stopped.
  void Unwind();
  bool Stopped() const { return options_.stop.stop_requested(); }

 private:
  struct Level {
    Entry folder;
    std::size_t pathLength;
    std::vector<Entry> subfolders;  // still to be entered, the next one last
    bool complete = true;
    std::shared_ptr<OpenFolder> open = {};  // null: unopened, or closed while the walk is far below
    IoError error = 0;                      // of opening it
    Entry closed = {};                      // to know it again
  };
  enum class State { Start, Open, List, Subfolders, Done };

  const TreeStep* Start();
  const TreeStep* List();
  const TreeStep* Enter(Entry folder);
  const TreeStep* Leave();
  IoError OpenLevel();
  const TreeStep* Give(TreeStep::Kind kind, std::size_t depth, IoError error = 0);
  void SetPath(std::size_t folderLength, std::string_view name);
  bool StaysOutOf(Entry& folder);

  TreeOptions options_;
  TreeStep step_;
  std::vector<Level> levels_;
  DirReader reader_;
  std::shared_ptr<const OpenFolder> above_;  // holds the start
  std::shared_ptr<OpenFolder> left_;         // of a FolderEnd step
  bool unwinding_ = false;
  State state_ = State::Start;
};
