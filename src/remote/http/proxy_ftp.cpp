#include "remote/http/proxy_ftp.h"

#include <utility>

#include "foundation/text/path_text.h"
#include "foundation/text/short_text.h"
#include "platform/ascii.h"
#include "remote/http/url_escapes.h"
#include "remote/listing/html_index.h"

namespace remote {
namespace {

constexpr int kRounds = 5;
constexpr std::size_t kShortErrorPage = 255;
constexpr char kBinary[] = ";type=i";  // else the proxy chooses by the extension

// Gives the lines of a request the number of their connection.
class NumberedEvents : public TransportEvents {
 public:
  explicit NumberedEvents(const TProtoFtp& transport)
      : transport_(transport), events_(transport.Job().events) {}
  void Status(const std::string& line, StatusKind kind) override {
    // Only one request has ended, not the connection.
    transport_.ReportStatus(line, kind == StatusKind::Offline ? StatusKind::Traffic : kind);
  }
  void Percent(int ofFile) override { events_.Percent(ofFile); }
  void Names(const std::string& source, const std::string& target) override { events_.Names(source, target); }
  Choice Request(RequestKind kind, TransferFlags& flags, std::string& text) override {
    return events_.Request(kind, flags, text);
  }

 private:
  const TProtoFtp& transport_;
  TransportEvents& events_;
};

}  // namespace

HttpResult THttpProxyFtp::Run(std::string_view path, std::string_view suffix,
                              const std::function<HttpResult(THttpGet&)>& send) {
  const std::string bytes = PathToServer(path);
  if (!FitsInOneLine(bytes)) return HttpResult::Failed;  // the proxy would make two commands of it
  NumberedEvents events(*this);
  THttpGet request({Job().progress, Job().host, events, Job().unattended, Job().speedLimit});
  request.protocol = "ftp";
  request.hostname = settings_.hostname;
  request.remotename = EscapeProxyPath(bytes).append(suffix);
  const auto askLogin = [this](RequestKind userKind, std::string& user, RequestKind passwordKind,
                               std::string& password) {
    return AskFor(userKind, user) && AskFor(passwordKind, password);
  };

  HttpResult result = HttpResult::Failed;
  for (int round = 0; round < kRounds; ++round) {
    const bool ownServer = request.protocol == "ftp" && request.hostname == settings_.hostname;
    const bool named = ownServer && !settings_.IsAnonymous();
    if (named) request.username = settings_.username, request.password = settings_.password;
    request.proxy = settings_.firewall;
    result = named && (request.username.empty() || request.password.empty()) ? HttpResult::Unauthorized
                                                                             : send(request);
    if (result == HttpResult::Unauthorized) {
      if (!ownServer ||
          !askLogin(RequestKind::UserName, settings_.username, RequestKind::Password, settings_.password))
        return HttpResult::Forbidden;
    } else if (result == HttpResult::ProxyUnauthorized) {
      FirewallEntry& proxy = settings_.firewall;
      if (!askLogin(RequestKind::FirewallUserName, proxy.user, RequestKind::FirewallPassword, proxy.password))
        return HttpResult::Forbidden;
    } else if (result != HttpResult::Redirected) {
      break;
    }
  }
  return result;
}

ConnectResult THttpProxyFtp::Connect() {
  connected_ = true;
  const std::string start = std::exchange(directory_, "/");
  connected_ =
      SetDirectory(start.empty() ? "/" : start) || (!start.empty() && start != "/" && SetDirectory("/"));
  if (connected_) return ConnectResult::Connected;
  directory_ = start;
  return Cancelled() ? ConnectResult::Aborted : ConnectResult::Failed;
}

DisconnectResult THttpProxyFtp::Disconnect() {
  connected_ = false;
  ReportStatus("OFFLINE", StatusKind::Offline);
  return DisconnectResult::Done;
}

bool THttpProxyFtp::SetDirectory(std::string_view directory) {
  if (Cancelled()) return false;
  const std::string path = RemotePathOf(directory);
  const std::string before = std::exchange(directory_, AddSlash(path.starts_with('/') ? path : "/" + path));
  IoError end = kListingComplete;
  if (connected_) CachedOrFetchedListing(end);
  if (end != kListingComplete) directory_ = before;
  return end == kListingComplete;
}

void THttpProxyFtp::InvalidateCachedListing(std::string_view directory) {
  TProtoFtp::InvalidateCachedListing(directory);
  noCacheNext_ = true;
}

Listing THttpProxyFtp::FreshListing() {
  Listing listing = TProtoFtp::FreshListing();
  listing.withDotNames = false;  // no request asks for them
  return listing;
}

IoError THttpProxyFtp::FetchListing(std::string& raw) {
  const bool noCache = noCacheNext_.exchange(false);
  const HttpResult result = Run(directory_, "", [&](THttpGet& request) {
    request.NoCache = noCache;
    return request.GetPage(raw);
  });
  const bool listing = !IsProxyErrorPage(raw);
  if (result == HttpResult::Done && listing) return kListingComplete;
  if (noCache) noCacheNext_ = true;
  if (!listing && raw.size() < kShortErrorPage) {
    const std::string text = HtmlToPlainText(raw);
    for (const std::string_view line : Split(text, '\n'))
      if (!Trimmed(line).empty()) ReportStatus(line, StatusKind::Traffic);
  }
  if (result != HttpResult::Incomplete) raw.clear();
  const bool refused =
      result == HttpResult::Done || result == HttpResult::NotFound || result == HttpResult::Forbidden;
  return refused ? kListingRefused : kListingBrokenOff;
}

void THttpProxyFtp::ParseListing(std::string_view raw, std::vector<ListEntry>& entries) {
  ParseHtmlListing(raw, PathToServer(directory_), settings_.serverType.templates,
                   UnpackDosTime(CurrentDosTime()), entries);
  sizesReliable_ = false;  // proxies round them
}

TransferResult THttpProxyFtp::GetFile(std::string_view remote, std::string_view local,
                                      std::uint64_t remoteSize, TransferMode, bool resume) {
  failedLocally_ = false;
  if (resume) {
    DownloadFile part;
    if (part.OpenForResume(local)) return TransferResult::Failed;
    resume = part.IsOpen();
  }
  DownloadBackup backup;
  if (!resume && !backup.MoveAside(local)) return TransferResult::Failed;
  const std::string path = RemotePathOf(remote);
  ReportFileTransfer(settings_.hostname + path, local);
  const HttpResult result = Run(path, kBinary, [&](THttpGet& request) {
    request.localname = local;
    request.Resume = resume;
    request.NoCache = noCacheNext_;
    request.DataSize = remoteSize == kUnknownSize ? 0 : remoteSize;
    return request.Get();
  });
  backup.Finish(result == HttpResult::Done);
  failedLocally_ = result == HttpResult::LocalFileError || result == HttpResult::Different;
  if (result == HttpResult::Done) return TransferResult::Done;
  return result == HttpResult::Incomplete ? TransferResult::Incomplete : Failure();
}

TransferResult THttpProxyFtp::PutFile(std::string_view local, std::string_view remote, TransferMode,
                                      bool resume, std::uint64_t) {
  if (resume) return TransferResult::Failed;
  const std::string path = RemotePathOf(remote);
  ReportFileTransfer(local, settings_.hostname + path);
  InvalidateCachedListing(RemoteDirOf(remote));
  const HttpResult result = Run(path, kBinary, [&](THttpGet& request) {
    request.localname = local;
    return request.Put();
  });
  return result == HttpResult::Done ? TransferResult::Done : Failure();
}

bool THttpProxyFtp::DeleteFile(std::string_view name) {
  const std::string path = RemotePathOf(name);
  ReportFileTransfer(settings_.hostname + path, "");
  InvalidateCachedListing(RemoteDirOf(name));
  return Run(path, "", &THttpGet::Delete) == HttpResult::Done;
}

}  // namespace remote
