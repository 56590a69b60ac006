// Connecting shares and asking about them, with the questions and messages that belong to it. For workers.
#pragma once

#include <optional>
#include <string_view>

#include "foundation/work/operation_host.h"
#include "platform/desktop/network.h"

namespace shell {

std::string FailureOf(const ToolResult& result);  // in the tool's own words, where it has said any
// True when the tool has done its work; else the user is told.
bool DoneOrTell(OperationHost& host, const ToolResult& result);

std::optional<Login> AskLogin(OperationHost& host, const std::string& caption, std::string user = {});
bool ConnectShare(OperationHost& host, std::string_view address, const std::stop_token& stop = {});
enum class Connected {
  NotMine,  // the path needs no share, or its share is mounted already
  Done,
  Failed,  // the user has been told why, or has cancelled it
};
// Mounts the share of this path, which is named directly or by its drive letter, unless it is mounted
// already.
Connected ConnectNetworkPath(OperationHost& host, std::string_view path);

std::string OpenedByText(std::string_view path, const std::stop_token& stop);

}  // namespace shell
