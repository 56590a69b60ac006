#include "mainwin/start_menu.h"

#include <string>

#include "foundation/texts.h"

namespace {

constexpr int kMenuKey = 1056, kCommandKey = 1057;  // "menu%i", "cmd%i"
constexpr std::size_t kMostLevels = 10;
constexpr int kF1 = 112, kFunctionKeys = 12;

// 1 to 12 are Ctrl+Alt+F1 to F12, 13 to 24 the same with Shift.
KeyStroke HotKey(int number) {
  if (number < 1 || number > 2 * kFunctionKeys) return {};
  return {kF1 + (number - 1) % kFunctionKeys, {.shift = number > kFunctionKeys, .ctrl = true, .alt = true}};
}

}  // namespace

UserMenu ReadStartMenu(const IniFile& settings, const CommandNames& names) {
  UserMenu menu;
  std::vector<std::vector<MenuItem>*> open = {&menu.items};  // only the last one grows
  for (int i = 1;; ++i) {
    const std::string caption = settings.Get("user", FormatText(kMenuKey, i));
    if (caption.empty()) return menu;
    if (caption == "--") {
      if (open.size() > 1) open.pop_back();
    } else if (caption == "-") {
      open.back()->push_back({.kind = MenuItem::Kind::Separator, .caption = {}, .items = {}});
    } else if (caption.starts_with('-')) {
      open.back()->push_back({.kind = MenuItem::Kind::Popup, .caption = caption.substr(1), .items = {}});
      if (open.size() <= kMostLevels) open.push_back(&open.back()->back().items);
    } else {
      const int command = names.NumberOf(settings.Get("user", FormatText(kCommandKey, i)));
      MenuItem item{.caption = caption, .items = {}};
      (command > 0 ? item.command : item.entry) = command > 0 ? command : i;
      open.back()->push_back(std::move(item));
      const KeyStroke key = HotKey(settings.GetInt("user", "key" + std::to_string(i), -1));
      if (key.key) menu.keys.push_back({key, command > 0 ? command : -i});
    }
  }
}
