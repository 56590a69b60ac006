#include "panels/model/panel_colors.h"

#include <charconv>

#include "foundation/settings.h"

int ReadColor(const IniFile& ini, std::string_view key, int otherwise) {
  const std::string text = ini.Get("Colors", key);
  int color = otherwise;
  auto [end, error] = std::from_chars(text.data(), text.data() + text.size(), color);
  return error == std::errc() && end == text.data() + text.size() ? color : otherwise;
}

PanelColors LoadPanelColors() {
  IniFile ini = MainSettings();
  PanelColors colors;
  colors.back = ReadColor(ini, "BackColor");
  colors.fore = ReadColor(ini, "ForeColor");
  int mark = ReadColor(ini, "MarkColor");
  if (mark >= 0) colors.mark = mark;
  colors.inverseSelection = ini.GetInt("Colors", "InverseSelection", 0) != 0;
  colors.inverseCursor = !colors.inverseSelection && ini.GetInt("Colors", "InverseCursor", 0) != 0;
  colors.cursor = ReadColor(ini, "CursorColor");
  if (colors.inverseCursor && colors.cursor < 0) colors.cursor = colors.fore;
  if (colors.inverseCursor || colors.inverseSelection) colors.cursorText = ReadColor(ini, "CursorText");
  if (colors.cursorText < 0) colors.cursorText = colors.back;
  return colors;
}

void ForgetColors(PanelState& panel) {
  for (const FileItemPtr& item : panel.List()) item->Color = -1;
  panel.rows.AllChanged();
}
