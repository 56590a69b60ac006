// The files of a tree that are still to be copied, and its folders that are to be left after them, in the
// order of the tree. Helper threads copy small files ahead, in groups of one folder each. They ask nothing:
// all that may raise a question happens in Finish, so questions come as if one file was copied after the
// other.
//
//   queue.AddFile(file, true);  queue.AddEnd(folder);  ...  queue.Finish();
#pragma once

#include <cstddef>
#include <cstdint>
#include <deque>
#include <functional>
#include <memory>
#include <vector>

#include "fileops/copy/small_file.h"
#include "foundation/work/thread_pool.h"

struct CopiedFolder;  // tree_copy.cpp

struct QueuedFile {
  std::shared_ptr<CopiedFolder> folder;
  Entry entry;     // as the tree walk gave it
  SmallFile copy;  // names source and target, also of a large file
};

class CopyQueue {
 public:
  // `bring` copies a file that was not copied ahead or (`copy.done`) has changed since; `leave` is called for
  // a folder after its files. What they return as kStopped ends Finish.
  using Bring = std::function<CopyResult(const QueuedFile& file)>;
  using Leave = std::function<CopyResult(const std::shared_ptr<CopiedFolder>& folder)>;
  CopyQueue(Operation& operation, CopyStyle style, Bring bring, Leave leave);

  // All three give kDone or kStopped. When much waits, adding finishes the older half.
  CopyResult AddFile(QueuedFile file, bool copyAhead);
  CopyResult AddEnd(std::shared_ptr<CopiedFolder> folder);
  CopyResult Finish(std::size_t left = 0);  // all but the last `left`
  // After a stop: copies nothing more, and gives the folders that were not left.
  std::vector<std::shared_ptr<CopiedFolder>> Drop();

 private:
  struct Group {
    std::vector<SmallFile*> files;
    std::shared_ptr<const OpenFolder> folder;  // of the targets, until they are written
    ThreadPool::Ticket job;
    std::int64_t sentMs = 0;
  };
  struct Item {
    QueuedFile file;  // of a folder's end only the folder
    bool isEnd = false;
    bool opensFolder = false;           // the item before it belongs to another folder
    std::shared_ptr<Group> group = {};  // copied ahead with it
  };

  void Add(Item item);
  CopyResult FinishHalfIfFull();
  void SendGroup();
  void NoteCopiedAhead();
  CopyResult FinishFile(const Item& item);
  static bool IsOutdated(const Item& item);

  Operation& operation_;
  const CopyStyle style_;
  const Bring bring_;
  const Leave leave_;
  const int mostFolders_;
  std::deque<Item> waiting_;
  int folders_ = 0;               // that what waits holds open, at most
  std::size_t noted_ = 0;         // how many of the first that wait NoteCopiedAhead has seen
  std::shared_ptr<Group> group_;  // of the last that wait, not yet sent to the helpers
  ThreadPool pool_{CoreCount()};  // last: its threads use the others
};
