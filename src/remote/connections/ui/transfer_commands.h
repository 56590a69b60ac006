// The commands that move data: down, up, between servers, from a URL. Each asks for its target and starts a
// job.
#pragma once

#include <string>

#include "commands/file_keys.h"
#include "fileops/job/panel_entries.h"

namespace remote {

void FtpDownloadCommand(const FileOrder& order);
void FtpResumeDownloadCommand();
void FtpUploadCommand(const FileOrder& order);
void UploadFromArchive(const FileOrder& order);
// The dialog and the upload of local entries into the connection that `target` shows. `taken.rows` may be
// empty.
void FtpUploadSelection(PanelEntries taken, Side target);
void FtpRemoteCopyCommand(const FileOrder& order);  // to a stored session, or on the same server
void FtpCopyBetweenConnectionsCommand(const FileOrder& order);
void DownloadUrlCommand(const std::string& url, int firewall);

// GET and PUT; `side` shows the connection. Empty targets keep the name.
void GetTypedFile(Side side, const std::string& remoteName, const std::string& localName);
void PutTypedFile(Side side, const std::string& localName, const std::string& remoteName);

}  // namespace remote
