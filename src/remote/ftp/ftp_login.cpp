// Connecting, through any of the firewalls, and leaving.
#include <algorithm>
#include <utility>

#include "foundation/settings.h"
#include "foundation/text/short_text.h"
#include "foundation/text_ids.h"
#include "foundation/texts.h"
#include "platform/ascii.h"
#include "platform/clock.h"
#include "platform/unicode.h"
#include "remote/dial.h"
#include "remote/ftp/ftp_client.h"
#include "remote/ftp/one_time_password.h"
#include "remote/ftp/socks.h"
#include "remote/transfer_meter.h"

namespace remote {
namespace {

constexpr int kRetryAnswer = 101, kReenterAnswer = 102;
constexpr int kQuitReplyMs = 10'000;

}  // namespace

class FtpLogin {
 public:
  explicit FtpLogin(TBrennFtp& ftp)
      : ftp_(ftp),
        control_(ftp.control_),
        settings_(ftp.settings_),
        firewall_(settings_.firewall),
        host_(AsciiHost(settings_.hostname)),
        attemptsLeft_(settings_.IsAnonymous() ? settings_.connectRetries + 1 : 0) {}
  ~FtpLogin() { control_.onLine = {}; }

  ConnectResult Run() {
    ftp_.session_ = {.passive = settings_.passive};
    ftp_.resumeUploadSupported_ = true;
    control_.onLine = [this](std::string_view line) {
      if (line.find("WAR-FTPD") != line.npos) ftp_.resumeUploadSupported_ = false;
    };
    for (const std::string& line :
         {std::string("----------"), StampedLine("Connect to:"), "hostname=" + settings_.hostname})
      ftp_.ReportStatus(line, StatusKind::Session);
    Say("username=" + settings_.username);
    Say("startdir=" + ftp_.directory_);

    ConnectResult result = LogIn();
    if (result == ConnectResult::Connected && !Prepare()) result = ConnectResult::Failed;
    if (result == ConnectResult::Connected) return result;
    control_.QuitAndClose();
    return ftp_.Cancelled() ? ConnectResult::Aborted : result;
  }

 private:
  enum class Next { LoggedIn, GiveUp, Reenter, Reconnect };

  void Say(const std::string& line) const { ftp_.ReportStatus(line, StatusKind::Traffic); }
  bool Is(FirewallMode mode) const { return firewall_.mode == mode; }
  // What is missing is asked for, and everything after a refusal.
  bool Have(RequestKind kind, std::string& text, bool again = false) const {
    return (!again && !text.empty()) || ftp_.AskFor(kind, text);
  }
  Reply Exchange(const std::string& command) { return Final(control_.Exchange(command)); }
  Reply Final(Reply reply) {
    while (reply.Preliminary()) reply = control_.ReadReply();
    return reply;
  }

  ConnectResult LogIn() {
    for (;;) {
      if (const ConnectResult result = Reach(); result != ConnectResult::Connected) return result;
      if (!PassFirewall()) return ConnectResult::Failed;
      Next next = LogInToServer(false);
      while (next == Next::Reenter && control_.IsOpen()) next = LogInToServer(true);
      if (next == Next::LoggedIn) return ConnectResult::Connected;
      if (next == Next::GiveUp) return ConnectResult::Failed;
      askAgain_ = next == Next::Reenter;  // the server has closed the connection after its refusal
      control_.QuitAndClose();
    }
  }

  // Up to the greeting.
  ConnectResult Reach() {
    if (!FitsInOneLine(settings_.hostname)) return ConnectResult::HostNotFound;
    const bool direct = Is(FirewallMode::Direct);
    if (!direct) Say("Firewall=" + firewall_.host);
    if (!direct && !firewall_.user.empty()) Say("Firewall user name=" + firewall_.user);
    const std::string& first = direct || firewall_.host.empty() ? settings_.hostname : firewall_.host;
    Socket socket;
    ConnectResult result =
        Dial(socket, SplitHost(first, IsSocks(firewall_.mode) ? kSocksPort : kFtpPort), ftp_.session_.peer,
             ftp_.Job(), [this](const std::string& line) { Say(line); });
    ftp_.whyNotConnected_ = socket.WhyNotConnected();
    if (result == ConnectResult::Connected && IsSocks(firewall_.mode)) result = PassSocks(socket);
    if (result != ConnectResult::Connected) return result;
    control_.Open(std::move(socket));
    return Final(control_.ReadReply()) ? ConnectResult::Connected : ConnectResult::NoResponse;
  }

