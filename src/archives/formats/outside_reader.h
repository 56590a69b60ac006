// Programs that read what no decoder here can. They write into a private work folder only, never to the
// user's target.
#pragma once

#include <optional>
#include <string>
#include <vector>

#include "archives/archive.h"
#include "foundation/files/work_folder.h"
#include "platform/process/programs.h"

namespace archives {

// Ok, Aborted, Unsupported when it cannot be started, or Damaged for an exit code other than 0. `goOn` is
// asked while it runs.
Result RunToItsEnd(const Command& command, const std::function<bool()>& goOn);

// The program "unar": runs once for a whole archive, when the first entry is wanted.
class Unar {
 public:
  static bool Installed();

  // `oemNames`: names are in the code page of DOS, unless the archive marks them as Unicode.
  Result Run(const std::string& archive, const std::string& password, bool oemNames,
             const std::function<bool()>& goOn);
  Result Pass(const ArchiveEntry& entry, Sink& sink) const;  // the caller checks the CRC
  // Also checks the CRC. An encrypted entry that is wrong gives Result::Encrypted: unar could not decrypt it.
  Result PassChecked(const ArchiveEntry& entry, std::uint32_t crc, Sink& sink) const;
  std::vector<ArchiveEntry> Written() const;  // for an archive that cannot be listed

 private:
  WorkFolder folder_;
  std::optional<Result> result_;
};

}  // namespace archives
