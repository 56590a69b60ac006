#include "platform/desktop/file_types.h"

#include <fnmatch.h>
#include <sys/stat.h>
#include <unistd.h>

#include <algorithm>
#include <filesystem>
#include <fstream>
#include <map>
#include <memory>
#include <mutex>
#include <set>
#include <sstream>
#include <unordered_map>
#include <utility>

#include "platform/ascii.h"
#include "platform/desktop/terminal.h"
#include "platform/host_path.h"
#include "platform/ini_file.h"
#include "platform/paths.h"
#include "platform/process/environment.h"
#include "platform/unicode.h"

namespace {

using Strings = std::vector<std::string>;
constexpr char kFolderType[] = "inode/directory";
constexpr char kManualPage[] = "application/x-troff-man";
constexpr char kDocument = '\1';  // stands for the document in a word of an application's command

Strings SplitAt(std::string_view text, char separator) {
  Strings parts;
  while (!text.empty()) {
    const std::size_t end = std::min(text.find(separator), text.size());
    if (end > 0) parts.emplace_back(text.substr(0, end));
    text.remove_prefix(std::min(end + 1, text.size()));
  }
  return parts;
}

std::string OrElse(std::string value, const char* fallback) {
  return value.empty() ? fallback : value;
}

// The folders of XDG_DATA_HOME and XDG_DATA_DIRS, the strongest first.
Strings DataFolders() {
  Strings folders{XdgFolder("XDG_DATA_HOME", "/.local/share")};
  for (std::string& each : SplitAt(OrElse(HostEnv("XDG_DATA_DIRS"), "/usr/local/share:/usr/share"), ':')) {
    folders.push_back(std::move(each));
  }
  return folders;
}

Strings ConfigFolders() {
  Strings folders{XdgFolder("XDG_CONFIG_HOME", "/.config")};
  for (std::string& each : SplitAt(OrElse(HostEnv("XDG_CONFIG_DIRS"), "/etc/xdg"), ':')) {
    folders.push_back(std::move(each));
  }
  return folders;
}

// A text of the paths' mtimes: another one when something was installed or removed there.
std::string StampOf(const Strings& paths) {
  std::ostringstream stamp;
  for (const std::string& path : paths) {
    struct stat status {};
    stat(path.c_str(), &status);
    stamp << path << ' ' << status.st_ino << ' ' << status.st_mtim.tv_sec << '.' << status.st_mtim.tv_nsec
          << '\n';
  }
  return stamp.str();
}

// A table that is read once and again when the stamp of its folders has changed.
template <class Table>
std::shared_ptr<const Table> Cached(const Strings& paths, std::shared_ptr<const Table> (*make)()) {
  static std::mutex mutex;
  static auto& last = *new std::pair<std::string, std::shared_ptr<const Table>>;
  std::string stamp = StampOf(paths);
  std::lock_guard guard(mutex);
  if (!last.second || last.first != stamp) last = {std::move(stamp), make()};
  return last.second;
}

// --- Types by name

struct Pattern {
  std::string type, text;
  int weight = 0;
  bool exactCase = false;

  // Which of two matching patterns counts: the one with more weight, then the longer one, then the
  // case-sensitive one.
  bool IsBetterThan(const Pattern* other) const {
    return !other || std::tuple(weight, text.size(), exactCase) >
                         std::tuple(other->weight, other->text.size(), other->exactCase);
  }
};

struct MimeTypes {
  std::unordered_map<std::string, std::vector<Pattern>> endings, names;  // ".txt", "makefile", in lower case
  std::vector<Pattern> wildcards;
  Strings extensions;  // ".txt", once each
  std::map<std::string, std::string> aliases;
  std::multimap<std::string, std::string> parents;

