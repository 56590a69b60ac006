// Empties the target folder on a removable disk, after a question that lists what it holds.
#pragma once

#include <functional>
#include <string>

#include "foundation/work/operation_host.h"
#include "foundation/work/progress.h"
#include "platform/files/entry.h"

namespace tools {

enum class Erased {
  GoOn,       // emptied, or there is nothing to erase here
  Protected,  // it holds a file for which `isProtected` holds; nothing was asked
  Stop,       // the user gave up, or something could not be deleted
};

bool IsRemovable(std::string_view path);

Erased EraseTargetDisk(const std::string& folder, const std::function<bool(const Entry&)>& isProtected,
                       OperationHost& host, Progress& progress);

}  // namespace tools
