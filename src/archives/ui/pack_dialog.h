// Asks for the archive to pack into, the packer and its options.
#pragma once

#include <optional>
#include <string>

#include "archives/pack/pack_form.h"
#include "archives/pack/pack_target.h"

class QWidget;

namespace archives {

struct PackQuestion {
  PackForm form;        // as it is before its Begin
  std::string archive;  // proposed; a folder inside it follows a "/"
  std::string folder;   // relative paths count from it
  bool move = false, mayMove = true;
  bool recurse = true, withPaths = true;
};

struct PackAnswer {
  int packer = 0;     // 0: the user wants no archive, but the files in `typed`
  std::string typed;  // without the prefix and without quotes
  PackTarget target = {};
  std::string password = {};
  bool move = false, separate = false, recurse = true, withPaths = true;
};

// Nothing: cancelled.
std::optional<PackAnswer> ShowPackDialog(QWidget* window, PackQuestion question);

}  // namespace archives
