// The four kinds of side, made by OpenSide, and what they share: refusing to replace or delete what is not as
// it was listed. These functions tell the user, who may end the run.
#pragma once

#include <functional>

#include "foundation/text_ids.h"
#include "tools/sync/sync_side.h"

namespace tools {

std::shared_ptr<SyncSide> MakeFolderSide(const std::string& folder);
std::shared_ptr<SyncSide> MakeArchiveSide(const Location& base);
std::shared_ptr<SyncSide> MakeServerSide(const std::string& path);  // null: that connection is not open
std::shared_ptr<SyncSide> MakePluginSide(const std::string& path);

std::set<std::string> NamesOf(const std::vector<FileData>& entries);
using NamesByFolder = std::map<std::string, std::set<std::string>>;  // as a side has listed them

// Copies between local folders, both with their backslash. False: the run ends.
bool CopyLocally(std::span<const Transfer> transfers, const std::string& from, const std::string& to,
                 SyncRun& run);
// True: the local path leads to a file, but not to the one that was listed.
bool HasChanged(std::string_view path, const SyncFile& listed);
// Why a file that is not as it was listed is left alone.
enum class Spared {
  FromDeleting = text::kChangedNotDeleted,
  FromReplacing = text::kChangedNotReplaced,
  FromCopying = text::kOlderNotCopied
};  // the values are the numbers of the messages
bool TellChanged(Operation& operation, std::string_view path, Spared spared);
// Some servers and plug-ins store a file under another name than it was sent as. In the next comparison the
// stored file has no partner, and an asymmetric run would delete it. So where a name that was sent is missing
// in the listing, nothing is deleted in that folder and below, and the user is told. All paths are remote
// ones.
void NoteSent(SyncRun& run, std::string_view base, std::string_view path);
using PieceReader = std::function<std::optional<std::string>(std::int64_t from, std::size_t count)>;
std::optional<std::string> PieceOfFile(std::string_view path, std::int64_t from, std::size_t count);
// Whether two files have the same first `size` bytes, as far as the `last` ones of these tell. `fromStart`:
// as many at the beginning, too, since a database changes there; to break off a download after them takes
// some servers long. Nothing: one of the files cannot be read.
std::optional<bool> BeginAlike(std::int64_t size, const PieceReader& a, const PieceReader& b, bool fromStart,
                               std::int64_t last = 256 << 10);
// Tells why nothing is deleted in that remote folder and below. False: the run ends.
bool SpareFolder(SyncRun& run, std::string folder, const std::string& why);
using FirstMissing =
    std::function<std::optional<std::string>(const std::string& folder, const std::set<std::string>& names)>;
enum class Deleting { Allowed, Spared, RunEnds };
Deleting CheckRenamed(SyncRun& run, std::string_view path, const FirstMissing& firstMissing);
// False: on the way to the target lies a link that came after the comparison, or another volume has taken the
// place of a folder that was listed. The user has been told.
bool CheckFoldersOnWay(const Transfer& transfer, const std::string& folder, Operation& operation);
bool TellFolderNotMade(Operation& operation, std::string_view folder);  // always false
// Asks whether to go on without what belongs into a local folder that cannot be made. False: the run ends.
bool SkipUnmadeFolder(SyncRun& run, std::string_view folder);
// The first link to a folder on the way to a target below `folder`; "": none. Nothing is written behind it.
std::string LinkOnWay(std::string_view target, const std::string& folder);
bool SkipBehindLink(SyncRun& run, const std::string& link);

}  // namespace tools
