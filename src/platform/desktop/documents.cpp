// Which program opens what, and the programs of the desktop: terminal, interpreter, sounds, addresses.
#include <unistd.h>

#include <algorithm>

#include "platform/ascii.h"
#include "platform/desktop/file_types.h"
#include "platform/host_path.h"
#include "platform/paths.h"
#include "platform/process/environment.h"
#include "platform/process/programs.h"

namespace {

bool IsPrintable(const std::string& type) {
  return type.starts_with("text/") || type.starts_with("image/") || type == "application/pdf" ||
         type == "application/postscript";
}

std::vector<std::string> WordsOf(std::string_view text) {
  std::vector<std::string> words;
  bool quoted = false, inWord = false;
  for (const char c : text) {
    if (c == ' ' && !quoted) {
      inWord = false;
      continue;
    }
    if (!inWord) words.emplace_back();
    inWord = true;
    if (c == '"') {
      quoted = !quoted;
    } else {
      words.back() += c;
    }
  }
  return words;
}

std::string_view NameIn(std::string_view host) {
  return host.substr(host.rfind('/') + 1);
}

struct Terminal {
  const char* name;
  std::vector<const char*> options;  // those before the program to run; it must not end before that program
};
const Terminal kTerminals[] = {
    {"gnome-terminal", {"--wait", "--"}},
    {"mate-terminal", {"--disable-factory", "-x"}},
    {"xfce4-terminal", {"--disable-server", "-x"}},
    {"konsole", {"-e"}},
    {"alacritty", {"-e"}},
    {"kitty", {}},
    {"foot", {}},
    {"xterm", {"-e"}},
};

std::string FindTerminal() {
  const std::string own = HostEnv("TERMINAL");
  for (const std::string& name : {own, std::string("x-terminal-emulator")}) {
    const std::string program = name.starts_with('/') ? ProgramPath(name) : FindProgram(name);
    if (!program.empty()) return program;
  }
  for (const Terminal& terminal : kTerminals) {
    if (const std::string program = FindProgram(terminal.name); !program.empty()) return program;
  }
  return {};
}

// A shell word in single quotes, in which no character has a meaning.
std::string Quoted(std::string_view text) {
  std::string quoted = "'";
  for (const char c : text) quoted += c == '\'' ? std::string("'\\''") : std::string(1, c);
  return quoted + "'";
}

bool HasRoot(std::string_view word) {
  const bool drive = HasDrive(word) && word.substr(2).starts_with('\\');  // a bare "h:" may be a host
  return drive || (word.starts_with("\\\\") && word.size() > 2 && word[2] != '\\');
}

// Whether "\" separates names in this unquoted word: only when a name follows it. Before anything else it is
// the shell's escape character.
bool HasNames(std::string_view word) {
  for (std::size_t i = word.find('\\'); i != word.npos; i = word.find('\\', i + 1)) {
    if (i > 0 && i + 1 < word.size() &&
        (isalnum(static_cast<unsigned char>(word[i + 1])) || word[i + 1] == '_')) {
      return true;
    }
  }
  return false;
}

bool HasMappedCharacters(std::string_view text) {
  return WithHostNames(text) != text;
}

std::string PathForShell(std::string_view path) {
  if (path.starts_with('/') && path.find('\\') == path.npos) return WithHostNames(path);
  const std::string host = HasRoot(path) ? HostPath(path) : Argument().Path(path).ForHost();
  return host.empty() ? std::string(path) : host;
}

// The host path of a typed word, quoted but for the wildcards that were typed: the names in it may hold "*"
// and "?" themselves.
std::string PathWord(std::string word) {
  constexpr char kStar = '\1', kOne = '\2';
  std::replace(word.begin(), word.end(), '*', kStar);
  std::replace(word.begin(), word.end(), '?', kOne);
  std::string host = PathForShell(word), result, plain;
  if (host.size() == 2 && host[0] == '/') host.insert(0, "/.");  // "/x" alone would be a switch
  const auto flush = [&] {
    if (!plain.empty()) result += Quoted(plain);
    plain.clear();
  };
  for (const char c : host) {
    if (c != kStar && c != kOne) {
      plain += c;
      continue;
    }
    flush();
    result += c == kStar ? '*' : '?';
  }
  flush();
  return result;
}

// The commands of the old interpreter that users type, as functions of the shell. Switches ("/q") are
// skipped. Where the old command would ask the user, the function refuses.
constexpr char kBuiltIns[] = R"(
zv_each() { zv_do=$1; shift; zv_rc=0
  for zv_f; do case $zv_f in /[a-zA-Z]) ;; *) $zv_do "$zv_f" || zv_rc=$?;; esac; done; return $zv_rc; }
