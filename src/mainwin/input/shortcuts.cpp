#include "mainwin/input/shortcuts.h"

#include <algorithm>

#include "foundation/controls/virtual_keys.h"
#include "platform/ascii.h"

namespace {

struct KeyName {
  const char* name;  // in the settings file
  int key;
  const char* shown;
};
constexpr KeyName kKeyNames[] = {
    {"INS", 45, "Ins"},     {"DEL", 46, "Del"},     {"HOME", 36, "Home"},   {"END", 35, "End"},
    {"PGUP", 33, "PgUp"},   {"PGDN", 34, "PgDn"},   {"SPACE", 32, "Space"}, {"BACK", 8, "Backspace"},
    {"TAB", 9, "Tab"},      {"+", 107, "Num +"},    {"-", 109, "Num -"},    {"*", 106, "Num *"},
    {"/", 111, "Num /"},    {"ENTER", 13, "Enter"}, {"ESC", 27, "Esc"},     {"LEFT", 37, "Left"},
    {"RIGHT", 39, "Right"}, {"UP", 38, "Up"},       {"DOWN", 40, "Down"},   {"", 93, "Menu"},
    {"", 220, "\\"},        {"", 226, "<"},
};

char Upper(char c) {
  return c >= 'a' && c <= 'z' ? static_cast<char>(c - 32) : c;
}

int ParseKey(std::string_view name) {
  const char first = name.empty() ? '\0' : Upper(name[0]);
  if (name.size() == 1 && ((first >= 'A' && first <= 'Z') || IsDigit(first))) return first;
  if (first == 'F' && name.size() > 1 && name[1] >= '1' && name[1] <= '9') {
    const bool tens = name[1] == '1' && name.size() > 2 && IsDigit(name[2]);
    return tens ? vk::kF1 + 9 + name[2] - '0' : vk::kF1 + name[1] - '1';
  }
  for (const KeyName& each : kKeyNames)
    if (!name.empty() && SameNoCase(each.name, name)) return each.key;
  return 0;
}

}  // namespace

std::optional<KeyStroke> ParseShortcutKey(std::string_view text) {
  constexpr std::size_t kLongest = 15;
  text = text.substr(0, kLongest);
  KeyStroke stroke;
  const std::size_t plus = text.find('+');
  if (plus != text.npos && plus > 0) {  // a "+" in first place is the key itself
    for (const char c : text.substr(0, plus)) {
      if (Upper(c) == 'C') stroke.held.ctrl = true;
      if (Upper(c) == 'A') stroke.held.alt = true;
      if (Upper(c) == 'S') stroke.held.shift = true;
      if (std::string_view("CAS").find(Upper(c)) == std::string_view::npos) return std::nullopt;
    }
    text.remove_prefix(plus + 1);
  }
  stroke.key = ParseKey(text);
  if (stroke.key == 0) return std::nullopt;
  return stroke;
}

std::string KeyText(const KeyStroke& stroke) {
  std::string text;
  if (stroke.held.ctrl) text += "Ctrl+";
  if (stroke.held.alt) text += "Alt+";
  if (stroke.held.shift) text += "Shift+";
  if (stroke.key >= vk::kF1 && stroke.key < vk::kF1 + 24)
    return text + "F" + std::to_string(stroke.key - vk::kF1 + 1);
  const auto* known = std::find_if(std::begin(kKeyNames), std::end(kKeyNames),
                                   [&](const KeyName& each) { return each.key == stroke.key; });
  return known == std::end(kKeyNames) ? text + static_cast<char>(stroke.key) : text + known->shown;
}

ShortcutTable::ShortcutTable(const Pairs& section, const CommandNames& names) {
  for (const auto& [key, value] : section) {
    if (key.starts_with(';') || value.empty()) continue;
    const int command = names.NumberOf(value);
    const auto stroke = ParseShortcutKey(key);
    if (command > 0 && stroke) shortcuts_.push_back({*stroke, command});
  }
}

int ShortcutTable::Find(const KeyStroke& stroke) const {
  for (const Shortcut& each : shortcuts_)
    if (each.stroke == stroke) return each.command;
  return 0;
}
