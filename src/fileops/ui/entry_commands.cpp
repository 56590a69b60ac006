#include "fileops/ui/entry_commands.h"

#include <algorithm>

#include "fileops/attributes.h"
#include "fileops/count_tree.h"
#include "fileops/job/ui/command_steps.h"
#include "fileops/make_folder.h"
#include "fileops/ui/attributes_dialog.h"
#include "foundation/files/drives.h"
#include "foundation/text/path_text.h"
#include "foundation/text_ids.h"
#include "foundation/texts.h"
#include "foundation/ui/await.h"
#include "foundation/ui/dialogs/input_dialogs.h"
#include "foundation/ui/gui_host.h"
#include "foundation/ui/message_box.h"
#include "panels/local_folder_of.h"
#include "panels/place_provider.h"
#include "panels/refresh.h"
#include "panels/result_list.h"
#include "platform/files/folders.h"

// New folders

namespace {

// The entry of the panel that shows the folder or leads to it.
std::string EntryFor(const PanelState& panel, const std::string& made) {
  const std::string folder = ShownLocalFolder(panel);
  if (panel.view == PanelView::Tree) return made;
  if (!made.starts_with(folder)) return {};
  return made.substr(folder.size(), made.find('\\', folder.size()) - folder.size());
}

}  // namespace

void MakeDirectoryCommand(QWidget* window, Side side) {
  constexpr int kNewFolderHelp = 146;
  const std::string folder = ShownLocalFolder(Panel(side));
  if (folder.empty() && Panel(side).location.Kind() == PlaceKind::Shell)
    return PanelHost().Beep(BeepKind::Default);
  const FolderLook seen = LookAtFolders({}, folder);
  TextQuestion question{.caption = "Zarvane", .prompt = LoadLangString(text::kNewFolder), .text = {}};
  if (InputDialog(window, question, kNewFolderHelp) != kOk || question.text.empty()) return;
  if (ShowsSwappedFolder(window, {.folder = folder, .entries = {}, .rows = {}}, seen)) return;
  CreatePanelDirectory(window, side, question.text);
}

bool CreatePanelDirectory(QWidget* window, Side side, std::string_view name) {
  PanelState& panel = Panel(side);
  const std::string folder = ShownLocalFolder(panel);
  if (folder.empty()) {
    Warn(window, LoadLangString(text::kNoSourceFolder));
    return false;
  }
  const NewFolder made = Await(window, [&](Progress&) { return MakeFolderAt(folder, name); });
  if (made.error == 0 && made.changed == AddBackslash(folder))
    panel.cursorNameAfterReread = EntryFor(panel, made.path);
  if (!made.changed.empty()) PlacesChanged({{.path = made.changed}});
  if (made.error) Warn(window, NotMadeText(name, made.error));
  return made.error == 0;
}

// Attributes

void ChangeAttributesCommand(QWidget* window, Side side) {
  PanelState& panel = Panel(side);
  if (panel.location.IsArchive()) return Warn(window, LoadLangString(text::kNotWithPackedFiles));
  const auto taken = TakeEntriesOrTell(window, side);
  if (!taken) return;
  const FolderLook seen = LookAtFolders(*taken);
  const bool single = taken->entries.size() == 1 && !taken->entries[0].IsDir();
  AttributeChoices choices = single ? ChoicesOf(taken->entries[0]) : AttributeChoices();
  if (!ChangeAttributesDlg(window, choices, single) || choices.ChangesNothing()) return;

  const bool tree = panel.view == PanelView::Tree;
  NotChanged notChanged;
  Await(window, [&](Progress& progress) {
    SeenFolders folders = seen.get();
    for (std::size_t i = 0; i < taken->entries.size() && progress.GoOn(); ++i) {
      const FileData& entry = taken->entries[i];
      const HeldPath path = folders.HoldEntryOfJob(taken->PathOf(i));
      const bool link = entry.Flags & flag::kLink;
      if (choices.recurse && entry.IsDir() && !link)
        ChangeAttributesTree(path, choices, tree, progress.StopToken(), notChanged);
      // Only a link that the user has seen passes the change on.
      const auto change = [&](std::string_view reach) {
        if (ChangeEntryAttributes(reach, choices) != 0) notChanged.Note(path.Path());
      };
      if (link || !path.Folder())
        change(path.Reach());
      else
        path.Folder()->WithEntry(path.Name(), change);
    }
  });
  panel.SetAll(false);
  taken->folder.empty() ? PlacesChanged() : PlacesChanged({{.path = taken->folder}});
  if (notChanged.entries > 0)
    Warn(window, FormatText(text::kSeveralNotChanged, notChanged.entries, ShortPath(notChanged.first)));
}

