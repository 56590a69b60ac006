#include "fileops/parallel_delete.h"

#include <atomic>
#include <condition_variable>
#include <memory>
#include <mutex>
#include <string>
#include <utility>
#include <vector>

#include "fileops/operation.h"
#include "foundation/text/path_text.h"
#include "foundation/work/thread_pool.h"
#include "platform/folders.h"

namespace {

constexpr int kHelpers = 3;

// Goes through the folders of a tree, several at once. Of each it first calls `enter`, which gives the
// subfolders to go into, and when they are all done `leave`.
class FolderSweep {
 public:
  std::function<std::vector<std::string>(const std::string& folder)> enter;
  std::function<void(const std::string& folder)> leave = [](const std::string&) {};

  void Run(std::string_view start) {
    Add(std::make_shared<Folder>(std::string(start), nullptr));
    ThreadPool pool(kHelpers);
    for (int i = 0; i < kHelpers; ++i) pool.Add([this] { Work(); });
    Work();
    pool.Drop();
  }

 private:
  struct Folder {
    Folder(std::string path, std::shared_ptr<Folder> parent)
        : path(std::move(path)), parent(std::move(parent)) {}
    const std::string path;
    const std::shared_ptr<Folder> parent;
    std::atomic<int> open = 1;  // itself and its subfolders
  };

  void Add(std::shared_ptr<Folder> folder) {
    std::lock_guard lock(mutex_);
    waiting_.push_back(std::move(folder));
    ++unfinished_;
    changed_.notify_one();
  }

  void Work() {
    for (std::unique_lock lock(mutex_);;) {
      changed_.wait(lock, [this] { return !waiting_.empty() || unfinished_ == 0; });
      if (waiting_.empty()) return;
      // The newest first: so few folders wait, however large the tree.
      std::shared_ptr<Folder> folder = std::move(waiting_.back());
      waiting_.pop_back();
      lock.unlock();
      for (std::string& path : enter(folder->path)) {
        ++folder->open;
        Add(std::make_shared<Folder>(std::move(path), folder));
      }
      for (Folder* each = folder.get(); each && --each->open == 0; each = each->parent.get())
        leave(each->path);
      lock.lock();
      if (--unfinished_ == 0) changed_.notify_all();
    }
  }

  std::mutex mutex_;
  std::condition_variable changed_;
  std::vector<std::shared_ptr<Folder>> waiting_;
  int unfinished_ = 0;
};

bool IsProtected(const Entry& entry, std::uint32_t flags) {
  if (entry.link) return false;
  const std::uint8_t attributes = entry.OwnAttributes();
  if (attributes & attr::kHidden && IsCommentFile(entry.name)) flags |= overwrite::kDeleteHidden;
  return ((attributes & attr::kReadOnly) && !(flags & overwrite::kDeleteReadOnly)) ||
         ((attributes & (attr::kHidden | attr::kSystem)) && !(flags & overwrite::kDeleteHidden));
}

}  // namespace

bool NeedsQuestions(std::string_view start, std::uint32_t flags, std::stop_token stop, int& files) {
  std::atomic<bool> found = false;
  std::atomic<int> count = 0;
  FolderSweep sweep;
  sweep.enter = [&](const std::string& folder) {
    std::vector<std::string> subfolders;
    DirReader reader;
    // What is mounted in the tree must not go with it, not even into the trash.
    IoError error = IsMounted(folder) ? io::kInUse : reader.Open(folder);
    int filesHere = 0;
    for (Entry entry; !error && !found && !stop.stop_requested() && (error = reader.Next(entry)) == 0;) {
      if (IsDotDir(entry.name)) continue;
      if (entry.IsFolder() && !entry.link) {
        subfolders.push_back(AddBackslash(folder) + entry.name);
      } else {
        ++filesHere;
        if (IsProtected(entry, flags)) found = true;
      }
    }
    if (error != io::kNoMoreFiles) found = true;
    count += filesHere;
    if (found) subfolders.clear();
    return subfolders;
  };
  sweep.Run(start);
  files = count;
  return found;
}

void SweepTree(std::string_view start, std::stop_token stop, const std::function<void(int files)>& deleted) {
  FolderSweep sweep;
  sweep.enter = [&](const std::string& folder) {
    std::vector<std::string> subfolders;
    DirReader reader;
    if (stop.stop_requested() || IsMounted(folder) || reader.Open(folder, true) != 0) return subfolders;
    const std::string place = AddBackslash(folder);
    int files = 0;
    for (Entry entry; !stop.stop_requested() && reader.Next(entry) == 0;) {
      if (IsDotDir(entry.name)) continue;
      if (entry.IsFolder() && !entry.link)
        subfolders.push_back(place + entry.name);
      else if (Remove(place + entry.name, true) == 0)
        ++files;
    }
    deleted(files);
    return subfolders;
  };
  sweep.leave = [&](const std::string& folder) {
    if (!stop.stop_requested()) (void)RemoveDir(folder);
  };
  sweep.Run(start);
}
