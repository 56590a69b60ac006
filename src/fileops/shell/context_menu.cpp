#include "fileops/shell/context_menu.h"

#include <algorithm>
#include <set>

#include "fileops/shell/file_verbs.h"
#include "foundation/settings.h"
#include "foundation/text/path_text.h"
#include "foundation/text/short_text.h"
#include "foundation/text_ids.h"
#include "foundation/texts.h"
#include "panels/drawing/path_display.h"
#include "panels/model/archive_ext.h"
#include "panels/model/shell_place.h"
#include "panels/result_list.h"
#include "platform/ascii.h"
#include "platform/drives/volumes.h"
#include "platform/paths.h"
#include "platform/unicode.h"

namespace shell {
namespace {

constexpr std::size_t kLongestTitle = 80, kMostToStart = 15;

struct Builder {
  MenuItems items;
  void Add(Verb verb, int text, bool wanted = true) {
    if (wanted) items.push_back({verb, LoadLangString(text)});
  }
  void Separate() {
    if (!items.empty() && items.back().verb != Verb::Separator) items.emplace_back();
  }
};

std::string TitleOf(std::string_view name, bool folder) {
  const auto settings = CurrentSettings();
  std::string title = DisplayName(settings->small83Names ? DisplayCasePath(name) : std::string(name));
  if (CharacterCount(title) > kLongestTitle)
    title = std::string(FirstCharacters(title, kLongestTitle)) + "..";
  return ReplaceChar(folder && settings->dirBrackets ? "[" + title + "]" : title, '&', "&&");
}

// The verbs that the types of all the entries have.
std::vector<FileVerb> CommonVerbs(const PanelState& panel, const std::vector<int>& rows) {
  std::vector<FileVerb> common = VerbsOf(panel.List()[rows[0]]);
  std::set<std::pair<bool, std::string_view>> seen;
  for (std::size_t i = 1; i < rows.size() && !common.empty(); ++i) {
    const tfileitem& item = panel.List()[rows[i]];
    if (!seen.emplace(item.IsDir(), item.GetExt()).second) continue;
    const std::vector<FileVerb> own = VerbsOf(item);
    std::erase_if(common, [&](const FileVerb& each) {
      return std::ranges::count(own, each.verb, &FileVerb::verb) == 0;
    });
  }
  return common;
}

MenuItems TrashEntryMenu() {
  Builder menu;
  menu.Add(Verb::Restore, text::kShellRestore);
  menu.Separate();
  menu.Add(Verb::Delete, text::kMenuDelete);
  menu.Separate();
  menu.Add(Verb::Properties, text::kMenuProperties);
  return menu.items;
}

void AddDriveVerbs(Builder& menu, const std::string& path) {
  if (!IsRootPath(path)) return;
  menu.Add(Verb::Disconnect, text::kShellDisconnect, IsUncPath(path));
  for (const Drive& drive : Drives()) {
    if (drive.letter != LowerAscii(path[0])) continue;
    menu.Add(Verb::Eject, text::kShellEject,
             drive.kind == VolumeKind::Removable || drive.kind == VolumeKind::Cd);
    menu.Add(Verb::Disconnect, text::kShellDisconnect, !drive.share.empty() && drive.mounted);
  }
}

}  // namespace

std::vector<int> RowsForMenu(const PanelState& panel) {
  std::vector<int> rows;
  for (int row = 0; panel.SelectedCount() > 0 && row < panel.List().Count(); ++row)
    if (panel.Has(row)) rows.push_back(row);
  const tfileitem* cursor = panel.CursorItem();
  if (rows.empty() && cursor && !cursor->IsParent() && !cursor->IsTreeRoot())
    rows.push_back(panel.rows.Cursor());
  return rows;
}

MenuItems EntryMenu(const PanelState& panel, const std::vector<int>& rows) {
  const bool local = ListsLocalFiles(panel);
  const std::string folder = local ? "" : ShellNameOf(panel.location);
  if (folder == shell_folder::kTrash) return TrashEntryMenu();
  const tfileitem& first = panel.List()[rows[0]];
  const bool one = rows.size() == 1, oneFolder = one && first.IsDir();
  // One slip of the mouse must not start hundreds of programs.
  const bool mayStart =
      rows.size() <= kMostToStart && !(CurrentSettings()->restrictInterface & kStartNoPrograms);
  Builder menu;
  if (one) menu.items.push_back({Verb::Open, TitleOf(first.LastPart(), first.IsDir())});
  const auto hasPath = [&](int row) { return local || (panel.List()[row].Flags & flag::kHasPath); };
  if (std::ranges::none_of(rows, hasPath)) return menu.items;

  const bool files = std::ranges::none_of(rows, [&](int row) { return panel.List()[row].IsDir(); });
  menu.Add(Verb::Open, text::kShellOpen, !one && files && mayStart);
  if (mayStart)
    for (const FileVerb& each : CommonVerbs(panel, rows))
      menu.items.push_back({Verb::OfType, each.caption, each.verb});
  menu.Add(Verb::OpenWith, text::kShellOpenWith, one && files && mayStart);
  if (files) menu.items.push_back({Verb::View, LoadLangString(text::kMenuView) + " (Zivuri)"});
  menu.Separate();
  menu.Add(Verb::Cut, text::kShellCut);
  menu.Add(Verb::Copy, text::kShellCopy);
  menu.Add(Verb::Pack, text::kPackFiles, local);
  const auto isArchive = [&](int row) { return IsArchiveExt(panel.List()[row].GetExt()); };
  menu.Add(Verb::Unpack, text::kUnpackFiles, local && files && std::ranges::all_of(rows, isArchive));
  menu.Add(Verb::Paste, text::kShellPaste, oneFolder);
  menu.Separate();
  menu.Add(Verb::Shortcut, text::kMenuCreateShortcut);
  menu.Add(Verb::Delete, text::kMenuDelete);
  menu.Add(Verb::Rename, text::kMenuRename, one && (local || folder == shell_folder::kDesktop));
  menu.Separate();
  menu.Add(Verb::Properties, text::kMenuProperties);
  return menu.items;
}

MenuItems PathMenu(const FileData& entry) {
  Builder menu;
  if (!(CurrentSettings()->restrictInterface & kStartNoPrograms)) {
    menu.items.push_back({Verb::Open, TitleOf(entry.LastPart(), false)});
    for (const FileVerb& each : VerbsOf(entry)) menu.items.push_back({Verb::OfType, each.caption, each.verb});
    menu.Add(Verb::OpenWith, text::kShellOpenWith, !entry.IsDir());
    menu.Separate();
  }
  menu.Add(Verb::Cut, text::kShellCut);
  menu.Add(Verb::Copy, text::kShellCopy);
  menu.Separate();
  menu.Add(Verb::Properties, text::kMenuProperties);
  return menu.items;
}

MenuItems FolderMenu(const Location& place, bool withNew) {
  const std::string name = ShellNameOf(place);
  Builder menu{
      {{Verb::Open, TitleOf(name.empty() ? NameOf(DelBackslash(place.path)) : ShellCaption(name), false)}}};
  menu.Add(Verb::EmptyTrash, text::kShellEmptyTrash, name == shell_folder::kTrash);
  if (!name.empty() && name != shell_folder::kDesktop) return menu.items;
  menu.Add(Verb::Find, text::kShellFind, name.empty());
  menu.Separate();
  AddDriveVerbs(menu, place.path);
  menu.Separate();
  menu.Add(Verb::Copy, text::kShellCopy, name.empty() && !IsRootPath(place.path));
  menu.Add(Verb::Paste, text::kShellPaste);
  menu.Separate();
  menu.Add(Verb::New, text::kNew, withNew);
  menu.Separate();
  menu.Add(Verb::Properties, text::kMenuProperties);
  return menu.items;
}

}  // namespace shell