  ConnectResult PassSocks(Socket& socket) {
    const std::string line = Is(FirewallMode::Socks4) ? "SOCKS4 connect..." : "SOCKS5 connect...";
    Say(line);
    const ConnectResult result =
        SocksDialogue(socket, ftp_)
            .Handshake(SocksDialogue::Command::Connect, SplitHost(host_, kFtpPort),
                       [this] { return Have(RequestKind::FirewallPassword, firewall_.password); });
    Say(line + (result == ConnectResult::Connected ? "OK" : "FAILED"));
    return result;
  }

  bool PassFirewall() {
    const bool ownLogin = Is(FirewallMode::UserAtHost) || Is(FirewallMode::Site) || Is(FirewallMode::Open) ||
                          Is(FirewallMode::Transparent);
    if (ownLogin && !firewall_.user.empty() && !LogInToFirewall()) return false;
    if (!Is(FirewallMode::Site) && !Is(FirewallMode::Open)) return true;
    const Reply reply = Exchange((Is(FirewallMode::Site) ? "SITE " : "OPEN ") + host_);
    return reply && !reply.Permanent();
  }

  bool LogInToFirewall() {
    const std::string atHost = Is(FirewallMode::Transparent) && !firewall_.host.empty() ? "@" + host_ : "";
    for (bool again = false;; again = true) {
      if (!Have(RequestKind::FirewallUserName, firewall_.user, again)) return false;
      Reply reply = Exchange("USER " + firewall_.user + atHost);
      if (reply.WantsMore()) {
        if (!Have(RequestKind::FirewallPassword, firewall_.password, again)) return false;
        reply = Exchange("PASS " + firewall_.password);
      }
      if (reply.Positive()) return true;
      if (!TryAgain(reply, "Firewall")) return false;
    }
  }

  bool TryAgain(const Reply& refusal, const char* caption) const {
    return refusal && !ftp_.Job().unattended && !ftp_.Cancelled() &&
           ftp_.Job().host.Box(
               {TextFromFile(refusal.line), caption, BoxButtons::OkCancel, BoxIcon::Question}) == kOk;
  }

  std::string UserArgument() const {
    const std::string& user = settings_.username;
    if (Is(FirewallMode::UserAtHost)) return user + "@" + host_;
    if (Is(FirewallMode::Account)) return user + "@" + host_ + " " + firewall_.user;
    if (!Is(FirewallMode::UserAtFirewallUser)) return user;
    return user + (firewall_.user.empty() ? "" : "@" + firewall_.user) + "@" + host_;
  }

  std::optional<std::string> PasswordArgument(const Reply& request, bool again) {
    // Guests need none, and nobody may be there to leave it empty.
    const bool optional = settings_.IsAnonymous() && !again;
    if (!optional && !Have(RequestKind::Password, settings_.password, again)) return std::nullopt;
    std::string password = settings_.password;
    if (const std::string_view challenge = FindOtpChallenge(request.line); !challenge.empty()) {
      Say("Sending " + std::string(challenge.substr(0, 8)) + " password...");
      password = OtpResponse(challenge, password, Stop());
    }
    if (!Is(FirewallMode::UserAtFirewallUser)) return password;
    if (!Have(RequestKind::FirewallPassword, firewall_.password)) return std::nullopt;
    return password + "@" + firewall_.password;
  }

  Next LogInToServer(bool again) {
    again |= std::exchange(askAgain_, false);
    if (!Have(RequestKind::UserName, settings_.username, again)) return Next::GiveUp;
    Reply reply = Exchange("USER " + UserArgument());
    if (!reply && control_.IsOpen()) return Next::GiveUp;  // cancelled, or not fit to be sent
    if (reply.WantsMore()) {
      const auto password = PasswordArgument(reply, again);
      if (!password) return Next::GiveUp;
      reply = Exchange("PASS " + *password);
      mayBeMistyped_ = reply.Permanent();
      if (reply.WantsMore()) return SendAccount();
      if (!reply && (control_.IsOpen() || attemptsLeft_ == 0)) return Next::GiveUp;
    }
    return reply.Positive() ? Next::LoggedIn : AfterRefusal(reply ? TextFromFile(reply.line) : "OFFLINE");
  }

  Next SendAccount() {
    std::string account;
    const bool ofFirewall = Is(FirewallMode::Account);
    if (!(ofFirewall ? Have(RequestKind::FirewallPassword, firewall_.password)
                     : Have(RequestKind::Account, account)))
      return Next::GiveUp;
    const Reply reply = Exchange("ACCT " + (ofFirewall ? firewall_.password : account));
    return reply.Positive() ? Next::LoggedIn : TryAgain(reply, "ftp") ? Next::Reenter : Next::GiveUp;
  }

