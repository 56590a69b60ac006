// Whole trees, written once over the operations of any transport. A walk goes on past a directory that it
// cannot enter, make or list, names it in a status line, and ends as failed. It comes back to the directory
// where it began, unless it was cancelled or the connection was lost.
//
//   TransferFlags flags;  // the answers "for all"
//   if (DownloadTree(ftp, "pub", "c:\\tmp\\pub", flags, {}) == TransferResult::Done) ...
#pragma once

#include <optional>
#include <string>
#include <string_view>
#include <unordered_map>
#include <vector>

#include "foundation/files/tree_walk.h"
#include "remote/transport.h"

namespace remote {

// Whose sizes and dates a question shows.
struct BothFiles {
  const Entry* local = nullptr;  // null: none are shown
  std::string remote = "";       // its time is asked for
  ListedFile listed = {};
  bool upload = false;
};
// Asks about a target that exists. `anyway`: also after an answer "for all", which was not about this file.
// It still counts for the others.
Choice AskAboutTarget(TProtoFtp& transport, RequestKind kind, bool anyway, TransferFlags& flags,
                      std::string& name, const BothFiles& files = {});
// To the second. Nothing: the server does not tell.
std::optional<FileTime> WrittenAt(TProtoFtp& transport, std::string_view name);
// To the second, or hours apart: some servers tell the time of their own time zone.
bool MayBeSameTime(FileTime a, FileTime b);
// Of the file behind a link, which is replaced while the link keeps its own. `listed`: where it is not told.
DosTime DateBehindLink(TProtoFtp& transport, std::string_view name, DosTime listed);
// Whether a file on the server was last written before or after a local one; neither where that is unsure.
bool IsOlderThan(TProtoFtp& transport, const ListEntry& entry, FileTime local);
bool IsNewerThan(TProtoFtp& transport, const ListEntry& entry, FileTime local);
// What was fetched before the source was last written, or replaced by an older one, is no part of it.
bool IsOutdated(TProtoFtp& transport, const Entry& local, const ListEntry& source);
// After a cut another version of a file may lie there, and two halves make no whole. The connection that asks
// may be dying, too; then a new one asks. Nothing: the server does not tell.
std::optional<std::string> VersionAfterCut(TProtoFtp& transport, std::string_view name,
                                           const std::function<bool()>& reconnect);
// Creates the file and deletes it again. False with a new name in `local`: the volume refuses the old one,
// and this is one that every volume can hold.
bool CanCreate(std::string& local);
// Asks about an existing file at `local`, whose name the user may change, and whether a missing one can be
// created. `mode` is resolved (TransferTypeFor). `single`: nothing else is downloaded, so no answer offers to
// skip it.
Choice CheckDownloadTarget(TProtoFtp& transport, const ListEntry& source, std::string& local,
                           TransferFlags& flags, TransferMode mode, bool single = false);
// Where the entry that a server calls `name` goes in `folder`; nothing for a name that would lead elsewhere.
std::optional<std::string> LocalTargetOf(std::string_view folder, std::string_view name);
void SetListedDate(std::string_view local, DosTime listed, bool part = false);  // nothing for "no date"

void AddNames(const Listing& listing, NameList& names);
// The names in the current directory. A refused listing is an empty one; nothing when it broke off.
std::optional<NameList> ListFtpDirNames(TProtoFtp& transport);
// Looks in `names`, those of the current directory, and asks the server about a name that it lacks: a file
// may have come since, and some servers do not list all.
NameList::Match FindOrAsk(TProtoFtp& transport, NameList& names, std::string_view name);
// A text that changes whenever somebody writes the file.
std::string StateOf(TProtoFtp& transport, const NameList& names, std::string_view name);
// Asks for as long as `name` exists in `names`, those of the current directory, and the user gives another
// one. No answer "for all" covers what this operation has `written`, which are full paths.
Choice CheckUploadTarget(TProtoFtp& transport, NameList& names, std::string& name, TransferFlags& flags,
                         const NameList& written, const Entry* local = nullptr);

std::string UnusedName();  // of no file on any server
// While it lives, the transport carries out commands although the operation was cancelled: those that delete
// its temporary files on the server, or that must not stay half done.
class AfterCancel {
 public:
  explicit AfterCancel(TProtoFtp& transport);

