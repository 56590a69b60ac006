// FTP through an HTTP proxy: every operation is a request for an ftp:// address, and a listing is the page
// that the proxy makes. It can list, download, upload and delete files, nothing else, and has no text mode.
#pragma once

#include <atomic>
#include <functional>

#include "remote/http/http_get.h"
#include "remote/transport.h"

namespace remote {

class THttpProxyFtp : public TProtoFtp {
 public:
  explicit THttpProxyFtp(ConnectionSettings settings) : TProtoFtp(std::move(settings)) {}

  ConnectResult Connect() override;
  DisconnectResult Disconnect() override;
  bool Connected() const override { return connected_; }
  bool ReadyCheck() override { return true; }

  std::string GetDirectory() override { return directory_; }  // begins and ends with "/"
  bool SetDirectory(std::string_view directory) override;
  bool DirectoryUp() override { return SetDirectory(".."); }
  Listing FreshListing() override;
  void InvalidateCachedListing(std::string_view directory) override;

  bool MakeDirectory(std::string_view) override { return false; }
  bool RemoveDirectory(std::string_view) override { return false; }
  bool DeleteFile(std::string_view name) override;
  bool RenameFile(std::string_view, std::string_view) override { return false; }
  bool SendCommand(std::string_view) override { return false; }
  TransferResult GetFile(std::string_view remote, std::string_view local, std::uint64_t remoteSize,
                         TransferMode mode, bool resume) override;
  TransferResult PutFile(std::string_view local, std::string_view remote, TransferMode mode, bool resume,
                         std::uint64_t remoteSize) override;
  TransferMode TransferTypeFor(TransferMode, std::string_view) const override { return TransferMode::Binary; }
  bool CanChangeTrees() const override { return false; }

 private:
  IoError FetchListing(std::string& raw) override;
  void ParseListing(std::string_view raw, std::vector<ListEntry>& entries) override;
  // Runs `send` again after a redirect and after the user has given a login.
  HttpResult Run(std::string_view path, std::string_view suffix,
                 const std::function<HttpResult(THttpGet&)>& send);

  bool connected_ = false;
  std::atomic<bool> noCacheNext_ = false;
};

}  // namespace remote
