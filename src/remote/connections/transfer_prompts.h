// Every question that a transport or a transfer asks in the middle of its work.
#pragma once

#include <string>

#include "remote/transport_events.h"

namespace remote {

// TransportEvents::Request, asked of the user. Answers "for all" go into `flags`, and spare later questions.
Choice RequestFtpString(OperationHost& host, RequestKind kind, std::string& text, TransferFlags& flags,
                        const Versions& versions = {});
// A user name, a password or an account. The question names the server that wants it: in a queue, and after a
// redirect, it may be another one than the user has in mind.
bool AskForLogin(OperationHost& host, RequestKind kind, const std::string& server, std::string& text);

}  // namespace remote
