// Where transfers begin and end: what is proposed to the user, and what becomes of the answer.
#pragma once

#include <cstddef>
#include <optional>
#include <string>

#include "commands/file_keys.h"
#include "fileops/copy/copy_plan.h"
#include "fileops/job/panel_entries.h"
#include "fileops/job/ui/command_steps.h"
#include "remote/connections/server_folder.h"
#include "remote/connections/slots.h"

namespace remote {

// The active panel's folder; the other's when that is no local one; else where the active one was last.
std::string DefaultLocalFolder();
std::string ProposedFolder(const FileOrder& order);   // of a download
std::string ProposedName(const PanelEntries& taken);  // the one file's, else "*.*"
// CheckLocalTarget for the window's thread. Of a folder that was swapped for another since it was `seen`, the
// user is told.
std::optional<CopyDestination> AwaitLocalTarget(OperationHost& host, const std::string& typed,
                                                const std::string& defaultFolder, std::size_t count,
                                                const FolderLook& seen = {});
ServerFolder ServerFolderOf(const Connection& connection, std::string path);

}  // namespace remote
