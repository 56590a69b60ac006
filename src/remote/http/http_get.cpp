#include "remote/http/http_get.h"

#include <algorithm>
#include <memory>
#include <utility>

#include "foundation/files/look_up.h"
#include "foundation/text/base64.h"
#include "foundation/text/short_text.h"
#include "foundation/text/url_text.h"
#include "foundation/text_ids.h"
#include "foundation/texts.h"
#include "platform/ascii.h"
#include "platform/clock.h"
#include "platform/files/file.h"
#include "platform/unicode.h"
#include "remote/dial.h"
#include "remote/http/url_escapes.h"
#include "remote/transfer_meter.h"

namespace remote {
namespace {

constexpr int kLookAroundMs = 200, kSilenceMs = 30'000;
constexpr std::uint64_t kListingRounding = 1023;
constexpr int kNoContent = 204, kRangeNotSatisfiable = 416;

HttpResult ResultOfStatus(int status, bool get) {
  switch (status) {
    case 301:
    case 302:
    case 307:
    case 308:
      return HttpResult::Redirected;
    case 303:  // the answer lies there, and no second place for an upload
      return get ? HttpResult::Redirected : HttpResult::Failed;
    case 400:
    case 500:
    case 502:
      return HttpResult::ServerError;
    case 401:
      return HttpResult::Unauthorized;
    case 403:
      return HttpResult::Forbidden;
    case 404:
      return HttpResult::NotFound;
    case 407:
      return HttpResult::ProxyUnauthorized;
    default:
      return status / 100 == 2 ? HttpResult::Done : HttpResult::Failed;
  }
}

HttpResult ResultOfDialling(ConnectResult result) {
  switch (result) {
    case ConnectResult::Connected:
      return HttpResult::Done;
    case ConnectResult::HostNotFound:
      return HttpResult::HostNotFound;
    case ConnectResult::NoAddress:
      return HttpResult::NoAddress;
    case ConnectResult::Aborted:
      return HttpResult::ConnectAborted;
    default:
      return HttpResult::ConnectCallFailed;
  }
}

HttpResult ResultOfFault(DownloadFile::Fault fault) {
  if (fault == DownloadFile::Fault::None) return HttpResult::Done;
  return fault == DownloadFile::Fault::Different ? HttpResult::Different : HttpResult::LocalFileError;
}

// In lower case; "" without one.
std::string SchemeOf(std::string_view url) {
  const std::size_t end = url.find("://");
  return end != url.npos && url.find_first_of("/?#") > end ? LowerAscii(url.substr(0, end)) : "";
}

std::string ResolvedPath(std::string_view current, std::string_view location) {
  if (location.starts_with('/')) return std::string(location);
  std::string path(current.substr(0, current.find('?')));
  if (!path.starts_with('/')) path.insert(0, "/");
  if (location.starts_with('?')) return path.append(location);
  path.resize(path.rfind('/') + 1);
  while (location.starts_with("./") || location.starts_with("../")) {
    if (location[1] == '.' && path.size() > 1) path.resize(path.rfind('/', path.size() - 2) + 1);
    location.remove_prefix(location.find('/') + 1);
  }
  return path.append(location);
}

std::string LoginField(std::string_view name, const std::string& user, const std::string& password,
                       bool masked) {
  if (user.empty() && password.empty()) return "";
  const std::string value = "Basic " + Base64Encode(user + ":" + password);
  return std::string(name) + ": " + (masked ? "********" : value) + "\r\n";
}

// Without lines that would end the request or break its form.
std::string ExtraFields(std::string_view lines, bool masked) {
  std::string fields;
  for (std::string_view line : Split(lines, '\n')) {
    if ((line = Trimmed(line)).empty() || !FitsInOneLine(line)) continue;
    const std::string name = LowerAscii(line.substr(0, line.find(':')));
    const bool secret = masked && (name.ends_with("authorization") || name == "cookie");
    fields += secret ? std::string(line.substr(0, name.size())) + ": ********" : std::string(line);
    fields += "\r\n";
  }
  return fields;
}

}  // namespace

void THttpGet::SetUrl(std::string_view url) {
  const std::string scheme = SchemeOf(url);
  // "http://host?query" has no "/" before its path.
  std::string whole(url);
  const std::size_t end = whole.find_first_of("/?", scheme.empty() ? 0 : scheme.size() + 3);
  if (end != whole.npos && whole[end] == '?' && whole.find('@', end) == whole.npos) whole.insert(end, "/");
  const UrlParts parts = SplitUrl(whole);
  protocol = scheme.empty() ? "http" : scheme;
  hostname = parts.host;
  remotename = parts.path;
  username = parts.user;
  password = parts.password;
}

void THttpGet::Status(std::string_view line, StatusKind kind) const {
  job_.events.Status(TextFromFile(line), kind);
}

std::string THttpGet::Request(std::string_view method, std::uint64_t offset, std::uint64_t uploadSize,
                              bool forLog) const {
  const bool put = method == "PUT", ftp = protocol == "ftp", viaProxy = !proxy.host.empty();
  const std::string host = AsciiHost(hostname);
  std::string target = remotename.starts_with('/') ? remotename : "/" + remotename;
  if (viaProxy) {
    std::string login;
    if (ftp && !username.empty()) {
      login = EscapeUrlPart(username);
      if (!password.empty()) login += ":" + (forLog ? "" : EscapeUrlPart(password));
      login += "@";
    }
    target = protocol + "://" + login + host + target;
  }
  std::string text = std::string(method) + " " + ReplaceChar(target, ' ', "%20");
  text += offset || put ? " HTTP/1.1\r\n" : " HTTP/1.0\r\n";
  text += "Host: " + host + "\r\nUser-Agent: Mozilla/4.0 (compatible; Zarvane; Windows XP)\r\n";
  if (offset) text += "Range:bytes=" + std::to_string(offset) + "-\r\n";
  if (NoCache) text += "Pragma: no-cache\r\n";
  if (!ftp) text += LoginField("Authorization", username, password, forLog);
  if (viaProxy) text += LoginField("Proxy-Authorization", proxy.user, proxy.password, forLog);
  if (put)
    text +=
        "Content-Type: application/octet-stream\r\nContent-Length: " + std::to_string(uploadSize) + "\r\n";
  return text + ExtraFields(AdditionalHeaders, forLog) + "Connection: close\r\n\r\n";
}

HttpResult THttpGet::Connect(StatusKind errorKind) {
  for (const std::string& line :
       {std::string("----------"), StampedLine("Connect to:"), "hostname=" + hostname})
    Status(line, StatusKind::Session);
  if (!username.empty()) Status("username=" + username);
  if (!password.empty()) Status("password=******");
  if (!proxy.host.empty()) Status("Firewall=" + proxy.host);
  const HostAndPort host =
      proxy.host.empty() ? SplitHost(hostname, kHttpPort) : SplitHost(proxy.host, kHttpProxyPort);
  Endpoint peer;
  const ConnectResult result =
      Dial(socket_, host, peer, job_, [this](const std::string& line) { Status(line); });
  if (result != ConnectResult::Connected) {
    Status("Connect error " + std::to_string(static_cast<int>(result)), errorKind);
  } else {
    socket_.KeepAlive();
    Status("Connect");
  }
  return ResultOfDialling(result);
}

// Connects and sends the request.
HttpResult THttpGet::Begin(std::string_view method, std::uint64_t offset, std::uint64_t uploadSize) {
  answer_ = {};
  TransferredBytes = 0;
  if (protocol == "https" || protocol == "ftps" || protocol == "sftp")
    return Status(LoadLangString(text::kNoEncryptedServers), StatusKind::Error), HttpResult::NeedsTls;
  if (!FitsInOneLine(protocol + hostname + remotename + username + password))
    return Status("Not sent: a request must not hold a line break.", StatusKind::Error), HttpResult::Failed;
  const HttpResult connected = Connect(method == "PUT" ? StatusKind::Session : StatusKind::Traffic);
  if (connected != HttpResult::Done) return connected;
  job_.events.Percent(0);
  const std::string shown = Request(method, offset, uploadSize, true);
  for (const std::string_view line : Split(Trimmed(shown), '\n')) Status(Trimmed(line));
  const Net sent = socket_.Write(Request(method, offset, uploadSize, false), {job_.progress.StopToken()});
  return sent == Net::Done ? HttpResult::Done : Lost(sent);
}

HttpResult THttpGet::Lost(Net how) {
  if (how == Net::Broken) Status("OFFLINE", StatusKind::Offline);
  return how == Net::Stopped ? HttpResult::Aborted : HttpResult::Failed;
}

HttpResult THttpGet::End(HttpResult result) {
  socket_.Close();
  return result;
}

// Without waiting it is Done also when the header is not complete yet.
HttpResult THttpGet::ReadAnswer(bool waits) {
  while (answer_.Now() == HttpAnswerReader::State::Reading) {
    char block[4096];
    std::size_t count;
    const NetWait wait{job_.progress.StopToken(), waits ? job_.PatienceMs() : 0};
    const Net result = socket_.Read(block, sizeof block, count, wait);
    if (result == Net::TimedOut && waits) job_.events.patience.Lose(wait.ms);
    if (result == Net::TimedOut) return waits ? HttpResult::Incomplete : HttpResult::Done;
    // A refusal counts even when its header is cut.
    if (result != Net::Done)
      return result != Net::Stopped && answer_.Header().status >= 400 ? HttpResult::Done : Lost(result);
    answer_.Add({block, count});
  }
  return answer_.Now() == HttpAnswerReader::State::Complete ? HttpResult::Done : HttpResult::Failed;
}

// Reads the header and tells what it means.
HttpResult THttpGet::Verdict(bool get) {
  if (const HttpResult read = ReadAnswer(); read != HttpResult::Done) return read;
  const HttpHeader& header = answer_.Header();
  if (!header.status) return get ? HttpResult::Done : HttpResult::Failed;
  Status(header.statusLine);
  const HttpResult result = ResultOfStatus(header.status, get);
  return result == HttpResult::Redirected ? FollowRedirect() : result;
}

HttpResult THttpGet::FollowRedirect() {
  std::string location = answer_.Header().location;
  location = location.substr(0, location.find('#'));
  if (location.empty()) return HttpResult::ServerError;
  if (location.starts_with("//")) location.insert(0, protocol + ":");
  std::string shown = location;
  StripUrlPassword(shown);
  Status("Location: " + shown);
  DataSize = 0;
  if (SchemeOf(location).empty())
    return remotename = ResolvedPath(remotename, location), HttpResult::Redirected;

  THttpGet next(job_);
  next.SetUrl(location);
  if (next.protocol == "https")
    return Status(LoadLangString(text::kNoEncryptedServers), StatusKind::Error), HttpResult::NeedsTls;
  if (next.protocol != "http" && (next.protocol != "ftp" || proxy.host.empty())) return HttpResult::Failed;
  const std::uint16_t port = protocol == "ftp" ? kFtpPort : kHttpPort;
  const HostAndPort from = SplitHost(hostname, port), to = SplitHost(next.hostname, port);
  const bool sameHost = next.protocol == protocol && SameNoCase(from.name, to.name) && from.port == to.port;
  if (!sameHost) AdditionalHeaders.clear();
  if (!sameHost || !next.username.empty()) username = next.username;
  if (!sameHost || !next.password.empty()) password = next.password;
  protocol = next.protocol;
  hostname = next.hostname;
  remotename = next.remotename;
  return HttpResult::Redirected;
}

HttpResult THttpGet::ReceiveBody(std::uint64_t offset, const Sink& sink) {
  const HttpHeader& header = answer_.Header();
  const bool announced = header.status == kNoContent || (!header.chunked && header.length);
  const std::uint64_t length = header.status == kNoContent ? 0 : header.length.value_or(0);
  const std::uint64_t size = announced ? offset + length : header.rangeTotal.value_or(DataSize);
  TransferMeter meter(job_, Direction::Download, offset, size,
                      [this](const std::string& line) { Status(line); });
  ChunkDecoder chunks;
  const auto block = std::make_unique_for_overwrite<char[]>(TransferMeter::kLargestBlock);
  std::string_view bytes = answer_.Rest();
  for (std::int64_t silence = 0;;) {
    do {
      std::string_view data = header.chunked ? chunks.Next(bytes) : std::exchange(bytes, {});
      if (announced) data = data.substr(0, length - TransferredBytes);
      if (const HttpResult result = sink(data); result != HttpResult::Done) return result;
      TransferredBytes += data.size();
      if (!meter.Advance(data.size())) return HttpResult::Aborted;
    } while (!bytes.empty());
    if (chunks.Malformed()) return HttpResult::Failed;
    if (chunks.Complete() || (announced && length == TransferredBytes)) break;

    std::size_t count;
    const Net result =
        socket_.Read(block.get(), meter.BlockSize(), count, {job_.progress.StopToken(), kLookAroundMs});
    if (result == Net::Closed && (announced || header.chunked)) return HttpResult::Incomplete;
    if (result == Net::Closed && !header.rangeTotal && meter.Reached() + kListingRounding < size)
      return HttpResult::Incomplete;
    if (result == Net::Closed) break;
    if (result != Net::Done && result != Net::TimedOut) return Lost(result);
    silence = count ? 0 : silence + kLookAroundMs;
    if (silence >= kSilenceMs && !announced && TransferredBytes) return HttpResult::Failed;
    if (!job_.WaitsOn(silence)) return HttpResult::Incomplete;
    bytes = {block.get(), count};
  }
  // A server may send less of the rest than was asked for.
  return meter.Reached() < header.rangeTotal.value_or(0) ? HttpResult::Incomplete : HttpResult::Done;
}

HttpResult THttpGet::CheckRange(const DownloadFile& file) const {
  const HttpHeader& header = answer_.Header();
  if (header.rangeTotal && *header.rangeTotal < file.SizeBefore()) return HttpResult::Different;
  const bool replaced = !version_.empty() && !header.version.empty() && header.version != version_;
  if (file.IsOpen() && (replaced || header.modified > partWritten_)) return HttpResult::Different;
  if (!file.Offset()) return header.rangeStart.value_or(0) ? HttpResult::Failed : HttpResult::Done;
  const bool there = header.hasRange && header.rangeStart.value_or(file.Offset()) == file.Offset();
  return there ? HttpResult::Done : HttpResult::NoResume;
}

HttpResult THttpGet::Download(DownloadFile& file) {
  HttpResult result = Begin("GET", file.Offset(), 0);
  if (result == HttpResult::Done) result = Verdict(true);
  if (file.Offset() && answer_.Header().status == kRangeNotSatisfiable) return HttpResult::Different;
  if (result == HttpResult::Done) result = CheckRange(file);
  if (result != HttpResult::Done) return result;
  version_ = answer_.Header().version;
  if (!file.IsOpen() && file.Create(localname, Resume ? How::CreateAlways : How::CreateNew))
    return HttpResult::LocalFileError;
  result =
      ReceiveBody(file.Offset(), [&](std::string_view bytes) { return ResultOfFault(file.Write(bytes)); });
  return result == HttpResult::Done ? ResultOfFault(file.Close()) : result;
}

HttpResult THttpGet::Get() {
  const bool exists = PathExists(localname);
  if (exists && !Resume) return HttpResult::LocalFileExists;
  if (Entry part; Stat(localname, part) == 0) partWritten_ = part.modified;
  DownloadFile file;
  if (exists && file.OpenForResume(localname)) return HttpResult::LocalFileError;
  const std::int64_t since = NowMs();
  const HttpResult result = End(Download(file));
  if (result != HttpResult::Done) return result;
  job_.events.Percent(100);
  Status(CopiedLine(ShownUrl(), localname, NowMs() - since, TransferredBytes), StatusKind::Copied);
  return result;
}

HttpResult THttpGet::GetPage(std::string& page) {
  page.clear();
  HttpResult result = Begin("GET", 0, 0);
  if (result == HttpResult::Done) result = Verdict(true);
  if (result != HttpResult::Done) return page = answer_.Rest(), End(result);
  return End(ReceiveBody(0, [&](std::string_view bytes) {
    return (page += bytes).size() <= kLargestListing ? HttpResult::Done : HttpResult::Failed;
  }));
}

// Done when all is sent, and when a refusal has come before that.
HttpResult THttpGet::SendBody(File& file, std::uint64_t size) {
  TransferMeter meter(job_, Direction::Upload, 0, size, [this](const std::string& line) { Status(line); });
  const auto block = std::make_unique_for_overwrite<char[]>(TransferMeter::kLargestBlock);
  std::int64_t silence = 0;
  for (std::string_view rest; TransferredBytes < size;) {
    if (rest.empty()) {
      std::size_t count;
      const std::size_t most = std::min<std::uint64_t>(meter.BlockSize(), size - TransferredBytes);
      if (file.Read(block.get(), most, count) || count == 0) return HttpResult::LocalFileError;
      rest = {block.get(), count};
    }
    const std::size_t before = rest.size();
    const Net sent = socket_.WriteRest(rest, {job_.progress.StopToken(), kLookAroundMs});
    TransferredBytes += before - rest.size();
    silence = rest.size() < before ? 0 : silence + kLookAroundMs;
    if (!job_.WaitsOn(silence)) return HttpResult::Incomplete;
    if (!meter.Advance(before - rest.size())) return HttpResult::Aborted;
    if (TransferredBytes == size) break;
    if (const HttpResult read = ReadAnswer(false); read != HttpResult::Done) return read;
    if (answer_.Header().status >= 300) break;
    if (sent == Net::Broken) return Lost(sent);
  }
  return HttpResult::Done;
}

HttpResult THttpGet::Put() {
  File file;
  if (file.Open(localname, Access::Read)) return HttpResult::LocalFileError;
  const std::int64_t since = NowMs();
  const std::uint64_t size = file.Size();
  HttpResult result = Begin("PUT", 0, size);
  if (result == HttpResult::Done) result = SendBody(file, size);
  if (result == HttpResult::Done) result = Verdict(false);
  if (End(result) != HttpResult::Done) return result;
  job_.events.Percent(100);
  Status(CopiedLine(localname, ShownUrl(), NowMs() - since, size), StatusKind::Copied);
  return result;
}

HttpResult THttpGet::Delete() {
  HttpResult result = Begin("DELETE", 0, 0);
  if (result == HttpResult::Done) result = Verdict(false);
  if (result == HttpResult::Done) Status("Delete complete");
  return End(result);
}

}  // namespace remote
