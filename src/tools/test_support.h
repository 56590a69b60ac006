// For tests only: private folders, a scripted user, and the programs that others check our files with.
#pragma once

#include <cstdlib>
#include <filesystem>
#include <random>

#include "foundation/test_support.h"
#include "foundation/work/progress.h"
#include "platform/test_support.h"

namespace tools {

class ToolTest : public PrivateFolders {
 protected:
  static std::string RandomBytes(std::size_t count) {
    std::mt19937 random(count);
    std::string bytes(count, '\0');
    for (char& byte : bytes) byte = static_cast<char>(random());
    return bytes;
  }

  // A line of the shell, in the test's folder.
  bool Shell(const std::string& line) const {
    return std::system(("cd '" + HostAt() + "' && { " + line + "; } >/dev/null").c_str()) == 0;
  }
  bool Installed(const std::string& program) const { return Shell("command -v " + program); }

  std::string NamesIn(std::string_view folder) const {
    std::set<std::string> names;
    for (const auto& entry : std::filesystem::directory_iterator(HostAt(folder)))
      names.insert(entry.path().filename());
    std::string list;
    for (const std::string& name : names) list += (list.empty() ? "" : " ") + name;
    return list;
  }

  ScriptedHost host;
  Progress progress;
};

}  // namespace tools
