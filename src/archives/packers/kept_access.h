// Programs and plug-ins write a changed archive anew, as a file that all may read. This lets it keep its mode
// and owner, and keeps others from reading it meanwhile. Lives while the program runs.
#pragma once

#include <optional>
#include <string>

#include "platform/files/file.h"
#include "platform/files/private_files.h"

namespace archives {

class KeptAccess {
 public:
  explicit KeptAccess(std::string archive);
  ~KeptAccess();

 private:
  const std::string archive_;
  File old_;  // not open: the archive is a new one
  std::optional<PrivateFiles> private_;
};

}  // namespace archives
