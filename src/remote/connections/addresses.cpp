#include "remote/connections/addresses.h"

#include <algorithm>

#include "foundation/settings.h"
#include "foundation/text/number_text.h"
#include "foundation/text/short_text.h"
#include "foundation/text/url_text.h"
#include "foundation/text_ids.h"
#include "foundation/texts.h"
#include "foundation/work/event_sound.h"
#include "platform/ascii.h"
#include "platform/paths.h"
#include "remote/connections/boxes.h"
#include "remote/connections/sessions.h"

namespace remote {
namespace {

constexpr char kGeneral[] = "General", kDefault[] = "default", kEmailKey[] = "e-mail";

// Notices that the user has answered "Abort" to the server's refusal. He need not be told of it once more.
class LoginHost : public OperationHost {
 public:
  explicit LoginHost(OperationHost& host) : host_(host) {}
  bool aborted = false;

  int Ask(const Question& question) override {
    enum { kRetry = kFirstAnswer, kReenter };
    const int answer = host_.Ask(question);
    aborted = answer != kRetry && answer != kReenter;
    return answer;
  }
  int Box(const BoxText& box) override { return host_.Box(box); }
  int AskText(TextQuestion& question) override { return host_.AskText(question); }
  void Tell(Message message) override { host_.Tell(std::move(message)); }
  void Beep(BeepKind kind) override { host_.Beep(kind); }

