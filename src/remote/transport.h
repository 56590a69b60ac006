// The base of all transports, which reach another computer's files: FTP, FTP through an HTTP proxy, the cable
// link. Plain blocking calls, for one thread at a time and only while a TransportUse lives:
//
//   TransportUse use(ftp, {progress, host, events});
//   if (ftp.BeInDirectory("/pub")) result = ftp.GetFile("a.zip", "c:\\tmp\\a.zip", size, mode, false);
//
// Remote names and paths are in the program's spelling (remote_names.h). After a cancel every call fails, and
// the directory may be any.
#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

#include "foundation/files/look_up.h"
#include "remote/connection_settings.h"
#include "remote/listing/list_entry.h"
#include "remote/listing/listing_cache.h"
#include "remote/remote_names.h"
#include "remote/transport_events.h"

namespace remote {

enum class ConnectResult {  // text 1157 + number says what went wrong
  Connected = 0,
  Failed = 1,
  HostNotFound = 2,
  NoAddress = 3,
  NoSocket = 4,
  ConnectCallFailed = 5,
  Aborted = 6,
  NoResponse = 7,
  AlreadyConnected = 8,
};
enum class DisconnectResult { Done = 0, Aborted = 1, Failed = 2, NotConnected = 3 };
enum class TransferResult {
  Done = 2,
  Incomplete = 3,     // the connection ended before all had come: a resume may bring the rest
  RefusedForNow = 4,  // the server's reply began with 4: a later try may succeed
  Failed = 5,
  Aborted = 6,    // cancelled, or ended by an answer
  NoResume = 7,   // the server cannot begin there, or what it has is no beginning of the file
  LeftOut = 8,    // a tree has arrived but for what the user has agreed to leave out
  NameTaken = 9,  // nothing was sent: another file has come to a name that was free
};
enum class TransferMode : char {
  Binary = 'I',
  Text = 'A',    // line ends are converted
  ByName = 'X',  // text where ConnectionSettings::textMasks match
};

// How a listing ended.
constexpr IoError kListingComplete = io::kNoMoreFiles,
                  kListingBrokenOff =
                      io::kAborted,  // by the connection or the user: a second try may bring more
    kListingRefused = io::kDenied;   // the server shows nothing of the directory, or not all
constexpr std::size_t kLargestListing = 256 << 20;  // bytes; a longer one has broken off

struct Listing {
  std::vector<ListEntry> entries;  // without "." and ".."
  IoError end = kListingBrokenOff;
  std::vector<std::string> unreadLines;  // no parser understood them
  bool showsItself = false;              // it had a line for "."
  bool withDotNames = false;             // names with a leading dot were asked for, and are known to come
  RawListing raw;                        // as the server sent it; never null
  std::int64_t readInMs = 0;

  bool IsWhole() const;  // else what it lacks may still exist
};

class TProtoFtp {
 public:
  explicit TProtoFtp(ConnectionSettings settings);
  virtual ~TProtoFtp() = default;

  // The connection. The settings take in what the user types during the login.
  virtual ConnectResult Connect() = 0;  // goes to the start directory, or back to the last one
  const std::string& WhyNotConnected() const { return whyNotConnected_; }  // after ConnectCallFailed
  virtual DisconnectResult Disconnect() = 0;
  virtual bool Connected() const = 0;
  virtual bool StillConnected() { return Connected(); }  // also notices that the server has hung up meanwhile
  bool StayConnected();            // connects again then: servers hang up on those who are silent for long
  virtual bool ReadyCheck();       // says "Not connected!" where that is so
  virtual void KeepAliveTick() {}  // now and then while idle; it sends what is due
  const ConnectionSettings& Settings() const { return settings_; }
  void SetShowHiddenFiles(bool show);
  void SetServerType(DefinedServerType type) { settings_.serverType = std::move(type); }
  void SetTextMasks(std::string masks) { settings_.textMasks = std::move(masks); }
  int ConnectionNumber = -1;  // of its slot; above 0 it stands before each status line

  // Directories
  virtual std::string GetDirectory() = 0;                     // asks when unsure; "" when that fails
  virtual bool SetDirectory(std::string_view directory) = 0;  // as the user typed it
  virtual bool EnterDirectory(std::string_view listedName) { return SetDirectory(listedName); }
  virtual bool DirectoryUp() = 0;
  const std::string& LoginDirectory() const { return loginDirectory_; }  // "" where there is only the root
  // Call it before each command: the user may have gone elsewhere meanwhile. It sends nothing when the
  // connection surely stands there.
  bool BeInDirectory(std::string_view fullPath);
  void ForgetWhereItStands() { enteredMs_ = 0; }  // another program may have moved that directory away
  std::string RemoteDirOf(std::string_view path);
  std::string RemotePathOf(std::string_view path);  // from the root

  // The current directory's listing
  Listing CachedListing();  // to be shown: it may be old, and lack names with a leading dot
  // To be acted on: read from the server now, with those names. Only its IsWhole tells that a name is free.
  virtual Listing FreshListing();
  // The same, and whoever copies or mirrors the whole directory may believe it: on a data connection, a
  // listing that something on the way has cut can look complete.
  virtual Listing ConfirmedListing() { return FreshListing(); }
  // Whether its times are known to be in UTC where they are not listed; then it tells those of all files of
  // the current directory at once.
  virtual bool TellsUtc() const { return false; }
  virtual std::unordered_map<std::string, FileTime> TimesWritten() { return {}; }
  // When a file was last written, to the second, in the server's words; "" when there is no such file.
  // Nothing: the server cannot tell.
  virtual std::optional<std::string> LastWritten(std::string_view /*name*/) { return std::nullopt; }
  // When it was last written, and its size, where the server tells that: another version has another text.
  virtual std::optional<std::string> VersionOf(std::string_view name) { return LastWritten(name); }
  // For one that is listed as a folder: some servers show so what a link leads to.
  virtual bool IsLink(std::string_view /*name*/) { return false; }
  // A text that an entry keeps while it is changed, and no other one has; "" where the server does not tell.
  virtual std::string IdentityOf(std::string_view /*name*/) { return ""; }

