#include "fileops/shell/ui/shell_commands.h"

#include <QLabel>
#include <QWidget>

#include "fileops/job/ui/command_steps.h"
#include "fileops/shell/shares.h"
#include "fileops/shell/shell_folders.h"
#include "fileops/shell/ui/clipboard.h"
#include "fileops/shell/ui/drag_source.h"
#include "fileops/shell/ui/properties_dialog.h"
#include "foundation/files/drives.h"
#include "foundation/settings.h"
#include "foundation/text/path_text.h"
#include "foundation/text_ids.h"
#include "foundation/texts.h"
#include "foundation/ui/controls/list_control.h"
#include "foundation/ui/dialog.h"
#include "foundation/ui/translate.h"
#include "panels/model/shell_place.h"
#include "panels/navigation.h"
#include "panels/refresh.h"
#include "panels/result_list.h"
#include "platform/paths.h"

namespace shell {
namespace {

constexpr int kNetworkHelp = 144;
constexpr std::pair<int, std::string_view> kSpecialFolders[] = {
    {cm_OpenDesktop, shell_folder::kDesktop},           {cm_OpenComputer, shell_folder::kComputer},
    {cm_OpenControlPanel, shell_folder::kControlPanel}, {cm_OpenFonts, shell_folder::kFonts},
    {cm_OpenNetwork, shell_folder::kNetwork},           {cm_OpenPrinters, shell_folder::kPrinters},
    {cm_OpenRecycleBin, shell_folder::kTrash},
};

PanelState& Active() {
  return Panel(ActivePanel());
}

void Beep() {
  PanelHost().Beep(BeepKind::Error);
}

void Inform(int text) {
  PanelHost().Box({.text = LoadLangString(text), .icon = BoxIcon::Information});
}

// Entries of archives and servers have no path for others. Said aloud, or a paste would bring older files.
void PutSelectionOnClipboard(bool cut) {
  std::vector<std::string> paths = PathsForOthers(Active());
  if (paths.empty() && !ListsLocalFiles(Active())) return ShowNotSupported(PanelHost());
  const PanelEntries taken = TakeEntries(Active());
  if (ShowsSwappedFolder(MainWindow(), taken, LookAtFolders(taken))) return;
  PutOnClipboard({.paths = std::move(paths), .cut = cut});
}

void EditSecurity(QWidget* window, PropertiesPage page) {
  const std::vector<std::string> paths = PathsForOthers(Active());
  if (paths.empty()) return Beep();
  ShowProperties(window, paths, page);
}

void RunAsUser() {
  constexpr char kSection[] = "Configuration", kKey[] = "LastRunAs";
  const std::vector<std::string> programs = PathsForOthers(Active());
  if (programs.empty() || (CurrentSettings()->restrictInterface & kStartNoPrograms)) return Beep();
  const std::optional<Login> login =
      AskLogin(PanelHost(), LoadLangString(text::kRunAs), MainSettings().Get(kSection, kKey, "root"));
  if (!login) return;
  (void)MainSettings().Set(kSection, kKey, login->user);
  RunForPanel([=](Progress& progress, OperationHost& host) {
    for (std::size_t i = 0; i < programs.size() && progress.GoOn(); ++i) {
      const ToolResult result = StartAs(programs[i], login->user, login->password, progress.StopToken());
      if (result.Done() || !progress.GoOn()) continue;
      host.Beep(BeepKind::Error);
      const std::string why = result.error || !result.output.empty() ? "\r" + FailureOf(result) : "";
      const BoxText box{.text = FormatText(text::kNotStartedAs, ShortPath(programs[i]), login->user) + why,
                        .buttons = i + 1 < programs.size() ? BoxButtons::OkCancel : BoxButtons::Ok,
                        .icon = BoxIcon::Warning};
      if (host.Box(box) != kOk) return;
    }
  });
}

// By the user's own command: the panels are checked whatever the settings say.
void DrivesChanged() {
  PostToMainWindow({.id = WM_DEVICECHANGE, .a = true});
}

void ConnectNetDriveDlg() {
  TextQuestion question{.caption = LoadLangString(text::kConnectNetworkDrive),
                        .prompt = LoadLangString(text::kNetworkAddress),
                        .text = {}};
  if (PanelHost().AskText(question) != kOk || question.text.empty()) return;
  std::string before;
  for (const Drive& drive : Drives()) before += drive.letter;
  const auto connect = [=, address = question.text](Progress& progress, OperationHost& host) {
    if (!ConnectShare(host, address, progress.StopToken())) return '\0';
    DrivesChanged();
    return FindNewDrive(before);
  };
  if (const char drive = AwaitForPanel(connect).value_or('\0')) ChooseDrive(ActivePanel(), drive);
}

void DisconnectNetDriveDlg(QWidget* window) {
  std::vector<KnownShare> shares = KnownShares();
  std::erase_if(shares, [](const KnownShare& share) { return share.folder.empty(); });
  if (shares.empty()) return Inform(text::kNoNetworkDrive);
  std::vector<std::string> lines;
  for (const KnownShare& share : shares)
    lines.push_back(share.name + "  (" + DisplayName(share.folder) + ")");
  Dialog dialog(LoadLangString(text::kDisconnectNetworkDrive), "DisconnectDrive");
  auto* list = new TextListControl;
  list->SetTexts(std::move(lines));
  list->Choose(0);
  dialog.Body()->addWidget(list);
  dialog.AddHelpButton(kNetworkHelp);
  dialog.AddOkCancel();
  dialog.SetWidth(64);
  Translate(&dialog, 0);
  if (ShowFormModal(dialog, window) != kOk || list->ChosenRow() < 0) return;
  RunForPanel([folder = shares[list->ChosenRow()].folder](Progress& progress, OperationHost& host) {
    if (DoneOrTell(host, Unmount(folder, progress.StopToken()))) DrivesChanged();
  });
}

void ShowFileOpenedBy() {
  const tfileitem* item = Active().CursorItem();
  if (!item || !(ListsLocalFiles(Active()) || (item->Flags & flag::kHasPath))) return Beep();
  RunForPanel([path = PathOfEntry(Active(), *item)](Progress& progress, OperationHost& host) {
    host.Box({.text = OpenedByText(path, progress.StopToken()), .caption = DisplayName(path)});
  });
}

void ConnectAdminShare() {
  const std::string path = Active().GetPanelPath();
  if (!IsUncPath(path) || path == shell_folder::kNetwork) return Beep();
  const std::string server = path.substr(0, path.find('\\', shell_folder::kNetwork.size()));
  const std::optional<Login> login = AskLogin(PanelHost(), server);
  if (!login) return;
  RunForPanel([=](Progress& progress, OperationHost& host) {
    std::vector<ServerShare> shares;
    if (DoneOrTell(host, ListShares(NameOf(server), *login, shares, progress.StopToken())))
      ShowAdminShares(server, *login);
  });
  PlacesChanged();
}

}  // namespace

Subsystem ShellCommands(QWidget& window) {
  QWidget* const over = &window;
  Subsystem door{.places = {std::make_shared<ShellFolders>()}};
  door.Add({
      {cm_CutToClipboard, [](const UserCommand&) { PutSelectionOnClipboard(true); }},
      {cm_CopyToClipboard, [](const UserCommand&) { PutSelectionOnClipboard(false); }},
      {cm_PasteFromClipboard,
       [=](const UserCommand&) { Paste(over, ActivePanel(), FolderTakingFiles(Active())); }},
      {cm_SecurityPermissions, [=](const UserCommand&) { EditSecurity(over, PropertiesPage::Permissions); }},
      {cm_SecurityOwner, [=](const UserCommand&) { EditSecurity(over, PropertiesPage::Owner); }},
      {cm_SecurityAuditing, [](const UserCommand&) { Inform(text::kNoAuditing); }},
      {cm_RunAs, [](const UserCommand&) { RunAsUser(); }},
      {cm_ConnectNetworkDrive, [](const UserCommand&) { ConnectNetDriveDlg(); }},
      {cm_DisconnectNetworkDrive, [=](const UserCommand&) { DisconnectNetDriveDlg(over); }},
      {cm_WhoHasFileOpen, [](const UserCommand&) { ShowFileOpenedBy(); }},
      {cm_AdministrativeShare, [](const UserCommand&) { ConnectAdminShare(); }},
  });
  for (const auto& folder : kSpecialFolders)
    door.Add({{folder.first,
               [name = folder.second](const UserCommand&) { OpenSpecialFolder(ActivePanel(), name); }}});
  door.closing = [] {
    WipeDraggedCopies();
    ForgetAdmittedUsers();
  };
  return door;
}

}  // namespace shell
