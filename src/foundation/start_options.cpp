#include "foundation/start_options.h"

#include <chrono>
#include <future>
#include <thread>

#include "foundation/files/look_up.h"
#include "foundation/settings.h"
#include "foundation/text/number_text.h"
#include "foundation/text/path_text.h"
#include "foundation/text/program_variables.h"
#include "foundation/text_ids.h"
#include "foundation/texts.h"
#include "foundation/version.h"
#include "platform/ascii.h"
#include "platform/paths.h"
#include "platform/registry.h"

namespace {

// Whether the path exists. Asked in a thread with a time limit: on a dead mount the answer is true, since
// otherwise the program would never open its window.
bool IsThere(const std::string& path) {
  std::packaged_task look([path] { return PathExists(path); });
  auto answer = look.get_future();
  std::thread(std::move(look)).detach();
  return answer.wait_for(std::chrono::seconds(1)) != std::future_status::ready || answer.get();
}

// "/tmp", "Music/" or "../x" as a shell hands them over, when there is such a thing; all else stays.
std::string FromShell(std::string_view word) {
  if (word.empty()) return {};
  std::string full = word[0] == '/' ? std::string(word) : HostPath(CurrentDir()) + '/' + std::string(word);
  std::string path = FullPath(ProgramPath(full));
  return IsThere(path) ? path : std::string(word);
}

std::string_view UpToQuote(std::string_view value) {
  if (!value.starts_with('"')) return value;
  value.remove_prefix(1);
  return value.substr(0, value.find('"'));
}

class Parser {
 public:
  void Word(std::string_view word) {
    word.remove_prefix(std::min(word.find_first_not_of(' '), word.size()));
    if (word.empty()) return;
    if ((word[0] == '/' || word[0] == '-') && word.size() == 2 && Switch(word[1])) return;
    std::string path = FromShell(word);
    std::string_view rest = path;
    if (rest[0] == '/' || rest[0] == '-') rest.remove_prefix(1);
    if (rest.size() > 1 && rest[1] == '=')
      Key(rest[0] | 0x20, UpToQuote(rest.substr(2)));
    else if (IsPathArgument(rest))
      Path(UpToQuote(rest), left_);
    else
      Missing(word, left_);
  }
  StartOptions options;
  std::string missing;

 private:
  bool Switch(char letter) {
    letter |= 0x20;
    if (letter != 'n' && letter != 'o') return false;
    options.instanceMode = letter == 'n' ? InstanceMode::AlwaysNew : InstanceMode::HandOver;
    return true;
  }

  void Key(char key, std::string_view value) {
    if (key == 'd') options.delay = WholeNumber<int>(value).value_or(0);
    if (key == 'l' || key == 'r')
      if (std::string path = FromShell(value); IsPathArgument(path))
        Path(path, key == 'l');
      else
        Missing(value, key == 'l');
    if (value.empty()) return;
    if (key == 'i') options.settingsFile = ExpandPercentVars(value);
    if (key == 'f') options.ftpSettingsFile = ExpandPercentVars(value);
  }

  // Its panel keeps its folder. Words without a slash may be meant for the toolkit: "-style fusion".
  void Missing(std::string_view word, bool left) {
    if (word.find('/') == word.npos) return;
    missing.append(missing.empty() ? "" : "\r").append(word);
    left_ = !left;
  }

  void Path(std::string_view path, bool left) {
    if (path.empty()) return;
    (left ? options.left : options.right) = path;
    left_ = !left;  // the next bare path is the other panel's
  }

  bool left_ = true;
};

std::string SettleName(const std::string& fromCommandLine, std::string_view valueName,
                       std::string_view fallback) {
  std::string name(fallback);
  for (KeyStore* keys : {&MachineKeys(), &UserKeys()})
    if (auto stored = keys->Get("SOFTWARE\\Halvors\\Zarvane", valueName)) name = ExpandPercentVars(*stored);
  if (!fromCommandLine.empty()) name = fromCommandLine;
  if (name.starts_with(".\\")) name = GetProgramDir() + name.substr(2);
  return IniFile(TypedPath(name)).Path();  // the current folder will change
}
}  // namespace

bool IsPathArgument(std::string_view word) {
  return (word.size() > 1 && word[1] == ':') || (word.size() > 2 && word[0] == '"' && word[2] == ':') ||
         IsUncPath(word) || StartsWithNoCase(word, "ftp://");
}

std::string PrintedAnswer(const std::vector<std::string>& words) {
  for (const std::string& word : words) {
    if (word == "--help") return LoadLangString(text::kUsage);
    if (word == "--version") return "Zarvane " + ProgramVersionText() + "\n";
  }
  return {};
}

std::string MissingStartPaths(const std::vector<std::string>& words) {
  Parser parser;
  for (const std::string& word : words) parser.Word(word);
  return parser.missing;
}

StartOptions ParseCommandLine(const std::vector<std::string>& words) {
  Parser parser;
  for (const std::string& word : words) parser.Word(word);
  return parser.options;
}

void SettleSettingsFiles(const StartOptions& options) {
  SetSettingsFiles(SettleName(options.settingsFile, "IniFileName", "QUIVAN.INI"),
                   SettleName(options.ftpSettingsFile, "FtpIniName", "qvx_ftp.ini"));
}
