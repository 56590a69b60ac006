// Carries status lines from any thread to the main window's log, and on to the user's log files.
#pragma once

#include <string>
#include <vector>

#include "remote/transport_events.h"

namespace remote {

struct StatusLine {
  std::string text;
  StatusKind kind;
};

// Lines wait here; one UM_LOGLINE without a text tells the window to take all that have come.
void PostStatusLine(std::string text, StatusKind kind);
std::vector<StatusLine> TakeStatusLines();

// To the files that [General] LogFile and LogFile2 name; the second gets no traffic. A file that cannot be
// written is left alone until the setting names another one. For the window's thread.
void WriteFtpLog(const std::vector<StatusLine>& lines);

}  // namespace remote
