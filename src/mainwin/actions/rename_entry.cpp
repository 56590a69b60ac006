#include "mainwin/actions/rename_entry.h"

#include "archives/pack/panel_changes.h"
#include "fileops/copy/copy_engine.h"
#include "fileops/copy/copy_plan.h"
#include "fileops/job/overwrite.h"
#include "fileops/job/typed_names.h"
#include "foundation/files/look_up.h"
#include "foundation/text/path_text.h"
#include "foundation/text/target_mask.h"
#include "foundation/text_ids.h"
#include "foundation/work/warn.h"
#include "panels/load.h"
#include "panels/model/panel_state.h"
#include "panels/place_provider.h"
#include "panels/refresh.h"
#include "panels/result_list.h"
#include "platform/files/entry.h"
#include "platform/files/folders.h"
#include "platform/paths.h"

std::string RenameTarget(std::string_view path, std::string_view typed) {
  // In a plain name every character stands for itself.
  if (typed != ".." && typed.find_first_of("\\/*?") == typed.npos)
    return std::string(FolderOf(path)) + NameFromHost(NameToHost(typed));
  const std::size_t name = typed.find_last_of("\\/") + 1;  // npos + 1 is 0
  const bool isMask = typed.find_first_of("*?", name) != typed.npos;
  if (!isMask && typed.substr(name) != "..") return FullPath(WithTypedName(path, typed));
  const std::string folder = WithTypedName(path, typed.substr(0, isMask ? name : typed.npos));
  const std::string mask = isMask ? WithAllCharacters(typed.substr(name), "*?") : "*.*";
  return FullPath(AddBackslash(folder) + ApplyTargetMask(mask, NameOf(path)));
}

bool RenameCursorEntry(Side side, std::string_view typed, const SeenFolders& seen) {
  const tfileitem* item = Panel(side).CursorItem();
  if (!item || item->IsParent()) return false;
  if (ProviderOf(Panel(side).location.Kind())->RenameInRow(side, typed)) return true;
  if (IsZip(Panel(side).location)) return archives::RenameInZip(side, FileData(*item), typed);
  if (!ListsLocalFiles(Panel(side)) && !(item->Flags & flag::kHasPath)) {
    ShowNotSupported(PanelHost());
    return false;
  }
  const std::string source = PathOfEntry(Panel(side), *item);
  const bool isFile = !item->IsDir();
  std::string target = RenameTarget(source, typed);
  if (target == source) return true;
  EntryResult brought{.result = kStopped};
  const std::array shown = {PlaceShownIn(kRight), PlaceShownIn(kLeft)};
  std::array<bool, 2> shows = {};
  RunForPanel(
      [&](Progress& progress, OperationHost& host) {
        const std::optional<HeldPath> held = seen.HoldUnlessSwapped(source);
        if (!held) return Warn(host, text::kFolderHasChanged);
        // On a volume that ignores case the folder itself answers to its new name.
        if (NamesFolder(target, NameOf(target)) && !SameEntry(source, target))
          target = AddBackslash(target) + std::string(NameOf(source));
        Operation operation(host, {std::shared_ptr<void>(), &progress});  // which outlives the job
        operation.kind = OperationKind::Move;
        operation.flags = GetOverwriteFlags();
        brought = BringEntry(operation, *held, target);
        operation.Finish();
        const Location from{.path = std::string(FolderOf(source))},
            to{.path = std::string(FolderOf(brought.target))};
        for (const Side each : kSides)
          shows[each] = ShowsChange(shown[each], from) || ShowsChange(shown[each], to);
      },
      false);
  if (brought.result != kDone) return false;
  if (Panel(side).listKind == PanelListKind::Location && FolderOf(brought.target) == FolderOf(source))
    Panel(side).cursorNameAfterReread = brought.target;
  for (const Side each : {side, Other(side)}) {
    if (Panel(each).listKind != PanelListKind::Location)
      RenameInResults(Panel(each), {{source, brought.target}});
    else if (shows[each])
      RereadPanel(each);
  }
  if (isFile) archives::OfferSelfExtractor(source, brought.target);
  return true;
}
