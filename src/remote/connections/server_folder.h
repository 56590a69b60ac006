// Where entries of a panel lie or go on a server, for work that may begin when the panel has moved on.
#pragma once

#include <string>

#include "remote/tree_transfer.h"

namespace remote {

struct ServerFolder {
  ConnectionSettings settings;
  std::string path;
  TreeTransferOptions options = {};
};

}  // namespace remote
