#include "fileops/shell/ui/shell_menu.h"

#include <QLineEdit>
#include <QMenu>
#include <QTimer>

#include "commands/commands.h"
#include "fileops/job/typed_names.h"
#include "fileops/job/ui/command_steps.h"
#include "fileops/shell/context_menu.h"
#include "fileops/shell/shares.h"
#include "fileops/shell/templates.h"
#include "fileops/shell/ui/clipboard.h"
#include "fileops/shell/ui/open_with_dialog.h"
#include "fileops/shell/ui/properties_dialog.h"
#include "fileops/shell/ui/transfers.h"
#include "fileops/ui/entry_commands.h"
#include "foundation/files/launch.h"
#include "foundation/settings.h"
#include "foundation/text/path_text.h"
#include "foundation/text_ids.h"
#include "foundation/texts.h"
#include "foundation/ui/access_letters.h"
#include "foundation/ui/await.h"
#include "foundation/ui/dialog.h"
#include "foundation/ui/dialogs/input_dialogs.h"
#include "foundation/ui/message_box.h"
#include "foundation/ui/qt_text.h"
#include "panels/load.h"
#include "panels/model/shell_place.h"
#include "panels/model/view_mode.h"
#include "panels/navigation.h"
#include "panels/refresh.h"
#include "panels/result_list.h"
#include "panels/tabs/folder_tabs.h"
#include "panels/write_errors.h"
#include "platform/paths.h"