  std::string Canonical(const std::string& type) const {
    const auto alias = aliases.find(type);
    return alias == aliases.end() ? type : alias->second;
  }
};

void AddPattern(MimeTypes& types, Pattern pattern) {
  const std::string lower = LowerAscii(pattern.text);
  const bool plainEnd = lower.find_first_of("*?[", 1) == lower.npos;
  if (plainEnd && lower.starts_with("*.")) {
    auto& same = types.endings[lower.substr(1)];
    if (same.empty() && lower.find('.', 2) == lower.npos) types.extensions.push_back(lower.substr(1));
    same.push_back(std::move(pattern));
  } else if (plainEnd && lower[0] != '*' && lower[0] != '?' && lower[0] != '[') {
    types.names[lower].push_back(std::move(pattern));
  } else {
    types.wildcards.push_back(std::move(pattern));
  }
}

template <class Add>
void ForPairs(const std::string& file, Add add) {
  std::ifstream lines(file);
  for (std::string first, second; lines >> first >> second;) add(first, second);
}

std::shared_ptr<const MimeTypes> LoadMimeTypes() {
  auto types = std::make_shared<MimeTypes>();
  for (const std::string& folder : DataFolders()) {
    std::ifstream lines(folder + "/mime/globs2");
    for (std::string line; std::getline(lines, line);) {  // weight:type:pattern[:cs]
      const Strings fields = SplitAt(line, ':');
      if (line.starts_with('#') || fields.size() < 3 || fields[2] == "__NOGLOBS__") continue;
      AddPattern(*types,
                 {fields[1], fields[2], atoi(fields[0].c_str()), fields.size() > 3 && fields[3] == "cs"});
    }
    ForPairs(folder + "/mime/aliases", [&](auto& alias, auto& type) { types->aliases.emplace(alias, type); });
    ForPairs(folder + "/mime/subclasses",
             [&](auto& type, auto& parent) { types->parents.emplace(type, parent); });
  }
  return types;
}

std::shared_ptr<const MimeTypes> Types() {
  Strings files;
  for (const std::string& folder : DataFolders()) files.push_back(folder + "/mime/globs2");
  return Cached<MimeTypes>(files, LoadMimeTypes);
}

// The type and its parents ("subclasses"), nearest first. Every text/ type is also text/plain.
Strings WithParents(const std::string& type) {
  const auto types = Types();
  Strings all{types->Canonical(type)};
  for (std::size_t i = 0; i < all.size(); ++i) {
    const auto [first, last] = types->parents.equal_range(all[i]);
    for (auto parent = first; parent != last; ++parent) {
      if (std::find(all.begin(), all.end(), parent->second) == all.end()) all.push_back(parent->second);
    }
  }
  if (type.starts_with("text/") && std::find(all.begin(), all.end(), "text/plain") == all.end()) {
    all.push_back("text/plain");
  }
  std::erase(all, "application/octet-stream");
  return all;
}

// --- Applications

struct Application {
  std::string id, file, name, command, icon, folder;
  bool terminal = false;
  std::string categories;  // each between semicolons; none for what menus do not show
  std::set<std::string> types;
};

struct Applications {
  std::vector<std::shared_ptr<const Application>> all;  // by id

