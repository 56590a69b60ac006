// Entries of one server's folder copied straight to another server, or to another folder of the same one.
#pragma once

#include <optional>
#include <string>

#include "remote/connections/remote_folder.h"
#include "remote/ftp/server_copy.h"

namespace remote {

// Both transports have their job, with the same Progress.
class ServerToServer {
 public:
  ServerToServer(TProtoFtp& source, std::string sourceFolder, TProtoFtp& target, TransferMode mode,
                 bool targetPassive)
      : source_(source),
        target_(target),
        sourceFolder_(std::move(sourceFolder)),
        mode_(mode),
        targetPassive_(targetPassive) {}

  // Finds the folder and the mask in what was typed for `count` entries, from where the target connection
  // stands. False: the user has been told why not.
  bool Prepare(std::string_view typed, std::size_t count);
  CopyResult Copy(const FileData& entry);

 private:
  bool ResolveRemoteTarget(std::string_view typed, std::size_t count);
  bool Refuses(const FileData& entry, const std::string& name);

  TProtoFtp &source_, &target_;
  const std::string sourceFolder_;
  const TransferMode mode_;
  const bool targetPassive_;
  std::string targetFolder_, mask_;
  NameList names_, written_;
  SameFileCheck check_;
  TransferFlags flags_;
};

}  // namespace remote
