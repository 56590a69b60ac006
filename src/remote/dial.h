// From "host:port" to a connection.
#pragma once

#include <cstdint>
#include <functional>
#include <string>
#include <string_view>

#include "platform/socket.h"
#include "remote/transport.h"

namespace remote {

constexpr std::uint16_t kFtpPort = 21, kHttpPort = 80, kSocksPort = 1080, kHttpProxyPort = 8080;

struct HostAndPort {
  std::string name;
  std::uint16_t port;
};
HostAndPort SplitHost(std::string_view host, std::uint16_t defaultPort);
std::string AsciiHost(std::string_view host);  // as it goes over the wire; a port stays

// `peer` gets where it connects to; an address that it holds already serves when the look-up fails. `report`
// gets the line "name=address".
ConnectResult Dial(Socket& socket, const HostAndPort& host, Endpoint& peer, const TransportJob& job,
                   const std::function<void(const std::string& line)>& report);
bool Call(Socket& socket, Endpoint peer, const TransportJob& job);  // a try in vain costs the job's patience

}  // namespace remote
