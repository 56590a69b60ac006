// Finding the other volumes of a set.
#pragma once

#include <optional>
#include <string>
#include <string_view>

#include "foundation/work/operation_host.h"
#include "platform/files/files.h"

namespace archives {

// The file as it stands in its folder, perhaps in other case.
std::optional<std::string> FindVolume(std::string_view path);
// Looks for the volume `question.text` and asks only when it is not there, until the answer names a file or a
// folder that holds it. `question.text` is then its path. False: refused, or nobody to ask.
bool OpenVolume(OperationHost* host, TextQuestion& question, File& file);
std::string WithExtension(std::string_view path, std::string_view extension);  // without its dot
std::string_view ExtensionOf(std::string_view path);

}  // namespace archives
