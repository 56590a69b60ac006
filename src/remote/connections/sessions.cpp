#include "remote/connections/sessions.h"

#include <algorithm>

#include "foundation/settings.h"
#include "foundation/text/short_text.h"
#include "platform/ascii.h"
#include "remote/connections/addresses.h"
#include "remote/remote_names.h"

namespace remote {
namespace {

constexpr char kList[] = "connections", kLastChosen[] = "default";
constexpr const char* kReserved[] = {kList, "General", "default", "firewall", "OldConnections"};

// Collects the changes of one batch, and the first error among them.
class Change {
 public:
  void Set(std::string_view section, std::string_view key, std::string_view value) {
    Note(file_.Set(section, key, value));
  }
  void Replace(std::string_view section, const Pairs& pairs) { Note(file_.ReplaceSection(section, pairs)); }
  void SetNames(const std::vector<std::string>& names) {
    for (std::size_t i = 0; i <= names.size(); ++i)
      Set(kList, std::to_string(i + 1), i < names.size() ? names[i] : "");
  }
  IoError Write() {
    Note(batch_.Write());
    return error_;
  }

 private:
  void Note(IoError error) { error_ = error_ ? error_ : error; }
  IniFile file_ = FtpSettings();
  IniFile::Batch batch_{file_};
  IoError error_ = 0;
};

Pairs KeysOf(const StoredSession& session) {
  return {{"host", session.host},
          {"username", session.user},
          {"anonymous", session.anonymous ? "1" : ""},
          {"password", session.password.empty() ? "" : ScramblePassword(session.password)},
          {"directory", session.directory},
          {"localdir", session.localDir},
          {"InitCommands", session.initCommands},
          {kPassiveKey, session.passive ? "1" : "0"},
          {"firewall", session.firewall > 0 ? std::to_string(session.firewall) : ""},
          {"hosttype", session.serverType},
          {"keepalive", session.keepAlive.Text()}};
}

}  // namespace

std::vector<std::string> StoredSession::Names() {
  const IniFile file = FtpSettings();
  std::vector<std::string> names;
  for (std::string name; !(name = file.Get(kList, std::to_string(names.size() + 1))).empty();)
    names.push_back(name);
  return names;
}

std::optional<StoredSession> StoredSession::Read(std::string_view name) {
  const IniFile file = FtpSettings();
  const auto get = [&](std::string_view key) { return file.Get(name, key); };
  if (get("host").empty()) return std::nullopt;
  return StoredSession{
      .name = std::string(name),
      .host = get("host"),
      .user = get("username"),
      .password = UnscramblePassword(get("password")),
      .anonymous = file.GetInt(name, "anonymous", SameNoCase(get("username"), "anonymous")) != 0,
      .directory = get("directory"),
      .localDir = get("localdir"),
      .initCommands = get("InitCommands"),
      .passive = file.GetInt(name, kPassiveKey, 1) != 0,
      .firewall = file.GetInt(name, "firewall", 0),
      .serverType = get("hosttype"),
      .keepAlive = KeepAlive::FromText(get("keepalive"))};
}

StoredSession StoredSession::Of(const ConnectionSettings& settings) {
  return {.host = settings.hostname,
          .user = settings.username,
          .password = settings.password,
          .anonymous = settings.IsAnonymous(),
          .directory = settings.startDirectory,
          .initCommands = settings.initCommands,
          .passive = settings.passive,
          .firewall = settings.firewall.number,
          .serverType = settings.serverType.name,
          .keepAlive = settings.keepAlive};
}

std::string StoredSession::UsableName(std::string_view typed) {
  typed.remove_prefix(std::min(typed.find_first_not_of(' '), typed.size()));
  std::string name =
      ReplaceChar(ReplaceChar(ReplaceChar(TrimRightSpaces(typed), '[', "("), ']', ")"), '=', "-");
  if (std::ranges::any_of(kReserved, [&](const char* reserved) { return SameNoCase(name, reserved); }))
    name += '_';
  return name;
}

bool StoredSession::NameInUse(std::string_view name, std::string_view own) {
  return !SameNoCase(name, own) && (SameNoCase(name, "TimeZone") || !FtpSettings().Section(name).empty());
}

std::string StoredSession::LastChosen() {
  return FtpSettings().Get(kList, kLastChosen);
}

void StoredSession::SetLastChosen(std::string_view name) {
  (void)FtpSettings().Set(kList, kLastChosen, name);  // only a convenience
}

IoError StoredSession::Save(std::string_view former) const {
  const Pairs keys = KeysOf(*this);
  const auto fits = [](const auto& key) { return FitsInOneLine(key.second); };
  if (!FitsInOneLine(name) || !std::ranges::all_of(keys, fits))
    return io::kBadName;  // before anything changes
  Change change;
  if (!former.empty() && former != name) {
    const Pairs old = FtpSettings().Section(former);
    change.Replace(former, {});
    change.Replace(name, old);
  }
  std::vector<std::string> names = Names();
  const std::string_view listed = former.empty() ? name : former;
  const auto place =
      std::ranges::find_if(names, [&](const std::string& each) { return SameNoCase(each, listed); });
  (place == names.end() ? names.emplace_back() : *place) = name;
  change.SetNames(names);
  for (const auto& [key, value] : keys) change.Set(name, key, value);
  SetDefaultChoice(kPassiveKey, passive);
  SetDefaultFirewall(firewall);
  return change.Write();
}

IoError StoredSession::Delete(std::string_view name) {
  Change change;
  std::vector<std::string> names = Names();
  std::erase_if(names, [&](const std::string& each) { return SameNoCase(each, name); });
  change.SetNames(names);
  if (Read(name)) change.Replace(name, {});
  return change.Write();
}

std::optional<StoredSession> StoredSession::WithAccountOf(const ConnectionSettings& settings) {
  for (const std::string& name : Names())
    if (std::optional<StoredSession> session = Read(name);
        session &&
        ConnectionSettings{.hostname = session->host, .username = session->user}.SameAccount(settings))
      return session;
  return std::nullopt;
}

ConnectionSettings StoredSession::Settings() const {
  ConnectionSettings settings = GeneralSettings(firewall);
  settings.hostname = host;
  settings.username = user;
  settings.password = anonymous && password.empty() ? AnonymousPassword() : password;
  settings.passive = passive;
  settings.initCommands = initCommands;
  settings.keepAlive = keepAlive;
  settings.startDirectory = directory;
  if (!serverType.empty()) settings.serverType = {serverType, LoadServerType(serverType).templates};
  return settings;
}

}  // namespace remote
