// The HTTP client: one request at a time, each on a connection of its own. Set the members, then call. After
// a redirect the members name the new place, so calling again follows it:
//
//   THttpGet getter(job);  getter.SetUrl(url);  getter.localname = path;
//   while ((result = getter.Get()) == HttpResult::Redirected && --most > 0) {}
#pragma once

#include <cstdint>
#include <functional>
#include <string>
#include <string_view>

#include "platform/socket.h"
#include "remote/download_file.h"
#include "remote/firewall.h"
#include "remote/http/http_answer.h"
#include "remote/transport_events.h"

namespace remote {

enum class HttpResult {
  Done = 0,
  HostNotFound = 2,
  NoAddress = 3,
  ConnectCallFailed = 5,
  ConnectAborted = 6,
  LocalFileExists = 11,
  Aborted = 13,  // by the user
  Failed = 14,
  NotFound = 15,
  NoResume = 16,      // the server sends only the whole file
  Unauthorized = 17,  // it wants a login, or another one
  Forbidden = 18,     // also: the user gave no login
  ServerError = 19,
  Redirected = 20,         // the members name the new place
  Different = 21,          // on a resume: the local file is no part of the remote one
  LocalFileError = 22,     // it cannot be opened, read or written
  ProxyUnauthorized = 23,  // the proxy wants a login
  Incomplete = 24,         // less came than was announced, or the server fell silent
  NeedsTls = 25,           // an https address; text::kNoEncryptedServers says so
};

class THttpGet {
 public:
  explicit THttpGet(const TransportJob& job) : job_(job) {}
  void SetUrl(std::string_view url);  // the next five members; without a scheme it is "http"

  std::string protocol = "http";  // "ftp" through a proxy
  std::string hostname;           // with an optional ":port"
  std::string remotename;         // as in a URL; only blanks are escaped here
  std::string username, password;
  std::string AdditionalHeaders;  // whole lines. A redirect to another host drops them and the login
  std::string localname;
  FirewallEntry proxy;  // without a host: a direct connection
  bool NoCache = false, Resume = false;
  std::uint64_t DataSize = 0;  // what a listing said, perhaps rounded up to kilobytes; 0: unknown

  HttpResult Get();
  HttpResult GetPage(
      std::string& page);  // into memory; after a failure it holds what came, or the error page
  HttpResult Put();
  HttpResult Delete();

  std::uint64_t TransferredBytes = 0;

 private:
  using Sink = std::function<HttpResult(std::string_view bytes)>;
  HttpResult Begin(std::string_view method, std::uint64_t offset, std::uint64_t uploadSize);
  HttpResult Connect(StatusKind errorKind);
  std::string Request(std::string_view method, std::uint64_t offset, std::uint64_t uploadSize,
                      bool forLog) const;
  HttpResult ReadAnswer(bool waits = true);
  HttpResult Verdict(bool get);
  HttpResult FollowRedirect();
  HttpResult Download(DownloadFile& file);
  HttpResult CheckRange(const DownloadFile& file) const;
  HttpResult ReceiveBody(std::uint64_t offset, const Sink& sink);
  HttpResult SendBody(File& file, std::uint64_t size);
  HttpResult Lost(Net how);
  HttpResult End(HttpResult result);
  void Status(std::string_view line, StatusKind kind = StatusKind::Traffic) const;
  std::string ShownUrl() const { return protocol + "://" + hostname + remotename; }

  TransportJob job_;
  Socket socket_;
  HttpAnswerReader answer_;
  std::string version_;  // that was fetched last
  FileTime partWritten_ = 0;
};

}  // namespace remote
