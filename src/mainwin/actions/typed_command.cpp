#include "mainwin/actions/typed_command.h"

#include <algorithm>
#include <memory>
#include <optional>

#include "commands/commands.h"
#include "fileops/job/typed_names.h"
#include "fileops/make_folder.h"
#include "foundation/files/drives.h"
#include "foundation/files/launch.h"
#include "foundation/settings.h"
#include "foundation/text/path_text.h"
#include "foundation/text/program_variables.h"
#include "foundation/text/short_text.h"
#include "foundation/text_ids.h"
#include "foundation/texts.h"
#include "mainwin/actions/command_words.h"
#include "mainwin/actions/open_item.h"
#include "mainwin/actions/panel_commands.h"
#include "mainwin/actions/started_programs.h"
#include "mainwin/actions/typed_files.h"
#include "panels/load.h"
#include "panels/local_folder_of.h"
#include "panels/model/inner_archives.h"
#include "panels/model/shell_place.h"
#include "panels/navigation.h"
#include "panels/place_provider.h"
#include "panels/refresh.h"
#include "panels/result_list.h"
#include "panels/tabs/folder_tabs.h"
#include "panels/tree/tree_cache.h"
#include "platform/ascii.h"
#include "platform/files/entry.h"
#include "platform/files/folders.h"
#include "platform/paths.h"
#include "platform/process/environment.h"
#include "platform/unicode.h"
#include "remote/plugins/plugin_path.h"