  // Any thread may call these three, also without a TransportUse.
  virtual void InvalidateCachedListing(std::string_view directory);
  void InvalidateCachedTree(std::string_view directory);
  void ClearListingCache() { cache_.Clear(); }

  // Entries. Whole trees: tree_transfer.h.
  virtual bool MakeDirectory(std::string_view name) = 0;
  virtual bool RemoveDirectory(std::string_view name) = 0;
  virtual bool DeleteFile(std::string_view name) = 0;
  virtual bool RenameFile(std::string_view from, std::string_view to) = 0;
  virtual bool SendCommand(std::string_view line) = 0;  // as typed
  virtual bool ChangeMode(std::string_view name, int mode);
  // Asks nothing: see CheckDownloadTarget. A file that is replaced stays as a backup until the new one is
  // complete. A size of 0 counts as unknown, but for a whole upload: then the name was free.
  virtual TransferResult GetFile(std::string_view remote, std::string_view local, std::uint64_t remoteSize,
                                 TransferMode mode, bool resume) = 0;
  virtual TransferResult PutFile(std::string_view local, std::string_view remote, TransferMode mode,
                                 bool resume, std::uint64_t remoteSize) = 0;
  // To some servers a connection that was cut is the end of the file. PutFile looks itself after longer ones;
  // of those that were sent to the current directory, of `entries` in all, these names lie there in part.
  static constexpr std::uint64_t kSmallUpload = 64 << 10;
  using SentFiles = std::vector<std::pair<std::string, std::uint64_t>>;  // with their sizes
  virtual std::vector<std::string> CutShort(const SentFiles& /*sent*/, std::size_t /*entries*/ = 0) {
    return {};
  }
  virtual TransferMode TransferTypeFor(TransferMode mode, std::string_view name) const;  // never ByName

  // The last RemoveDirectory failed for lack of rights. Else the directory may just not be empty.
  bool MayNotRemove() const { return mayNotRemove_; }

  // What it can do
  virtual bool CanChangeTrees() const { return true; }       // make and remove directories
  virtual bool CanRemove(std::string_view) { return true; }  // false for a drive: it is not even emptied
  virtual bool CanResume() const { return false; }  // the last failed transfer is worth another attempt
  // The last download met another file or a local write error, as every further attempt would.
  bool FailedLocally() const { return failedLocally_; }
  // How far the last upload has come. Some transports do not tell.
  enum class Sent { Unknown, Nothing, Part, Whole };
  Sent LastUpload() const { return lastUpload_; }
  std::uint64_t BytesSent() const { return bytesSent_; }  // of it, when it is a part: the server has no more
  void BeginUpload() {
    if (lastUpload_ != Sent::Unknown) lastUpload_ = Sent::Nothing;
  }
  // False for a link that exists only once: no second connection, no queue, no download list.
  virtual bool CanConnectTwice() const { return true; }
  virtual bool AlwaysOffersResume() const { return false; }  // for an upload onto an existing file
  virtual std::string_view UrlScheme() const { return "ftp://"; }
  bool ResumeUploadSupported() const { return resumeUploadSupported_; }
  bool SizesReliable() const { return sizesReliable_; }  // listings give exact bytes

  // For transports and the walks over them
  const TransportJob& Job() const { return job_.value(); }
  bool Cancelled() const { return Job().Cancelled(); }
  TransferResult Failure() const { return Cancelled() ? TransferResult::Aborted : TransferResult::Failed; }
  void ReportStatus(std::string_view line, StatusKind kind) const;
  void ReportFileTransfer(std::string_view source, std::string_view target) const;
  void ReportCopied(std::string_view source, std::string_view target, std::int64_t ms,
                    std::uint64_t bytes) const;
  // A box, or a status line when unattended. Its Cancel button cancels the job.
  void ShowFtpError(int text, bool withCancel = false) const;

 protected:
  virtual IoError FetchListing(std::string& raw) = 0;  // returns how it ended
  // Adds an entry for each line, with the server's bytes as its name, or none.
  virtual void ParseListing(std::string_view raw, std::vector<ListEntry>& entries) = 0;
  RawListing CachedOrFetchedListing(IoError& end);
  // Asks for a part of the login; false when the user declines or must not be asked.
  bool AskFor(RequestKind kind, std::string& text) const;

  ConnectionSettings settings_;
  std::string directory_;       // where the connection stands or last stood: a new one returns there
  std::string loginDirectory_;  // where the login led
  std::string whyNotConnected_;
  bool resumeUploadSupported_ = false, sizesReliable_ = true, failedLocally_ = false, mayNotRemove_ = false;
  Sent lastUpload_ = Sent::Unknown;
  std::uint64_t bytesSent_ = 0;

 private:
  friend class TransportUse;
  virtual void DoubtDirectory() {}  // the server is asked for it the next time
  std::int64_t enteredMs_ = 0;      // 0: it may stand elsewhere by now
  std::optional<TransportJob> job_;
  ListingCache cache_;
};

// Hands a transport its job for as long as it lives. They may be nested.
class TransportUse {
 public:
  TransportUse(TProtoFtp& transport, const TransportJob& job);
  ~TransportUse();
  TransportUse(const TransportUse&) = delete;

 private:
  TProtoFtp& transport_;
  std::optional<TransportJob> before_;
};

}  // namespace remote