  Next AfterRefusal(const std::string& text) {
    if (ftp_.Cancelled()) return Next::GiveUp;
    const std::int64_t since = NowMs();
    if (attemptsLeft_ > 0) {
      if (--attemptsLeft_ == 0) return Next::GiveUp;
    } else {
      const int answer = ftp_.Job().unattended ? kRetryAnswer : AskRetryLogin(text);
      if (answer == kReenterAnswer) {
        (void)control_.ReadReply(0);  // notices a connection that was closed meanwhile
        return Next::Reenter;
      }
      if (answer != kRetryAnswer) return Next::GiveUp;
      attemptsLeft_ = settings_.connectRetries + 1;
    }
    control_.QuitAndClose();
    return RetryWait(settings_.waitDelay * 1000LL - (NowMs() - since) / 1000 * 1000) ? Next::Reconnect
                                                                                     : Next::GiveUp;
  }

  int AskRetryLogin(const std::string& text) const {
    ftp_.Job().host.Beep(BeepKind::Default);
    // The same password again and again would lock the account.
    return ftp_.Job().host.Ask({.text = text + "\r" + LoadLangString(text::kRetryLogin),
                                .caption = "ftp",
                                .buttons = LoadLangString(text::kRetryLoginButtons),
                                .defaultButton = mayBeMistyped_ ? 2 : 1});
  }

  bool RetryWait(std::int64_t ms) const {
    if (ms <= 0) return true;
    Say("Retry: Wait " + std::to_string(ms / 1000) + " sec");
    return Sleep(static_cast<int>(std::min<std::int64_t>(ms, 1 << 30)), Stop());
  }

  // After the login. False when the connection was lost or the user has cancelled.
  bool Prepare() {
    TBrennFtp::Session& session = ftp_.session_;
    if (const Reply system = Exchange("SYST"); system.Positive())
      session.serverType = DetectServerType(system.line);
    if (FtpSettings().GetInt("General", "TcpKeepAlive", 0)) control_.Connection().KeepAlive();
    control_.onLine = [&session](std::string_view line) {
      session.extendedList |= line.find("LIST -laT") != line.npos;
      const bool facts = line.find("MLST") != line.npos;  // which stands for MLSD, too
      session.namesMlsd |= facts;
      session.tellsUtc |= facts && LowerAscii(line).find("modify") != line.npos;
      session.namesMfmt |= line.find("MFMT") != line.npos;
      session.canUseMdtm |= line.find("MDTM YYYYMMDDHHMMSS") != line.npos;
    };
    Exchange("FEAT");
    control_.onLine = {};
    if (session.extendedList) session.serverType = ServerType::UnixLongTime;

    const std::string wanted = ftp_.directory_;
    if (ftp_.loginDirectory_.empty()) ftp_.loginDirectory_ = ftp_.GetDirectory();
    if (!wanted.empty()) ftp_.SetDirectory(wanted);
    if (!control_.IsOpen() || ftp_.Cancelled()) return ftp_.directory_ = wanted, false;
    control_.RepeatLost();
    ftp_.ReportStatus("Connect ok!", StatusKind::Session);
    for (const std::string_view command : Split(settings_.initCommands, ';'))
      if (!Trimmed(command).empty()) ftp_.ExchangeRaw(Trimmed(command));
    return control_.IsOpen() && !ftp_.Cancelled();
  }

  std::stop_token Stop() const { return ftp_.Job().progress.StopToken(); }

  TBrennFtp& ftp_;
  FtpControl& control_;
  ConnectionSettings& settings_;
  FirewallEntry& firewall_;
  const std::string host_;
  int attemptsLeft_;  // of those that need no question
  bool mayBeMistyped_ = false;
  bool askAgain_ = false;
};

ConnectResult TBrennFtp::Connect() {
  if (Connected()) return ConnectResult::AlreadyConnected;
  ClearListingCache();
  return FtpLogin(*this).Run();
}

DisconnectResult TBrennFtp::Disconnect() {
  if (!Connected()) return DisconnectResult::NotConnected;
  if (control_.ReplyDue() || Cancelled()) {  // the server would keep us waiting
    control_.QuitAndClose();
    return DisconnectResult::Done;
  }
  const Reply reply = control_.Exchange("QUIT", kQuitReplyMs);
  control_.Close();
  if (Cancelled()) return DisconnectResult::Aborted;
  return !reply || reply.Positive() ? DisconnectResult::Done : DisconnectResult::Failed;
}

}  // namespace remote
