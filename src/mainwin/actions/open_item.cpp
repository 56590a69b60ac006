#include "mainwin/actions/open_item.h"

#include <algorithm>
#include <memory>
#include <utility>

#include "commands/commands.h"
#include "foundation/files/launch.h"
#include "foundation/settings.h"
#include "foundation/text/path_text.h"
#include "foundation/text/short_text.h"
#include "foundation/text_ids.h"
#include "foundation/texts.h"
#include "foundation/work/warn.h"
#include "mainwin/actions/started_programs.h"
#include "panels/load.h"
#include "panels/model/archive_ext.h"
#include "panels/model/panel_state.h"
#include "panels/model/shell_place.h"
#include "panels/navigation.h"
#include "panels/place_provider.h"
#include "panels/result_list.h"
#include "panels/tabs/folder_tabs.h"
#include "panels/tree/tree_panel.h"
#include "platform/ascii.h"
#include "platform/files/file.h"
#include "platform/files/folders.h"
#include "platform/paths.h"
#include "platform/registry.h"
#include "tools/file_tool.h"

namespace {

// Files that the program has a tool for, unless another program wants them.
constexpr struct {
  const char* extension;
  int command;
} kToolFiles[] = {{"001", cm_CombineFiles},    {"crc", cm_CombineFiles}, {"sfv", cm_VerifyChecksums},
                  {"md5", cm_VerifyChecksums}, {"uue", cm_Decode},       {"xxe", cm_Decode},
                  {"mim", cm_Decode},          {"b64", cm_Decode}};

int ToolFor(std::string_view extension) {
  for (const auto& tool : kToolFiles)
    if (SameNoCase(extension, tool.extension)) return tool.command;
  return 0;
}

// Whether the type of such files has no program of its own, so that they open as texts do.
bool OpensAsText(std::string_view extension) {
  constexpr char kOpen[] = "\\shell\\open\\command";
  const std::string type = FileTypes().Get("." + std::string(extension)).value_or("");
  return type.empty() || FileTypes().Get(type + kOpen) == FileTypes().Get(std::string("text/plain") + kOpen);
}

std::string DefaultVerbOf(std::string_view path) {
  return GetExtDefaultVerb(FileData{.Name = std::string(path)}.GetExt());
}

int ArchiveTypeOf(std::string_view path) {
  return RecognisePlace(path).value_or(Location()).archiveType;
}

bool IsDrivesRoot(std::string_view path) {
  return path.size() == 3 && path[1] == ':';
}

OpenAction DecideFolder(const PanelState& panel, const tfileitem& entry) {
  if (panel.view == PanelView::Tree) {
    const std::string root = panel.GetPanelPath();
    return {.what = OpenDo::LoadOther,
            .place = {.path = entry.IsTreeRoot() ? root : root + entry.Name + "\\"}};
  }
  const Location& at = panel.location;
  const PlaceKind kind = at.Kind();
  if (entry.IsParent()) {
    if (kind == PlaceKind::Folder && IsDrivesRoot(at.FullPath()))
      return {.what = OpenDo::Command, .command = cm_OpenComputer};
    return {.what = OpenDo::Parent};
  }
  if (kind == PlaceKind::Shell)
    return {.what = OpenDo::Load, .place = {.path = std::string(IdListOf(entry))}};
  return {.what = OpenDo::Load, .place = at.Child(entry.Name)};
}

OpenAction DecidePacked(const tfileitem& entry, const OpenOptions& options) {
  const bool asArchive =
      options.asArchive || (IsArchiveExt(entry.GetExt(), true) && !options.modifiers.shift);
  if (asArchive && !options.infoOnly) return {.what = OpenDo::PackedArchive};
  return {.what = OpenDo::Packed};
}

OpenAction DecideLocalFile(const std::string& path, const tfileitem& entry, const OpenFacts& facts,
                           const OpenOptions& options) {
  if (facts.missing) return {.what = OpenDo::Document, .path = path};  // which tells it
  const auto settings = CurrentSettings();
  const bool archiveName = IsArchiveExt(entry.GetExt(), true);
  const OpenAction asArchive{.what = OpenDo::Load, .place = InArchive(path, {}, facts.archiveType)};
  if (options.asArchive || (archiveName && options.modifiers.shift != settings->zipLikeDirectory)) {
    if (facts.archiveType != 0) return asArchive;
    if (archiveName) return {.what = OpenDo::BadArchive, .path = path};
  }
  const int tool = facts.program || (facts.opener && !facts.openerForText) ? 0 : ToolFor(entry.GetExt());
  const bool starts = facts.program || (facts.opener && !tool) || !facts.storedCommand.empty();
  if (starts && (settings->restrictInterface & kStartNoPrograms)) return {.what = OpenDo::Beep};
  if (facts.program)
    return {.what = options.modifiers.shift ? OpenDo::InTerminal : OpenDo::Program, .path = path};
  if (facts.opener && !tool) return {.what = OpenDo::Document, .path = path};
  if (!facts.storedCommand.empty())
    return {.what = OpenDo::StoredCommand, .path = path, .text = facts.storedCommand};
  if (facts.archiveType != 0) return asArchive;
  if (tool) return {.what = OpenDo::Command, .command = tool};
  if (settings->restrictInterface & kStartNoPrograms) return {.what = OpenDo::Beep};
  return {.what = OpenDo::OpenWith, .path = path};
}

std::function<bool(const std::string&)>& ProgramChooser() {
  static std::function<bool(const std::string&)> choose;
  return choose;
}

// The other panel goes the same way when it has a folder of that name. It must not lead this one again.
void LeadOther(Side side, const std::string& name) {
  PanelState& other = Panel(Other(side));
  if (!SyncDirChanges() || other.view == PanelView::Tree) return;
  const int row =
      other.List().FindItemNoCase(AddBackslash(other.location.ArchiveFolder()).append(NameOf(name)));
  if (row < 0 || !other.List()[row].IsDir()) return;
  const OpenAction action = DecideFolder(other, other.List()[row]);
  if (action.what == OpenDo::Load) LoadPanelPath(Other(side), action.place, {.quiet = true});
}

void LoadPlace(Side side, int row, const Location& place) {
  PanelState& panel = Panel(side);
  panel.SetMark(row, mark::kOpened, true);
  const std::uint32_t list = panel.listNumber;
  if (!OpenPlace(side, place) && panel.listNumber == list) panel.SetMark(row, mark::kOpened, false);
}

// Other kinds of place have said it themselves.
void TellWhyNotOpened(const Location& place) {
  if (place.Kind() != PlaceKind::Folder) return PanelHost().Beep(BeepKind::Error);
  const auto error =
      AwaitForPanel([=](Progress&, OperationHost&) { return DirReader().Open(place.path); }).value_or(0);
  error ? TellNotOpened(PanelHost(), place.path, error) : PanelHost().Beep(BeepKind::Error);
}

void LoadFromTree(Side side, int row, const Location& place) {
  SetCurrentTreeRow(side, row);
  LoadPanelPath(Other(side), place);
}

void OpenWith(const std::string& path) {
  if (ProgramChooser() && ProgramChooser()(path)) return;
  PanelHost().Beep(BeepKind::Default);
  PanelHost().Box(
      {.text = FormatText(text::kNoProgramAssociated, DisplayName(path)), .icon = BoxIcon::Information});
}

void OpenByProvider(Side side, int row, const EntryOpening& how) {
  const PanelState& panel = Panel(side);
  if (how.asArchive && !MayLeavePlace(side)) return;
  if (!ProviderOf(panel.location.Kind())->OpenEntry(side, panel.List()[row], how))
    ShowNotSupported(PanelHost());
}

// Who has entered an archive needs no hint that archives can be entered.
void ForgetFirstUnpackHint() {
  IniFile settings = MainSettings();
  if (settings.GetInt("Configuration", "FirstTimeUnpack", 1) != 0)
    (void)settings.Set("Configuration", "FirstTimeUnpack", "0");
}

void CarryOut(Side side, int row, const OpenAction& action, const OpenOptions& options) {
  const std::string& path = action.path;
  const std::string folder(FolderOf(path));
  switch (action.what) {
    case OpenDo::Nothing:
      return;
    case OpenDo::Beep:  // which many desktops do not let hear
      if (Panel(side).location.Kind() == PlaceKind::Connection) return Warn(PanelHost(), text::kFileOnServer);
      return PanelHost().Beep(BeepKind::Default);
    case OpenDo::Packed:
    case OpenDo::PackedArchive:
      return OpenByProvider(side, row,
                            {.asArchive = action.what == OpenDo::PackedArchive,
                             .infoOnly = options.infoOnly,
                             .inTerminal = options.modifiers.shift});
    case OpenDo::Load:
      if (!MayLeavePlace(side)) return;
      if (Panel(side).List()[row].IsDir()) LeadOther(side, Panel(side).List()[row].Name);
      if (action.place.IsArchive()) ForgetFirstUnpackHint();
      return LoadPlace(side, row, action.place);
    case OpenDo::LoadOther:
      return LoadFromTree(side, row, action.place);
    case OpenDo::Parent:
      GoToParent(side);
      return;
    case OpenDo::Command:
      return ExecuteCommand(
          {.number = action.command, .argument = tools::kFileUnderCursor, .modifiers = options.modifiers});
    case OpenDo::Document:
      return (void)StartFromPanel(
          [=](Process* keep) { return ShellExecuteFile(path, DefaultVerbOf(path), folder, {}, keep); });
    case OpenDo::Program:
      return (void)StartFromPanel([=](Process* keep) {
        return RunProgram({.program = path, .arguments = {}, .folder = folder, .keepsLastLines = true}, keep);
      });
    case OpenDo::InTerminal:
      return (void)StartFromPanel(
          [=](Process* keep) { return RunInterpreter(AddQuotes(path), folder, true, keep); });
    case OpenDo::StoredCommand:
      return (void)StartFromPanel(
          [=, text = action.text](Process* keep) { return RunStoredCommand(text, path, keep); });
    case OpenDo::OpenWith:
      return OpenWith(path);
    case OpenDo::BadArchive:
      return Warn(PanelHost(), LoadLangString(text::kErrorInPackedFile) + DisplayName(path) + "!");
  }
}

}  // namespace

