// The user's own keys, from the section [Shortcuts] of the settings file. Its lines name a key, with C, A and
// S for Ctrl, Alt and Shift, and a command: "CS+F5=cm_name", "A+X=2400", "F12=540".
#pragma once

#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "commands/command_names.h"
#include "foundation/work/messages.h"
#include "platform/ini_file.h"

struct KeyStroke {
  int key = 0;  // virtual-key code
  Modifiers held = {};
  bool operator==(const KeyStroke&) const = default;
};

std::optional<KeyStroke> ParseShortcutKey(std::string_view text);
std::string KeyText(const KeyStroke& stroke);  // "Ctrl+Shift+F5", for the eye

struct Shortcut {
  KeyStroke stroke;
  int command = 0;  // below 0: -n runs entry n of the start menu
};

class ShortcutTable {
 public:
  ShortcutTable() = default;
  ShortcutTable(const Pairs& section, const CommandNames& names);  // the first line for a key counts
  void Add(const Shortcut& shortcut) { shortcuts_.push_back(shortcut); }
  int Find(const KeyStroke& stroke) const;  // 0: none
  const std::vector<Shortcut>& All() const { return shortcuts_; }

 private:
  std::vector<Shortcut> shortcuts_;
};
