// SOCKS4 and SOCKS5 (RFC 1928, 1929) on a socket that is connected to the proxy.
#pragma once

#include <optional>
#include <string>

#include "remote/dial.h"

namespace remote {

bool IsSocks(FirewallMode mode);

// Failures become status lines of `transport`, whose firewall entry names the proxy.
class SocksDialogue {
 public:
  enum class Command : char { Connect = 1, Bind = 2 };
  SocksDialogue(Socket& socket, const TProtoFtp& transport) : socket_(socket), transport_(transport) {}

  // Failed, HostNotFound or Connected. `askPassword` fills the entry's password, when one is wanted and
  // missing.
  ConnectResult Handshake(Command command, const HostAndPort& target,
                          const std::function<bool()>& askPassword = {});
  bool ReadAnswer();  // after a Bind once more: the server has connected
  Endpoint Bound() const { return bound_; }

 private:
  bool Greet(const std::function<bool()>& askPassword);
  bool ReadAnswer4();
  bool ReadAnswer5();
  bool Exchange(std::string_view request, std::size_t count, std::string& answer);
  bool Fail(std::string_view why) const;
  bool IsVersion4() const { return transport_.Settings().firewall.mode == FirewallMode::Socks4; }
  Socket& socket_;
  const TProtoFtp& transport_;
  Endpoint bound_;
};

}  // namespace remote
