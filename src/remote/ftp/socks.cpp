#include "remote/ftp/socks.h"

#include <algorithm>

#include "platform/clock.h"

namespace remote {
namespace {

using namespace std::string_literals;

constexpr char kGranted4 = 90, kNoLogin = 0, kUserAndPassword = 2;
enum AddressType : char { kIpV4 = 1, kName = 3, kIpV6 = 4 };
constexpr int kAddressTypeNotSupported = 8;
constexpr std::size_t kLongestField = 255;

std::string SocksErrorText(std::uint8_t code) {
  constexpr std::pair<int, const char*> kTexts[] = {
      {1, "General server failure"},
      {2, "Connection not allowed"},
      {3, "Network unreachable"},
      {4, "Host unreachable"},
      {5, "Connection refused"},
      {6, "TTL expired"},
      {7, "Command not supported"},
      {kAddressTypeNotSupported, "Address type not supported"},
      {91, "Request rejected or failed"},
      {92, "No Identd server running on client"},
      {93, "Identd reports different UserID"},
  };
  const auto known = std::ranges::find_if(kTexts, [&](const auto& each) { return each.first == code; });
  return (known == std::end(kTexts) ? "Unknown error" : known->second) + " ("s + std::to_string(code) + ")";
}

std::string BigEndian(std::uint32_t value, int bytes) {
  std::string text;
  while (bytes--) text += static_cast<char>(value >> 8 * bytes);
  return text;
}

std::uint32_t FromBigEndian(std::string_view bytes) {
  std::uint32_t value = 0;
  for (const std::uint8_t byte : bytes) value = value << 8 | byte;
  return value;
}

std::string WithLength(const std::string& field) {
  return static_cast<char>(field.size()) + field;
}

}  // namespace

bool IsSocks(FirewallMode mode) {
  return mode == FirewallMode::Socks4 || mode == FirewallMode::Socks5;
}

bool SocksDialogue::Fail(std::string_view why) const {
  if (!transport_.Cancelled())
    transport_.ReportStatus((IsVersion4() ? "Socks4 error: "s : "Socks5 error: "s).append(why),
                            StatusKind::Traffic);
  return false;
}

bool SocksDialogue::Exchange(std::string_view request, std::size_t count, std::string& answer) {
  const TransportJob& job = transport_.Job();
  const NetWait wait{job.progress.StopToken(), job.PatienceMs()};
  const std::int64_t since = NowMs();
  if (socket_.Write(request, wait) == Net::Done && socket_.ReadExactly(count, answer, wait) == Net::Done)
    return true;
  job.events.patience.Lose(NowMs() - since);
  return Fail("Connection closed!");
}

bool SocksDialogue::Greet(const std::function<bool()>& askPassword) {
  std::string answer;
  if (!Exchange(std::string{5, 2, kNoLogin, kUserAndPassword}, 2, answer)) return false;
  if (answer[1] == kNoLogin) return true;
  if (answer[1] != kUserAndPassword) return Fail("Authentication method not supported!");
  const FirewallEntry& proxy = transport_.Settings().firewall;
  if (proxy.password.empty() && !(askPassword && askPassword())) return false;
  if (std::max(proxy.user.size(), proxy.password.size()) > kLongestField) return Fail("Login too long!");
  if (!Exchange('\1' + WithLength(proxy.user) + WithLength(proxy.password), 2, answer)) return false;
  return answer[1] == 0 || Fail("Authentication failed!");
}

ConnectResult SocksDialogue::Handshake(Command command, const HostAndPort& target,
                                       const std::function<bool()>& askPassword) {
  const std::stop_token stop = transport_.Job().progress.StopToken();
  const std::string name = AsciiHost(target.name), port = BigEndian(target.port, 2);
  const std::string& user = transport_.Settings().firewall.user;
  if (std::max(name.size(), user.size()) > kLongestField)
    return Fail("Name too long!"), ConnectResult::Failed;
  std::optional<IpAddress> address = ParseIpAddress(name);
  std::string request;
  if (IsVersion4()) {
    if (!address && !(address = ResolveHost(name, stop))) return ConnectResult::HostNotFound;
    request =
        std::string{4, static_cast<char>(command)} + port + BigEndian(*address, 4) + user.c_str() + '\0';
  } else {
    if (!Greet(askPassword)) return ConnectResult::Failed;
    request = std::string{5, static_cast<char>(command), 0, address ? kIpV4 : kName} +
              (address ? BigEndian(*address, 4) : WithLength(name)) + port;
  }
  if (socket_.Write(request, {stop}) != Net::Done || !ReadAnswer()) return ConnectResult::Failed;
  // PORT can name no other kind of address.
  if (command == Command::Bind && !bound_.port)
    return Fail(SocksErrorText(kAddressTypeNotSupported)), ConnectResult::Failed;
  return ConnectResult::Connected;
}

bool SocksDialogue::ReadAnswer() {
  return IsVersion4() ? ReadAnswer4() : ReadAnswer5();
}

bool SocksDialogue::ReadAnswer4() {
  std::string answer;
  if (!Exchange("", 8, answer)) return false;
  bound_ = {FromBigEndian(answer.substr(4)), static_cast<std::uint16_t>(FromBigEndian(answer.substr(2, 2)))};
  return (answer[0] == 0 && answer[1] == kGranted4) || Fail(SocksErrorText(answer[1]));
}

bool SocksDialogue::ReadAnswer5() {
  std::string head, length, rest;
  if (!Exchange("", 4, head)) return false;
  if (head[0] != 5 || head[1] != 0) return Fail(SocksErrorText(head[1]));
  const char type = head[3];
  if (type != kIpV4 && type != kIpV6 && type != kName) return Fail(SocksErrorText(kAddressTypeNotSupported));
  if (type == kName && !Exchange("", 1, length)) return false;
  if (!Exchange("", (type == kIpV4 ? 4 : type == kIpV6 ? 16 : FromBigEndian(length)) + 2, rest)) return false;
  if (type == kIpV4)
    bound_ = {FromBigEndian(rest.substr(0, 4)), static_cast<std::uint16_t>(FromBigEndian(rest.substr(4)))};
  return true;
}

}  // namespace remote
