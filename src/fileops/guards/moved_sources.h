// The sources of a move between volumes, from their copy until they are deleted. A source goes only when its
// copy is on the medium, and when a last look finds both as they were. To flush each small file would take
// many times as long as to copy it, so they wait and go in batches.
#pragma once

#include <cstdint>
#include <deque>
#include <functional>
#include <map>
#include <set>
#include <string>
#include <string_view>

#include "fileops/guards/written_files.h"
#include "platform/files/moving.h"
#include "platform/files/open_folder.h"

struct Operation;
enum CopyResult : int;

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

  // These settle all that waits once the batch is full, and give kDone or what stops the operation.
  CopyResult Add(CopiedFile file);
  // A step that belongs behind the sources so far; at once when nothing waits.
  CopyResult Then(std::function<CopyResult()> step);
  void AddFolder(std::uint64_t volume, std::string_view made);  // is flushed with the files
  // `soFar` is how the work has gone: after a stop nothing is asked, and what needs a question stays.
  CopyResult Settle(CopyResult soFar);

  bool Stopped() const { return stopped_; }  // for steps: the operation ends with this batch
  bool Stays(std::string_view path) const;   // that source, or one below it
  std::size_t Staying() const { return staying_.size(); }
  // The copy of another name of this file (a hard link), or null.
  const CopiedFile* TwinOf(const Entry& source) const;

  // Some programs keep the size and date of a file that they write to: whether anybody else has touched it.
  bool MayBeRewritten(const Entry& before, const Entry& now) const;
  // Whether the copy ends with just what the source holds now. False also when one cannot be read.
  bool HoldsContents(std::string_view copy, std::string_view source) const;

  // BringEntry leaves its last batch to the next entry; the caller settles at the end.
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
  struct Twin {
    CopiedFile first;
    std::uint32_t namesLeft;
  };
  // A file is touched when it loses one of its names. Between these two times nobody but the move did that.
  struct OwnTouches {
    FileTime since = 0, until = 0;
  };
  struct Looks {
    Entry source, copy;
    bool touched = false;  // one of them: perhaps only its rights were changed
  };
  void NoteUnflushed(std::uint64_t volume, std::string_view path);
  void NoteTwin(const CopiedFile& file);
  CopyResult SettleIfFull();
  bool Flush();
  CopyResult Delete(const CopiedFile& file);
  IoError TryDelete(const CopiedFile& file);
  IoError DeleteIfAsSeen(const CopiedFile& file, const Looks& seen, Looks& now);
  IoError LookAndDelete(const CopiedFile& file, const Looks& seen, Looks& now);
  IoError RemoveName(const std::string& source, const Entry& now, const File& opened);

  Operation& operation_;
  std::deque<Waiting> waiting_;
  std::map<std::uint64_t, Medium> media_;  // by volume
  std::map<FileId, Twin> twins_;
  std::map<FileId, OwnTouches> ownTouches_;
  std::set<std::string, std::less<>> staying_;
  std::uint64_t bytes_ = 0;
  int openFolders_ = 0;     // that what waits holds, at most
  std::int64_t since_ = 0;  // the first of them waits
  bool unflushed_ = false, stopped_ = false;
};
