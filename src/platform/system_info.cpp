#include "platform/system_info.h"

#include <pwd.h>
#include <sys/utsname.h>
#include <unistd.h>

#include <algorithm>
#include <filesystem>
#include <fstream>

#include "platform/ascii.h"
#include "platform/process/environment.h"

namespace {

std::string FirstLine(const std::string& file) {
  std::string line;
  std::getline(std::ifstream(file), line);
  return std::string(Trimmed(line));
}

// Of the first line "key: value", with whatever separator; without quotes around it.
std::string ValueIn(const std::string& file, std::string_view key, char separator) {
  std::ifstream lines(file);
  for (std::string line; std::getline(lines, line);) {
    const std::size_t at = line.find(separator);
    if (at == line.npos || !SameNoCase(Trimmed(std::string_view(line).substr(0, at)), key)) continue;
    const std::string_view value = Trimmed(std::string_view(line).substr(at + 1));
    return std::string(value.size() > 1 && value[0] == '"' ? value.substr(1, value.size() - 2) : value);
  }
  return {};
}

std::uint64_t Memory(std::string_view key) {
  return std::strtoull(ValueIn("/proc/meminfo", key, ':').c_str(), nullptr, 10) * 1024;
}

// The kernel keeps entries for serial ports that are not there: their type is 0.
int CountPorts(const char* folder, std::initializer_list<std::string_view> prefixes) {
  int count = 0;
  std::error_code error;
  for (const auto& entry : std::filesystem::directory_iterator(folder, error)) {
    const std::string name = entry.path().filename();
    count +=
        std::ranges::any_of(prefixes, [&](std::string_view prefix) { return name.starts_with(prefix); }) &&
        FirstLine(entry.path() / "type") != "0";
  }
  return count;
}

std::string Bios() {
  std::string text;
  for (const char* part : {"vendor", "version", "date"})
    if (const std::string line = FirstLine(std::string("/sys/class/dmi/id/bios_") + part); !line.empty())
      text += (text.empty() ? "" : ", ") + line;
  return text;
}

std::string Printer() {
  std::string name = HostEnv("PRINTER");
  for (const std::string& file : {HostEnv("HOME") + "/.cups/lpoptions", std::string("/etc/cups/lpoptions")})
    if (name.empty()) name = ValueIn(file, "Default", ' ');
  return name.substr(0, name.find(' '));
}

std::string UserName() {
  passwd entry{}, *found = nullptr;
  char buffer[4096];
  return getpwuid_r(geteuid(), &entry, buffer, sizeof buffer, &found) == 0 && found ? found->pw_name : "";
}

}  // namespace

SystemInfo LookAtSystem() {
  constexpr char kSamba[] = "/etc/samba/smb.conf";
  utsname host{};
  uname(&host);
  const std::string model = ValueIn("/proc/cpuinfo", "model name", ':');
  return {.processor = model.empty() ? host.machine : model,
          .bios = Bios(),
          .printer = Printer(),
          .serialPorts = CountPorts("/sys/class/tty", {"ttyS", "ttyUSB", "ttyACM", "ttyAMA"}),
          .parallelPorts = CountPorts("/sys/bus/parport/devices", {"parport"}),
          .memory = Memory("MemTotal"),
          .freeMemory = Memory("MemAvailable"),
          .swap = Memory("SwapTotal"),
          .system = ValueIn("/etc/os-release", "PRETTY_NAME", '='),
          .kernel = std::string(host.sysname) + " " + host.release,
          .secondsUp = std::strtoull(FirstLine("/proc/uptime").c_str(), nullptr, 10),
          .user = UserName(),
          .computer = host.nodename,
          .workgroup = ValueIn(kSamba, "workgroup", '='),
          .comment = ValueIn(kSamba, "server string", '=')};
}

bool UserSpeaksGerman() {
  for (const char* variable : {"LC_ALL", "LC_MESSAGES", "LANG"})
    if (const std::string locale = HostEnv(variable); !locale.empty()) return locale.starts_with("de");
  return false;
}
