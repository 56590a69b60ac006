// What the submenu "New" can make: an empty text, a copy of a file in the user's templates folder, and the
// types that have a key "ShellNew". For workers.
#pragma once

#include <string>
#include <vector>

#include "platform/process/programs.h"

namespace shell {

struct Template {
  enum Kind { Empty, CopyOfFile, ByCommand, Bytes } kind = Empty;
  std::string description, extension;  // with its dot
  std::string value = {};              // the file, the command or the bytes
};
std::vector<Template> ListTemplates();

// Never touches an existing file: io::kFileExists.
[[nodiscard]] IoError CreateFromTemplate(const Template& from, const std::string& path);
// For Template::ByCommand: makes an empty file for each "%1" or "%2" and gives what is to be started.
[[nodiscard]] IoError MakeNewCommand(const Template& from, const std::string& folder, std::uint64_t window,
                                     Command& command);

}  // namespace shell