OpenFacts LookAtFile(std::string_view path, const OpenOptions& options) {
  OpenFacts facts;
  const std::string extension(FileData{.Name = std::string(NameOf(path))}.GetExt());
  facts.program = OpensAsProgram(path);
  facts.opener = !facts.program && ProgramFor(path, DefaultVerbOf(path)).has_value();
  facts.openerForText = facts.opener && OpensAsText(extension);
  facts.missing = File().Open(path, Access::Read) == io::kNotFound;
  if (!facts.program && !facts.opener) facts.storedCommand = StoredCommandFor(extension);
  const bool mayBeArchive =
      options.asArchive || IsArchiveExt(extension, true) || (!facts.program && !facts.opener);
  facts.archiveType = options.archiveType;
  if (facts.archiveType == 0 && mayBeArchive) facts.archiveType = ArchiveTypeOf(path);
  return facts;
}

bool NeedsFacts(const PanelState& panel, const tfileitem& entry) {
  return !entry.IsDir() && (ListsLocalFiles(panel) || (entry.Flags & flag::kHasPath));
}

OpenAction DecideOpen(const PanelState& panel, const tfileitem& entry, const OpenFacts& facts,
                      const OpenOptions& options) {
  const PlaceKind kind = ListsLocalFiles(panel) ? PlaceKind::Folder : panel.location.Kind();
  if (entry.IsDir() || (kind == PlaceKind::Connection && (entry.Flags & flag::kLink)))
    return DecideFolder(panel, entry);
  switch (kind) {
    case PlaceKind::Folder:
      return DecideLocalFile(PathOfEntry(panel, entry), entry, facts, options);
    case PlaceKind::Shell:
      if (!(entry.Flags & flag::kHasPath)) return {.what = OpenDo::Packed};  // its provider opens it
      return DecideLocalFile(PathOfEntry(panel, entry), entry, facts, options);
    case PlaceKind::Archive:
      return DecidePacked(entry, options);
    case PlaceKind::Plugin:
      return {.what = OpenDo::Packed};
    default:
      return {.what = OpenDo::Beep};  // files on a server are viewed or edited
  }
}

