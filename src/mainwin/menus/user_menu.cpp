#include "mainwin/menus/user_menu.h"

#include "commands/commands.h"
#include "foundation/controls/virtual_keys.h"
#include "foundation/settings.h"
#include "foundation/text/path_text.h"
#include "foundation/text/short_text.h"
#include "mainwin/menus/run_entry.h"
#include "panels/model/inner_archives.h"
#include "panels/model/shell_place.h"
#include "platform/ascii.h"
#include "platform/paths.h"

namespace {

constexpr std::size_t kMostLevels = 10;
constexpr int kFunctionKeys = 12;

KeyStroke HotKey(int number) {
  if (number < 1 || number > kEntryKeys) return {};
  return {vk::kF1 + (number - 1) % kFunctionKeys,
          {.shift = number > kFunctionKeys, .ctrl = true, .alt = true}};
}

// One text for one place, however its drive letter and its end are written.
std::string Comparable(const Location& place) {
  std::string text = AddPathDelim(HotlistPath(place));
  if (text.size() > 1 && text[1] == ':') text[0] = LowerAscii(text[0]);
  return text;
}

}  // namespace

UserMenu MakeUserMenu(UserEntries entries, const CommandNames& names) {
  UserMenu menu;
  std::vector<std::vector<MenuItem>*> open = {&menu.items};  // only the last one grows
  int n = 0;
  for (const UserEntry& entry : entries) {
    ++n;
    if (entry.EndsSubmenu()) {
      if (open.size() > 1) open.pop_back();
    } else if (entry.BeginsSubmenu()) {
      if (open.size() == kMostLevels) continue;
      open.back()->push_back({.kind = MenuItem::Kind::Popup, .caption = entry.title.substr(1), .items = {}});
      open.push_back(&open.back()->back().items);
    } else if (!entry.IsItem()) {
      open.back()->push_back({.kind = MenuItem::Kind::Separator, .caption = {}, .items = {}});
    } else {
      const int command = MenuEntryCommand(entry.cmd, names).command;
      const KeyStroke key = HotKey(entry.key);
      if (key.key) menu.keys.push_back({key, command ? command : -n});
      // The menu itself shows the keys of commands.
      const std::string shown = key.key && !command ? "\t" + KeyText(key) : "";
      open.back()->push_back({.caption = entry.title + shown, .command = command, .entry = n, .items = {}});
    }
  }
  menu.entries = std::move(entries);
  return menu;
}

std::string EntryKeyText(int key) {
  const KeyStroke stroke = HotKey(key);
  if (!stroke.key) return {};
  return (stroke.held.shift ? "CTRL+ALT+SHIFT+F" : "CTRL+ALT+F") + std::to_string(stroke.key - vk::kF1 + 1);
}

void RunUserEntry(const UserEntries& entries, int n, const Modifiers& held, bool hotlist) {
  if (n < 1 || n > std::ssize(entries)) return;
  const UserEntry& entry = entries[n - 1];
  const MenuEntryAction action = MenuEntryCommand(entry.cmd, CommandNames::Load());
  if (action.kind == MenuEntryAction::RunCommand)
    ExecuteCommand({.number = action.command, .modifiers = held});
  if (action.kind != MenuEntryAction::RunEntry) return;
  // Keys with Ctrl and Alt run entries, too.
  RunBarEntry(entry, {.newTab = !held.alt && (held.ctrl || (held.shift && hotlist))});
}

std::string HotlistPath(const Location& place) {
  if (place.Kind() == PlaceKind::Connection || place.Kind() == PlaceKind::Plugin) return WriteLocation(place);
  const std::string path = OutermostPlace(place).Path();
  return IsRootPath(path) ? path : std::string(DelBackslash(path));
}

std::string ProposedTitle(const Location& place) {
  const std::string shell = ShellNameOf(place);
  const std::string path = !shell.empty()      ? ShellCaption(shell)
                           : place.url.empty() ? HotlistPath(place)
                                               : place.url;
  const std::string_view name = NameOf(path);
  return ReplaceChar(DisplayName(name.empty() ? path : name), '&', "&&");
}

int FindInHotlist(const UserEntries& hotlist, const Location& place) {
  if (place.Kind() == PlaceKind::None) return 0;
  for (int i = 0; i < std::ssize(hotlist); ++i) {
    const auto stored = hotlist[i].IsItem() ? PlaceOfCommand(hotlist[i].cmd) : std::nullopt;
    if (stored && Comparable(stored->place) == Comparable(place)) return i + 1;
  }
  return 0;
}