// Occupied space

namespace {

struct Clusters {
  std::int64_t source = 0, target = 0;
};

void CountByProvider(const PanelEntries& taken, const Location& place, std::int64_t cluster,
                     const std::stop_token& stop, TreeSum& sum) {
  const auto provider = ProviderOf(place.Kind());
  for (const FileData& entry : taken.entries) {
    if (stop.stop_requested()) return;
    const FolderSum part = entry.IsDir()
                               ? provider->SumOfFolder(place, entry.Name, cluster, stop).value_or(FolderSum())
                               : FolderSum{entry.SizeForSum(), ClusteredSize(entry.SizeForSum(), cluster), 1};
    sum.files += part.files;
    sum.size += part.size;
    sum.neededOnTarget += part.inClusters;
  }
}

std::string SpaceText(const PanelEntries& taken, const Location& place, bool local, bool tree,
                      const std::string& other, const std::stop_token& stop) {
  const auto clusterOf = [](const std::string& folder) {
    return folder.empty() ? std::int64_t{0} : std::max<std::int64_t>(GetClusterSize(folder), 0);
  };
  const std::string source(FolderOf(taken.PathOf(0)));
  const Clusters clusters{.source = local ? clusterOf(source) : 0, .target = clusterOf(other)};
  TreeSum sum;
  if (!local) {
    CountByProvider(taken, place, clusters.target, stop, sum);
  } else {
    const CountOptions options{
        .sourceCluster = clusters.source, .targetCluster = clusters.target, .oneLevel = tree, .stop = stop};
    CountEntries(taken.folder, taken.entries, options, sum);
    if (tree && sum.folders == 1) sum.folders = 0;  // the text then speaks of files only
  }
  std::string text =
      FormatOccupiedSpaceText(sum, clusters.source, clusters.target) + "\r\n" + DriveSpaceText(source);
  Volume here, there;
  const bool two =
      !other.empty() && VolumeOf(source, here) == 0 && VolumeOf(other, there) == 0 && here.id != there.id;
  return two ? text + DriveSpaceText(other) : text;
}

// The entry under the cursor alone, whatever is selected.
PanelEntries TakeCursorEntry(const PanelState& panel) {
  PanelEntries taken{.folder = panel.GetPanelPath(), .entries = {}, .rows = {}, .list = panel.listNumber};
  const tfileitem* item = panel.CursorItem();
  if (!item || item->IsParent()) return taken;
  taken.entries.push_back(*item);
  taken.rows.push_back(panel.rows.Cursor());
  if (IsAbsolutePath(item->Name)) taken.folder.clear();
  return taken;
}

}  // namespace

void CalculateSpaceCommand(QWidget* window, Side side, bool cursorOnly) {
  std::optional<ChosenEntries> taken;
  if (cursorOnly) taken = ChosenEntries{TakeCursorEntry(Panel(side))};
  if (!taken || taken->entries.empty()) taken = TakeEntriesOrTell(window, side);
  if (!taken) return;
  const Location place = Panel(side).location;
  const bool local = ListsLocalFiles(Panel(side)) || place.Kind() == PlaceKind::Shell,
             tree = local && Panel(side).view == PanelView::Tree;
  const PanelState& target = Panel(Other(side));
  const std::string other = ListsLocalFiles(target) ? target.GetPanelPath() : "";
  const std::string text = Await(window, [&](Progress& progress) {
    return SpaceText(*taken, place, local, tree, other, progress.StopToken());
  });
  Box(window, text, "Zarvane", BoxButtons::Ok, BoxIcon::Information);
}
