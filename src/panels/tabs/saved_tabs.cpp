#include "panels/tabs/saved_tabs.h"

#include <algorithm>
#include <unordered_map>

#include "foundation/settings.h"
#include "foundation/text/number_text.h"
#include "foundation/text/short_text.h"
#include "panels/model/inner_archives.h"
#include "panels/tabs/folder_tabs.h"
#include "platform/ascii.h"
#include "platform/paths.h"

namespace {

constexpr char kActiveSection[] = "activetabs", kInactiveSection[] = "inactivetabs";

const char* SectionOf(Side side) {
  return side == kLeft ? "lefttabs" : "righttabs";
}

std::string PathOf(const DirTab& tab) {
  return tab.place.url.empty() ? OutermostPlace(tab.place).FullPath() : WriteLocation(tab.place);
}

// view|sort order|descending|length of the archive part|archive type|locked
std::string OptionsOf(const DirTab& tab) {
  const Location place = OutermostPlace(tab.place);
  std::string text;
  for (const int value : {static_cast<int>(tab.view), static_cast<int>(tab.sortType), int{tab.descending},
                          static_cast<int>(place.archiveLength), place.archiveType, int{tab.locked}})
    text += (text.empty() ? "" : "|") + std::to_string(value);
  return text;
}

DirTab ReadTab(const std::string& path, std::string caption, std::string_view options) {
  const std::vector<std::string_view> fields = Split(options, '|');
  const auto field = [&](std::size_t n) {
    return n < fields.size() ? ParseInteger(fields[n]).value_or(0) : 0;
  };
  DirTab tab{.place = ReadLocation(path), .caption = std::move(caption)};
  if (tab.place.url.empty()) tab.place = {.path = TypedPath(path)};
  if (field(0) >= 0 && field(0) <= static_cast<int>(PanelView::Tree))
    tab.view = static_cast<PanelView>(field(0));
  tab.sortType = SavedSortType(field(1)).value_or(tab.sortType);
  tab.descending = field(2) != 0;
  tab.locked = field(5) != 0;
  const auto length = static_cast<std::size_t>(std::max(field(3), 0));
  const bool atDelimiter = length == path.size() || (length < path.size() && path[length] == '\\');
  if (length > 0 && atDelimiter && tab.place.path == path && tab.place.Kind() == PlaceKind::Folder)
    tab.place = InArchive(path.substr(0, length), path.substr(std::min(length + 1, path.size())), field(4));
  return tab;
}

struct SavedTabs {
  std::vector<DirTab> tabs;
  int active = -1;  // not there: nothing was saved
};

SavedTabs Read(const IniFile& file, const char* section) {
  SavedTabs saved;
  std::unordered_map<std::string, std::string> values;
  for (const auto& [key, value] : file.Section(section)) values.emplace(LowerAscii(key), value);
  if (!values.contains("activetab")) return saved;
  saved.active = std::max(file.GetInt(section, "activetab", 0), 0);
  for (int n = 0;; ++n) {
    const auto value = [&](const char* key) { return values[std::to_string(n) + key]; };
    if (value("_path").empty()) return saved;
    saved.tabs.push_back(ReadTab(value("_path"), value("_caption"), value("_options")));
  }
}

Pairs KeysOf(Side side, bool withCurrent) {
  TabList& list = Tabs(side);
  Pairs keys;
  int written = 0, active = 0;
  for (int i = 0; i < list.Count(); ++i) {
    const DirTab& tab = list.tabs[i];
    if (i == list.current) active = written;
    if ((i == list.current && !withCurrent) || tab.HoldsResults() || PathOf(tab).empty()) continue;
    const std::string n = std::to_string(written++);
    keys.emplace_back(n + "_path", PathOf(tab));
    if (!tab.caption.empty()) keys.emplace_back(n + "_caption", tab.caption);
    keys.emplace_back(n + "_options", OptionsOf(tab));
  }
  const DirTab& current = list.Current();
  if (written > 0 || current.locked) keys.emplace_back("activetab", std::to_string(active));
  if (withCurrent || current.HoldsResults()) return keys;
  if (current.locked) keys.emplace_back("activelocked", "1");
  if (!current.caption.empty()) keys.emplace_back("activecaption", current.caption);
  return keys;
}

}  // namespace

void LoadDirTabs(Side side, const Location& current) {
  if (!TabsEnabled()) return;
  const IniFile file = MainSettings();
  SavedTabs saved = Read(file, SectionOf(side));
  if (saved.active < 0) return;
  TabList& list = Tabs(side);
  list.tabs = std::move(saved.tabs);
  list.current = std::min(saved.active, list.Count());
  DirTab tab = TabFor(side, current.Kind() == PlaceKind::Folder ? current : Location());
  tab.caption = file.Get(SectionOf(side), "activecaption");
  tab.locked = file.GetInt(SectionOf(side), "activelocked", 0) != 0;
  list.tabs.insert(list.tabs.begin() + list.current, std::move(tab));
  list.changed.Notify();
}

IoError SaveDirTabs(Side side) {
  return MainSettings().ReplaceSection(SectionOf(side), TabsShown(side) ? KeysOf(side, false) : Pairs());
}

IoError SaveTabFile(Side side, std::string_view path, bool bothSides) {
  IniFile file(path);
  IniFile::Batch batch(file);
  IoError error = file.ReplaceSection(kActiveSection, KeysOf(side, true));
  if (!error) error = file.ReplaceSection(kInactiveSection, bothSides ? KeysOf(Other(side), true) : Pairs());
  return error ? error : batch.Write();
}

void LoadTabFile(Side side, std::string_view path, bool keepCurrent) {
  if (!TabsEnabled()) return;
  for (const Side each : {side, Other(side)}) {
    SavedTabs saved = Read(IniFile(path), each == side ? kActiveSection : kInactiveSection);
    const int last = static_cast<int>(saved.tabs.size()) - 1;
    if (keepCurrent) {
      for (DirTab& tab : saved.tabs) InsertDirTab(each, std::move(tab), false, Tabs(each).Count());
    } else if (last >= 0) {
      ReplaceTabs(each, std::move(saved.tabs), std::min(saved.active, last));
    }
  }
}
