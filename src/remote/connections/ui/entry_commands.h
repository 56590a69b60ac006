// The commands that change the remote side without moving data. `side` shows the connection.
#pragma once

#include <string_view>

#include "panels/model/side.h"

namespace remote {

void FtpMakeDirectoryCommand(Side side);
void FtpDeleteCommand(Side side);
void FtpRenameCommand(Side side);
void FtpRenameInPanel(Side side, std::string_view typed);  // the entry under the cursor
void FtpChmodCommand(Side side);
void RunFtpCommandLine(Side side, std::string_view line);

}  // namespace remote
