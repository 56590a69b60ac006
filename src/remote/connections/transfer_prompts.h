// Every question that a transport or a transfer asks in the middle of its work.
#pragma once

#include <string>

#include "remote/transport_events.h"

namespace remote {

// True: the operation may go on with `text`, which changes only then. Answers "for all" go into `flags`.
bool RequestFtpString(OperationHost& host, RequestKind kind, std::string& text, TransferFlags& flags);
// Names the host that wants the login: after a redirect it may be another one than the user knows.
bool AskLogin(OperationHost& host, const std::string& server, std::string& user, std::string& password);

}  // namespace remote
