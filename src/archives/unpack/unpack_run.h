// The one loop that unpacks or tests entries of any archive. For each file there is a Job. Helper threads
// decode several at once into files without a name; the worker makes the folders, asks the questions, gives
// the names and tells the errors, all in the archive's order.
#pragma once

#include <atomic>
#include <deque>
#include <memory>
#include <span>
#include <unordered_map>
#include <vector>

#include "archives/table_of_contents.h"
#include "archives/unpack/entry_folders.h"
#include "archives/unpack/unpack.h"
#include "archives/unpack/unpack_questions.h"
#include "foundation/work/thread_pool.h"

namespace archives {

struct WantedEntry {
  const ArchiveEntry* entry = nullptr;  // null: the archive no longer has it
  std::size_t chosen = 0;               // the one of UnpackRequest::entries that it belongs to
};

class UnpackRun {
 public:
  UnpackRun(const UnpackRequest& request, Archive& archive, const TableOfContents& contents,
            Operation& operation, EntryTargets& targets, EntryStates* states);
  ~UnpackRun();

  UnpackResult Run(std::span<const WantedEntry> wanted);

 private:
  struct Job;
  using JobPtr = std::shared_ptr<Job>;
  struct Link {
    WantedEntry wanted;  // without its entry when a later file has taken the name
    std::string text;
  };
  struct MadeFolder {
    std::string path;
    const ArchiveEntry* entry;
    std::uint64_t volume, inode;
  };
  struct Chosen {
    std::size_t left = 0;
    bool whole = true;
  };

  void Take(const WantedEntry& wanted);
  void TakeFolder(const WantedEntry& wanted);
  void TakeLink(const WantedEntry& wanted);
  void NoteFolders(std::span<const WantedEntry> wanted);
  IoError MakeFolders(const ArchiveEntry& entry, EntryTarget& target);
  void CheckFoldersAgain();
  JobPtr Place(const WantedEntry& wanted);
  bool Hold(const std::string& target, HeldPath& held);
  // These three: false when the user skips the entry or cancels.
  bool AskWhereTaken(Job& job);
  bool AskAboutTarget(Job& job);
  bool AskAgain(Job& job);
  void CopyInPlaceOfLink(const JobPtr& job, std::string_view text);
  void Begin(const JobPtr& job);
  void HandOver();
  void Decode(Job& job);
  // Finishes jobs in the archive's order until at most `keep` are pending, waiting where needed.
  void EndPending(std::size_t keep = 0);
  void End(Job& job);
  using Naming = std::function<IoError(const std::string& path)>;
  void GiveName(Job& job, const Naming& replace, const Naming& name);
  void MakeLink(const Link& link);
  void FinishFolders();
  void Note(const WantedEntry& wanted, UnpackedEntry::State state, std::string path = {});
  void FailAt(const EntryTarget& target, const WantedEntry& wanted);
  void Fail(const WantedEntry& wanted, Result result, std::string_view target = {}, bool kept = false);
  bool GoesOnWithout(const std::string& unwritten);
  bool Testing() const { return !request_.target; }

  const UnpackRequest& request_;
  Archive& archive_;
  const TableOfContents& contents_;
  Operation& operation_;
  EntryTargets& targets_;
  EntryStates* const states_;
  const std::string action_;
  Entry archiveFile_, targetFolder_;
  bool several_ = false, sideBySide_ = false;

  UnpackResult result_{.outcome = UnpackResult::Done};
  std::atomic<bool> stopped_ = false;
  std::vector<Chosen> chosen_;
  std::vector<Link> links_;
  std::unordered_map<std::string_view, std::size_t> linkNamed_;
  std::vector<MadeFolder> folders_;
  EntryFolders entryFolders_;
  HeldPath last_;                 // the last target: the next one mostly lies in the same folder
  std::deque<JobPtr> pending_;    // begun, in the archive's order
  std::vector<JobPtr> together_;  // the last of them, until they go to one helper
  std::int64_t bytesTogether_ = 0;
  ThreadPool helpers_;  // ends before all that its jobs use
};

}  // namespace archives