namespace shell {
namespace {

using Deed = std::function<void()>;

constexpr std::pair<Verb, int> kCommands[] = {
    {Verb::View, cm_View},      {Verb::Cut, cm_CutToClipboard}, {Verb::Copy, cm_CopyToClipboard},
    {Verb::Pack, cm_PackFiles}, {Verb::Unpack, cm_UnpackFiles}, {Verb::Shortcut, cm_CreateShortcut},
    {Verb::Delete, cm_Delete},  {Verb::Rename, cm_Rename},      {Verb::Open, cm_Open},
};

void Post(int command, std::int64_t argument = 0) {
  PostToMainWindow({.id = UM_RUNCOMMAND, .a = command, .b = argument});
}

// "New"

// What is typed goes in front of the extension. "": cancelled.
std::string AskTemplateFileName(QWidget* window, const Template& from) {
  const std::string caption = LoadLangString(text::kNew);
  const auto typed = std::make_shared<std::string>();
  const std::unique_ptr<Dialog> dialog(MakeInputDialog(
      {.caption = caption, .prompt = caption + ": " + from.description, .text = from.extension}, typed));
  auto* line = dialog->findChild<QLineEdit*>();
  QTimer::singleShot(0, line, [line] { line->home(false); });  // a dialog that opens selects it all
  return ShowFormModal(*dialog, window) == kOk ? *typed : "";
}

void CreateNewFromTemplate(QWidget* window, Side side, const Template& from, const std::string& folder) {
  if (from.kind == Template::ByCommand) {
    const IoError error = Await(window, [&, handle = window->winId()](Progress&) {
      Command command;
      const IoError notMade = MakeNewCommand(from, folder, handle, command);
      return notMade ? notMade : RunProgram(command);
    });
    ShowExecError(PanelHost(), error);
    return PlacesChanged();
  }
  const std::string name = AskTemplateFileName(window, from);
  if (name.empty()) return;
  const std::string path = folder + SpellTypedNames(name);
  if (const IoError error = Await(window, [&](Progress&) { return CreateFromTemplate(from, path); }))
    return Warn(window, UnwrittenText(error, path));
  Panel(side).cursorNameAfterReread = NameOf(path);
  PlacesChanged({{.path = folder}});
}

void MakeFolderIn(QWidget* window, Side side, const std::string& folder) {
  if (folder == FolderTakingFiles(Panel(side))) return MakeDirectoryCommand(window, side);
  TextQuestion question{
      .caption = DisplayName(folder), .prompt = LoadLangString(text::kNewFolder), .text = {}};
  if (InputDialog(window, question) == kOk && !question.text.empty())
    CreatePanelDirectory(window, side, folder + question.text);
}

void BuildNewMenu(QMenu& menu, QWidget* window, Side side, const std::string& folder, Deed& chosen) {
  menu.addAction(ToQt(LoadLangString(text::kNewFolder)),
                 [=, &chosen] { chosen = [=] { MakeFolderIn(window, side, folder); }; });
  menu.addSeparator();
  for (const Template& each :
       AwaitOrLeave(window, [](Progress&) { return ListTemplates(); }).value_or(std::vector<Template>()))
    menu.addAction(WithoutMnemonic(each.description),
                   [=, &chosen] { chosen = [=] { CreateNewFromTemplate(window, side, each, folder); }; });
  GiveMenuLetters(menu);
}

// What is chosen is done when the menu has gone.
void Show(QWidget* window, Side side, const std::string& folder, const MenuItems& items, const QPoint& at,
          const std::function<void(const MenuItem&)>& run) {
  QMenu menu(window);
  Deed chosen;
  for (const MenuItem& item : items) {
    if (item.verb == Verb::Separator) {
      menu.addSeparator();
    } else if (item.verb == Verb::New) {
      BuildNewMenu(*menu.addMenu(ToQt(item.caption)), window, side, folder, chosen);
    } else {
      QAction* action = menu.addAction(ToQt(item.caption), [&] { chosen = [&] { run(item); }; });
      if (item.verb == Verb::Open) menu.setDefaultAction(action);
      if (item.verb == Verb::Paste) action->setEnabled(ClipboardHasFiles());
    }
  }
  GiveMenuLetters(menu);
  menu.exec(at);
  if (chosen) chosen();
}

// Entries

void StartAll(std::vector<std::string> paths, std::string verb) {
  RunForPanel([=](Progress& progress, OperationHost& host) {
    for (std::size_t i = 0; i < paths.size() && progress.GoOn(); ++i)
      if (const IoError error = ShellExecuteFile(paths[i], verb, FolderOf(paths[i])))
        return ShowExecError(host, error);
  });
}

void RunOnEntries(QWidget* window, Side side, const std::vector<int>& rows, const MenuItem& item) {
  PanelState& panel = Panel(side);
  if (rows.size() == 1) {  // some commands take the entry under the cursor, whatever is selected
    panel.rows.SetCursor(rows[0]);
    panel.SetAll(false);
  }
  const std::string first = PathOfEntry(panel, panel.List()[rows[0]]);
  if (item.verb == Verb::Open && rows.size() > 1) return StartAll(PathsForOthers(panel), "open");
  if (item.verb == Verb::OfType) return StartAll(PathsForOthers(panel), item.typeVerb);
  if (item.verb == Verb::Paste) return Paste(window, side, AddBackslash(first));
  if (item.verb == Verb::Restore) return RestoreFromTrash(window, side);
  if (item.verb == Verb::Properties) return (void)ShowPropertiesOf(window, side);
  if (item.verb == Verb::OpenWith && !ShowOpenWith(window, first)) return PanelHost().Beep(BeepKind::Default);
  for (const auto& [verb, command] : kCommands)
    if (verb == item.verb) Post(command);
}

// Folders and drives

void OpenFolder(Side side, const Location& place) {
  if (!MayLeavePlace(side)) return;
  BackToFiles(Panel(side));
  LoadPanelPath(side, place);
}

void TakeAway(const std::string& root, bool eject) {
  RunForPanel([=](Progress& progress, OperationHost& host) {
    DoneOrTell(host, eject ? EjectDrive(root[0], progress.StopToken()) : Unmount(root, progress.StopToken()));
  });
}

void RunOnFolder(QWidget* window, Side side, const Location& place, const std::string& folder, Verb verb) {
  switch (verb) {
    case Verb::Open:
      return OpenFolder(side, place);
    case Verb::Find:
      if (IsRootPath(folder) && !IsUncPath(folder)) return Post(kFindFilesFrom, folder[0]);
      return Post(kFindFilesFrom, side + 1);
    case Verb::Copy:
      return PutOnClipboard({.paths = {std::string(DelBackslash(folder))}});
    case Verb::Paste:
      return Paste(window, side, folder);
    case Verb::EmptyTrash:
      return EmptyTrash(window, side);
    case Verb::Eject:
    case Verb::Disconnect:
      return TakeAway(folder, verb == Verb::Eject);
    default:
      return ShowProperties(window, {FullPath(folder)});
  }
}

bool Forbidden() {
  return CurrentSettings()->restrictInterface & kNoEntryMenu;
}

// `place` is a copy, since the panel may be read again while the menu is open. "New" creates in `newIn`,
// which is the place itself when empty.
bool ShowMenuOfFolder(QWidget* window, Side side, Location place, const QPoint& at, bool withNew,
                      const std::string& newIn = {}) {
  const PlaceKind kind = place.Kind();
  if (Forbidden() || (kind != PlaceKind::Folder && kind != PlaceKind::Shell)) return false;
  const std::string folder = kind == PlaceKind::Folder ? place.FullPath() : GetPanelShellDir(place);
  Show(window, side, newIn.empty() ? folder : newIn, FolderMenu(place, withNew), at,
       [&](const MenuItem& item) { RunOnFolder(window, side, place, folder, item.verb); });
  return true;
}

}  // namespace

bool ShowShellContextMenu(QWidget* window, Side side, const QPoint& at) {
  PanelState& panel = Panel(side);
  const bool local = ListsLocalFiles(panel);
  if (Forbidden() || (!local && panel.location.Kind() != PlaceKind::Shell)) return false;
  const std::vector<int> rows = RowsForMenu(panel);
  if (rows.empty()) {  // the menu of ".." is that of the parent, but "New" creates where the user sees it
    const tfileitem* cursor = panel.CursorItem();
    const bool up = cursor && cursor->IsParent();
    return panel.listKind == PanelListKind::Location &&
           ShowMenuOfFolder(window, side, up ? panel.location.Parent() : panel.location, at, true,
                            FolderTakingFiles(panel));
  }
  const tfileitem& first = panel.List()[rows[0]];
  if (rows.size() == 1 && first.IsDir() && !local && !(first.Flags & flag::kHasPath))
    return ShowFolderMenu(window, side, {.path = std::string(IdListOf(first))}, at, false);
  const std::uint32_t list = panel.listNumber;
  const std::vector<std::string> selected = panel.SelectedNames();
  const std::string path = PathOfEntry(panel, first);
  Show(window, side, {}, EntryMenu(panel, rows), at, [&](const MenuItem& item) {
    // The panel may have been read again while the menu was open.
    const std::vector<int> now = RowsForMenu(panel);
    const bool same = panel.listNumber == list || (!now.empty() && panel.SelectedNames() == selected &&
                                                   PathOfEntry(panel, panel.List()[now[0]]) == path);
    if (!same || now.empty()) return PanelHost().Beep(BeepKind::Default);
    RunOnEntries(window, side, now, item);
  });
  return true;
}

bool ShowPathMenu(QWidget* window, const FileData& entry, const QPoint& at) {
  if (Forbidden()) return false;
  Show(window, ActivePanel(), {}, PathMenu(entry), at, [&, path = entry.Name](const MenuItem& item) {
    if (item.verb == Verb::Open) return StartAll({path}, "open");
    if (item.verb == Verb::OfType) return StartAll({path}, item.typeVerb);
    if (item.verb == Verb::OpenWith) return (void)ShowOpenWith(window, path);
    if (item.verb == Verb::Properties) return ShowProperties(window, {path});
    PutOnClipboard({.paths = {path}, .cut = item.verb == Verb::Cut});
  });
  return true;
}

bool ShowFolderMenu(QWidget* window, Side side, const Location& place, const QPoint& at, bool withNew) {
  return ShowMenuOfFolder(window, side, place, at, withNew);
}

}  // namespace shell