void OpenCursorItem(Side side, const OpenOptions& options) {
  PanelState& panel = Panel(side);
  const int row = panel.rows.Cursor();
  if (!panel.IsValidPanelItem(row)) return;
  const tfileitem& entry = panel.List()[row];
  std::optional<OpenFacts> facts = OpenFacts();
  if (NeedsFacts(panel, entry))
    facts = AwaitForPanel([path = PathOfEntry(panel, entry), options](Progress&, OperationHost&) {
      return LookAtFile(path, options);
    });
  if (!facts) return;
  CarryOut(side, row, DecideOpen(panel, entry, *facts, options), options);
}

void EnterCursorArchive(const Modifiers& modifiers) {
  const Side side = ActivePanel();
  const PanelState& panel = Panel(side);
  const tfileitem* entry = panel.CursorItem();
  if (!entry) return;
  OpenOptions options{.modifiers = modifiers, .asArchive = !entry->IsDir()};
  if (NeedsFacts(panel, *entry)) {
    const std::string path = PathOfEntry(panel, *entry);
    options.archiveType =
        AwaitForPanel([=](Progress&, OperationHost&) { return ArchiveTypeOf(path); }).value_or(0);
    if (options.archiveType == 0) return;
  }
  OpenCursorItem(side, options);
}

void PrintFileByAssociation(std::string_view name) {
  const PanelState& panel = Panel(ActivePanel());
  const auto warn = [](int text) { Warn(PanelHost(), LoadLangString(text)); };
  if (CurrentSettings()->restrictInterface & kStartNoPrograms) return PanelHost().Beep(BeepKind::Default);
  if (panel.location.IsArchive()) return warn(text::kNotWithPackedFiles);
  const std::string path = panel.location.PathOf(name), folder(FolderOf(path));
  if (HasExt(name, "exe") || OpensAsProgram(path)) return warn(text::kCannotPrintPrograms);
  const auto error =
      AwaitForPanel([=](Progress&, OperationHost&) { return ShellExecuteFile(path, "print", folder); });
  if (!error) return;
  if (*error == io::kNoProgram) return warn(text::kMustHaveProgramToPrint);
  ShowExecError(PanelHost(), *error);
}

bool OpenPlace(Side side, const Location& place, std::string cursorName) {
  PanelState& panel = Panel(side);
  const PanelListKind kind = panel.listKind;
  const PanelView view = panel.view;
  if (kind != PanelListKind::Location) {
    panel.listKind = PanelListKind::Location;
    panel.listing = Listing::Changed;
    if (view != PanelView::Tree) panel.view = panel.savedView;
  }
  if (LoadPanelPath(side, place, {.quiet = true, .cursorName = std::move(cursorName)})) return true;
  panel.listKind = kind;
  panel.view = view;
  TellWhyNotOpened(place);
  return false;
}

void SetOpenWith(std::function<bool(const std::string& path)> choose) {
  ProgramChooser() = std::move(choose);
}
