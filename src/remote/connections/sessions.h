// Stored sessions: one section each in the FTP settings file, and their names in [connections].
#pragma once

#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "platform/errors.h"
#include "remote/connection_settings.h"

namespace remote {

struct StoredSession {
  static constexpr int kLongestPassword = 121;

  std::string name, host, user;
  std::string password;  // in plain text
  bool anonymous = false;
  std::string directory, localDir, initCommands;
  bool passive = true;
  int firewall = 0;
  std::string serverType;  // "": detected
  KeepAlive keepAlive;
  bool operator==(const StoredSession&) const = default;

  static std::vector<std::string> Names();  // in the order they were made
  static std::optional<StoredSession> Read(std::string_view name);
  static std::optional<StoredSession> WithAccountOf(const ConnectionSettings& settings);
  static StoredSession Of(const ConnectionSettings& settings);  // without a name
  static std::string UsableName(std::string_view typed);
  // By another session than `own`, a server type or anything else that the file holds.
  static bool NameInUse(std::string_view name, std::string_view own = {});
  static std::string LastChosen();
  static void SetLastChosen(std::string_view name);

  // Each is one change of the file. `former`: the name that it had; all keys of that section move.
  [[nodiscard]] IoError Save(std::string_view former = {}) const;
  [[nodiscard]] static IoError Delete(std::string_view name);

  ConnectionSettings Settings() const;
};

}  // namespace remote
