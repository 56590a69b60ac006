// What a type of file can do besides being opened and printed, for the menu of an entry.
#pragma once

#include <string>
#include <vector>

#include "panels/model/file_item.h"

struct FileVerb {
  std::string verb, caption;  // the verb is ShellExecuteFile's
};
std::vector<FileVerb> VerbsOf(const FileData& entry);
