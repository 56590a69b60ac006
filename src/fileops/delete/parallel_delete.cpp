#include "fileops/delete/parallel_delete.h"

#include <atomic>
#include <condition_variable>
#include <memory>
#include <mutex>
#include <string>
#include <utility>
#include <vector>

#include "fileops/job/overwrite.h"
#include "foundation/text/path_text.h"
#include "foundation/work/thread_pool.h"
#include "platform/files/entry.h"
#include "platform/files/folders.h"

namespace {

// More than there are cores: on a share, or a disk that trims, every delete waits for the medium.
constexpr std::size_t kHelpers = 15;
constexpr int kFilesInReport = 64;
constexpr int kDeepest = 24;  // every level holds a folder open

// Walks through the folders of a tree with several threads. For each folder it first calls `enter`, which
// gives the names of the subfolders to walk into, and `leave` when all of those are done.
class FolderSweep {
 public:
  std::function<std::vector<std::string>(const OpenFolder& folder)> enter;
  std::function<void(const HeldPath& folder)> leave = [](const HeldPath&) {};
  std::atomic<bool> complete = true;  // no folder was left out

  void Run(const HeldPath& start) {
    Add(std::make_shared<Folder>(start, nullptr));
    Work();
    pool_.Drop();
  }

 private:
  struct Folder {
    Folder(HeldPath path, std::shared_ptr<Folder> above)
        : path(std::move(path)), parent(std::move(above)), depth(parent ? parent->depth + 1 : 0) {}
    const HeldPath path;
    const std::shared_ptr<Folder> parent;
    const int depth;
    std::atomic<int> open = 1;  // itself and its subfolders
  };

  void Add(std::shared_ptr<Folder> folder) {
    std::lock_guard lock(mutex_);
    waiting_.push_back(std::move(folder));
    ++unfinished_;
    if (helpers_ < kHelpers && waiting_.size() > helpers_ + 1) {  // a small tree is not worth a thread
      ++helpers_;
      pool_.Add([this] { Work(); });
    }
    changed_.notify_one();
  }

  void Visit(const std::shared_ptr<Folder>& folder) {
    const auto opened = std::make_shared<OpenFolder>();
    // What is mounted in the tree must not go with it, not even into the trash.
    if (folder->depth > kDeepest || opened->Open(folder->path) != 0 || opened->IsMounted()) {
      complete = false;
      return;
    }
    for (const std::string& name : enter(*opened)) {
      ++folder->open;
      Add(std::make_shared<Folder>(HeldPath(AddBackslash(folder->path.Path()) + name, opened), folder));
    }
  }

  void Work() {
    for (std::unique_lock lock(mutex_);;) {
      changed_.wait(lock, [this] { return !waiting_.empty() || unfinished_ == 0; });
      if (waiting_.empty()) return;
      // The newest first: so few folders wait, however large the tree.
      std::shared_ptr<Folder> folder = std::move(waiting_.back());
      waiting_.pop_back();
      lock.unlock();
      Visit(folder);
      for (Folder* each = folder.get(); each && --each->open == 0; each = each->parent.get())
        leave(each->path);
      folder.reset();
      lock.lock();
      if (--unfinished_ == 0) changed_.notify_all();
    }
  }

  std::mutex mutex_;
  std::condition_variable changed_;
  std::vector<std::shared_ptr<Folder>> waiting_;
  int unfinished_ = 0;
  std::size_t helpers_ = 0;
  ThreadPool pool_{kHelpers};
};

// A description file is deleted without a question, although it is hidden.
bool NeedsQuestion(const Entry& entry, std::uint32_t flags) {
  return IsProtected(entry, flags) &&
         (!IsCommentFile(entry.name) || IsProtected(entry, flags | overwrite::kDeleteHidden));
}

}  // namespace

bool NeedsQuestions(const HeldPath& start, std::uint32_t flags, std::stop_token stop, int& files) {
  std::atomic<bool> found = false;
  std::atomic<int> count = 0;
  FolderSweep sweep;
  sweep.enter = [&](const OpenFolder& folder) {
    std::vector<std::string> subfolders;
    DirReader reader;
    IoError error = reader.Open(folder);
    int filesHere = 0;
    for (Entry entry; !error && !found && !stop.stop_requested() && (error = reader.Next(entry)) == 0;) {
      if (IsDotDir(entry.name)) continue;
      if (entry.IsFolder() && !entry.link) {
        subfolders.push_back(entry.name);
      } else {
        ++filesHere;
        if (NeedsQuestion(entry, flags)) found = true;
      }
    }
    if (error != io::kNoMoreFiles) found = true;
    count += filesHere;
    if (found) subfolders.clear();
    return subfolders;
  };
  sweep.Run(start);
  files = count;
  return found || !sweep.complete;
}

void SweepTree(const HeldPath& start, std::stop_token stop, const std::function<void(int files)>& deleted) {
  FolderSweep sweep;
  sweep.enter = [&](const OpenFolder& folder) {
    std::vector<std::string> subfolders;
    DirReader reader;
    if (stop.stop_requested() || reader.Open(folder, true) != 0) return subfolders;
    int files = 0;
    for (Entry entry; !stop.stop_requested() && reader.Next(entry) == 0;) {
      if (IsDotDir(entry.name)) continue;
      if (entry.IsFolder() && !entry.link)
        subfolders.push_back(entry.name);
      else if (folder.Remove(entry.name) == 0)
        ++files;
      if (files == kFilesInReport) deleted(std::exchange(files, 0));
    }
    deleted(files);
    return subfolders;
  };
  sweep.leave = [&](const HeldPath& folder) {
    if (!stop.stop_requested()) (void)RemoveDir(folder.Reach());
  };
  sweep.Run(start);
}
