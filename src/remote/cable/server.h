// The server of the cable link. It asks for no password: whoever holds the other end reaches the files and
// folders on this computer's drives, with this user's rights, and nothing else.
#pragma once

#include <optional>
#include <string>
#include <string_view>

#include "platform/ports/lpt_port.h"
#include "remote/transport_events.h"

namespace remote::cable {

void RunServer(LptPort& port, const TransportJob& job);  // until the job is cancelled

// The full path for what the peer has named; nothing when it may not reach that.
std::optional<std::string> ServedPath(std::string_view named);

}  // namespace remote::cable
