#include <cstdio>
#include <filesystem>

#include "bench.h"
#include "foundation/files/look_up.h"
#include "foundation/files/make_and_erase.h"
#include "foundation/text/path_text.h"
#include "foundation/text/short_text.h"
#include "foundation/text/url_text.h"
#include "platform/ascii.h"
#include "platform/files/changing.h"
#include "platform/files/new_file.h"
#include "platform/paths.h"
#include "remote/connections/addresses.h"
#include "remote/ftp/ftp_client.h"
#include "remote/http/http_get.h"
#include "remote/tree_transfer.h"

using namespace remote;

namespace {

class QuietJob : TransportEvents {
 public:
  TransportJob Job() { return {progress_, host_, *this, true}; }
  bool Failed() const {
    return std::fprintf(stderr, "failed after: %s\n", last_.c_str()), false;
  }  // tells it

 private:
  void Status(const std::string& line, StatusKind) override { last_ = line; }
  void Percent(int) override {}
  void Names(const std::string&, const std::string&) override {}
  Choice Request(RequestKind kind, TransferFlags&, std::string&) override {
    return kind == RequestKind::CannotCreate ? Choice::Skip : Choice::Go;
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

bool RunHttp(const Url& address, const std::string& local, HttpResult (THttpGet::*call)()) {
  QuietJob job;
  THttpGet http(job.Job());
  http.SetUrl(address.url);
  http.localname = local;
  HttpResult result = HttpResult::Redirected;
  for (int round = 0; round < 5 && result == HttpResult::Redirected; ++round) result = (http.*call)();
  return result == HttpResult::Done || job.Failed();
}

// Logs in to the FTP server for `work`.
bool OnServer(const Url& address, const std::function<bool(TBrennFtp&)>& work) {
  QuietJob job;
  TBrennFtp ftp(address.Settings());
  const TransportUse use(ftp, job.Job());
  if (ftp.Connect() != ConnectResult::Connected) return job.Failed();
  const bool done = work(ftp) || job.Failed();
  ftp.Disconnect();
  return done;
}

bool Get(const Url& address, const std::string& target) {
  if (address.IsHttp()) return RunHttp(address, target, &THttpGet::Get);
  return OnServer(address, [&](TBrennFtp& ftp) {
    TransferFlags flags;
    const std::string path = ftp.RemotePathOf(address.Path());
    return DownloadTree(ftp, path, target, flags, {.preserveDates = true}) == TransferResult::Done ||
           ftp.GetFile(path, target, kUnknownSize, TransferMode::Binary, false) == TransferResult::Done;
  });
}

bool Put(const std::string& local, const Url& address) {
  if (address.IsHttp()) return RunHttp(address, local, &THttpGet::Put);
  return OnServer(address, [&](TBrennFtp& ftp) {
    TransferFlags flags;
    NameList written;
    return (IsDirectory(local)
                ? PutTree(ftp, local, address.Path(), flags, {}, true, written)
                : ftp.PutFile(local, address.Path(), TransferMode::Binary, false, 0)) == TransferResult::Done;
  });
}

bool Remove(const Url& address, bool tree) {
  if (address.IsHttp()) return RunHttp(address, "", &THttpGet::Delete);
  return OnServer(address, [&](TBrennFtp& ftp) {
    return tree ? RemoveTree(ftp, address.Path()) : ftp.DeleteFile(address.Path());
  });
}

// For a tree lftp runs `mirror`, else curl gets `options`. Both find the local path in "$1".
std::string PeerLine(bool tree, const Url& address, const std::string& mirror, const std::string& options) {
  const std::string server = address.url.substr(0, address.url.size() - address.parts.path.size());
  return tree ? "cd \"$1\" && lftp -c " + ForShell("open " + server + "; mirror --no-perms " + mirror)
              : "curl -sSf " + options;
}

// The trial, and after it what makes room for the next one.
Trial Then(Trial trial, std::function<bool()> clear) {
  return [trial = std::move(trial), clear = std::move(clear)] {
    const std::optional<double> ms = trial();
    return ms && clear() ? ms : std::nullopt;
  };
}

}  // namespace

// The transfer that was asked for stays. Those that are timed beside the peer go to a name of their own.
int BenchGet(const Arguments& arguments) {
  if (NeedsTls(arguments[0])) return RefuseTls();
  const Url address(arguments[0]);
  const std::string folder = PathOf(arguments[1]);
  const std::string target = LocalTargetOf(folder, StrAfterLast(address.Path(), '/')).value_or(folder);
  Stopwatch watch;
  if (!Get(address, target)) return 1;
  Show("get, the first time", watch.Lap());
  const bool tree = IsDirectory(target);
  const std::string peer = tree ? "lftp" : "curl", scratch = HiddenNameBeside(target);
  if (!HasPeer(peer)) return 0;
  const auto clear = [&] { return std::filesystem::remove_all(HostPath(scratch)) > 0; };
  const std::string line =
      (tree ? "mkdir \"$1\" && " : "") +
      PeerLine(tree, address, "\"." + address.parts.path + "/\" .", "-o \"$1\" " + ForShell(address.url));
  return TimeBeside("get", Then(Timed([&] { return Get(address, scratch); }), clear), peer,
                    Then(TimedPeer(line, {scratch}), clear));
}

int BenchPut(const Arguments& arguments) {
  if (NeedsTls(arguments[1])) return RefuseTls();
  const std::string local = PathOf(arguments[0]);
  const Url address(arguments[1] + (arguments[1].ends_with('/') ? NameToHost(NameOf(local)) : ""));
  Stopwatch watch;
  if (!Put(local, address)) return 1;
  Show("put, the first time", watch.Lap());
  const bool tree = IsDirectory(local);
  const std::string peer = tree ? "lftp" : "curl";
  if (!HasPeer(peer)) return 0;
  const Url scratch(address.url + std::string(NameOf(HiddenNameBeside(local))));
  const auto clear = [&] { return Remove(scratch, tree); };
  const std::string line = PeerLine(tree, address, "-R . \"" + PathToServer(scratch.Path()) + "\"",
                                    "-T \"$1\" " + ForShell(scratch.url));
  return TimeBeside("put", Then(Timed([&] { return Put(local, scratch); }), clear), peer,
                    Then(TimedPeer(line, {local}), clear));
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
