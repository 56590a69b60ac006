#include "remote/firewall.h"

#include <cstdint>

#include "foundation/files/checksums.h"
#include "foundation/settings.h"
#include "foundation/text/number_text.h"
#include "foundation/text_ids.h"
#include "foundation/texts.h"
#include "platform/ascii.h"

namespace remote {
namespace {

constexpr char kSection[] = "firewall";
constexpr std::size_t kCheckDigits = 8;

struct Keys {
  const char *host, *user, *password;
};
Keys KeysFor(FirewallFor use) {
  return use == FirewallFor::Http ? Keys{"httphost", "httpuser", "httppass"}
                                  : Keys{"host", "username", "password"};
}

std::string Read(std::string_view key, int number) {
  return FtpSettings().Get(kSection, FirewallKeyName(key, number));
}

int ReadMethod(int number) {
  return FtpSettings().GetInt(kSection, FirewallKeyName("Method", number),
                              static_cast<int>(FirewallMode::Direct));
}

std::string MethodMark(int method) {
  switch (static_cast<FirewallMode>(method)) {
    case FirewallMode::Transparent:
      return LoadLangString(text::kTransparentFirewall);
    case FirewallMode::HttpProxy:
      return " <HTTP>";
    case FirewallMode::Socks4:
      return " <SOCKS4>";
    case FirewallMode::Socks5:
      return " <SOCKS5>";
    default:
      return "";
  }
}

// Its own inverse. Stored passwords depend on these numbers.
std::string Scrambled(std::string bytes) {
  std::uint32_t state = 0x5A17C3E9 + static_cast<std::uint32_t>(bytes.size());
  for (char& byte : bytes) {
    state = state * 1664525 + 1013904223;
    byte = static_cast<char>(byte ^ state >> 24);
  }
  return bytes;
}

}  // namespace

std::string FirewallKeyName(std::string_view key, int number) {
  return std::string(key) + (number > 1 ? std::to_string(number) : "");
}

FirewallEntry LoadFirewallSettings(int number, FirewallFor use) {
  if (number <= 0) return {};
  const Keys keys = KeysFor(use);
  const int method = ReadMethod(number);
  const bool known = method >= 0 && method <= static_cast<int>(FirewallMode::Account);
  FirewallEntry entry{number, known ? static_cast<FirewallMode>(method) : FirewallMode::Direct,
                      Read(keys.host, number), Read(keys.user, number),
                      UnscramblePassword(Read(keys.password, number))};
  if (use == FirewallFor::Ftp) return entry;
  entry.mode = FirewallMode::HttpProxy;
  if (number == 1 && entry.host.empty()) {
    entry.host = Read("host", number);
    if (const std::size_t colon = entry.host.rfind(':'); colon != std::string::npos)
      entry.host.replace(colon + 1, std::string::npos, "8080");
  }
  return entry;
}

IoError SaveFirewallSettings(const FirewallEntry& entry, FirewallFor use) {
  const Keys keys = KeysFor(use);
  const bool login =
      !entry.host.empty() || (use == FirewallFor::Ftp && entry.mode == FirewallMode::Transparent);
  Pairs values = {{keys.host, entry.host},
                  {keys.user, login ? entry.user : ""},
                  {keys.password, login ? ScramblePassword(entry.password) : ""}};
  if (use == FirewallFor::Ftp) values.insert(values.begin(), {"Method", std::to_string(int(entry.mode))});
  IniFile file = FtpSettings();
  IniFile::Batch batch(file);
  for (const auto& [key, value] : values)
    if (IoError error = file.Set(kSection, FirewallKeyName(key, entry.number), value)) return error;
  return batch.Write();
}

int DefaultFirewall() {
  return FtpSettings().GetInt(kSection, "default", 0);
}

std::vector<std::string> FirewallList(FirewallFor use) {
  std::vector<std::string> lines;
  std::size_t upToLastReal = 0;
  for (int number = 1;; ++number) {
    const int method = use == FirewallFor::Ftp ? ReadMethod(number) : -1;
    std::string text = Read(KeysFor(use).host, number);
    if (text.empty() && number == 1) text = Read("host", number);
    text += MethodMark(method);
    if (text.empty() && method < 0) break;
    if (!text.empty()) upToLastReal = number;
    lines.push_back(std::to_string(number) + " (" + (text.empty() ? "<EMPTY>" : text) + ")");
  }
  lines.resize(upToLastReal);
  return lines;
}

std::string ScramblePassword(std::string_view plain) {
  if (plain.empty()) return "";
  std::string stored;
  for (const char byte : Scrambled(std::string(plain))) stored += IntToHex(std::uint8_t(byte), 2);
  return stored + IntToHex(Crc32(plain), kCheckDigits);
}

std::string UnscramblePassword(std::string_view stored) {
  std::string bytes;
  for (std::size_t at = 0; at + kCheckDigits < stored.size(); at += 2)
    bytes += static_cast<char>(HexToByte(stored.substr(at)));
  const std::string plain = Scrambled(bytes);
  return SameNoCase(ScramblePassword(plain), stored) ? plain : "";
}

}  // namespace remote
