#include "platform/process/user.h"

#include <pwd.h>
#include <unistd.h>

#include <cstdint>
#include <cstdlib>
#include <fstream>

#include "platform/process/environment.h"

namespace {

constexpr std::uint32_t kNobodyLoggedIn = UINT32_MAX;

std::uint32_t LoginUser() {
  for (const char* name : {"SUDO_UID", "PKEXEC_UID"})
    if (const std::string value = HostEnv(name); !value.empty())
      return static_cast<std::uint32_t>(std::strtoul(value.c_str(), nullptr, 10));
  std::uint32_t user = kNobodyLoggedIn;
  std::ifstream("/proc/self/loginuid") >> user;
  return user;
}

}  // namespace

std::string OtherUser() {
  const std::uint32_t login = LoginUser();
  if (login == kNobodyLoggedIn || login == geteuid()) return {};
  const passwd* user = getpwuid(geteuid());
  return user ? user->pw_name : std::to_string(geteuid());
}
