#include "panels/drawing/panel_colors.h"

#include "foundation/settings.h"
#include "foundation/text/number_text.h"

int ReadColor(const IniFile& ini, std::string_view key, int otherwise) {
  return WholeNumber<int>(ini.Get("Colors", key)).value_or(otherwise);
}

PanelColors ColorsInForce(PanelColors colors) {
  if (colors.mark < 0) colors.mark = PanelColors().mark;
  if (colors.inverseSelection) colors.inverseCursor = false;
  if (colors.inverseCursor && colors.cursor < 0) colors.cursor = colors.fore;
  const bool bars = colors.inverseCursor || colors.inverseSelection;
  if (!bars || colors.cursorText < 0) colors.cursorText = colors.back;
  return colors;
}

PanelColors LoadPanelColors() {
  const IniFile ini = MainSettings();
  return ColorsInForce({.back = ReadColor(ini, "BackColor"),
                        .fore = ReadColor(ini, "ForeColor"),
                        .mark = ReadColor(ini, "MarkColor"),
                        .cursor = ReadColor(ini, "CursorColor"),
                        .cursorText = ReadColor(ini, "CursorText"),
                        .inverseCursor = ini.GetInt("Colors", "InverseCursor", 0) != 0,
                        .inverseSelection = ini.GetInt("Colors", "InverseSelection", 0) != 0});
}

void ForgetColors(PanelState& panel) {
  for (const FileItemPtr& item : panel.List()) item->Color = -1;
  panel.rows.AllChanged();
}
