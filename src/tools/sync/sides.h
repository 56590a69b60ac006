// The kinds of side, for OpenSide and for each other.
#pragma once

#include <functional>

#include "foundation/text_ids.h"
#include "tools/sync/sync_side.h"

namespace tools {

std::shared_ptr<SyncSide> MakeFolderSide(const std::string& folder);
std::shared_ptr<SyncSide> MakeArchiveSide(const Location& base);
std::shared_ptr<SyncSide> MakeServerSide(const std::string& path);  // null: that connection is not open
std::shared_ptr<SyncSide> MakePluginSide(const std::string& path);

// Copies between local folders, both with their backslash. False: the run ends.
bool CopyLocally(std::span<const Transfer> transfers, const std::string& from, const std::string& to,
                 SyncRun& run);
// Something else stands at that local path than was listed. False where nothing does.
bool HasChanged(std::string_view path, const SyncFile& listed);
// Tells that a file is left alone because it is not what the list shows. False: the run ends.
enum class Spared {
  FromDeleting = text::kChangedNotDeleted,
  FromReplacing = text::kChangedNotReplaced,
  FromCopying = text::kOlderNotCopied
};  // their texts
bool TellChanged(Operation& operation, std::string_view path, Spared spared);
// Some servers and plug-ins store a file or folder under another name than it was sent as, and what bears
// that name seems to be superfluous then. So nothing is deleted beside and below a name that was sent and is
// not listed, and the user is told. The paths are remote ones.
void NoteSent(SyncRun& run, std::string_view base, std::string_view path);
// Tells why nothing is deleted in that remote folder and below. False: the run ends.
bool SpareFolder(SyncRun& run, std::string folder, const std::string& why);
using FirstMissing =
    std::function<std::optional<std::string>(const std::string& folder, const std::set<std::string>& names)>;
// Nothing: `path` may be deleted; else whether the run goes on.
std::optional<bool> SpareRenamed(SyncRun& run, std::string_view path, const FirstMissing& firstMissing);
// False: a link or another volume has taken the place of a folder that was listed, which the user has been
// told.
bool CheckListedFolders(const Transfer& transfer, const std::string& folder, Operation& operation);
bool TellFolderNotMade(Operation& operation, std::string_view folder);  // always false
// Asks whether to go on without what belongs into a local folder that cannot be made. False: the run ends.
bool SkipUnmadeFolder(SyncRun& run, std::string_view folder);

}  // namespace tools
