#include "mainwin/config/hotkeys.h"

#include "commands/commands.h"
#include "foundation/settings.h"
#include "foundation/text_ids.h"
#include "foundation/texts.h"
#include "foundation/work/warn.h"
#include "panels/load.h"
#include "platform/paths.h"

namespace config {
namespace {

constexpr char kShortcuts[] = "Shortcuts";

Pairs LinesOf(std::string_view keyText) {
  Pairs lines = MainSettings().Section(kShortcuts);
  std::erase_if(lines, [stroke = ParseShortcutKey(keyText)](const auto& line) {
    return line.first.starts_with(';') || ParseShortcutKey(line.first) != stroke;
  });
  return lines;
}

}  // namespace

std::vector<std::string> HotkeyNames() {
  std::vector<std::string> names;
  for (int number = 1; number <= 12; ++number) names.push_back("F" + std::to_string(number));
  for (const char key : std::string_view("ABCDEFGHIJKLMNOPQRSTUVWXYZ0123456789")) names.emplace_back(1, key);
  for (const char* name : {"INS", "DEL", "HOME", "END", "PGUP", "PGDN", "SPACE", "BACK", "TAB", "+", "-", "*",
                           "/", "ENTER", "ESC", "LEFT", "RIGHT", "UP", "DOWN"})
    names.emplace_back(name);
  return names;
}

std::string HotkeyText(const Modifiers& held, std::string_view name) {
  std::string text;
  if (held.ctrl) text += 'C';
  if (held.alt) text += 'A';
  if (held.shift) text += 'S';
  if (!text.empty()) text += '+';
  return text.append(name);
}

std::string AssignedCommand(std::string_view keyText, const CommandNames& names) {
  const Pairs lines = LinesOf(keyText);
  for (const auto& [key, command] : lines)
    if (names.NumberOf(command) > 0) return command;
  return lines.empty() ? std::string() : lines.front().second;
}

IoError AssignCommand(std::string_view keyText, std::string_view command) {
  IniFile file = MainSettings();
  IniFile::Batch batch(file);
  for (const auto& line : LinesOf(keyText))
    if (const IoError error = file.Set(kShortcuts, line.first, "")) return error;
  if (const IoError error = file.Set(kShortcuts, keyText, command)) return error;
  return batch.Write();
}

std::vector<std::string> FaultyHotkeys(const Pairs& section, const CommandNames& names) {
  std::vector<std::string> lines;
  for (const auto& [key, value] : section)
    if (!key.starts_with(';') && !value.empty() &&
        (!ParseShortcutKey(key) || !KnownCommand(names.NumberOf(value))))
      lines.push_back(key + "=" + value);
  return lines;
}

void TellFaultyHotkeys() {
  const CommandNames names = CommandNames::Load();
  if (names.Empty()) return;
  std::string lines;
  for (const std::string& line : FaultyHotkeys(MainSettings().Section(kShortcuts), names))
    lines += "\r" + line;
  if (!lines.empty())
    Warn(PanelHost(), FormatText(text::kShortcutMistake, DisplayName(MainSettings().Path()), lines));
}

}  // namespace config
