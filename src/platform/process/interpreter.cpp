// Command lines as users type them: RunInterpreter of platform/process/programs.h.
#include <algorithm>

#include "platform/ascii.h"
#include "platform/desktop/terminal.h"
#include "platform/host_path.h"
#include "platform/paths.h"
#include "platform/process/environment.h"

namespace {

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
  if (!keepOpen) {
    return Start({.program = shell,
                  .arguments = {Argument().Text("-c"), Argument().Text(script)},
                  .folder = std::string(folder),
                  .keepsLastLines = true},
                 keep);
  }
  Command command = TerminalCommand();
  command.folder = folder;
  script += "\nexec \"${SHELL:-/bin/sh}\"";
  for (Argument argument : {Argument().Path(shell), Argument().Text("-c"), Argument().Text(script)}) {
    command.arguments.push_back(std::move(argument));
  }
  return Start(command, keep);
}
