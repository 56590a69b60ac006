#include "remote/dial.h"

#include "foundation/text/number_text.h"
#include "platform/clock.h"
#include "platform/unicode.h"

namespace remote {

HostAndPort SplitHost(std::string_view host, std::uint16_t defaultPort) {
  const std::size_t colon = host.find(':');
  const int port = colon == host.npos ? 0 : ParseInteger(host.substr(colon + 1)).value_or(0);
  return {std::string(host.substr(0, colon)), port > 0 && port <= 0xFFFF ? std::uint16_t(port) : defaultPort};
}

std::string AsciiHost(std::string_view host) {
  const std::string_view name = host.substr(0, host.find(':'));
  return HostToAscii(name).value_or(std::string(name)) + std::string(host.substr(name.size()));
}

bool Call(Socket& socket, Endpoint peer, const TransportJob& job) {
  const std::int64_t since = NowMs();
  if (socket.Connect(peer, {job.progress.StopToken(), job.PatienceMs()}) == Net::Done) return true;
  job.events.patience.Lose(NowMs() - since);
  return false;
}

ConnectResult Dial(Socket& socket, const HostAndPort& host, Endpoint& peer, const TransportJob& job,
                   const std::function<void(const std::string& line)>& report) {
  const std::stop_token stop = job.progress.StopToken();
  std::optional<IpAddress> address = ParseIpAddress(host.name);
  if (!address && (address = ResolveHost(AsciiHost(host.name), stop)))
    report(host.name + "=" + IpAddressText(*address));
  if (stop.stop_requested()) return ConnectResult::Aborted;
  if (!address && !peer.address) return ConnectResult::HostNotFound;
  peer = {address.value_or(peer.address), host.port};
  if (!peer.address) return ConnectResult::NoAddress;
  if (Call(socket, peer, job)) return ConnectResult::Connected;
  return stop.stop_requested() ? ConnectResult::Aborted : ConnectResult::ConnectCallFailed;
}

}  // namespace remote
