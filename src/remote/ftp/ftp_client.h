// The FTP client (RFC 959). ftp_login.cpp connects, ftp_transfer.cpp moves data, ftp_client.cpp does the
// rest.
#pragma once

#include <functional>
#include <optional>
#include <unordered_map>

#include "remote/download_file.h"
#include "remote/ftp/ftp_control.h"
#include "remote/listing/list_parsers.h"
#include "remote/transport.h"

namespace remote {

class TBrennFtp : public TProtoFtp {
 public:
  explicit TBrennFtp(ConnectionSettings settings) : TProtoFtp(std::move(settings)) {}

  ConnectResult Connect() override;
  DisconnectResult Disconnect() override;
  bool Connected() const override { return control_.IsOpen(); }
  bool StillConnected() override;
  void KeepAliveTick() override;
  bool CanUseMdtm() const { return session_.canUseMdtm; }  // the server sets dates by "MDTM time name"
  // Or by another command that goes with each upload.
  bool UploadsKeepDates() const { return session_.namesMfmt && control_.KnowsThose(); }
  bool HasTakenDate(std::string_view name, FileTime time) const;  // with the upload of that file

  std::string GetDirectory() override;
  bool SetDirectory(std::string_view directory) override;
  bool EnterDirectory(std::string_view listedName) override;
  bool DirectoryUp() override;
  Listing FreshListing() override;
  Listing ConfirmedListing() override;
  bool TellsUtc() const override { return session_.tellsUtc; }
  std::unordered_map<std::string, FileTime> TimesWritten() override;
  std::optional<std::string> LastWritten(std::string_view name) override;
  std::optional<std::string> VersionOf(std::string_view name) override;
  bool IsLink(std::string_view name) override;
  std::string IdentityOf(std::string_view name) override;

  bool MakeDirectory(std::string_view name) override;
  bool RemoveDirectory(std::string_view name) override;
  bool DeleteFile(std::string_view name) override;
  bool RenameFile(std::string_view from, std::string_view to) override;
  bool SendCommand(std::string_view line) override;
  bool ChangeMode(std::string_view name, int mode) override;
  TransferResult GetFile(std::string_view remote, std::string_view local, std::uint64_t remoteSize,
                         TransferMode mode, bool resume) override;
  TransferResult PutFile(std::string_view local, std::string_view remote, TransferMode mode, bool resume,
                         std::uint64_t remoteSize) override;
  std::vector<std::string> CutShort(const SentFiles& sent, std::size_t entries = 0) override;
  static std::string SettingDate(std::string_view path, FileTime time);  // the command
  // Nothing: that many bytes do not come from there.
  std::optional<std::string> ReadPiece(std::string_view remote, std::uint64_t from, std::size_t count);

 private:
  friend class FtpLogin;
  friend class FtpTransfer;
  friend class ServerCopy;

  // What is known of the server since the login.
  struct Session {
    ServerType serverType = ServerType::Automatic;
    std::optional<TransferMode> type;
    Endpoint peer;                // of the control connection: the server, a firewall or a SOCKS proxy
    bool directoryKnown = false;  // the connection surely stands in `directory_`; else PWD is asked
    bool restSent = false;        // a REST that no transfer has used yet
    bool passive = true, pasvTried = false, pasvWorked = false, portWorked = false;
    bool sizeWorks = true, cdupWorks = true;
    bool extendedList = false, canUseMdtm = false, namesMfmt = false;
    bool tellsTimes = true;           // answers "MDTM name"
    bool tellsFacts = true;           // answers "MLST name"
    bool namesMlsd = false;           // in its answer to FEAT
    bool tellsUtc = false;            // by MLSD
    bool takesListOptions = true;     // else "-la" is a name for it
    bool doubtsListOptions = false;   // has listed nothing for "-la" where there are entries
    std::optional<bool> listsItself;  // "LIST -la" begins with "."; unknown before a listing with entries
    std::size_t statusCommand = 0;    // which of them lists names (EntriesByStatus)
    bool dropsEarlyData = false;      // what another server sends before STOR
    std::string reached = "";         // the server that a copy to this one came from
    std::int64_t lastKeepAlive = -1, idleSince = 0;
    std::size_t lastRandomCommand = 0;
  };

  void DoubtDirectory() override { session_.directoryKnown = false; }
  IoError FetchListing(std::string& raw) override;
  void ParseListing(std::string_view raw, std::vector<ListEntry>& entries) override;
  IoError List(std::string_view command, const std::function<bool(std::string_view bytes)>& take);
  Listing ListAnew(bool withDotNames);
  bool RefusesDirectory();  // asks about one that lists as empty
  // Further looks at the current directory, where about so many entries are `expected`.
  std::vector<ListEntry> EntriesByStatus(std::size_t expected);
  std::vector<ListEntry> LookOnceMore(std::size_t expected);
  std::vector<std::string> NamesToldOtherwise(std::size_t expected);  // than by LIST
  // By MLSD, with the times where it tells them, else 0. None: the server does not name that command.
  std::unordered_map<std::string, FileTime> EntriesByFacts();
  bool MayExist(std::string_view name);
  static std::string AskingWhenWritten(std::string_view name);  // the command for LastWritten
  std::optional<std::string> WrittenBy(const Reply& reply);     // its answer
  std::string FactsOf(std::string_view name);                   // its line of MLST
  bool SetTransferType(TransferMode mode);
  bool ChangeDirectory(std::string_view bytes);
  Reply ExchangeRaw(std::string_view line);
  // `message`: the text to show once everything is cleaned up.
  TransferResult Retrieve(std::string_view remote, std::string_view local, DownloadFile& file,
                          std::uint64_t listedSize, TransferMode mode, int& message);
  bool CanRetrieve(std::string_view remote, TransferMode mode);  // begins a download and breaks it off
  Reply Restart(std::uint64_t start);                            // the next transfer begins there
  bool MayContinue(File& file, std::string_view remote, std::uint64_t size);  // an upload that has broken off
  std::optional<std::uint64_t> SizeOf(std::string_view remote);  // nothing: no such file, or SIZE is unknown
  std::optional<std::uint64_t> UploadOffset(std::string_view remote, std::uint64_t listedSize);
  void ReportOtherSize(std::string_view name);
  std::string UrlOf(std::string_view path) { return "ftp://" + settings_.hostname + RemotePathOf(path); }
  // Others store records, and tell estimates.
  bool CountsBytes() const {
    return session_.serverType == ServerType::Unix || session_.serverType == ServerType::WindowsNt;
  }
  bool IsVms() const { return session_.serverType == ServerType::Vms; }
  static std::string Argument(std::string_view name);  // as a command names an entry

  FtpControl control_{*this};
  Session session_;
};

}  // namespace remote