  const Application* Find(std::string_view id) const {
    for (const auto& each : all) {
      if (each->id == id) return each.get();
    }
    return nullptr;
  }
};

std::string WithoutEscapes(std::string_view value) {
  constexpr std::string_view kCodes = "sntr\\", kMeaning = " \n\t\r\\";
  std::string text;
  for (std::size_t i = 0; i < value.size(); ++i) {
    const std::size_t code =
        value[i] == '\\' && i + 1 < value.size() ? kCodes.find(value[i + 1]) : kCodes.npos;
    if (code != kCodes.npos) ++i;
    text += code == kCodes.npos ? value[i] : kMeaning[code];
  }
  return text;
}

// The group "Desktop Entry" of one file; nothing for what is no application.
std::optional<Application> ReadEntry(const std::string& file) {
  constexpr off_t kLongest = 1 << 20;
  struct stat status;
  if (stat(file.c_str(), &status) != 0 || !S_ISREG(status.st_mode) || status.st_size > kLongest)
    return std::nullopt;
  std::map<std::string, std::string> values;
  std::ifstream lines(file);
  bool inGroup = false;
  for (std::string line; std::getline(lines, line);) {
    const std::string_view text = Trimmed(line);
    if (text.starts_with('[')) inGroup = text == "[Desktop Entry]";
    const std::size_t equals = text.find('=');
    if (!inGroup || text.starts_with('#') || equals == text.npos) continue;
    values.emplace(Trimmed(text.substr(0, equals)), WithoutEscapes(Trimmed(text.substr(equals + 1))));
  }
  if (values["Type"] != "Application" || values["Exec"].empty()) return std::nullopt;
  Application application;
  application.file = file;
  application.name = values["Name"];
  application.command = values["Hidden"] == "true" ? "" : values["Exec"];
  application.icon = values["Icon"];
  application.folder = values["Path"];
  if (values["NoDisplay"] != "true") application.categories = ";" + values["Categories"] + ";";
  application.terminal = values["Terminal"] == "true";
  for (std::string& type : SplitAt(values["MimeType"], ';')) application.types.insert(std::move(type));
  return application;
}

std::shared_ptr<const Applications> LoadApplications() {
  std::map<std::string, std::shared_ptr<const Application>> found;
  for (const std::string& data : DataFolders()) {
    const std::string folder = data + "/applications";
    std::error_code error;
    for (std::filesystem::recursive_directory_iterator each(folder, error), end; !error && each != end;
         each.increment(error)) {
      const std::string file = each->path();
      if (!file.ends_with(".desktop")) continue;
      std::string id = file.substr(folder.size() + 1);
      std::replace(id.begin(), id.end(), '/', '-');
      if (found.count(id)) continue;  // the user's own file hides that of the system
      auto application = ReadEntry(file);
      if (application) application->id = id;
      found[id] = application ? std::make_shared<const Application>(std::move(*application)) : nullptr;
    }
  }
  auto applications = std::make_shared<Applications>();
  for (auto& [id, application] : found) {
    if (application && !application->command.empty()) applications->all.push_back(application);
  }
  return applications;
}

std::shared_ptr<const Applications> AllApplications() {
  Strings folders;
  for (const std::string& folder : DataFolders()) folders.push_back(folder + "/applications");
  return Cached<Applications>(folders, LoadApplications);
}

// The files mimeapps.list, the strongest first.
std::vector<IniFile> PreferenceLists() {
  Strings folders = ConfigFolders();
  for (const std::string& folder : DataFolders()) folders.push_back(folder + "/applications");
  Strings names;
  for (const std::string& desktop : SplitAt(HostEnv("XDG_CURRENT_DESKTOP"), ':')) {
    names.push_back(LowerAscii(desktop) + "-mimeapps.list");
  }
  names.insert(names.end(), {"mimeapps.list", "defaults.list"});
  std::vector<IniFile> lists;
  for (const std::string& folder : folders) {
    for (const std::string& name : names) {
      if (access((folder + "/" + name).c_str(), R_OK) == 0)
        lists.emplace_back(ProgramPath(folder + "/" + name));
    }
  }
  return lists;
}

// The word behind "sh -c" or the like, which a shell runs as its script; end() without one.
Strings::iterator ScriptAmong(Strings& words) {
  const auto shell = std::ranges::find_if(words, [](const std::string& word) {
    constexpr std::string_view kShells[] = {"sh", "ash", "bash", "dash", "ksh", "mksh", "zsh"};
    return std::ranges::count(kShells, word.substr(word.rfind('/') + 1)) > 0;
  });
  if (shell == words.end()) return shell;
  bool takesScript = false;
  for (auto word = shell + 1; word != words.end(); ++word) {
    if (word->starts_with('-'))
      takesScript |= !word->starts_with("--") && word->find('c') != word->npos;
    else if (takesScript || !word[-1].starts_with('-') ||
             !word[-1].ends_with('o'))  // not the value in "-o pipefail"
      return takesScript ? word : words.end();
  }
  return words.end();
}

// Whether the document is the whole word, the value of an option or part of a longer name. Anywhere else it
// may stand in a program's text ("open('%f')"), where a file's name could run commands.
bool HoldsDocumentSafely(std::string_view text) {
  const std::size_t place = text.find(kDocument);
  if (place == text.npos) return true;
  const auto isPlain = [](std::string_view part) {
    return std::ranges::all_of(part, [](unsigned char c) {
      return isalnum(c) || std::string_view("-_./:=").find(c) != std::string_view::npos;
    });
  };
  return isPlain(text.substr(0, place)) && isPlain(text.substr(place + 1));
}

// In sh -c "show %f" a file's name would be run as commands. This puts "$1" in its place and passes the name
// as a parameter. An entry with the document inside quoted text of the script is refused: that text may be a
// script again, as what `eval` takes surely is.
void TakeDocumentOutOfScript(Strings& words) {
  const auto script = ScriptAmong(words);
  if (script == words.end()) return;
  const bool holdsIt = script->find(kDocument) != script->npos, evals = script->find("eval") != script->npos;
  if (evals && !holdsIt) *script += kDocument;  // so that it is refused
  if (evals || !holdsIt) return;
  const std::ptrdiff_t following = words.end() - script - 1;  // the first of them is $0
  const std::string parameter = "${" + std::to_string(std::max<std::ptrdiff_t>(following, 1)) + "}";
  std::string text, quoted;
  char quote = 0;
  bool escaped = false;
  for (const char c : *script) {
    if (c == kDocument)
      text += quote == '"' ? parameter : quote ? "'\"" + parameter + "\"'" : '"' + parameter + '"';
    else
      text += c;
    if (!escaped && (quote ? c == quote : c == '"' || c == '\'')) {
      if (!HoldsDocumentSafely(std::exchange(quoted, {}))) return;
      quote = quote ? 0 : c;
    } else if (quote) {
      quoted += c;
    }
    escaped = !escaped && c == '\\' && quote != '\'';
  }
  *script = text;
  if (following == 0) words.push_back("sh");
  words.emplace_back(1, kDocument);
}

// The words of a command: blanks separate, quotes hold together, %-codes stand for the document and
// for facts of the application.
Strings WordsOf(const Application& application) {
  Strings words;
  std::string word;
  char quote = 0;
  bool any = false, document = false;
  const std::string& text = application.command;
  const auto finish = [&] {
    if (any) words.push_back(word);
    word.clear();
    any = false;
  };
  for (std::size_t i = 0; i < text.size(); ++i) {
    const char c = text[i], next = i + 1 < text.size() ? text[i + 1] : '\0';
    if (quote ? c == quote : c == '"' || c == '\'') {
      quote = quote ? 0 : c;
      any = true;
    } else if (quote == '"' && c == '\\' && next) {
      word += next;
      ++i;
    } else if (!quote && (c == ' ' || c == '\t')) {
      finish();
    } else if (c != '%' || !next) {
      word += c;
      any = true;
    } else {
      ++i;
      if (std::string_view("fFuU").find(next) != std::string_view::npos)
        word += kDocument, any = document = true;
      if (next == '%') word += '%', any = true;
      if (next == 'c') word += application.name, any = true;
      if (next == 'k') word += application.file, any = true;
      if (next == 'i' && !application.icon.empty()) {
        words.insert(words.end(), {"--icon", application.icon});
      }
    }
  }
  finish();
  TakeDocumentOutOfScript(words);
  if (!document) words.push_back(std::string(1, kDocument));
  return words;
}

// Desktop entries must not have field codes inside quoted arguments. One that has is passed over.
bool IsInstalled(const Application& application) {
  const Strings words = WordsOf(application);
  if (!std::ranges::all_of(words, HoldsDocumentSafely)) return false;
  if (words.size() < 2 && words[0][0] == kDocument) return false;
  return words[0].starts_with('/') ? access(words[0].c_str(), X_OK) == 0 : !FindProgram(words[0]).empty();
}

const Application* Preferred(const Applications& applications, const std::string& type) {
  const std::vector<IniFile> lists = PreferenceLists();
  for (const char* section : {"Default Applications", "Added Associations"}) {
    for (const IniFile& list : lists) {
      for (const std::string& id : SplitAt(list.Get(section, type), ';')) {
        const Application* application = applications.Find(id);
        if (application && IsInstalled(*application)) return application;
      }
    }
  }
  const auto types = Types();
  for (const auto& application : applications.all) {
    const bool opens = std::any_of(application->types.begin(), application->types.end(),
                                   [&](const std::string& each) { return types->Canonical(each) == type; });
    const bool removed = std::any_of(lists.begin(), lists.end(), [&](const IniFile& list) {
      const Strings ids = SplitAt(list.Get("Removed Associations", type), ';');
      return std::find(ids.begin(), ids.end(), application->id) != ids.end();
    });
    if (opens && !removed && IsInstalled(*application)) return application.get();
  }
  return nullptr;
}

std::shared_ptr<const Application> ApplicationOf(const std::string& type) {
  const auto applications = AllApplications();
  for (const std::string& each : WithParents(type)) {
    if (const Application* found = Preferred(*applications, each)) return {applications, found};
  }
  return nullptr;
}

std::string ProgramOf(const std::string& word) {
  return word.starts_with('/') ? ProgramPath(word) : word;
}

// `document` is null for an application on its own: words that only hold the document go.
std::optional<Command> CommandOf(const Application& application, const Argument* document) {
  Command command;
  Strings words = WordsOf(application);
  if (application.terminal) {
    command = TerminalCommand();
  } else {
    command.program = ProgramOf(words[0]);
    words.erase(words.begin());
  }
  if (application.folder.starts_with('/')) command.folder = ProgramPath(application.folder);
  for (const std::string& word : words) {
    const std::size_t place = word.find(kDocument);
    if (place == word.npos) {
      command.arguments.push_back(Argument().Text(word));
    } else if (document) {
      command.arguments.push_back(
          Argument().Text(word.substr(0, place)).Add(*document).Text(word.substr(place + 1)));
    }
  }
  return command;
}

// As users read and change it: "c:\usr\bin\program" "%1"
std::string TextOf(const Application& application) {
  std::string text;
  for (std::string word : WordsOf(application)) {
    if (text.empty()) word = ProgramOf(word);
    const std::size_t place = word.find(kDocument);
    if (place != word.npos) word.replace(place, 1, "%1");
    const bool quotes = place != word.npos || word.find(' ') != word.npos;
    text += (text.empty() ? "" : " ") + (quotes ? '"' + word + '"' : word);
  }
  return text;
}

// --- The same as keys

// "plain text document", from the description of the type. Not translated, as all texts of the program.
std::string DescriptionOf(const std::string& type) {
  constexpr std::string_view kOpen = "<comment>";
  for (const std::string& folder : DataFolders()) {
    std::ifstream file(folder + "/mime/" + type + ".xml");
    for (std::string line; std::getline(file, line);) {
      const std::size_t start = line.find(kOpen);
      if (start == line.npos) continue;
      const std::size_t end = line.find('<', start + kOpen.size());
      return line.substr(start + kOpen.size(), end - start - kOpen.size());
    }
  }
  return {};
}

bool IsType(std::string_view key) {
  return key.find('/') != key.npos && key.find("..") == key.npos && key.find('\\') == key.npos;
}

class DesktopKeys : public KeyStore {
 public:
  std::optional<std::string> Get(std::string_view key, std::string_view name) const override {
    if (!name.empty()) return std::nullopt;
    std::string value;
    if (key.starts_with('.')) {
      value = MimeTypeOfName("a" + std::string(key));
    } else if (IsType(key)) {
      value = DescriptionOf(std::string(key));
    } else if (const std::string_view type = key.substr(0, key.find('\\')); IsType(type)) {
      const std::string_view below = key.substr(type.size());
      if (!SameNoCase(below, kOpenCommand)) return std::nullopt;
      if (const auto application = ApplicationOf(std::string(type))) value = TextOf(*application);
    }
    return value.empty() ? std::nullopt : std::optional(value);
  }

