// The numbered firewall entries of the FTP settings file, and the stored form of passwords.
#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "platform/errors.h"

namespace remote {

enum class FirewallMode {
  Direct = -1,
  UserAtHost = 0,          // USER name@host
  Site = 1,                // SITE host, after the firewall's own login
  Open = 2,                // OPEN host, the same way
  UserAtFirewallUser = 3,  // USER name@firewalluser@host, and both passwords
  Transparent = 4,         // USER firewalluser@host, then the login of the server
  HttpProxy = 5,           // FTP addresses are fetched by HTTP
  Socks4 = 6,
  Socks5 = 7,
  Account = 8,  // USER name@host firewalluser; ACCT takes the firewall's password
};

struct FirewallEntry {
  int number = 0;  // 0: none
  FirewallMode mode = FirewallMode::Direct;
  std::string host, user, password;  // host with an optional ":port"; the password in plain text
  bool operator==(const FirewallEntry&) const = default;
};

// Each entry has a firewall for FTP and, apart from it, a proxy for HTTP addresses.
enum class FirewallFor { Ftp, Http };

// Number 0 gives a direct connection. Entry 1 without a proxy for HTTP has its firewall's host, on port 8080.
FirewallEntry LoadFirewallSettings(int number, FirewallFor use);
[[nodiscard]] IoError SaveFirewallSettings(const FirewallEntry& entry, FirewallFor use);
int DefaultFirewall();                                   // the number that new connections use
std::vector<std::string> FirewallList(FirewallFor use);  // "1 (gw <SOCKS4>)" and so on
std::string FirewallKeyName(std::string_view key, int number);

// Keeps a password from a casual look, no more: only where the settings file is written and read.
std::string ScramblePassword(std::string_view plain);
std::string UnscramblePassword(std::string_view stored);  // "" for all that is not in the stored form

}  // namespace remote
