// The client of the cable link: the other computer as a connection. Its host name is that of the port. The
// root "/" holds the server's drives, so "/C:/Data" here is "C:\Data" there.
#pragma once

#include <memory>

#include "remote/cable/link.h"
#include "remote/transport.h"

namespace remote::cable {

constexpr std::string_view kScheme = "port://";

class TLptTrans : public TProtoFtp {
 public:
  explicit TLptTrans(ConnectionSettings settings);

  ConnectResult Connect() override;
  DisconnectResult Disconnect() override;
  bool Connected() const override { return port_ != nullptr; }

  std::string GetDirectory() override { return directory_; }
  bool SetDirectory(std::string_view directory) override;
  bool EnterDirectory(std::string_view listedName) override;
  bool DirectoryUp() override { return SetDirectory(".."); }

  bool MakeDirectory(std::string_view name) override { return Change("MD ", name); }
  bool RemoveDirectory(std::string_view name) override { return Change("RD ", name); }
  bool DeleteFile(std::string_view name) override { return Change("DEL ", name); }
  bool RenameFile(std::string_view from, std::string_view to) override;
  bool SendCommand(std::string_view line) override;
  TransferResult GetFile(std::string_view remote, std::string_view local, std::uint64_t remoteSize,
                         TransferMode mode, bool resume) override;
  TransferResult PutFile(std::string_view local, std::string_view remote, TransferMode mode, bool resume,
                         std::uint64_t remoteSize) override;
  TransferMode TransferTypeFor(TransferMode, std::string_view) const override { return TransferMode::Binary; }

  bool CanRemove(std::string_view name) override;
  bool CanResume() const override { return canResume_; }
  bool CanConnectTwice() const override { return false; }
  bool AlwaysOffersResume() const override { return true; }
  std::string_view UrlScheme() const override { return kScheme; }

 protected:
  virtual std::unique_ptr<LptPort> OpenOwnPort();
  IoError FetchListing(std::string& raw) override;
  void ParseListing(std::string_view raw, std::vector<ListEntry>& entries) override;

 private:
  Reporter Reports() const;
  Link NewLink() const { return Link(*port_, Job(), Reports()); }
  bool Greet(LptPort& port);
  std::string PathOf(std::string_view name);
  std::optional<std::string> CommandFor(std::string_view verb, std::string_view path) const;
  bool Change(std::string_view verb, std::string_view name);
  void ForgetListingsOf(const std::string& path);
  bool List(std::string_view pathWithMask, std::string& raw);
  bool ExistsEmpty(const std::string& path);
  TransferResult Ended(Outcome outcome, const Link& link, bool resumed);

  std::unique_ptr<LptPort> port_;
  bool canResume_ = false;
};

inline bool IsCable(const TProtoFtp& transport) {
  return transport.UrlScheme() == kScheme;
}

}  // namespace remote::cable