  Strings SubKeys(std::string_view key) const override {
    if (key.empty()) return TopKeys();
    const std::string_view type = key.substr(0, key.find('\\'));
    const std::string_view below = key.substr(type.size());
    if (!IsType(type) || below.size() >= kOpenCommand.size()) return {};
    if (!SameNoCase(below, kOpenCommand.substr(0, below.size())) || kOpenCommand[below.size()] != '\\')
      return {};
    if (!ApplicationOf(std::string(type))) return {};
    const std::string_view rest = kOpenCommand.substr(below.size() + 1);
    return {std::string(rest.substr(0, rest.find('\\')))};
  }

  Strings Names(std::string_view key) const override { return Get(key, {}) ? Strings{""} : Strings{}; }
  IoError Set(std::string_view, std::string_view, std::string_view) override { return io::kDenied; }
  IoError DeleteTree(std::string_view) override { return io::kDenied; }

 private:
  static constexpr std::string_view kOpenCommand = "\\shell\\open\\command";

  static Strings TopKeys() {
    const auto types = Types();
    Strings keys = types->extensions;
    std::set<std::string> seen;
    for (const std::string& extension : types->extensions) {
      for (const Pattern& pattern : types->endings.at(extension)) {
        if (seen.insert(pattern.type).second) keys.push_back(pattern.type);
      }
    }
    return keys;
  }
};

}  // namespace

