#include "foundation/files/launch.h"

#include <algorithm>

#include "foundation/files/look_up.h"
#include "foundation/settings.h"
#include "foundation/text/path_text.h"
#include "foundation/text/program_variables.h"
#include "foundation/text_ids.h"
#include "foundation/texts.h"
#include "platform/desktop/terminal.h"
#include "platform/files/file.h"
#include "platform/files/links.h"
#include "platform/paths.h"
#include "platform/process/environment.h"
#include "platform/registry.h"

namespace {

// The path of the command's program; a relative one counts from the folder in which it starts.
std::string DocumentPath(const Command& command) {
  if (IsAbsolutePath(command.program)) return command.program;
  return AddBackslash(command.folder.empty() ? CurrentDir() : command.folder) + command.program;
}

// A command line with "%1" for the document, as users store them.
std::string StoredCommand(const Command& command, std::string_view document) {
  std::string text = '"' + command.program + '"';
  for (const Argument& argument : command.arguments)
    text += argument == Argument().Path(document) ? " \"%1\"" : ' ' + argument.ForHost();
  return text;
}
}  // namespace

IoError RunProgram(const Command& command, Process* keep) {
  IoError error = Start(command, keep);
  if (!error || IsBareName(command.program)) return error;
  std::string document = DocumentPath(command);
  if (GetPathKind(document) != PathKind::File || IsProgram(document)) return error;
  std::optional<Command> opener = ProgramFor(document);
  if (!opener) return io::kNoProgram;
  opener->arguments.insert(opener->arguments.end(), command.arguments.begin(), command.arguments.end());
  opener->folder = command.folder;
  return Start(*opener, keep);
}

IoError ShellExecuteFile(std::string_view file, std::string_view verb, std::string_view folder,
                         const std::vector<Argument>& arguments, Process* keep) {
  Command itself{std::string(file), arguments, std::string(folder)};
  if (verb.empty()) return RunProgram(itself, keep);
  std::string path = DocumentPath(itself);
  Entry entry;
  if (IoError error = Stat(path, entry)) return error;
  if (verb == "open" && OpensAsProgram(path)) {
    itself.program = path;
    return Start(itself, keep);
  }
  if (File().Open(path, Access::Read) == io::kNotFound) return io::kNotFound;  // a link that leads nowhere
  std::optional<Command> opener = ProgramFor(path, verb);
  if (!opener) return io::kNoProgram;
  if (!folder.empty()) opener->folder = folder;
  return Start(*opener, keep);
}

bool IsRunByOthers(std::string_view path) {
  constexpr std::string_view kExtensions[] = {"desktop", "exe", "com", "bat", "cmd", "pif", "scr",
                                              "cpl",     "msi", "msp", "lnk", "vbs", "jar"};
  const std::string target = BehindLinks(path);
  return std::ranges::any_of(kExtensions, [&](std::string_view extension) {
    return HasExt(path, extension) || HasExt(target, extension);
  });
}

Command ParseStoredCommand(std::string_view stored, std::string_view path) {
  return CommandFromText(ExpandPercentVars(stored), path);
}

IoError RunStoredCommand(std::string_view stored, std::string_view path, Process* keep) {
  return RunProgram(ParseStoredCommand(stored, path), keep);
}

// WIN.INI writes "notepad.exe ^.txt": "^" with the extension stands for the path.
std::string StoredCommandFor(std::string_view extension) {
  std::string command = IniFile("WIN.INI").Get("Extensions", extension);
  const std::size_t mark = command.find('^');
  if (mark != command.npos) command.resize(command.find_last_not_of(' ', mark == 0 ? 0 : mark - 1) + 1);
  return command;
}

std::string EditorCommand() {
  std::string editor = CurrentSettings()->editor;
  if (editor != Settings().editor || !FindProgram(editor).empty()) return editor;
  for (const char* variable : {"VISUAL", "EDITOR"}) {  // mostly programs for a terminal
    const std::string own = GetEnv(variable);
    if (own.empty()) continue;
    const std::string host = HostEnv(variable);  // the terminal gets it as plain text
    return StoredCommand(TerminalCommand(), {}) + ' ' + (host.empty() ? own : host);
  }
  constexpr char kDocument[] = "c:\\document.txt";
  const std::optional<Command> command = ProgramFor(kDocument);
  return command ? StoredCommand(*command, kDocument) : "none";
}

std::string EditorOrTell(OperationHost& host) {
  const std::string editor = EditorCommand();
  if (editor != "none") return editor;
  host.Box({.text = LoadLangString(text::kNoEditorSet), .icon = BoxIcon::Information});
  return {};
}

bool HasUnescapedPlaceholder(std::string_view text, std::string_view placeholder) {
  for (std::size_t from = 0, at; (at = text.find(placeholder, from)) != std::string_view::npos;
       from = at + 1) {
    std::size_t first = at;
    while (first > from && text[first - 1] == '%') first--;
    if ((at - first) % 2 == 0) return true;
  }
  return false;
}

// The first verb that has a program, among the type's default verb, "open" and all its other verbs.
std::string GetExtDefaultVerb(std::string_view extension) {
  if (extension.empty()) return "open";
  if (extension[0] == '.') extension.remove_prefix(1);
  const std::string key = "." + std::string(extension);
  const std::string shell = FileTypes().Get(key).value_or(key) + "\\shell";
  const std::string chosen = FileTypes().Get(shell).value_or("");
  std::vector<std::string> verbs = FileTypes().SubKeys(shell);
  verbs.insert(verbs.begin(), {chosen.substr(0, chosen.find(',')), "open"});
  for (const std::string& verb : verbs)
    if (!verb.empty() && ProgramFor("c:\\x" + key, verb)) return verb;
  return "open";
}

void ShowExecError(OperationHost& host, IoError error, const std::string& program) {
  if (error == 0) return;
  int text = text::kErrorExecutingProgram;
  if (error == io::kNoMemory) text = text::kNotEnoughMemory;
  if (error == io::kNotFound) text = text::kNoSuchFile;
  if (error == io::kNoPath) text = text::kSearchPathNotFound;
  if (error == io::kBadFormat) text = text::kUnknownFileFormat;
  if (error == io::kNoProgram) text = text::kNoProgramForType;
  if (error == io::kNoTerminal) text = text::kNoTerminalProgram;
  const std::string name = program.empty() ? "" : "\r" + DisplayName(program);
  host.Box({.text = LoadLangString(text) + name, .icon = BoxIcon::Warning});
}

void ShowPackerExecError(OperationHost& host, IoError error, const std::string& program) {
  if (error != io::kNotFound && error != io::kNoPath) return ShowExecError(host, error, program);
  host.Box({.text = TextAbout(text::kNoPackProgram, DisplayName(program)), .icon = BoxIcon::Warning});
}
