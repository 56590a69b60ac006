#include "mainwin/driver_switch.h"

#include <string_view>

#include "platform/ascii.h"
#include "platform/ports/lpt_port.h"

std::optional<int> RunDriverSwitch(const std::vector<std::string>& words) {
  if (words.size() != 1 || words[0].size() < 3 || (words[0][0] != '/' && words[0][0] != '-')) return {};
  const std::string_view word = std::string_view(words[0]).substr(1);
  constexpr int kDone = 0, kFailed = 1;
  // The driver is the kernel's: it works or it does not, and it is not ours to remove.
  if (StartsWithNoCase(word, "INSTALLDRIVER")) return LptDriverWorks() ? kDone : kFailed;
  if (StartsWithNoCase(word, "REMOVEDRIVER")) return kDone;
  return {};
}
