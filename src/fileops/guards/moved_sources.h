// The sources of a move between volumes, from their copy until they are deleted. A source is deleted only
// when its copy was flushed to the medium, and when a last look finds both as they were. When the flush
// fails, as on a full disk, all sources of the batch stay. Flushing each small file would take many times as
// long as copying it, so they wait here and are deleted in batches.
//
//   result = moved.Add({source, from, target, copy});  ...  result = moved.FlushAndDelete(result);
#pragma once

#include <cstdint>
#include <deque>
#include <functional>
#include <map>
#include <set>
#include <string>
#include <string_view>

#include "fileops/guards/written_files.h"
#include "fileops/job/copy_result.h"
#include "platform/files/file.h"
#include "platform/files/flushing.h"
#include "platform/files/open_folder.h"

struct Operation;

// The entries are those of StatItself.
struct CopiedFile {
  HeldPath source;
  Entry from;  // the source as it was copied
  std::string target;
  Entry copy;
};

class MovedSources {
 public:
  explicit MovedSources(Operation& operation) : operation_(operation) {}

  // These flush and delete all that waits once the batch is full, and give kDone or kStopped.
  CopyResult Add(CopiedFile file);
  // Runs `step` after the sources added so far are deleted; at once when none wait.
  CopyResult AfterDeletes(std::function<CopyResult()> step);
  void AddFolder(std::uint64_t volume, std::string_view made);  // a new target folder, flushed with the files
  // `soFar` is how the work has gone: after a stop nothing is asked, and what needs a question stays.
  CopyResult FlushAndDelete(CopyResult soFar);

  bool Stopped() const { return stopped_; }  // for steps: the operation ends with this batch
  bool Stays(std::string_view path) const;   // that source, or one below it
  std::size_t Staying() const { return staying_.size(); }
  // The copy of another hard link of this file, or null.
  const CopiedFile* FirstCopyOf(const Entry& source) const;

  // Some programs keep the size and date of a file that they write to. Whether its ctime tells of a change
  // that was not our own.
  bool MayBeRewritten(const Entry& before, const Entry& now) const;
  // Whether the copy ends with just what the source holds now. False also when one cannot be read.
  bool HoldsContents(std::string_view copy, std::string_view source) const;

  // True: batches go across entries, and whoever set this calls FlushAndDelete at the end.
  bool spansEntries = false;

 private:
  struct Waiting {
    CopiedFile file;
    std::function<CopyResult()> step;  // in place of a file
  };
  struct Medium {
    Unflushed written;
    std::string path;  // of the last of them
  };
  struct HardLinked {
    CopiedFile first;
    std::uint32_t linksLeft;  // still to be moved
  };
  // Deleting one hard link changes the ctime of the file. Changes between these two times are our own.
  struct OwnChanges {
    FileTime since = 0, until = 0;
  };
  struct SeenPair {
    Entry source, copy;
    bool touched = false;  // the ctime of one of them has changed: perhaps only its rights
  };
  void NoteUnflushed(std::uint64_t volume, std::string_view path);
  void NoteHardLink(const CopiedFile& file);
  CopyResult FlushIfFull();
  bool Flush();
  CopyResult Delete(const CopiedFile& file);
  IoError TryDelete(const CopiedFile& file);
  IoError DeleteIfAsSeen(const CopiedFile& file, const SeenPair& seen, SeenPair& now);
  IoError CheckAndDelete(const CopiedFile& file, const SeenPair& seen, SeenPair& now);
  IoError RemoveName(const std::string& source, const Entry& now, const File& opened);

  Operation& operation_;
  std::deque<Waiting> waiting_;
  std::map<std::uint64_t, Medium> media_;  // by volume
  std::map<FileId, HardLinked> hardLinked_;
  std::map<FileId, OwnChanges> ownChanges_;
  std::set<std::string, std::less<>> staying_;
  std::uint64_t bytes_ = 0;
  int openFolders_ = 0;     // at most so many are held open by the waiting files
  std::int64_t since_ = 0;  // when the first waiting file was added
  bool unflushed_ = false, stopped_ = false;
};
