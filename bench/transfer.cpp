#include <cstdio>
#include <filesystem>

#include "bench.h"
#include "foundation/files/file_system.h"
#include "foundation/text/path_text.h"
#include "foundation/text/url_text.h"
#include "platform/paths.h"
#include "platform/process/programs.h"
#include "remote/connections/addresses.h"
#include "remote/ftp/ftp_client.h"
#include "remote/http/http_get.h"
#include "remote/tree_transfer.h"

using namespace remote;

namespace {

class QuietJob : TransportEvents {
 public:
  TransportJob Job() { return {progress_, host_, *this, true}; }
  int Failed() const { return std::fprintf(stderr, "failed after: %s\n", last_.c_str()), 1; }

 private:
  void Status(const std::string& line, StatusKind) override { last_ = line; }
  void Percent(int) override {}
  void Names(const std::string&, const std::string&) override {}
  bool Request(RequestKind kind, TransferFlags&, std::string&) override {
    return kind != RequestKind::CannotCreate;
  }
  Progress progress_;
  SilentHost host_;
  std::string last_;
};

struct Url {
  explicit Url(const std::string& text) : url(DelPathDelim(text)), parts(SplitUrl(url)) {}
  bool IsHttp() const { return StartsWithNoCase(url, "http"); }
  // From the directory of the login, as the peers read it.
  std::string Path() const { return "." + PathFromServer(parts.path); }
  ConnectionSettings Settings() const {
    const bool anonymous = parts.user.empty();
    return {.hostname = parts.host,
            .username = anonymous ? "anonymous" : parts.user,
            .password = anonymous ? "bench@" : parts.password,
            .showHidden = true};
  }
  std::string url;
  UrlParts parts;
};

int RefuseTls() {
  return std::fputs("Encrypted connections are not supported\n", stderr), kBadArguments;
}

std::string ForShell(std::string_view text) {
  return "'" + ReplaceChar(text, '\'', "'\\''") + "'";
}

HttpResult RunHttp(QuietJob& job, const Url& address, const std::string& local,
                   HttpResult (THttpGet::*call)()) {
  THttpGet http(job.Job());
  http.SetUrl(address.url);
  http.localname = local;
  HttpResult result = HttpResult::Redirected;
  for (int round = 0; round < 5 && result == HttpResult::Redirected; ++round) result = (http.*call)();
  return result;
}

// `tree`: lftp runs `mirror`, else curl gets `options`. Both find the local path in "$1".
void ShowPeer(bool tree, const Url& address, const std::string& mirror, const std::string& options,
              const std::string& local) {
  const std::string peer = tree ? "lftp" : "curl";
  if (FindProgram(peer).empty()) return (void)std::printf("%s is not installed\n", peer.c_str());
  const std::string server = address.url.substr(0, address.url.size() - address.parts.path.size());
  const std::string line =
      tree ? "cd \"$1\" && lftp -c " + ForShell("open " + server + "; mirror --no-perms " + mirror)
           : "curl -sSf " + options;
  if (double ms; RunPeer(line, {local}, &ms)) Show(tree ? "lftp mirror" : "curl", ms);
}

}  // namespace

int BenchGet(const Arguments& arguments) {
  if (NeedsTls(arguments[0])) return RefuseTls();
  const Url address(arguments[0]);
  const std::string folder = PathOf(arguments[1]);
  const std::string target = LocalTargetOf(folder, StrAfterLast(address.Path(), '/')).value_or(folder);
  QuietJob job;
  bool tree = false;
  Stopwatch watch;
  if (address.IsHttp()) {
    if (RunHttp(job, address, target, &THttpGet::Get) != HttpResult::Done) return job.Failed();
  } else {
    TBrennFtp ftp(address.Settings());
    TransportUse use(ftp, job.Job());
    if (ftp.Connect() != ConnectResult::Connected) return job.Failed();
    TransferFlags flags;
    const std::string path = ftp.RemotePathOf(address.Path());
    tree = ftp.SetDirectory(path);
    const TransferResult result = tree ? DownloadTree(ftp, path, target, flags, {.preserveDates = true})
                                       : ftp.GetFile(path, target, kUnknownSize, TransferMode::Binary, false);
    if (result != TransferResult::Done) return job.Failed();
    ftp.Disconnect();
  }
  Show("get", watch.Lap());
  if (Alone()) return 0;
  const std::string scratch = HiddenNameBeside(AddBackslash(folder) + "peer");
  if (ForceCreateDir(scratch)) return 1;
  ShowPeer(tree, address, "\"." + address.parts.path + "/\" .", "-o \"$1\"/file " + ForShell(address.url),
           scratch);
  std::filesystem::remove_all(HostPath(scratch));
  return 0;
}

int BenchPut(const Arguments& arguments) {
  if (NeedsTls(arguments[1])) return RefuseTls();
  const std::string local = PathOf(arguments[0]);
  const bool tree = IsDirectory(local);
  const Url address(arguments[1] + (arguments[1].ends_with('/') ? NameToHost(NameOf(local)) : ""));
  const std::string copy = address.Path() + ".peer";
  QuietJob job;
  TBrennFtp ftp(address.Settings());
  TransportUse use(ftp, job.Job());
  Stopwatch watch;
  if (address.IsHttp()) {
    if (RunHttp(job, address, local, &THttpGet::Put) != HttpResult::Done) return job.Failed();
  } else {
    if (ftp.Connect() != ConnectResult::Connected) return job.Failed();
    TransferFlags flags;
    const TransferResult result = tree ? PutTree(ftp, local, address.Path(), flags, {}, true)
                                       : ftp.PutFile(local, address.Path(), TransferMode::Binary, false, 0);
    if (result != TransferResult::Done) return job.Failed();
  }
  Show("put", watch.Lap());
  if (Alone()) return 0;
  ShowPeer(tree, address, "-R . \"" + PathToServer(copy) + "\"",
           "-T \"$1\" " + ForShell(address.url + ".peer"), local);
  if (address.IsHttp())
    RunHttp(job, Url(address.url + ".peer"), local, &THttpGet::Delete);
  else
    tree ? RemoveTree(ftp, copy) : ftp.DeleteFile(copy);
  return 0;
}

int BenchListing(const Arguments&) {
  constexpr std::size_t kLines = 100'000;
  std::string raw;
  for (std::size_t i = 0; i < kLines; ++i)
    raw += "-rw-r--r--    1 somebody users    " + std::to_string(i * 7919) + " Dec 13 12:34 picture " +
           std::to_string(i) + ".jpeg\r\n";
  Stopwatch watch;
  ServerType type = ServerType::Automatic;
  std::vector<ListEntry> entries;
  ParseFtpListing(raw, type, {}, UnpackDosTime(CurrentDosTime()), entries);
  for (ListEntry& entry : entries) entry.name = PathFromServer(entry.name);
  Show("parse 100,000 lines", watch.Lap());
  return entries.size() == kLines && entries.back().name == "picture 99999.jpeg" ? 0 : 1;
}
