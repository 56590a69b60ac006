// Changing archives through their packer plug-ins. In a worker, under the archive's lock.
#pragma once

#include <memory>
#include <string_view>

#include "archives/pack/pack_output.h"
#include "archives/pack/pack_request.h"
#include "fileops/job/operation.h"

namespace archives {

[[nodiscard]] PackError PackWithPlugin(const PackRequest& request, Operation& operation);
[[nodiscard]] PackError DeleteWithPlugin(const PackRequest& request, Operation& operation);
// Compresses what is written to it into `to`, which its Finish finishes, too. Null: the plug-in cannot pack
// in memory.
std::unique_ptr<PackOutput> StartPluginCompressor(int type, std::string_view archive, FileOutput& to);
bool ConfigurePackerPlugin(int type);  // false: it has no options

}  // namespace archives