std::string MimeTypeOfName(std::string_view name) {
  const auto types = Types();
  const std::string exact(name), lower = LowerAscii(name);
  const Pattern* best = nullptr;
  const auto consider = [&](const Pattern& pattern, std::string_view ending) {
    const bool fits = !pattern.exactCase || exact.ends_with(ending);
    if (fits && pattern.IsBetterThan(best)) best = &pattern;
  };
  if (const auto same = types->names.find(lower); same != types->names.end()) {
    for (const Pattern& pattern : same->second) consider(pattern, pattern.text);
  }
  for (std::size_t dot = lower.find('.'); dot != lower.npos; dot = lower.find('.', dot + 1)) {
    const auto same = types->endings.find(lower.substr(dot));
    if (same == types->endings.end()) continue;
    for (const Pattern& pattern : same->second) consider(pattern, std::string_view(pattern.text).substr(1));
  }
  for (const Pattern& pattern : types->wildcards) {
    const std::string& tested = pattern.exactCase ? exact : lower;
    if (fnmatch(pattern.text.c_str(), tested.c_str(), 0) == 0) consider(pattern, {});
  }
  return best ? best->type : std::string();
}

bool HasProgramEnding(std::string_view name) {
  constexpr std::string_view kEndings[] = {"sh",  "bash", "zsh", "ksh", "csh",      "fish",  "py",
                                           "pyw", "pl",   "rb",  "php", "lua",      "tcl",   "awk",
                                           "js",  "run",  "bin", "out", "appimage", "x86_64"};
  const std::size_t dot = name.rfind('.');
  return dot != name.npos &&
         std::ranges::any_of(kEndings, [&](auto each) { return SameNoCase(name.substr(dot + 1), each); });
}

