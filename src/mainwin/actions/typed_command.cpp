#include "mainwin/actions/typed_command.h"

#include <algorithm>
#include <memory>
#include <optional>

#include "commands/commands.h"
#include "fileops/job/typed_names.h"
#include "foundation/text/path_text.h"
#include "foundation/text/program_variables.h"
#include "foundation/text/short_text.h"
#include "mainwin/actions/command_words.h"
#include "panels/model/shell_place.h"
#include "platform/ascii.h"
#include "platform/paths.h"
#include "platform/process/environment.h"
#include "platform/unicode.h"

namespace {

constexpr std::string_view kForInterpreter = "<>|;&$`()";
constexpr std::string_view kNeedsQuotes = " \t'`$&|;<>()*?[]{}~#!%=";

// Names that the program puts into the line stand in single quotes when they hold "%": they mean themselves.
std::string WithVariables(std::string_view line) {
  std::string result, plain;
  while (!line.empty()) {
    const std::size_t quoted = line[0] == '\'' ? QuotedLength(line) : 0;
    if (quoted > 0) {
      result += ExpandPercentVars(plain);
      result += line.substr(0, quoted);
      plain.clear();
    } else {
      plain += line[0];
    }
    line.remove_prefix(std::max<std::size_t>(quoted, 1));
  }
  return result + ExpandPercentVars(plain);
}

bool HoldsOutsideQuotes(std::string_view line, std::string_view characters) {
  while (!line.empty()) {
    const std::size_t quoted = QuotedLength(line);
    if (quoted == 0 && characters.find(line[0]) != characters.npos) return true;
    line.remove_prefix(std::max<std::size_t>(quoted, 1));
  }
  return false;
}

// "0:" or "0:/pub". Without the slash it may be a name, such as "9:30".
bool NamesConnection(std::string_view text) {
  return IsFtpConnectionPath(text) && (text.size() == 2 || text[2] == '/');
}

bool IsServerAddress(std::string_view text) {
  return StartsWithNoCase(text, "ftp://") || StartsWithNoCase(text, "port://");
}

// On a server a plain "/pub" is a folder there.
bool LeavesServer(std::string_view argument) {
  return (argument.starts_with('"') && HasDrive(argument.substr(1))) || IsUncPath(Unquoted(argument));
}

bool LeavesPlugin(std::string_view argument) {
  const std::string text = Unquoted(argument);
  return NamesConnection(text) || IsAbsolutePath(TypedPath(text));
}

constexpr std::string_view kVariableCharacters =
    "ABCDEFGHIJKLMNOPQRSTUVWXYZabcdefghijklmnopqrstuvwxyz_0123456789";

// "LANG=C", as the first word of a line.
bool SetsVariable(std::string_view word) {
  const std::size_t end = word.find_first_not_of(kVariableCharacters);
  return end != 0 && end != word.npos && word[end] == '=';
}

// $NAME and ${NAME}. One that is not set stays: it may be part of a name.
std::string WithShellVariables(std::string_view text) {
  std::string result;
  for (std::size_t dollar; (dollar = text.find('$')) != text.npos;) {
    const bool braces = text.substr(dollar).starts_with("${");
    const std::string_view rest = text.substr(dollar + 1 + braces);
    const std::string_view name = rest.substr(0, rest.find_first_not_of(kVariableCharacters));
    const bool complete = !name.empty() && (!braces || rest.substr(name.size()).starts_with('}'));
    const std::string value = complete ? GetEnv(name) : "";
    result += text.substr(0, value.empty() ? dollar + 1 : dollar);
    result += value;
    text = value.empty() ? text.substr(dollar + 1) : rest.substr(name.size() + braces);
  }
  return result.append(text);
}

// The name of the entry that the panel shows with this text.
std::optional<std::string> ShownEntry(std::string_view text, const PanelState& panel) {
  if (panel.view == PanelView::Tree) return std::nullopt;
  for (const FileItemPtr& item : panel.List())
    if (item->IsDir() && (item->Name == text || DisplayName(item->Name) == text)) return item->Name;
  return std::nullopt;
}

// What cd, md and rd are given. An entry of the panel goes before all that its name could mean besides.
std::string FolderArgument(std::string_view argument, const PanelState& panel) {
  std::string text = Unquoted(argument);
  if (const auto name = ShownEntry(text, panel)) return name->starts_with('~') ? ".\\" + *name : *name;
  if (text.starts_with("\\\\\\") || text.find(":/") != text.npos || NamesConnection(text)) return text;
  if (!argument.starts_with('\'') && !HasDrive(text)) text = WithShellVariables(text);
  if (HasDrive(text)) return text.substr(0, 2) + SpellTypedNames(text.substr(2));
  return SpellTypedNames(text);
}

bool WorksOnFiles(std::string_view command) {
  return command == "copy" || command == "ren" || command == "del";
}

bool IsForBrowser(std::string_view line) {
  const auto begins = [&](std::string_view scheme) { return StartsWithNoCase(line, scheme); };
  return (begins("http://") || begins("https://") || begins("mailto:")) && line.find(' ') == line.npos;
}

TypedCommand ReadLocalCommand(std::string_view line, const PanelState& panel) {
  if (line == "\\\\" || line == "\\\\\\") return {.what = TypedDo::RunCommand, .number = cm_OpenNetwork};
  const auto [word, rest] = SplitLine(line);
  const std::string name = Lower(word);
  if (HasDrive(name) && name.size() == 2 && rest.empty()) return {.what = TypedDo::ToDrive, .text = name};
  if (name == "cd" || name == "md" || name == "rd") {
    if (rest.empty() && name != "cd") return {.what = TypedDo::Beep};
    if (const std::string place = Unquoted(rest); name == "cd" && place.starts_with(shell_folder::kDesktop))
      return {.what = TypedDo::ToPlace, .text = place};
    const TypedDo what = name == "cd"   ? TypedDo::ToPlace
                         : name == "md" ? TypedDo::MakeFolder
                                        : TypedDo::RemoveFolder;
    return {.what = what, .text = FolderArgument(rest.empty() ? "~" : rest, panel)};
  }
  const bool forInterpreter = HoldsOutsideQuotes(line, kForInterpreter);
  if (WorksOnFiles(name) && !forInterpreter)
    return {.what = TypedDo::WorkOnFiles, .text = name, .arguments = std::string(rest)};
  if (IsInterpreterWord(word) || SetsVariable(word) || forInterpreter)
    return {.what = TypedDo::Interpreter, .text = std::string(line)};
  return {.what = TypedDo::Program, .text = Unquoted(word), .arguments = std::string(rest)};
}

}  // namespace

