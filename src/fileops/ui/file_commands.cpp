#include "fileops/ui/file_commands.h"

#include <QWidget>

#include "fileops/shell/ui/transfers.h"
#include "fileops/ui/comment_dialog.h"
#include "fileops/ui/copy_command.h"
#include "fileops/ui/delete_command.h"
#include "fileops/ui/entry_commands.h"
#include "panels/model/shell_place.h"
#include "panels/result_list.h"

namespace {

void ChangeAttributes(QWidget& window) {
  const PanelState& panel = Panel(ActivePanel());
  if (ListsLocalFiles(panel) || panel.location.IsArchive() || !GetPanelShellDir(panel.location).empty())
    return ChangeAttributesCommand(&window, ActivePanel());
  if (!ProviderOf(panel.location.Kind())->ChangeAttributes(ActivePanel())) ShowNotSupported(PanelHost());
}

void ShowSizeOrProperties(const UserCommand& command) {
  const bool several = Panel(ActivePanel()).SelectedCount() > 1;
  ExecuteCommand({.number = several ? cm_OccupiedSpace : cm_Properties, .modifiers = command.modifiers});
}

void Copy(QWidget& window, const FileOrder& order) {
  CopyCommand command{.kind = order.operation,
                      .side = order.side,
                      .target = order.target,
                      .samePanel = order.samePanel,
                      .fromMouse = order.fromMouse};
  if (order.entries.empty()) return CopyMoveCommand(&window, command);
  if (order.typed) {
    PanelEntries taken = InCommonFolder(order.entries);
    const FolderLook seen = LookAtFolders(taken);
    return StartCopyMove(&window, command, std::move(taken), seen);
  }
  command.seen = LookAtFolders({.folder = {}, .entries = order.entries, .rows = {}}, command.target);
  if (shell::AgreesToTransfer(&window, command, order.entries.size()))
    shell::BringEntries(&window, command, order.entries);
}

void Delete(QWidget& window, const FileOrder& order) {
  const DeleteCommand command{.side = order.side,
                              .trashSwapped = order.held.shift,
                              .fromMouse = order.fromMouse || order.option != 0};
  if (order.typed) return DeleteTypedFiles(&window, command, order.entries);
  DeleteFilesCommand(&window, command);
}

}  // namespace

Subsystem FileOperations(QWidget& window) {
  Subsystem files;
  files.commands = {
      {cm_ChangeAttributes, [&](const UserCommand&) { ChangeAttributes(window); }},
      {cm_OccupiedSpace, [&](const UserCommand&) { CalculateSpaceCommand(&window, ActivePanel(), false); }},
      {cm_SizeOrProperties, ShowSizeOrProperties},
      {cm_FileComment, [&](const UserCommand&) { EditFileComment(&window); }},
  };
  files.fileCalls = {
      {FileCall::CopyFiles, [&](const FileOrder& order) { Copy(window, order); }},
      {FileCall::Delete, [&](const FileOrder& order) { Delete(window, order); }},
      {FileCall::MakeFolder, [&](const FileOrder& order) { MakeDirectoryCommand(&window, order.side); }},
  };
  return files;
}
