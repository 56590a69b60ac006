#include "panels/local_folder_of.h"

#include "foundation/text/path_text.h"
#include "panels/model/shell_place.h"

std::string LocalFolderOf(const PanelState& panel) {
  const std::string shown = ShownLocalFolder(panel);
  return shown.empty() ? AddBackslash(panel.GetLocalDir()) : shown;
}

std::string ShownLocalFolder(const PanelState& panel) {
  return panel.location.IsOnDisk() ? panel.AppendTreeCursorDir(panel.GetPanelDir())
                                   : GetPanelShellDir(panel.location);
}
