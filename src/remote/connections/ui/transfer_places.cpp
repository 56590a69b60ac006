#include "remote/connections/ui/transfer_places.h"

#include "foundation/text/path_text.h"
#include "foundation/text_ids.h"
#include "foundation/texts.h"
#include "foundation/ui/await.h"
#include "foundation/ui/dialog.h"
#include "foundation/work/warn.h"
#include "panels/local_folder_of.h"
#include "remote/connections/addresses.h"
#include "remote/connections/remote_folder.h"

namespace remote {

std::string DefaultLocalFolder() {
  for (const Side side : {ActivePanel(), Other(ActivePanel())})
    if (const std::string shown = ShownLocalFolder(Panel(side)); !shown.empty()) return shown;
  return LocalFolderOf(Panel(ActivePanel()));
}

std::string ProposedFolder(const FileOrder& order) {
  return order.place && order.place->Kind() == PlaceKind::Folder ? order.place->FullPath()
                                                                 : LocalFolderOf(Panel(Other(order.side)));
}

std::string ProposedName(const PanelEntries& taken) {
  return taken.entries.size() == 1 && !taken.entries[0].IsDir() ? std::string(taken.entries[0].LastPart())
                                                                : "*.*";
}

std::optional<CopyDestination> AwaitLocalTarget(OperationHost& host, const std::string& typed,
                                                const std::string& defaultFolder, std::size_t count,
                                                const FolderLook& seen) {
  return Await(MainWindow(), [&](Progress&) {
    auto target = CheckLocalTarget(host, typed, defaultFolder, count);
    if (target && seen.valid() && seen.get().Swapped(target->folder)) {
      Warn(host, FormatText(text::kTargetFolderSwapped, ShortPath(target->folder)));
      target.reset();
    }
    return target;
  });
}

ServerFolder ServerFolderOf(const Connection& connection, std::string path) {
  return {connection.Settings(),
          std::move(path),
          {.mode = CurrentTransferMode(), .preserveDates = DefaultChoice(kPreserveDatesKey)}};
}

}  // namespace remote
