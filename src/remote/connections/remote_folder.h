// Work on the entries of one remote folder, each with all its questions. Panel commands, typed lines, the
// viewer, the queue and the tools all come here. It runs in a worker, with a transport that has its job:
//
//   ConnectionUse ftp(connection, progress, host);
//   if (ftp && RemoteFolder(*ftp, "/pub").Upload("c:\\a.txt", name) == kFailed) ...
#pragma once

#include <cstdint>
#include <memory>
#include <optional>
#include <span>
#include <string>
#include <string_view>
#include <unordered_map>
#include <vector>

#include "fileops/copy/copy_plan.h"
#include "fileops/job/copy_result.h"
#include "panels/model/file_item.h"
#include "platform/files/changing.h"
#include "remote/connections/slots.h"
#include "remote/tree_transfer.h"

namespace remote {

FileData Describe(ListEntry entry);  // as panels hold it
// Of one kind, and files also of one size and date, as far as the listings tell it.
bool LooksLike(const FileData& a, const FileData& b);

struct FolderListing {
  std::vector<FileData> entries;  // without ".."
  IoError end = kListingBrokenOff;
  bool whole = false;                // else nothing may be concluded from what it lacks
  bool withDotNames = false;         // for certain
  std::vector<DosTime> listed = {};  // of each entry, where the true times were asked for
};

// A file as it was when a copy of it was taken.
struct TakenFile {
  FileData listed;
  std::string written;  // to the second, in the server's words; "": unknown
  bool isPart = false;  // a changed copy that went back has broken off, as far as can be told
};

// What the folder that receives files holds, and what was put there since.
struct TargetFolder {
  std::string path;
  NameList names;
  std::unique_ptr<FolderWatch> watch;
};

// How files go to and from a folder.
struct Manner {
  TreeTransferOptions options = {};
  bool single = false;         // a download of one file, which no answer offers to skip
  bool resumesUploads = true;  // false: what is on the server is known to be no beginning of the file
  bool persistent = false;     // a download that fails is tried again for as long as it grows
  bool keepsParts = true;      // false: a downloaded file gets its name only when it is whole
  bool asksTimes = false;      // listings get the true ones, where the server tells them; see kZoneKnown
};

class RemoteFolder {
 public:
  // `path` is a full one, as the server reports it. Nothing is done when it cannot be entered.
  RemoteFolder(TProtoFtp& transport, std::string path, const Manner& manner = {})
      : RemoteFolder(transport, std::move(path), manner, ownFlags_) {}
  // With answers "for all" that also count elsewhere.
  RemoteFolder(TProtoFtp& transport, std::string path, const Manner& manner, TransferFlags& flags)
      : manner_(manner), flags_(flags), transport_(transport), path_(std::move(path)) {}
  RemoteFolder(const RemoteFolder&) = delete;
  void Change(const Manner& manner) { manner_ = manner; }

  const std::string& Path() const { return path_; }
  // Nothing: the folder cannot be entered. Neither call tells the user so.
  std::optional<FolderListing> List();       // for the eye, perhaps from the cache
  std::optional<FolderListing> ListWhole();  // for whoever acts on it, with a second try
  // The entry that has that name now, by a fresh listing that serves for some seconds. Nothing: no entry has
  // it. An entry without a name: the listing was not whole, so that cannot be told.
  std::optional<FileData> LookAgain(const std::string& name);
  void ForgetLook() { seen_.reset(); }  // a question has been open meanwhile

  // Files and whole folders. `local` is a full path; it and `name` change when the user chooses another.
  CopyResult Download(const FileData& entry, std::string& local);
  CopyResult Resume(const FileData& entry, std::string local);
  CopyResult Upload(const std::string& local, std::string& name);  // `name` may begin with a folder
  TakenFile Stamped(const FileData& entry);                        // before a copy of it is taken
  // A changed copy. Asks first when somebody else has changed the file since, and describes the new one then.
  CopyResult UploadBack(const std::string& local, TakenFile& taken);
  // An entry that is no more what was listed stays, and the user is told. What he has selected to go `later`
  // is looked through before he can answer "All".
  CopyResult Delete(const FileData& entry, std::span<const FileData> later = {});
  CopyResult Rename(const std::string& name, std::string target);
  CopyResult MakeFolder(const std::string& name);
  // Bits in `keep` stay as the listing has them.
  CopyResult ChangeMode(const FileData& entry, int mode, int keep);

  // After a failed transfer. False: the operation ends.
  bool AskToGoOn(std::string_view name);

 private:
  std::optional<FolderListing> ListWith(Listing (TProtoFtp::*list)());
  bool TakeTimes(FolderListing& listing);
  bool Enter();
  CopyResult Fail() const;
  CopyResult EndOf(TransferResult result) const;
  CopyResult Declined(Choice choice) const;
  CopyResult Tell(std::string text, std::string caption);
  void Changed(std::string_view folder, std::string_view name);

  bool LeadsToFolder(const FileData& entry);
  FileData Followed(FileData entry);  // a link with the date of its file
  CopyResult DownloadFile(const FileData& entry, std::string& local);
  TransferResult FetchBeside(const FileData& entry, const std::string& local);
  TransferResult Fetch(const FileData& entry, const std::string& local, bool resume);
  bool Reconnect();
  bool StayConnected();

  struct Seen {
    std::unordered_map<std::string, FileData> entries;
    bool whole = false;
    std::int64_t sinceMs = 0, readInMs = 0;
  };

  std::optional<TakenFile> ListAnew(const std::string& name);
  bool HasChanged(const FileData& entry);
  bool LacksBytesOf(const std::string& local, const FileData& there) const;
  void ForgetStaleTargets();
  CopyResult EnterTarget(std::string_view typedFolder);
  CopyResult UploadFile(const std::string& local, const Entry& entry, std::string& name);
  std::optional<CopyResult> AskAboutName(std::string& name, const Entry* local, std::uint64_t& resumeAt,
                                         std::string_view self = {});
  CopyResult DeleteFolder(const FileData& entry, std::span<const FileData> later);
  CopyResult Spare(const FileData& changed);  // from deletion, and says so

  TransferFlags ownFlags_;
  Manner manner_;
  TransferFlags& flags_;
  TProtoFtp& transport_;
  const std::string path_;
  std::unordered_map<std::string, TargetFolder> targets_;  // by the folder as it was typed; "" is this one
  std::optional<Seen> seen_;
  SeenTree asked_;    // what folders held when the user was asked whether they may go
  NameList written_;  // full paths of what was uploaded here: never resumed, and "Overwrite all" spares them
};

// Understands the target that was typed for `count` entries from outside: a folder, a new name or a mask.
// Nothing: the user has been told why not. Looks at the disk.
std::optional<CopyDestination> CheckLocalTarget(OperationHost& host, std::string_view typed,
                                                std::string_view defaultFolder, std::size_t count);
// Nothing: the name would lead out of the folder.
std::optional<std::string> LocalPathFor(const CopyDestination& target, std::string_view name);
// Only the part behind the last "/" is a mask; when there is none, the name stays.
std::string RemoteNameFor(std::string_view mask, std::string_view name);

}  // namespace remote
