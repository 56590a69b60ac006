#include "tools/print/ui/print_command.h"

#include <climits>

#include "foundation/text/number_text.h"
#include "foundation/text_ids.h"
#include "foundation/texts.h"
#include "foundation/ui/await.h"
#include "foundation/ui/dialogs/input_dialogs.h"
#include "foundation/ui/message_box.h"
#include "panels/result_list.h"
#include "panels/tree/folder_tree.h"
#include "panels/tree/tree_panel.h"
#include "tools/print/ui/print_window.h"

namespace tools {

namespace {

// False: the user has cancelled, or was told that the mask takes nothing.
bool AddSubfolders(QWidget* window, const PanelState& panel, std::vector<FileData>& entries) {
  TargetQuestion question{.caption = LoadLangString(text::kPrintFolder),
                          .prompt = LoadLangString(text::kFolderLevels),
                          .target = "-1",
                          .typeLabel = LoadLangString(text::kOnlyFilesOfType),
                          .tree = false};
  std::optional<int> levels;
  while (!levels) {
    if (CopyTargetDialog(window, question) != kOk) return false;
    levels = ParseInteger(question.target);
    if (!levels) Warn(window, FormatText(text::kNoNumberOfLevels, question.target));
  }
  const SubfolderListing listing{panel.GetPanelPath(), std::move(entries), panel.Order(),
                                 *levels == -1 ? INT_MAX : *levels,
                                 question.fileType.empty() ? "*.*" : question.fileType};
  bool stopped = false;
  entries = Await(window, [&](Progress& progress) {
    std::vector<FileData> lines = ExpandSubdirLevels(listing, progress.StopToken());
    stopped = progress.StopToken().stop_requested();
    return lines;
  });
  if (entries.empty() && !stopped)
    Box(window, LoadLangString(text::kNoMatchesFound), "Zarvane", BoxButtons::Ok, BoxIcon::Information);
  return !entries.empty() && !stopped;
}

}  // namespace

void PrintFileListCommand(QWidget* window, bool withSubfolders) {
  PanelState& panel = Panel(ActivePanel());
  const bool tree = panel.view == PanelView::Tree;
  PrintedList list{panel.GetPanelFullPath(), tree                             ? PrintKind::Tree
                                             : panel.view == PanelView::Brief ? PrintKind::Brief
                                                                              : PrintKind::Full};
  if (tree || panel.listKind == PanelListKind::Generated) {
    for (const FileItemPtr& item : panel.List()) list.entries.push_back(*item);
    for (int row = 0; tree && row < panel.List().Count(); ++row)
      list.tree.push_back(PanelTreeRow(ActivePanel(), row));
    if (tree) list.title = panel.location.Root().FullPath();
    return PrintFileList(window, std::move(list));
  }
  for (const int row : panel.PrepareSelection()) list.entries.push_back(panel.List()[row]);
  if (list.entries.empty())
    return (void)Box(window, LoadLangString(text::kNoFilesSelected), "Zarvane", BoxButtons::Ok,
                     BoxIcon::Information);
  if (!withSubfolders || !ListsLocalFiles(panel))
    AppendSizeLine(list.entries);
  else if (!AddSubfolders(window, panel, list.entries))
    return;
  PrintFileList(window, std::move(list));
}

void PrintTree(QWidget* over, const FolderTree& tree) {
  PrintedList list{tree.Root(), PrintKind::Tree};
  for (int row = 0; row < tree.Count(); ++row) {
    list.entries.push_back({.Name = tree.Path(row), .Attr = attr::kFolder});
    list.tree.push_back(tree.TreeRowOf(row));
  }
  PrintFileList(over, std::move(list));
}

}  // namespace tools
