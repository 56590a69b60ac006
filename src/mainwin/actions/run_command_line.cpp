#include "mainwin/actions/run_command_line.h"

#include <algorithm>
#include <memory>
#include <optional>

#include "commands/commands.h"
#include "fileops/make_folder.h"
#include "fileops/shell/shares.h"
#include "foundation/files/drives.h"
#include "foundation/files/launch.h"
#include "foundation/settings.h"
#include "foundation/text/path_text.h"
#include "foundation/text/short_text.h"
#include "foundation/text_ids.h"
#include "foundation/texts.h"
#include "foundation/work/warn.h"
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
#include "remote/plugins/plugin_path.h"

namespace {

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
  Warn(PanelHost(), std::move(text));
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
  return StartFromPanel(run, !keepOpen, std::string(SplitLine(line).first)).has_value();
}

// Where the text leads: a folder, an archive, or a place of another kind. None: nowhere, and the user has
// been told.
Location PlaceFor(const std::string& typed, const PanelState& panel, const std::string& other) {
  if (const PlaceKind kind = KindOfPath(typed); kind == PlaceKind::Connection || kind == PlaceKind::Plugin)
    return {.path = typed};
  if (KindOfPath(typed) == PlaceKind::Shell) return ShellPlaceShownAs(typed);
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
    const shell::Connected connected =
        error ? shell::ConnectNetworkPath(host, path) : shell::Connected::NotMine;
    if (connected == shell::Connected::Failed) return Location();
    if (connected == shell::Connected::Done) error = Stat(path, entry);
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
    return Refuse(FormatText(*error == io::kDenied ? text::kAccessDeniedOnFolder : text::kFolderNotDeleted,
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
  found.wantsFolder = bare && (found.program || IsRunByOthers(found.path));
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
  if (found->error && IsUncPath(command.text))
    return GoTo(command.text, here);  // it connects or says why not
  if (found->wantsFolder)
    return Refuse(
        FormatText(text::kProgramNeedsDotSlash, DisplayName(WordForCommandLine("./" + command.text))));
  ShowExecError(PanelHost(), found->error, command.text);
  if (found->error) return false;
  return !found->program || Interpret(AddQuotes(found->path) + " " + command.arguments, here, keepOpen);
}

}  // namespace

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

std::string EntryForCommandLine(Side side, std::string_view name, bool withPath, std::string_view line) {
  const PanelState& panel = Panel(side);
  // In a tree names count from the drive's root, and commands start in the folder under the cursor.
  withPath |= panel.view == PanelView::Tree;
  const auto runs = [path = LocalFolderOf(panel).append(name)](Progress&, OperationHost&) {
    return OpensAsProgram(path) || IsRunByOthers(path);
  };
  if (line.empty() && !withPath && IsBareName(name) && ListsLocalFiles(panel) && AwaitForPanel(runs) == true)
    return WordForCommandLine("./" + std::string(name));
  return WordForCommandLine((withPath ? GetPanelPathUrl(side) : "").append(name));
}