namespace {

constexpr const char* kInterpreterWords[] = {"copy", "type", "date", "dir", "ren", "del"};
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

bool IsInterpreterWord(std::string_view word) {
  return std::ranges::any_of(kInterpreterWords, [&](const char* each) { return SameNoCase(each, word); });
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

// --- Carrying out

struct Here {
  Side side = ActivePanel();
  std::string folder = LocalFolderOf(Panel(side));
  std::string other = Panel(Other(side)).GetPanelDir();
};

bool Fail() {
  PanelHost().Beep(BeepKind::Error);
  return false;
}

bool Refuse(std::string text) {
  PanelHost().Beep(BeepKind::Warning);
  PanelHost().Box({.text = std::move(text), .icon = BoxIcon::Warning});
  return false;
}

// "copy a.txt d:" means the folder where a panel stands on that drive, or where it was left. To other
// programs such a word may mean a host: "scp a.txt h:".
std::string WithDriveFolders(std::string_view line, const Here& here) {
  if (!IsInterpreterWord(SplitLine(line).first)) return std::string(line);
  std::string result;
  while (!line.empty()) {
    const std::size_t quoted = QuotedLength(line);
    const std::size_t end =
        quoted > 0 ? quoted : std::max<std::size_t>(std::min(line.find(' '), line.size()), 1);
    const std::string_view word = line.substr(0, end);
    if (quoted == 0 && word.size() == 2 && HasDrive(word) && !HostPath(std::string(word) + "\\").empty())
      result += AddQuotes(ExpandPanelPath(
          word, here.folder, SameNoCase(here.folder.substr(0, 2), word) ? std::string() : here.other));
    else
      result += word;
    line.remove_prefix(end);
  }
  return result;
}

bool Interpret(const std::string& line, const Here& here, bool keepOpen) {
  const auto run = [=, text = WithDriveFolders(line, here)](Process* keep) {
    return RunInterpreter(text, here.folder, keepOpen, keep);
  };
  return StartFromPanel(run, !keepOpen).has_value();
}

// Where the text leads: a folder, an archive, or a place of another kind. None: nowhere, and the user has
// been told.
Location PlaceFor(const std::string& typed, const PanelState& panel, const std::string& other) {
  if (const PlaceKind kind = KindOfPath(typed); kind == PlaceKind::Connection || kind == PlaceKind::Plugin)
    return {.path = typed};
  if (KindOfPath(typed) == PlaceKind::Shell) return ShellPlace(typed);
  std::string current = panel.AppendTreeCursorDir(AddPathDelim(PathThroughArchives(panel.location)));
  if (panel.location.Kind() == PlaceKind::Plugin && !IsAbsolutePath(TypedPath(typed)))
    return {.path = fsplugin::ResolvePath(current, typed)};
  if (panel.listKind != PanelListKind::Location) {
    if (typed == ".." && panel.history.Position() >= 0) return panel.history[panel.history.Position()];
    current = panel.GetLocalDir();
  } else if (panel.location.Kind() == PlaceKind::Shell) {
    if (typed == "..") return panel.location.Parent();
    if (current == shell_folder::kNetwork && typed.find_first_of("\\/:~") == typed.npos)
      return ShellPlace(current + typed);
    if (!IsUncServer(current)) current = LocalFolderOf(panel);
  }
  const std::string path = ExpandPanelPath(typed, current, other);
  if (const auto packed = PlaceThroughArchives(panel.location, path)) return *packed;
  if (IsUncServer(path)) return {.path = path};
  const auto look = [=](Progress& progress, OperationHost& host) {
    Entry entry;
    IoError error = Stat(path, entry);
    if (error && ConnectPlace(host, path)) error = Stat(path, entry);
    if (error == 0 && entry.IsFolder()) return Location{.path = path};
    const Location place = error == 0 ? RecognisePlace(path).value_or(Location()) : Location();
    if (place.Kind() == PlaceKind::None && progress.GoOn()) TellNotOpened(host, path, error);
    return place;
  };
  return AwaitForPanel(look).value_or(Location());
}

// The entry of `parent` that leads down to `path`.
std::string EntryOnWay(const std::string& parent, const std::string& path) {
  if (!path.starts_with(parent) || path.size() <= parent.size()) return {};
  return path.substr(parent.size(), path.find_first_of("\\/", parent.size()) - parent.size());
}

// Entries of an archive bear their whole path in it.
std::string EntryLeft(const Location& from, const Location& above) {
  const std::string name = EntryOnWay(AddPathDelim(PathThroughArchives(above)), PathThroughArchives(from));
  return name.empty() ? name : AddBackslash(above.ArchiveFolder()) + name;
}

bool GoTo(const std::string& typed, const Here& here) {
  PanelState& panel = Panel(here.side);
  const Location place = PlaceFor(typed, panel, here.other);
  if (place.Kind() == PlaceKind::None) return false;
  const bool onDrive = place.path[0] != ':' && place.Kind() != PlaceKind::Plugin;
  if ((onDrive && !IsDriveAllowed(place.path[0])) || !MayLeavePlace(here.side)) return false;
  if (panel.view == PanelView::Tree) return OpenPlace(here.side, place, place.path);
  return OpenPlace(here.side, place, typed.starts_with("..") ? EntryLeft(panel.location, place) : "");
}

bool GoToDrive(const std::string& drive, const Here& here) {
  if (!IsDriveAllowed(drive[0]) || !MayLeavePlace(here.side)) return false;
  return OpenPlace(here.side, {.path = drive});
}

bool MakeFolder(const std::string& typed, const Here& here) {
  const auto made =
      AwaitForPanel([=](Progress&, OperationHost&) { return MakeFolderAt(here.folder, typed); });
  if (!made) return false;
  PanelState& panel = Panel(here.side);
  if (made->error == 0)
    panel.cursorNameAfterReread =
        panel.view == PanelView::Tree ? made->path : EntryOnWay(panel.GetPanelPath(), made->path);
  if (!made->changed.empty()) PlacesChanged({{.path = made->changed}});
  return made->error == 0 || Refuse(NotMadeText(typed, made->error));
}

bool RemoveFolder(const std::string& typed, const Here& here) {
  const std::string path = ExpandPanelPath(typed, here.folder, here.other);
  const auto error = AwaitForPanel([=](Progress&, OperationHost&) {
    const IoError error = RemoveDir(path);
    if (error == 0) NoteDeletedDir(path);
    if (error == 0) UpdateTreeCaches();
    return error;
  });
  if (!error) return false;
  if (*error != 0)
    return Refuse(FormatText(*error == io::kDenied ? text::kAccessDeniedOnFile : text::kFolderNotDeleted,
                             DisplayName(path)));
  PlacesChanged({{.path = std::string(FolderOf(path))}});
  return true;
}

bool WorkOnFiles(const TypedCommand& command, const Here& here) {
  auto found = AwaitForPanel([=](Progress&, OperationHost&) {
    return FindTypedFiles(command.text, command.arguments, here.folder, here.other);
  });
  if (!found) return false;
  if (found->error) {
    TellNotOpened(PanelHost(), found->missing, found->error);
    return false;
  }
  if (found->order.entries.empty()) return Fail();
  found->order.side = here.side;
  RunFileOrder(found->order);
  return true;
}

bool OpenAddress(const std::string& address) {
  return StartFromPanel([=](Process*) { return OpenUrl(address); }).has_value();
}

// What a typed name starts: a program of the system, else what lies in the panel's folder.
struct Found {
  std::string path;
  IoError error = 0;
  bool folder = false, program = false;
  bool wantsFolder = false;  // a program of the panel's folder, by its bare name
};

Found FindTyped(const std::string& name, const Here& here) {
  Found found{.path = FindProgram(name)};
  found.program = !found.path.empty();
  if (found.program) return found;
  found.path = ExpandPanelPath(name, here.folder, here.other);
  Entry entry;
  found.error = Stat(found.path, entry);
  found.folder = !found.error && entry.IsFolder();
  if (found.error || found.folder) return found;
  const bool bare = IsBareName(name);
  found.program = bare ? OpensAsProgram(found.path) : IsProgram(found.path);
  found.wantsFolder = bare && (found.program || HasExt(name, "desktop"));
  return found;
}

bool StartTyped(const TypedCommand& command, const Here& here, bool keepOpen) {
  const auto found = AwaitForPanel([=](Progress&, OperationHost&) {
    Found found = FindTyped(command.text, here);
    if (found.error == 0 && !found.folder && !found.program && !found.wantsFolder)
      found.error = ShellExecuteFile(found.path, "open", here.folder);
    return found;
  });
  if (!found) return false;
  if (found->folder) return GoTo(found->path, here);
  if (found->wantsFolder)
    return Refuse(
        FormatText(text::kProgramNeedsDotSlash, DisplayName(WordForCommandLine("./" + command.text))));
  ShowExecError(PanelHost(), found->error);
  if (found->error) return false;
  return !found->program || Interpret(AddQuotes(found->path) + " " + command.arguments, here, keepOpen);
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

bool ExecuteCommandLine(std::string_view line, const Modifiers& modifiers, LineFrom from) {
  const Here here;
  const TypedCommand command = ReadTypedCommand(line, Panel(here.side), Panel(Other(here.side)), from);
  const bool starts = command.what == TypedDo::OpenAddress || command.what == TypedDo::WorkOnFiles ||
                      command.what == TypedDo::Interpreter || command.what == TypedDo::Program;
  if (starts && (CurrentSettings()->restrictInterface & kStartNoPrograms)) return Fail();
  switch (command.what) {
    case TypedDo::Nothing:
      return false;
    case TypedDo::Beep:
      return Fail();
    case TypedDo::RunCommand:
      ExecuteCommand({.number = command.number});
      return true;
    case TypedDo::ToPlace:
      return GoTo(command.text, here);
    case TypedDo::ToDrive:
      return GoToDrive(command.text, here);
    case TypedDo::MakeFolder:
      return MakeFolder(command.text, here);
    case TypedDo::RemoveFolder:
      return RemoveFolder(command.text, here);
    case TypedDo::OpenAddress:
      return OpenAddress(command.text);
    case TypedDo::WorkOnFiles:
      return WorkOnFiles(command, here);
    case TypedDo::Interpreter:
      return Interpret(command.text, here, modifiers.shift);
    case TypedDo::Program:
      return StartTyped(command, here, modifiers.shift);
    case TypedDo::ToServer:
      return LoadPanelPath(here.side, {.url = command.text});
    case TypedDo::ToConnection:
    case TypedDo::ToOtherConnection:
    case TypedDo::ToPlugin:
      break;
  }
  const Side side = command.what == TypedDo::ToOtherConnection ? Other(here.side) : here.side;
  if (ProviderOf(Panel(side).location.Kind())->TakeTypedLine(side, command.text)) return true;
  ShowNotSupported(PanelHost());
  return false;
}

std::string WordForCommandLine(std::string_view name) {
  std::string word(name);
  if (word.starts_with('-')) word.insert(0, "./");  // no switch
  if (word.find_first_of(kNeedsQuotes) == word.npos) return word;
  if (!IsAbsolutePath(word)) word = ReplaceChar(word, '\\', "/");  // within quotes it would stand for itself
  const bool meansItself = word.find('%') != word.npos && word.find('\'') == word.npos;
  return meansItself ? "'" + word + "'" : AddQuotes(word);
}

std::string EntryForCommandLine(Side side, std::string_view name, bool withPath, std::string_view line) {
  const PanelState& panel = Panel(side);
  // In a tree names count from the drive's root, and commands start in the folder under the cursor.
  withPath |= panel.view == PanelView::Tree;
  const auto runs = [path = LocalFolderOf(panel).append(name)](Progress&, OperationHost&) {
    return OpensAsProgram(path);
  };
  if (line.empty() && !withPath && IsBareName(name) && ListsLocalFiles(panel) && AwaitForPanel(runs) == true)
    return WordForCommandLine("./" + std::string(name));
  return WordForCommandLine((withPath ? GetPanelPathUrl(side) : "").append(name));
}