TypedCommand ReadTypedCommand(std::string_view text, const PanelState& panel, const PanelState& other,
                              LineFrom from) {
  std::string typed(Trimmed(text));
  if (IsForBrowser(typed)) return {.what = TypedDo::OpenAddress, .text = std::move(typed)};
  if (IsServerAddress(typed) || NamesConnection(typed)) typed.insert(0, "cd ");
  std::string line = WithVariables(typed);
  if (line.empty()) return {};
  const PlaceKind kind = panel.location.Kind();
  const std::string_view argument =
      StartsWithNoCase(line, "cd ") ? Trimmed(std::string_view(line).substr(3)) : "";
  if (IsServerAddress(argument))
    return {.what = TypedDo::ToServer, .text = std::string(Trimmed(std::string_view(typed).substr(3)))};
  if (kind == PlaceKind::Connection && !LeavesServer(argument)) {
    const bool slot = IsFtpConnectionPath(argument);
    if (slot && (argument[0] != panel.location.path[0] || argument.size() == 2))
      return {.what = TypedDo::ToPlace, .text = std::string(argument)};
    return {.what = TypedDo::ToConnection,
            .text = slot ? "cd " + std::string(argument.substr(2)) : std::move(typed)};
  }
  if (other.location.Kind() == PlaceKind::Connection && StartsWithNoCase(line, "put "))
    return {.what = TypedDo::ToOtherConnection, .text = std::move(line)};
  if (kind == PlaceKind::Plugin && from == LineFrom::User && !LeavesPlugin(argument))
    return {.what = TypedDo::ToPlugin, .text = std::move(typed)};
  const bool joined = line.size() > 2 && (line[2] == '\\' || line[2] == '.') &&
                      (StartsWithNoCase(line, "cd") || StartsWithNoCase(line, "md"));
  if (joined) line.insert(2, " ");
  return ReadLocalCommand(line, panel);
}

std::string WordForCommandLine(std::string_view name) {
  std::string word(name);
  if (word.starts_with('-')) word.insert(0, "./");  // no switch
  if (word.find_first_of(kNeedsQuotes) == word.npos) return word;
  if (!IsAbsolutePath(word)) word = ReplaceChar(word, '\\', "/");  // within quotes it would stand for itself
  const bool meansItself = word.find('%') != word.npos && word.find('\'') == word.npos;
  return meansItself ? "'" + word + "'" : AddQuotes(word);
}