 private:
  struct Events : TransportEvents {
    explicit Events(TransportEvents& log);
    void Status(const std::string& line, StatusKind kind) override { log_.Status(line, kind); }
    void Percent(int) override {}
    void Names(const std::string&, const std::string&) override {}
    Choice Request(RequestKind, TransferFlags&, std::string&) override { return Choice::Skip; }
    TransportEvents& log_;
  };
  Progress progress_;
  Events events_;
  TransportUse use_;
};
// Sends a whole file to a name in the current directory, which holds `names`.
TransferResult SendFile(TProtoFtp& transport, const std::string& local, const std::string& name,
                        TransferMode mode, const NameList& names);

struct TreeTransferOptions {
  TransferMode mode = TransferMode::Binary;
  bool preserveDates = false;  // downloads
  bool lowerCase = false;      // uploads
};
// The contents of one directory into the other, which is made where it is missing. Done, Failed or Aborted.
TransferResult DownloadTree(TProtoFtp& transport, std::string_view remoteDir, std::string_view localDir,
                            TransferFlags& flags, const TreeTransferOptions& options);
// An empty `remoteDir` is the current one. `createFirst`: its name is not in the listing.
TransferResult PutTree(TProtoFtp& transport, std::string_view localDir, std::string_view remoteDir,
                       TransferFlags& flags, const TreeTransferOptions& options, bool createFirst,
                       NameList& written);
// When no connection comes about any more: names the file, or all files of the folder, as left out.
void ReportUnsent(TProtoFtp& transport, std::string_view local);
// What a tree holds while the user is asked whether it may go.
struct SeenTree {
  std::unordered_map<std::string, NameList> folders;  // by their full paths
  std::vector<std::string> spared;                    // by RemoveTree
};
// Looks for some seconds at most, since the user waits: of big trees some folders are not seen.
void LookThroughTrees(TProtoFtp& transport, const std::vector<std::string>& names, SeenTree& seen);
// True: it is gone. In folders that were `seen`, what has come or changed since stays.
bool RemoveTree(TProtoFtp& transport, std::string_view name, SeenTree* seen = nullptr);

// Goes down a remote tree and back, for every walk. It refuses folders that lead out of the tree or round in
// circles, so a walk ends on any server:
//
//   if (cursor.Enter(name)) { ...; cursor.Leave(); } else { cursor.PassOver(name); }
class TreeCursor {
 public:
  explicit TreeCursor(TProtoFtp& transport) : transport_(transport) {}
  enum class Into {
    Selected,  // what the user chose: any path, also a link
    Listed,    // a name from a listing; it must not lead upwards
    Own,       // nor sideways: for walks that delete
  };
  // False: the connection stands where it stood, or Ended() tells that nobody knows where.
  bool Enter(std::string_view name, Into into = Into::Listed);
  bool EnterOrMake(std::string_view name, bool makeFirst, Into into = Into::Listed);
  void Leave();
  // The same, but the connection stays where it is and goes straight to the next directory that is entered.
  // For walks that have nothing else to do in the one above.
  void LeaveLater();
  // After a step in that directory: whether it was lost with the connection, and a new one stands there.
  // Where none comes about, it tries no more.
  bool IsBackAfterCut(const std::string& directory);
  // Says so in a status line. The walk ends as failed, unless the user has been `told`.
  void PassOver(std::string_view name, bool told = false);
  void PassOver(const TreeStep& step);      // of a walk through local files: only these count, not folders
  void CheckWhole(const Listing& listing);  // of this directory; what one has held back is passed over, too
  // The same for what no walk takes along, a link to a folder: the walk may still end as done.
  void ReportLeftOut(std::string_view name) const;
  void Fail() { failed_ = true; }
  bool Ended() const;  // cancelled, offline or lost: nothing more may be done
  TransferResult Result() const;

 private:
  bool MayStayIn(const std::string& directory, Into into) const;
  std::string PathOf(std::string_view name) const;  // for a command, from where the connection stands
  TProtoFtp& transport_;
  std::vector<std::string> above_;
  std::string goesTo_;  // after LeaveLater: where the walk is
  bool lost_ = false, gone_ = false, failed_ = false, leftOut_ = false;
};

}  // namespace remote
