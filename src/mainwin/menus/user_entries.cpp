#include "mainwin/menus/user_entries.h"

#include <algorithm>
#include <unordered_map>

#include "foundation/files/look_up.h"
#include "foundation/text/number_text.h"
#include "foundation/text/path_text.h"
#include "foundation/text/program_variables.h"
#include "foundation/text/short_text.h"
#include "foundation/text_ids.h"
#include "foundation/texts.h"
#include "platform/ascii.h"
#include "platform/paths.h"

namespace {

constexpr char kButtonCount[] = "Buttoncount";

// A language file may give a key another name.
struct Key {
  int text;
  const char* builtIn;

  std::string BuiltIn(int n) const { return builtIn + std::to_string(n); }
  std::string Name(int n) const { return text ? FormatText(text, n) : BuiltIn(n); }
};
constexpr struct {
  Key key;
  std::string UserEntry::*value;
} kTexts[] = {
    {{text::kMenuKey, "menu"}, &UserEntry::title}, {{text::kButtonKey, "button"}, &UserEntry::icon},
    {{text::kCommandKey, "cmd"}, &UserEntry::cmd}, {{text::kParameterKey, "param"}, &UserEntry::param},
    {{text::kPathKey, "path"}, &UserEntry::path},
};
constexpr struct {
  Key key;
  int UserEntry::*value;
} kNumbers[] = {{{text::kIconicKey, "iconic"}, &UserEntry::iconic}, {{0, "key"}, &UserEntry::key}};

UserEntries Without(UserEntries entries, const UserEntries& others) {
  for (const UserEntry& other : others)
    if (const auto same = std::ranges::find(entries, other); same != entries.end()) entries.erase(same);
  // Where a submenu was only renamed, its first line is here without its end.
  if (std::ranges::count_if(entries, &UserEntry::BeginsSubmenu) !=
      std::ranges::count_if(entries, &UserEntry::EndsSubmenu))
    std::erase_if(entries,
                  [](const UserEntry& entry) { return entry.BeginsSubmenu() || entry.EndsSubmenu(); });
  return entries;
}

}  // namespace

UserEntries ReadEntries(const IniFile& file, std::string_view section) {
  std::unordered_map<std::string, std::string> values;
  for (const auto& [key, value] : file.Section(section)) values.emplace(LowerAscii(key), value);
  const auto valueOf = [&](const Key& key, int n) {
    auto found = values.find(LowerAscii(key.Name(n)));
    if (found == values.end()) found = values.find(key.BuiltIn(n));
    return found == values.end() ? std::string() : found->second;
  };
  const bool bar = section == kButtonBar;
  const int possible = static_cast<int>(values.size()) + kMostButtons;  // separators need no keys
  const int count = bar ? std::min(file.GetInt(section, kButtonCount, 0), possible) : possible;
  UserEntries entries;
  for (int n = 1; n <= count; ++n) {
    UserEntry entry;
    for (const auto& each : kTexts) entry.*each.value = valueOf(each.key, n);
    for (const auto& each : kNumbers) entry.*each.value = ParseInteger(valueOf(each.key, n)).value_or(0);
    if (!bar && entry.title.empty()) break;
    entries.push_back(std::move(entry));
  }
  return entries;
}

IoError WriteEntries(IniFile file, std::string_view section, const UserEntries& entries) {
  Pairs pairs;
  if (section == kButtonBar) pairs.emplace_back(kButtonCount, std::to_string(entries.size()));
  int n = 0;
  for (const UserEntry& entry : entries) {
    ++n;
    for (const auto& each : kTexts)
      if (!(entry.*each.value).empty()) pairs.emplace_back(each.key.Name(n), entry.*each.value);
    for (const auto& each : kNumbers)
      if (entry.*each.value != 0) pairs.emplace_back(each.key.Name(n), std::to_string(entry.*each.value));
  }
  return file.ReplaceSection(section, pairs);
}

IoError WriteChanged(IniFile file, std::string_view section, const UserEntries& before, UserEntries after) {
  const UserEntries now = ReadEntries(file, section);
  if (!now.empty()) {  // an empty one is a new file
    for (const UserEntry& removed : Without(before, now)) {
      const auto place = std::ranges::find(after, removed);
      if (place != after.end() && !removed.EndsSubmenu()) RemoveMenuEntry(after, place - after.begin());
    }
    for (const UserEntry& added : Without(now, before)) after.push_back(added);
  }
  return WriteEntries(file, section, after);
}

void MoveEntry(UserEntries& entries, int from, int to) {
  UserEntry entry = std::move(entries[from]);
  entries.erase(entries.begin() + from);
  entries.insert(entries.begin() + to, std::move(entry));
}

void RemoveMenuEntry(UserEntries& entries, int index) {
  int open = entries[index].BeginsSubmenu();
  for (auto each = entries.begin() + index + 1; open > 0 && each != entries.end(); ++each) {
    open += each->BeginsSubmenu() - each->EndsSubmenu();
    if (open > 0) continue;
    entries.erase(each);
    break;
  }
  entries.erase(entries.begin() + index);
}

void GiveKey(UserEntries& entries, int index, int key) {
  for (UserEntry& entry : entries)
    if (entry.key == key) entry.key = 0;
  entries[index].key = key;
}

int MenuDepth(const UserEntries& entries, int index) {
  int depth = 0;
  for (int i = 0; i <= index; ++i)
    depth = std::max(depth + (i < index && entries[i].BeginsSubmenu()) - entries[i].EndsSubmenu(), 0);
  return depth;
}

std::string WithoutLeadingDashes(std::string_view title) {
  return std::string(title.substr(std::min(title.find_first_not_of('-'), title.size())));
}

std::string ExpandStored(std::string_view text) {
  const std::string expanded = ExpandPercentVars(text), path = TypedPath(RemoveQuotes(text));
  const bool itself = expanded != text && IsAbsolutePath(path) && GetPathKind(path) != PathKind::Missing;
  return itself ? std::string(text) : expanded;
}

std::string StoredPath(std::string_view text) {
  return TypedPath(RemoveQuotes(ExpandStored(text)));
}
