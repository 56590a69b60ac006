#include "fileops/job/ui/command_steps.h"

#include <QApplication>
#include <map>
#include <thread>

#include "foundation/text/path_text.h"
#include "foundation/text_ids.h"
#include "foundation/texts.h"
#include "foundation/ui/await.h"
#include "foundation/ui/gui_host.h"
#include "foundation/ui/message_box.h"
#include "panels/load.h"
#include "panels/model/panel_state.h"

FolderLook LookAside(std::function<void(SeenFolders&)> note) {
  std::packaged_task<SeenFolders()> look([note = std::move(note)] {
    SeenFolders folders;
    note(folders);
    return folders;
  });
  FolderLook seen = look.get_future();
  std::thread(std::move(look)).detach();
  return seen;
}

std::optional<ChosenEntries> TakeEntriesOrTell(QWidget* window, Side side) {
  PanelState& panel = Panel(side);
  ChosenEntries taken{TakeEntries(panel)};
  if (!taken.entries.empty() && panel.SelectedCount() == 0) {
    const int row = taken.rows[0];
    panel.Set(row, row, true);
    taken.selected = {&panel, [row, list = taken.list](PanelState* shown) {
                        if (shown->listNumber == list) shown->Set(row, row, false);
                      }};
  }
  if (!taken.entries.empty()) return taken;
  QApplication::beep();
  Box(window, LoadLangString(text::kNoFilesSelected), "Zarvane", BoxButtons::Ok, BoxIcon::Information);
  return std::nullopt;
}

bool Agrees(QWidget* window, int help, std::string question, BoxButtons buttons, std::string caption) {
  GuiHost host(window);
  host.help = help;
  const int answer = host.Box({std::move(question), std::move(caption), buttons, BoxIcon::Question});
  return answer == kYes || answer == kOk;
}

void RereadPanelsAt(const std::string& folder) {
  for (const Side side : kSides)
    if (Panel(side).GetPanelPath() == folder) RereadPanel(side);
}

bool ShowsSwappedFolder(QWidget* window, const PanelEntries& taken, const FolderLook& seen) {
  if (!Await(window, [&](Progress&) { return seen.get().Swapped(taken.folder); })) return false;
  Warn(window, FormatText(text::kShownFolderSwapped, ShortPath(taken.folder)));
  RereadPanelsAt(taken.folder);
  return true;
}

FolderLook LookAtFolders(const PanelEntries& taken, const std::string& target) {
  // The folders in the panels, as they were read. Of one that both show, the active panel knows.
  std::map<std::string, Entry> shown;
  for (const Side side : {ActivePanel(), Other(ActivePanel())})
    if (const PanelState& panel = Panel(side);
        panel.listKind == PanelListKind::Location && panel.folderAsRead.inode)
      shown.emplace(panel.GetPanelPath(), panel.folderAsRead);
  const FolderLook sources = LookAside([taken, shown](SeenFolders& folders) {
    folders.NoteAround(taken.folder, taken.entries);
    for (const auto& [folder, read] : shown) folders.NoteAsRead(folder, read);
  });
  if (target.empty()) return sources;
  const FolderLook proposed = LookAside([target, shown](SeenFolders& folders) {
    folders.NoteIfNew(target);
    for (const auto& [folder, read] : shown) folders.NoteAsRead(folder, read);
  });
  return std::async(std::launch::deferred, [=] {
    SeenFolders all = sources.get();
    if (proposed.wait_for(std::chrono::seconds(0)) == std::future_status::ready) all.Add(proposed.get());
    return all;
  });
}
