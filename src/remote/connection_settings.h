// Everything that makes a connection, as one value: for panels, second connections and the queue alike.
#pragma once

#include <string>
#include <string_view>

#include "remote/firewall.h"
#include "remote/listing/server_types.h"

namespace remote {

struct KeepAlive {
  int seconds = 0;                                   // 0: none
  std::string command;                               // any command, "LIST" or "RANDOM"
  static KeepAlive FromText(std::string_view text);  // "60,NOOP"
  std::string Text() const;                          // "" for none
  bool operator==(const KeepAlive&) const = default;
};

struct ConnectionSettings {
  std::string hostname;  // with an optional ":port"
  std::string username, password;
  FirewallEntry firewall;
  bool passive = true;
  std::string initCommands;  // separated by ";"
  KeepAlive keepAlive;
  std::string startDirectory;
  DefinedServerType serverType;
  std::string textMasks = "*.txt *.htm *.html *.pas *.c *.cpp *.h *.bas *.tex";
  int connectRetries = 0;
  int waitDelay = 0;  // seconds before a retry
  bool showHidden = false;
  bool operator==(const ConnectionSettings&) const = default;

  bool IsAnonymous() const;
  bool SameAccount(const ConnectionSettings& other) const;  // one user on one server
};

}  // namespace remote
