#include "platform/process/folder_use.h"

#include <filesystem>

#include "platform/ascii.h"
#include "platform/drives/mount_table.h"
#include "platform/host_path.h"

namespace {

namespace fs = std::filesystem;

// Processes end meanwhile, and those of others cannot be looked into: what cannot be listed holds nothing.
template <class Test>
bool AnyIn(const fs::path& folder, const Test& test) {
  std::error_code error;
  for (fs::directory_iterator entry(folder, error), end; !error && entry != end; entry.increment(error))
    if (test(entry->path())) return true;
  return false;
}

}  // namespace

bool ProgramWorksIn(std::string_view folder) {
  const std::string real = RealPath(HostPath(folder));
  const auto leadsInside = [&](const fs::path& link) { return IsBelow(ReadLink(link), real); };
  return AnyIn("/proc", [&](const fs::path& process) {
    return IsDigit(process.filename().c_str()[0]) &&
           (leadsInside(process / "cwd") || AnyIn(process / "fd", leadsInside));
  });
}
