// One side of a synchronisation: a folder, an archive, a connection or a plug-in. Only OpenSide knows which.
// All calls may take long, so they belong in a worker.
//
//   const std::shared_ptr<SyncSide> left = OpenSide(typedLeft), right = OpenSide(typedRight);
//   std::optional<SideListing> listing = left->List(scan, kLeft, *right);  // first; then Fetch, Put, Delete
#pragma once

#include <atomic>
#include <map>
#include <memory>
#include <optional>
#include <set>
#include <span>
#include <string>
#include <unordered_set>

#include "archives/sink.h"
#include "fileops/job/operation.h"
#include "foundation/text/mask_list.h"
#include "panels/place_provider.h"
#include "tools/sync/pairing.h"

namespace tools {

// What a side lists. Both sides are read at once with one of these.
struct SyncScan {
  Progress& progress;
  OperationHost& host;
  MaskList masks = {};
  bool subfolders = false;
  std::unordered_set<std::string> selected = {};  // by FoldCase; none: all
  bool followsLinks = false;                      // the other side cannot hold a link
  double hourOffset = 0;                          // of a server
  mutable std::atomic<int> folders = 0;

  bool Takes(std::string_view file, int depth) const;  // depth 0: it lies in the base
  bool Enters(std::string_view folder, int depth) const;
  void CountFolder() const;
};

struct SideListing {
  ListedFolder base = {};
  std::vector<std::string> unread = {};  // folders and archives that could not be read
  SeenFolders places = {};               // of a local side: its base and what is mounted below it
};

// A file to copy to the other side.
struct Transfer {
  SyncFile file;
  std::string target = {};         // below the target's base
  std::size_t existingLength = 0;  // length of the leading part of `target` whose folders exist
  // The list shows no file at the target. One that exists all the same is asked about, even after "Overwrite
  // all".
  bool unforeseen = false;
  const SyncFile* replaces = nullptr;  // what the list shows there; anything else is asked about

  bool IsUnforeseen(const SyncFile& there) const {
    return unforeseen || (replaces && !there.LooksLike(*replaces));
  }
  bool IsUnforeseenIn(const std::string& folder) const;  // a local one, with its backslash
  // The file would replace another, and has become less than the list shows since.
  bool BringsLessFrom(const std::string& folder) const;
};

// What one run of "Synchronize" has decided and remembers.
struct SyncRun {
  Operation& operation;
  char transferMode = 'I';
  bool lowerCase = false;        // names that are new on a server are sent in lower case
  bool keepsDatesInStep = true;  // after an upload the local file gets the date that the server lists
  bool recycle = false;          // deleted files go to the trash
  bool takesAll = false;         // no mask leaves anything out, so new folders get their empty ones, too
  double hourOffset = 0;
  std::uint32_t unforeseenFlags = 0;  // in place of the operation's
  std::string unmadeFolder = {};      // could not be made, and the user has agreed to leave it out
  std::map<std::string, std::set<std::string>> sent =
      {};                         // names of files and folders, by their remote folder
  std::string sparedFolder = {};  // nothing is deleted in or below it; see SpareFolder
};

class SyncSide {
 public:
  explicit SyncSide(Location base) : base(std::move(base)) {}
  virtual ~SyncSide() = default;
  const Location base;

  bool IsFolder() const { return base.Kind() == PlaceKind::Folder; }
  bool IsRemote() const { return !IsFolder() && !base.IsArchive(); }
  std::string PathOf(std::string_view name) const;  // of a folder's file
  std::string LocalPath() const;                    // of the folder or the archive file; "" for a remote side

  // std::nullopt: the base cannot be read. Leaves out the folder or archive file that `other` is.
  virtual std::optional<SideListing> List(const SyncScan& scan, Side side, const SyncSide& other) = 0;
  // Lists a folder below the base once more, for a listing that something on the way has cut can look
  // complete. Returns its path when it does not hold just the names that List found there, or one of
  // `lacking` after all, else "".
  virtual std::string ListedOtherwise(const std::string& /*folder*/,
                                      const std::vector<std::string>& /*lacking*/, SyncRun&) {
    return "";
  }
  // The hours between the times that it lists and those of this computer; `known` where they make no
  // difference. Nothing: that cannot be told.
  virtual std::optional<double> HourOffset(Operation&, double /*known*/) { return std::nullopt; }
  // After List, of a file here that is dated later than the local one.
  virtual Suspicion Suspect(const SyncFile& /*file*/, const SyncFile& /*local*/, const SyncScan&) {
    return {};
  }
  // Of a file on a server. Nothing: it cannot be read from the middle.
  virtual std::optional<std::string> ReadPiece(const SyncFile& /*file*/, std::int64_t /*from*/,
                                               std::size_t /*count*/, const SyncScan&) {
    return std::nullopt;
  }
  // The names of those that are not as they were listed any more, as far as that can be told.
  virtual std::unordered_set<std::string> ChangedAmong(std::span<const SyncFile> files, SyncRun& run);
  virtual bool ComparesContents() const { return false; }
  // After List, if it compares contents. Any number of threads may call.
  virtual bool Read(const SyncFile& /*file*/, archives::Sink& /*sink*/) { return false; }
  // For viewing and comparing: the files themselves, or copies of those that lie on no disk.
  virtual LocalContents ContentsOfFiles(std::span<const SyncFile> files, Operation& operation) = 0;

  // `folder` is a local one, with its backslash. False: the run ends here, and the user knows why.
  virtual bool Fetch(std::span<const Transfer> transfers, const std::string& folder, SyncRun& run) = 0;
  virtual bool Put(std::span<const Transfer> transfers, const std::string& folder, SyncRun& run) = 0;
  virtual bool Delete(std::span<const SyncFile> files, SyncRun& run) = 0;
};

// Null: the path names no folder, archive or open connection.
std::shared_ptr<SyncSide> OpenSide(std::string_view typed);
std::shared_ptr<SyncSide> OpenTarget(
    std::string_view typed);  // also what is not there yet, and "zip:" in front
bool CanBeCompared(const SyncSide& a, const SyncSide& b);

}  // namespace tools