type() { zv_each 'cat --' "$@"; }
del() { zv_each zv_del "$@"; }
zv_del() { case $(stat -c %A -- "$1") in "") return 1;; l*|*w*) rm -- "$1";;
  *) echo "$1 is write-protected" >&2; return 1;; esac; }
dir() { if [ $# = 0 ]; then ls -la; else zv_each 'ls -la --' "$@"; fi; }
copy() { zv_rc=0; for zv_to; do :; done; if [ $# -lt 2 ]; then echo "copy: where to?" >&2; return 1; fi
  while [ $# -gt 1 ]; do
    if [ -d "$zv_to" ]; then zv_f=$zv_to/$(basename -- "$1"); else zv_f=$zv_to; fi
    if [ -e "$zv_f" ]; then echo "$zv_f exists" >&2; zv_rc=1; else cp -p -- "$1" "$zv_f" || zv_rc=$?; fi
    shift; done; return $zv_rc; }
ren() { case $2 in */*) zv_to=$2;; *) zv_to=$(dirname -- "$1")/$2;; esac
  if [ -e "$zv_to" ]; then echo "$zv_to exists" >&2; return 1; fi; mv -- "$1" "$zv_to"; }
)";

}  // namespace

Command CommandFromText(std::string_view text, std::string_view path) {
  Command command;
  bool placed = path.empty();
  for (const std::string& word : WordsOf(text)) {
    if (command.program.empty()) {
      command.program = TypedPath(word);
      continue;
    }
    Argument argument;
    std::string_view rest = word;
    for (std::size_t at; (at = rest.find("%1")) != rest.npos; rest.remove_prefix(at + 2)) {
      argument.Text(rest.substr(0, at));
      if (!path.empty()) argument.Path(path);
      placed = true;
    }
    command.arguments.push_back(argument.Text(rest));
  }
  if (!placed) command.arguments.push_back(Argument().Path(path));
  return command;
}

std::optional<Command> ProgramFor(std::string_view path, std::string_view verb) {
  const std::string target = RealPath(HostPath(path));
  if (target.empty()) return std::nullopt;
  // The link's own name counts first: a link "photo.jpg" never starts the program that it leads to.
  const std::string link = HostPath(path);
  const std::string host = MimeTypeAsSeen(NameIn(link)).empty() ? target : link;
  const std::string full = FullPath(path);
  const Argument document = Argument().Path(full);
  std::string type = MimeTypeOfFile(host);
  if (host.ends_with(".desktop")) {
    const bool isProgram = access(target.c_str(), X_OK) == 0 || IsInApplications(target);
    if (isProgram && verb == "open") return CommandOfEntry(target);
    type = "text/plain";
  }

  const std::size_t dot = host.find('.', host.rfind('/') + 2);
  const std::string extension = dot == host.npos ? "." : host.substr(host.rfind('.'));
  const std::string ownType = UserFileTypes().Get(extension).value_or("");
  if (!ownType.empty()) type = ownType;
  if (verb == "open" && DesktopFileTypes().Get(extension) && !FileTypes().Get(extension))
    return std::nullopt;  // the user has taken the association away
  const std::string command = "\\shell\\" + std::string(verb) + "\\command";
  for (const std::string& key : {type, extension}) {
    const std::string own = UserFileTypes().Get(key + command).value_or("");
    if (!own.empty()) return CommandFromText(own, full);
  }
  if (verb == "print" && IsPrintable(type) && !FindProgram("lp").empty())
    return Command{"lp", {document}, {}};
  if (verb != "open" || !FileTypes().Get(type + command))
    return std::nullopt;  // none, or the user deleted it
  return ApplicationFor(type, document);
}

bool OpensAsProgram(std::string_view path) {
  return MayNameProgram(NameIn(HostPath(path))) && IsProgram(path);
}

std::vector<OpensWith> ProgramsToOpen(std::string_view path) {
  return ApplicationsFor(MimeTypeOfFile(HostPath(path)), Argument().Path(FullPath(path)));
}

std::optional<Command> TerminalCommand() {
  Command command{FindTerminal(), {}, {}};
  if (command.program.empty()) return std::nullopt;
  // x-terminal-emulator (Debian's alternatives) is a link to the real terminal, or to a wrapper of it.
  std::string real = RealPath(HostPath(command.program));
  real.erase(0, real.rfind('/') + 1);
  if (real.ends_with(".wrapper")) real.resize(real.size() - 8);
  const auto known = std::find_if(std::begin(kTerminals), std::end(kTerminals),
                                  [&](const Terminal& each) { return real == each.name; });
  if (known == std::end(kTerminals)) {
    command.arguments.push_back(Argument().Text("-e"));
    return command;
  }
  if (const std::string program = FindProgram(known->name); !program.empty()) command.program = program;
  for (const char* option : known->options) command.arguments.push_back(Argument().Text(option));
  return command;
}

IoError OpenTerminal(std::string_view folder) {
  const std::string program = FindTerminal();
  return program.empty() ? io::kNotFound : Start({program, {}, std::string(folder)});
}

std::string LineForShell(std::string_view line) {
  constexpr std::string_view kEnds = " \t;&|<>()\"'";
  std::string result;
  while (!line.empty()) {
    if (line[0] == '"' || line[0] == '\'') {
      const std::size_t close = std::min(line.find(line[0], 1), line.size());
      const std::string_view text = line.substr(1, close - 1);
      result += Quoted(HasRoot(text) || HasMappedCharacters(text) ? PathForShell(text) : std::string(text));
      line.remove_prefix(std::min(close + 1, line.size()));
    } else if (kEnds.find(line[0]) != kEnds.npos) {
      result += line[0];
      line.remove_prefix(1);
    } else {
      const std::string_view word = line.substr(0, line.find_first_of(kEnds));
      const bool isPath = HasRoot(word) || HasNames(word) || HasMappedCharacters(word);
      result += isPath ? PathWord(std::string(word)) : std::string(word);
      line.remove_prefix(word.size());
    }
  }
  return result;
}

IoError RunInterpreter(std::string_view line, std::string_view folder, bool keepOpen, Process* keep) {
  const std::string own = GetEnv("ComSpec");
  const std::string shell = own.empty() ? ProgramPath("/bin/sh") : own;
  std::string script = (own.empty() ? kBuiltIns : "") + LineForShell(line);
  const std::optional<Command> terminal = keepOpen ? TerminalCommand() : std::nullopt;
  if (!terminal) {
    return Start({.program = shell,
                  .arguments = {Argument().Text("-c"), Argument().Text(script)},
                  .folder = std::string(folder),
                  .keepsLastLine = true},
                 keep);
  }
  Command command = *terminal;
  command.folder = folder;
  script += "\nexec \"${SHELL:-/bin/sh}\"";
  for (Argument argument : {Argument().Path(shell), Argument().Text("-c"), Argument().Text(script)}) {
    command.arguments.push_back(std::move(argument));
  }
  return Start(command, keep);
}

IoError PlaySoundFile(std::string_view path) {
  for (const char* player : {"pw-play", "paplay", "aplay"}) {
    if (!FindProgram(player).empty()) return Start({player, {Argument().Path(path)}, {}});
  }
  return io::kNotSupported;
}

IoError OpenUrl(std::string_view url) {
  const std::string scheme = LowerAscii(url.substr(0, url.find(':')));
  const bool known = scheme == "http" || scheme == "https" || scheme == "ftp" || scheme == "mailto";
  const bool clean =
      std::none_of(url.begin(), url.end(), [](char c) { return static_cast<unsigned char>(c) <= ' '; });
  if (!known || !clean || url.size() <= scheme.size() + 1) return io::kDenied;
  const Argument address = Argument().Text(url);
  if (const auto command = ApplicationFor("x-scheme-handler/" + scheme, address)) return Start(*command);
  return FindProgram("xdg-open").empty() ? io::kNoProgram : Start({"xdg-open", {address}, {}});
}
