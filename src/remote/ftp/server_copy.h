// Copies from one FTP server straight to another. Both transports are in use, with one Progress.
#pragma once

#include <cstdint>
#include <optional>
#include <string_view>

#include "remote/transport.h"

namespace remote {

enum class ServerCopyResult {
  Copied = 0,
  PortRefused = 1,           // by the server that was to call
  PasvRefused = 2,           // by the one that was to listen
  FirstCommandRefused = 3,   // of RETR and STOR, in the order in which they were sent
  SecondCommandRefused = 4,  // the first one has begun, so the target may be empty
  Failed = 5,                // also: no FTP connections, a file onto itself, a tree into itself
  Aborted = 6,
};

// Finds the targets that are the source itself: STOR empties them before they are read. Two logins, two
// addresses and links show one folder as two. One for each pair of folders; both connections stand there.
class SameFileCheck {
 public:
  // `there` are the names at the target.
  bool IsSource(TProtoFtp& source, std::string_view sourceName, TProtoFtp& target,
                std::string_view targetName, const NameList& there);

 private:
  std::optional<bool> oneFolder_;
};

// `targetPassive`: the target server listens, not the source. `replaces`: the target exists.
ServerCopyResult CopyBetweenServers(TProtoFtp& source, TProtoFtp& target, std::string_view sourceName,
                                    std::string_view targetName, std::uint64_t size, TransferMode mode,
                                    bool targetPassive, bool replaces = false);
// The contents of one directory into the other, which is made where it is missing. No answer
// "for all" covers what the operation has `written`: full paths.
ServerCopyResult CopyDirBetweenServers(TProtoFtp& source, TProtoFtp& target, std::string_view sourceDir,
                                       std::string_view targetDir, TransferMode mode, TransferFlags& flags,
                                       NameList& written, bool targetPassive);

}  // namespace remote
