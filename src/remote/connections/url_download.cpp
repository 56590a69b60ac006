#include "remote/connections/url_download.h"

#include "fileops/copy/file_questions.h"
#include "foundation/text/path_text.h"
#include "foundation/text/short_text.h"
#include "foundation/text/url_text.h"
#include "foundation/text_ids.h"
#include "foundation/texts.h"
#include "platform/clock.h"
#include "platform/files/changing.h"
#include "platform/files/entry.h"
#include "platform/paths.h"
#include "remote/connections/addresses.h"
#include "remote/connections/boxes.h"
#include "remote/connections/status_lines.h"
#include "remote/connections/transfer_prompts.h"
#include "remote/http/http_get.h"

namespace remote {
namespace {

constexpr int kAttempts = 5, kRounds = 5, kBetweenRounds = 5000;

std::string DownloadErrorText(HttpResult result, const std::string& url) {
  constexpr struct {
    HttpResult result;
    int text;
  } kTexts[] = {
      {HttpResult::HostNotFound, text::kHostNotFound},
      {HttpResult::NoAddress, text::kAddressNotFound},
      {HttpResult::ConnectCallFailed, text::kConnectCallFailed},
      {HttpResult::ConnectAborted, text::kConnectionAborted},
      {HttpResult::LocalFileExists, text::kFileExistsNoDownload},
      {HttpResult::Aborted, text::kDownloadAborted},
      {HttpResult::Failed, text::kDownloadError},
      {HttpResult::Incomplete, text::kDownloadError},
      {HttpResult::NotFound, text::kRemoteFileNotFound},
      {HttpResult::NoResume, text::kServerCannotResume},
      {HttpResult::Unauthorized, text::kAuthorizationRequired},
      {HttpResult::ProxyUnauthorized, text::kAuthorizationRequired},
      {HttpResult::ServerError, text::kInternalServerError},
      {HttpResult::Different, text::kSourceAndTargetDiffer},
      {HttpResult::LocalFileError, text::kLocalNameInvalid},
  };
  if (result == HttpResult::NeedsTls) return LoadLangString(text::kNoEncryptedServers);
  if (result == HttpResult::Forbidden) return FormatText(text::kAccessDeniedOnFile, url);
  for (const auto& each : kTexts)
    if (each.result == result) return LoadLangString(each.text);
  return LoadLangString(text::kUnknownDownloadError);
}

HttpResult Round(THttpGet& getter, const TransportJob& job) {
  for (int attempt = 1;; ++attempt) {
    job.events.Names(getter.hostname + getter.remotename, getter.localname);
    const HttpResult result = getter.Get();
    const bool proxy = result == HttpResult::ProxyUnauthorized,
               login = proxy || result == HttpResult::Unauthorized;
    if (attempt == kAttempts || !(login || result == HttpResult::Redirected)) return result;
    if (!login) continue;
    const auto ask = [&](RequestKind kind, std::string& text) {
      return AskForLogin(job.host, kind, proxy ? getter.proxy.host : getter.hostname, text);
    };
    const bool given =
        !job.unattended &&
        (proxy ? ask(RequestKind::FirewallUserName, getter.proxy.user) &&
                     ask(RequestKind::FirewallPassword, getter.proxy.password)
               : ask(RequestKind::UserName, getter.username) && ask(RequestKind::Password, getter.password));
    if (!given) return HttpResult::Forbidden;
  }
}

HttpResult Rounds(THttpGet& getter, const TransportJob& job) {
  const bool isOwn = !getter.Resume;
  std::uint64_t longest = 0;
  for (int idle = 1;; ++idle) {
    const Patience patience = job.events.patience;
    const HttpResult result = Round(getter, job);
    if (isOwn && getter.Resume && result == HttpResult::Different && idle < kRounds &&
        Remove(getter.localname) == 0) {  // another version lies there now
      getter.Resume = false;
      continue;
    }
    Entry file;
    if ((result != HttpResult::Failed && result != HttpResult::Incomplete) ||
        Stat(getter.localname, file) != 0)
      return result;
    if (file.size > longest) {
      longest = file.size;
      idle = 0;
      job.events.patience.RenewSince(patience);
    } else if (result == HttpResult::Incomplete || idle == kRounds) {
      return result;
    }
    if (!Sleep(kBetweenRounds, job.progress.StopToken())) return HttpResult::Aborted;
    getter.Resume = true;
  }
}

}  // namespace

std::optional<std::string> LocalNameOfUrl(std::string_view url) {
  const UrlParts parts = SplitUrl(url);
  std::string_view path = parts.path;
  const bool folder = path.empty() || path.ends_with('/');
  if (path.ends_with('/')) path.remove_suffix(1);
  const std::string name =
      ReplaceChar(PathToServer(DecodeUrlPath(path.empty() ? parts.host : StrAfterLast(path, '/'))), '/', "_");
  if (name.empty() || IsDotDir(name)) return std::nullopt;
  return NameFromHost(folder ? name + ".htm" : name);
}

UrlResult DownloadUrl(const UrlDownload& download, const TransportJob& job) {
  THttpGet getter(job);
  getter.SetUrl(download.url);
  getter.localname = download.local;
  getter.AdditionalHeaders = download.headers;
  getter.proxy = LoadFirewallSettings(download.firewall, FirewallFor::Http);

  DownloadBackup backup;
  HttpResult result = NeedsTls(download.url) ? HttpResult::NeedsTls : HttpResult::Done;
  while (result == HttpResult::Done && GetPathKind(download.local) == PathKind::File) {
    if (job.unattended) {
      result = HttpResult::LocalFileExists;
      break;
    }
    Entry seen;
    (void)StatItself(download.local, seen);
    SeenFolders before;
    before.NoteIfNew(FolderOf(download.local));
    enum { kOverwrite = kFirstAnswer, kResume };
    const int answer =
        job.host.Ask({TextAbout(text::kLocalFileExists, DisplayName(download.local)),
                      LoadLangString(text::kDownload), LoadLangString(text::kOverwriteResumeAbortButtons)});
    if (answer != kOverwrite && answer != kResume) return {TransferResult::Aborted};
    if (!CheckTargetFolder(job.host, before, download.local)) return {TransferResult::Aborted};
    if (ChangedSince(download.local, seen)) continue;
    getter.Resume = answer == kResume;
    if (answer == kOverwrite && !backup.MoveAside(download.local)) result = HttpResult::LocalFileExists;
    break;
  }
  if (result == HttpResult::Done) result = Rounds(getter, job);
  const bool notWritten =
      result == HttpResult::LocalFileError && GetPathKind(download.local) == PathKind::File;
  backup.Finish(result == HttpResult::Done);
  if (result == HttpResult::Done) return {TransferResult::Done};

  const std::string error = notWritten ? LoadLangString(text::kErrorWritingDiskFull)
                                       : DownloadErrorText(result, WithoutPassword(download.url));
  PostStatusLine(error, StatusKind::Error);
  return {job.Cancelled() ? TransferResult::Aborted : TransferResult::Failed, error,
          result == HttpResult::LocalFileExists && job.unattended};
}

}  // namespace remote
