#include "mainwin/menus/run_entry.h"

#include "archives/pack/panel_changes.h"
#include "foundation/files/edited_copies.h"
#include "foundation/files/launch.h"
#include "foundation/files/look_up.h"
#include "foundation/files/work_folder.h"
#include "foundation/text/path_text.h"
#include "foundation/text/short_text.h"
#include "foundation/text_ids.h"
#include "foundation/texts.h"
#include "foundation/work/warn.h"
#include "mainwin/actions/run_command_line.h"
#include "mainwin/actions/started_programs.h"
#include "mainwin/menus/entry_parameters.h"
#include "mainwin/viewing/view_entries.h"
#include "panels/load.h"
#include "panels/local_folder_of.h"
#include "panels/model/view_mode.h"
#include "panels/navigation.h"
#include "panels/place_provider.h"
#include "panels/tabs/folder_tabs.h"
#include "panels/tabs/saved_tabs.h"
#include "platform/ascii.h"
#include "platform/files/contents.h"
#include "platform/paths.h"
#include "remote/connections/open_request.h"

namespace {

// An entry with all that the panels and the user have put into it.
struct Call {
  const UserEntry& entry;
  EntryUse use;
  Parameters parameters = {};
  WorkFolder listFolder = {};
  std::string listFile = {};
};

// What follows the keyword; nothing when the command begins otherwise.
std::optional<std::string_view> AfterKeyword(std::string_view cmd, std::string_view keyword) {
  if (!StartsWithNoCase(cmd, keyword) || (cmd.size() > keyword.size() && cmd[keyword.size()] != ' '))
    return {};
  return cmd.substr(std::min(keyword.size() + 1, cmd.size()));
}

std::string StartFolder(const UserEntry& entry) {
  return entry.path.empty() || entry.path == "." ? LocalFolderOf(Panel(ActivePanel()))
                                                 : StoredPath(entry.path);
}

// What a keyword works on: the text behind it, then the parameters. A name of the panel that comes first gets
// its folder, so that a file called "~" means itself.
std::string Operand(std::string_view behind, const Call& call) {
  std::string text = RemoveQuotes(ExpandStored(behind));
  for (const Parameter& parameter : call.parameters) {
    const bool name =
        text.empty() && !parameter.pieces.empty() && parameter.pieces[0].kind == Parameter::Kind::Name;
    text += name ? Panel(ActivePanel()).location.PathOf(parameter.Text())
                 : (text.empty() ? "" : " ") + parameter.Text();
  }
  return text;
}

// Changing folders

StoredPlace ReadPlace(std::string path) {
  StoredPlace stored;
  if (NameOf(path).find_first_of("*?") != path.npos) {
    stored.mask = NameOf(path);
    path = FolderOf(path);
  }
  stored.place = ReadLocation(path);
  const PlaceKind kind = stored.place.Kind();
  if (kind != PlaceKind::Connection && kind != PlaceKind::Plugin) stored.place = {.path = TypedPath(path)};
  return stored;
}

void ShowPlace(Side side, const std::string& path, bool newTab) {
  const auto [place, mask] = ReadPlace(path);
  PanelState& panel = Panel(side);
  if (place.url.empty() && path.find("://") != path.npos)
    return remote::PostOpenRequest(remote::kOpenUrl, path, side);
  if (newTab && place.Kind() != PlaceKind::None) return InsertDirTab(side, TabFor(side, place), true);
  if (!mask.empty()) {
    panel.mask = mask;
    panel.filter = mask == "*.*" ? PanelFilter::All : PanelFilter::Own;
    if (panel.filter == PanelFilter::Own) panel.ownMask = mask;
  }
  if (place.Kind() == PlaceKind::None) return RereadPanel(side);
  const bool onServer = panel.location.Kind() == PlaceKind::Connection && place.Kind() == PlaceKind::Folder &&
                        !IsAbsolutePath(path) && path.find('/') != path.npos;
  if (onServer && side == ActivePanel()) return (void)ExecuteCommandLine("cd " + path);
  BackToFiles(panel);
  LoadPanelPath(side, place);
}

void ChangeFolders(std::string_view behind, Call& call) {
  const bool newTab = call.use.newTab && TabsEnabled();
  const auto isTree = [&](Side side) { return !newTab && Panel(side).view == PanelView::Tree; };
  const Side side = isTree(ActivePanel()) ? Other(ActivePanel()) : ActivePanel();
  if (isTree(side)) return PanelHost().Beep(BeepKind::Default);
  ShowPlace(side, Operand(behind, call), newTab);
  const std::string_view target = AfterKeyword(call.entry.path, "cd").value_or(call.entry.path);
  if (!target.empty() && target != "." && !isTree(Other(side)))
    ShowPlace(Other(side), RemoveQuotes(ExpandStored(target)), newTab);
}

// The other keywords

std::string FileOperand(std::string_view behind, const Call& call) {
  const std::string path = TypedPath(Operand(behind, call));
  return IsAbsolutePath(path) ? path : FullPath(AddBackslash(StartFolder(call.entry)) + path);
}

void OpenSession(std::string_view behind, Call& call) {
  remote::PostOpenRequest(remote::kOpenSession, Operand(behind, call), ActivePanel());
}

template <bool keepCurrent>
void OpenTabs(std::string_view behind, Call& call) {
  const std::string name = TypedPath(Operand(behind, call));  // without a folder it lies among the settings
  LoadTabFile(ActivePanel(), name == NameOf(name) ? name : FileOperand(behind, call), keepCurrent);
}

// The archive follows the keyword; the parameter names the list.
void ZipFromList(std::string_view behind, Call& call) {
  if (call.parameters.empty()) return;
  archives::PackFilesFromList(FileOperand({}, call), FileOperand(behind, {call.entry, call.use}),
                              StartFolder(call.entry));
}

void ViewFile(std::string_view behind, Call& call) {
  PanelHost().Tell({.id = UM_VIEWFILE, .text = FileOperand(behind, call)});
}

constexpr struct {
  const char* keyword;
  void (*run)(std::string_view behind, Call& call);
} kKeywords[] = {
    {"cd", ChangeFolders},    {"OPENTABS", OpenTabs<false>}, {"APPENDTABS", OpenTabs<true>},
    {"FTPOPEN", OpenSession}, {"ZIPFROMLIST", ZipFromList},  {"CM_LIST", ViewFile},
};

// Programs

// The program or document that the text names; "": none. What lies in a panel's folder is never a program by
// its bare name: anybody may have put it there.
std::string Resolve(std::string_view text, const std::string& folder) {
  const std::string name = TypedPath(text);
  if (std::string found = FindProgram(name); !found.empty()) return found;
  const std::string path = IsAbsolutePath(name) ? name : AddBackslash(folder) + name;
  if (GetPathKind(path) != PathKind::File) return {};
  const bool runs = IsProgram(path) || IsRunByOthers(path);
  return runs && name == NameOf(name) ? std::string() : path;
}

// Without quotes the program is the longest beginning of the command that names one.
Command SplitCommand(std::string_view cmd, const std::string& folder) {
  const bool quoted = cmd.starts_with('"');
  std::size_t end = quoted ? std::min(cmd.find('"', 1), cmd.size() - 1) + 1 : cmd.size();
  Command command{
      .program = Resolve(RemoveQuotes(cmd.substr(0, end)), folder), .arguments = {}, .folder = folder};
  while (!quoted && command.program.empty() && end > 0 && (end = cmd.rfind(' ', end - 1)) != cmd.npos)
    command.program = Resolve(cmd.substr(0, end), folder);
  if (command.program.empty()) return command;
  for (const Parameter& word : ParametersFromText(cmd.substr(end)))
    command.arguments.push_back(word.ForProgram());
  return command;
}

void StartProgram(Call& call) {
  const std::string cmd = ExpandStored(Trimmed(call.entry.cmd));
  const auto start = [=, parameters = call.parameters, folder = StartFolder(call.entry)](Process* keep) {
    Command command = SplitCommand(cmd, folder);
    for (const Parameter& parameter : parameters) command.arguments.push_back(parameter.ForProgram());
    command.keepsLastLines = true;
    return command.program.empty() ? io::kNotFound : RunProgram(command, keep);
  };
  const std::optional<Process> process = StartFromPanel(start, false, cmd);
  if (!process || call.listFile.empty()) return;
  call.listFolder.Keep();
  WatchEditedCopy({.path = call.listFile, .program = *process, .scratch = true});
}

// Filling the parameters

bool WriteList(std::string_view param, Call& call) {
  const ListKind kind = ListWanted(param);
  const std::string lines = kind == ListKind::None ? "" : ListOfSelection(Panel(ActivePanel()), kind);
  if (lines.empty()) return true;
  call.listFolder = WorkFolder::Create();
  call.listFile = call.listFolder.Path() + "\\CMD.tmp";
  if (!call.listFolder.Path().empty() && ReplaceContents(call.listFile, lines, 0600) == 0) return true;
  PanelHost().Beep(BeepKind::Error);
  return false;
}

bool AskParameters(Call& call) {
  TextQuestion question{.caption = "Zarvane",
                        .prompt = LoadLangString(text::kCommandLineParameters),
                        .text = ParametersAsText(call.parameters)};
  if (PanelHost().AskText(question) != kOk) return false;
  call.parameters = ParametersFromText(question.text, call.parameters);
  return true;
}

// False: nothing shall run.
bool FillParameters(Call& call) {
  std::string_view param = call.use.dropped ? std::string_view("%P%N") : call.entry.param;
  if (Panel(ActivePanel()).location.IsArchive() && param.find('%') != param.npos) {
    Warn(PanelHost(), text::kNotWithPackedFiles);
    return false;
  }
  const bool ask = param.starts_with('?');
  param.remove_prefix(ask);
  if (!WriteList(param, call)) return false;
  PanelValues values = ValuesOfPanels(call.use.dropped);
  values.listFile = call.listFile;
  call.parameters = ExpandParameters(param, values);
  return !ask || AskParameters(call);
}

}  // namespace

void RunBarEntry(const UserEntry& entry, const EntryUse& use) {
  Call call{entry, use};
  if (Trimmed(entry.cmd).empty() || !FillParameters(call)) return;
  for (const auto& each : kKeywords)
    if (const auto behind = AfterKeyword(entry.cmd, each.keyword)) return each.run(*behind, call);
  StartProgram(call);
}

std::optional<StoredPlace> PlaceOfCommand(std::string_view cmd) {
  const auto behind = AfterKeyword(cmd, "cd");
  if (!behind) return std::nullopt;
  return ReadPlace(RemoveQuotes(ExpandStored(*behind)));
}
