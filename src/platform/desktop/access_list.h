// Owner, group, mode and access list of a file or folder. Links are followed.
#pragma once

#include <compare>
#include <cstdint>
#include <map>
#include <optional>
#include <set>
#include <string>
#include <string_view>

#include "platform/errors.h"

struct Account {
  bool group = false;
  std::uint32_t id = 0;
  auto operator<=>(const Account&) const = default;
};
std::string NameOfAccount(Account account);  // its number when it has no name
std::optional<Account> FindAccount(std::string_view nameOrNumber, bool group);

struct Rights {
  std::uint32_t owner = 0, group = 0;
  // With named entries, chmod's group bits are the mask; these are always those of the owning group.
  std::uint32_t mode = 0;
  bool folder = false;
  std::map<Account, std::uint32_t> named = {};  // 4 read, 2 write, 1 execute
  std::uint32_t mask = 0;                       // the most that named entries and the owning group get
  std::uint64_t volume = 0, inode = 0;  // the file whose rights these are: ChangeRights refuses another one
};
[[nodiscard]] IoError ReadRights(std::string_view path, Rights& rights);

struct BitChange {
  std::uint32_t set = 0, clear = 0;
  std::uint32_t On(std::uint32_t bits) const { return (bits & ~clear) | set; }
  bool None() const { return (set | clear) == 0; }
};
// What to change; all else stays as each entry has it. So one change fits several files with different
// rights.
struct RightsChange {
  std::optional<std::uint32_t> owner = {}, group = {};
  BitChange mode = {};
  std::map<Account, BitChange> named = {};  // a missing entry is made
  std::set<Account> removed = {};
};
// A change of owner that is refused is tried with the rights of the administrator: this may wait for the
// user, and is io::kNoProgram without pkexec. io::kNotFound when the path no longer leads to the file whose
// rights were `shown`.
[[nodiscard]] IoError ChangeRights(std::string_view path, const Rights& shown, const RightsChange& change);
