// A tree of keys with named values, in place of the registry of Windows. Levels are separated by "\", names
// ignore case. The trees of user and machine are settings files.
#pragma once

#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "platform/errors.h"

class KeyStore {
 public:
  virtual ~KeyStore() = default;
  virtual std::optional<std::string> Get(std::string_view key,
                                         // Without a name the default value.
                                         std::string_view name = {}) const = 0;
  virtual std::vector<std::string> SubKeys(std::string_view key) const = 0;  // file order
  virtual std::vector<std::string> Names(std::string_view key) const = 0;
  [[nodiscard]] virtual IoError Set(std::string_view key, std::string_view name, std::string_view bytes) = 0;
  [[nodiscard]] virtual IoError DeleteTree(std::string_view key) = 0;  // stops at the first failure
};
KeyStore& MachineKeys();
KeyStore& UserKeys();
// File types: ".txt" has the type's name as default value, and "type\shell\open\command" its command. The
// user's own keys lie over those made from the desktop's applications.
KeyStore& FileTypes();
