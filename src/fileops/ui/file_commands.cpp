#include "fileops/ui/file_commands.h"

#include "commands/commands.h"
#include "commands/file_keys.h"
#include "fileops/ui/copy_command.h"
#include "fileops/ui/delete_command.h"
#include "fileops/ui/entry_commands.h"
#include "foundation/ui/dialog.h"
#include "foundation/ui/progress_window.h"
#include "foundation/ui/qt_text.h"
#include "panels/load.h"
#include "panels/loaders.h"

namespace {

constexpr int kSpace = 503, kProperties = 510;

OperationKind KindOf(FileWay way) {
  return way == FileWay::Copy   ? OperationKind::Copy
         : way == FileWay::Move ? OperationKind::Move
                                : OperationKind::Shortcut;
}

void CalculateSpace(QWidget& window, bool cursorOnly) {
  const int side = ActivePanel();
  const Location place = Panel(side).location;
  const auto& sizes = Loaders().folderSize;
  FolderSize folderSize;
  if (const auto known = sizes.find(place.Kind()); known != sizes.end())
    folderSize = [place, size = known->second](std::string_view folder, std::stop_token stop) {
      return size(place, folder, stop);
    };
  CalculateSpaceCommand(&window, side, cursorOnly, folderSize);
}

void ChangeAttributes(QWidget& window) {
  const PlaceKind kind = Panel(ActivePanel()).location.Kind();
  if (kind != PlaceKind::Folder && kind != PlaceKind::Archive) return ShowNotSupported(PanelHost());
  ChangeAttributesCommand(&window, ActivePanel());
}

// While the window is minimised its title tells how far an operation is.
void ShowInTitle(std::string_view text) {
  static QString own;
  QWidget& window = *MainWindow();
  if (own.isEmpty()) own = window.windowTitle();
  window.setWindowTitle(text.empty() ? own : ToQt(text));
  if (text.empty()) own.clear();
}

}  // namespace

void SetFileCommands(QWidget& window) {
  SetProgressHooks({.title = ShowInTitle, .toBackground = [] { Panel(ActivePanel()).SetAll(false); }});
  SetFileCall(FileCall::CopyFiles, [&](const FileOrder& order) {
    CopyMoveCommand(&window, {.kind = KindOf(order.way),
                              .side = order.side,
                              .target = order.target,
                              .samePanel = order.samePanel});
  });
  SetFileCall(FileCall::Delete, [&](const FileOrder& order) {
    DeleteFilesCommand(&window,
                       {.side = order.side, .otherWay = order.held.shift, .fromMouse = order.option != 0});
  });
  SetFileCall(FileCall::MakeFolder,
              [&](const FileOrder& order) { MakeDirectoryCommand(&window, order.side); });
  SetCommand(502, [&](const UserCommand&) { ChangeAttributes(window); });
  SetCommand(kSpace, [&](const UserCommand&) { CalculateSpace(window, false); });
  SetCommand(1003, [](const UserCommand& command) {
    ExecuteCommand(
        {.number = Panel(ActivePanel()).Count() > 1 ? kSpace : kProperties, .modifiers = command.modifiers});
  });
}
