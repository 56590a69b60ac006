// Every question that a transport or a transfer asks in the middle of its work.
#pragma once

#include <string>

#include "remote/transport_events.h"

namespace remote {

// True: the operation may go on with `text`, which changes only then. Answers "for all" go into `flags`.
bool RequestFtpString(OperationHost& host, RequestKind kind, std::string& text, TransferFlags& flags);
// A user name, a password or an account. The question names the server that wants it: in a queue, and after a
// redirect, it may be another one than the user has in mind.
bool AskForLogin(OperationHost& host, RequestKind kind, const std::string& server, std::string& text);

}  // namespace remote