bool MayNameProgram(std::string_view name) {
  if (HasProgramEnding(name)) return true;
  const std::string type = MimeTypeOfName(name);
  // "tclsh8.6" ends like a manual page, and so does "photo.jpg.1".
  if (type.empty() || type == kManualPage) {
    const std::size_t versionEnd = name.find_last_not_of("0123456789") + 1;
    if (versionEnd > 0 && versionEnd < name.size() && name[versionEnd - 1] == '.')
      return MayNameProgram(name.substr(0, versionEnd - 1));
    for (std::size_t at = 0; at < name.size();)
      if (LooksLikeDot(NextCharacter(name, at))) return false;
    return true;
  }
  const auto kinds = WithParents(type);
  const auto isA = [&](const char* kind) { return std::ranges::count(kinds, kind) > 0; };
  // In shared-mime-info JSON is a subclass of JavaScript, but nobody runs it.
  return isA("application/x-executable") && !isA("application/json");
}

std::string MimeTypeOfFile(const std::string& host) {
  struct stat status {};
  if (stat(host.c_str(), &status) == 0 && S_ISDIR(status.st_mode)) return kFolderType;
  std::string type = MimeTypeOfName(std::string_view(host).substr(host.rfind('/') + 1));
  if ((!type.empty() && type != kManualPage) || !S_ISREG(status.st_mode)) return type;
  std::string start(4096, '\0');
  std::ifstream file(host, std::ios::binary);
  file.read(start.data(), static_cast<std::streamsize>(start.size()));
  start.resize(static_cast<std::size_t>(file.gcount()));
  if (start.find('\0') != start.npos) return "application/octet-stream";
  return type.empty() ? "text/plain" : type;
}

std::optional<Command> ApplicationFor(std::string_view type, const Argument& document) {
  const auto application = ApplicationOf(std::string(type));
  return application ? CommandOf(*application, &document) : std::nullopt;
}

std::vector<OpensWith> ApplicationsFor(std::string_view type, const Argument& document) {
  const std::set<std::string> foldersAlone{kFolderType};
  std::vector<OpensWith> found;
  const auto applications = AllApplications();  // others may replace the table meanwhile
  for (const auto& application : applications->all) {
    const std::string& text = application->command;
    const bool takesDocuments = text.find("%f") != text.npos || text.find("%F") != text.npos ||
                                text.find("%u") != text.npos || text.find("%U") != text.npos;
    if (!takesDocuments || !IsInstalled(*application)) continue;
    if (type != kFolderType && application->types == foldersAlone) continue;
    if (auto command = CommandOf(*application, &document))
      found.push_back({application->name, std::move(*command)});
  }
  std::sort(found.begin(), found.end(), [](const auto& a, const auto& b) { return a.name < b.name; });
  return found;
}

Pairs ApplicationsOfCategory(const std::string& category) {
  Pairs found;
  const auto applications = AllApplications();
  for (const auto& each : applications->all)
    if (each->categories.find(";" + category + ";") != std::string::npos && !each->name.empty() &&
        IsInstalled(*each))
      found.emplace_back(each->name, each->file);
  return found;
}

std::optional<Command> CommandOfEntry(const std::string& host) {
  const std::optional<Application> application = ReadEntry(host);
  if (!application || application->command.empty()) return std::nullopt;
  return CommandOf(*application, nullptr);
}

bool IsInApplications(const std::string& host) {
  const Strings folders = DataFolders();
  return std::any_of(folders.begin(), folders.end(),
                     [&](const std::string& folder) { return host.starts_with(folder + "/applications/"); });
}

KeyStore& DesktopFileTypes() {
  static auto& keys = *new DesktopKeys;
  return keys;
}