 private:
  OperationHost& host_;
};

// As written, else decoded.
bool EnterWritten(TProtoFtp& transport, std::string_view path) {
  if (path.size() > 1 && path.ends_with('/')) path.remove_suffix(1);
  const auto enter = [&](std::string_view folder) {
    return folder.starts_with('/') ? transport.BeInDirectory(folder) : transport.SetDirectory(folder);
  };
  if (path.empty() || enter(path)) return true;
  const std::string decoded = DecodeUrlPath(path);
  return !SameRemotePath(decoded, path) && transport.Connected() && enter(decoded);
}

bool Lists(TProtoFtp& transport, std::string_view name) {
  const std::string decoded = DecodeUrlPath(name);
  const Listing listing = name.starts_with('.') ? transport.FreshListing() : transport.CachedListing();
  return std::ranges::any_of(listing.entries, [&](const ListEntry& entry) {
    return SameRemotePath(entry.name, name) || SameRemotePath(entry.name, decoded);
  });
}

}  // namespace

std::optional<Address> ReadAddress(std::string_view text) {
  if (!text.starts_with(' ')) return Address{.url = std::string(text)};
  const std::size_t end = text.find(' ', 1);
  if (end == text.npos) return std::nullopt;
  return Address{ParseInteger(text.substr(1, end - 1)).value_or(0), std::string(text.substr(end + 1))};
}

bool IsHttpUrl(std::string_view url) {
  return StartsWithNoCase(url, "http:");
}

bool NeedsTls(std::string_view url) {
  return StartsWithNoCase(url, "https://") || StartsWithNoCase(url, "ftps://") ||
         StartsWithNoCase(url, "sftp://");
}

std::string WithForwardSlashes(std::string_view typed) {
  std::string url(typed);
  std::size_t login = 0;
  if (const std::size_t colon = url.find(':'); colon != url.npos && url.find_first_of("/\\@") == colon + 1 &&
                                               url.find_first_of("/\\", colon + 2) == colon + 2) {
    url.replace(colon, 3, "://");
    login = colon + 3;
  }
  const std::size_t at = url.rfind('@');
  std::replace(url.begin() + static_cast<std::ptrdiff_t>(at == url.npos ? login : at), url.end(), '\\', '/');
  return url;
}

bool ConfirmHost(OperationHost& host, std::string_view url) {
  return !HostIsDoubtful(url) || host.Box({FormatText(text::kDoubtfulHostName, SplitUrl(url).host),
                                           kFtpCaption, BoxButtons::YesNo, BoxIcon::Question, 2}) == kYes;
}

std::string WithoutPassword(std::string url) {
  StripUrlPassword(url);
  return url;
}

std::string SlotNameOfUrl(std::string_view url) {
  return WithoutPassword(std::string(url.substr(0, url.size() - SplitUrl(url).path.size())));
}

ConnectionSettings GeneralSettings(int firewall) {
  const IniFile file = FtpSettings();
  const auto settings = CurrentSettings();
  return {.firewall = LoadFirewallSettings(firewall, FirewallFor::Ftp),
          .passive = DefaultChoice(kPassiveKey),
          .textMasks = settings->ascii,
          .connectRetries = file.GetInt(kGeneral, "ConnectRetries", 10),
          .waitDelay = file.GetInt(kGeneral, "WaitDelay", 5),
          .showHidden = settings->ftpShowHidden};
}

ConnectionSettings SettingsForUrl(std::string_view url, int firewall, bool anonymous) {
  const UrlParts parts = SplitUrl(url);
  const bool unnamed = anonymous && parts.user.empty() && parts.password.empty();
  ConnectionSettings settings = GeneralSettings(firewall);
  settings.hostname = parts.host;
  settings.username = unnamed ? "anonymous" : parts.user;
  settings.password = unnamed ? AnonymousPassword() : parts.password;
  if (parts.user.empty() || !parts.password.empty()) return settings;
  if (const std::optional<StoredSession> stored = StoredSession::WithAccountOf(settings)) {
    settings = stored->Settings();
    settings.startDirectory.clear();
  }
  return settings;
}

std::string AnonymousPassword() {
  return FtpSettings().Get(kGeneral, kEmailKey);
}

// Choices that cannot be stored hold for this time only.
void SetAnonymousPassword(std::string_view address) {
  (void)FtpSettings().Set(kGeneral, kEmailKey, address);
}

void SetDefaultChoice(const char* key, bool on) {
  if (DefaultChoice(key) != on) (void)FtpSettings().Set(kDefault, key, on ? "1" : "0");
}

void SetDefaultFirewall(int number) {
  if (DefaultFirewall() != number)
    (void)FtpSettings().Set("firewall", kDefault, number > 0 ? std::to_string(number) : "");
}

bool DefaultChoice(const char* key) {
  const bool untilChosen = std::string_view(key) == kPassiveKey;  // home routers let no server call
  return FtpSettings().GetInt(kDefault, key, untilChosen) != 0;
}

TransferMode CurrentTransferMode() {
  const std::string mode = CurrentSettings()->transferMode;
  return mode == "A" ? TransferMode::Text : mode == "X" ? TransferMode::ByName : TransferMode::Binary;
}

std::string DecodeUrlPath(std::string_view path) {
  return PathFromServer(UnescapeUrlBytes(PathToServer(path)));
}

bool EnterUrlFolder(TProtoFtp& transport, std::string_view path, std::string_view name) {
  const std::string login = transport.LoginDirectory();
  const auto fromRoot = [&] { return EnterWritten(transport, path); };
  const auto fromLogin = [&] {
    const std::string_view below = path.substr(path.starts_with('/'));
    return transport.Connected() && transport.BeInDirectory(login) && EnterWritten(transport, below);
  };
  if (login.empty() || login == "/") return fromRoot();
  const auto listed = [&] { return Lists(transport, name); };
  if (!name.empty() && ((fromRoot() && listed()) || (fromLogin() && listed()))) return true;
  return fromRoot() || fromLogin();
}

std::optional<std::string> EnterUrlPath(TProtoFtp& transport, std::string_view path) {
  if (path.empty() || EnterUrlFolder(transport, path)) return "";
  const std::string_view file = StrAfterLast(path, '/'), folder = path.substr(0, path.size() - file.size());
  if (!file.empty() && transport.Connected() && EnterUrlFolder(transport, folder, file) &&
      Lists(transport, file))
    return DecodeUrlPath(file);
  if (transport.Connected()) (void)transport.BeInDirectory(transport.LoginDirectory());
  return std::nullopt;
}

std::string FolderNotFoundText(std::string_view path) {
  return LoadLangString(text::kTargetFolderNotFound) + " " + DisplayName(path);
}

bool ConnectOrTell(TProtoFtp& transport) {
  const TransportJob& job = transport.Job();
  LoginHost host(job.host);
  MarkOperationStart();
  ConnectResult result;
  {
    const TransportUse use(transport, {job.progress, host, job.events, job.unattended, job.speedLimit});
    result = transport.Connect();
  }
  PlayEventSound(kConnected);
  if (result == ConnectResult::Connected) return true;
  std::string why = LoadLangString(text::kConnectFailed + static_cast<int>(result) - 1);
  if (result == ConnectResult::ConnectCallFailed) why += "\n" + transport.WhyNotConnected();
  if (!transport.Cancelled() && !host.aborted) Warn(transport.Job().host, why, kFtpCaption);
  return false;
}

}  // namespace remote
