#include "mainwin/ui/fonts.h"

#include <QGuiApplication>

#include "foundation/settings.h"
#include "foundation/texts.h"
#include "foundation/ui/qt_text.h"
#include "foundation/ui/translate.h"

namespace {

// Keys of one font: FontName, FontSize and FontWeight with an ending.
QFont LoadFont(const IniFile& file, const std::string& section, const std::string& ending, QFont font) {
  const std::string name = file.Get(section, "FontName" + ending);
  // The names that older settings hold stand for the system's own font.
  if (!name.empty() && name != "MS Sans Serif" && name != "Microsoft Sans Serif") font.setFamily(ToQt(name));
  if (const int size = file.GetInt(section, "FontSize" + ending, 0); size > 0) font.setPointSize(size);
  if (const int weight = file.GetInt(section, "FontWeight" + ending, 0); weight > 0 && weight <= 1000)
    font.setWeight(static_cast<QFont::Weight>(weight));
  return font;
}

// The size may have been chosen in points; 9 of them are the small icons.
int LoadIconSize(const IniFile& file, const std::string& section) {
  constexpr int kSmall = 16, kSmallInPoints = 9, kLargest = 256;
  if (file.GetInt(section, "IconWin95", 0)) return kSmall;
  const int size = file.GetInt(section, "Iconsize32", kSmall);
  return size < 1 || size == kSmallInPoints ? kSmall : std::min(size, kLargest);
}

}  // namespace

WindowFonts LoadFonts(const std::string& section) {
  const IniFile file = MainSettings();
  WindowFonts fonts;
  fonts.list = LoadFont(file, section, "", QGuiApplication::font());
  fonts.window = LoadFont(file, section, "Window", fonts.list);
  fonts.dialog = LoadFont(file, section, "Dialog", QGuiApplication::font());
  fonts.iconSize = LoadIconSize(file, section);

  DialogFont dialog{.name = ToQt(file.Get(section, "FontNameDialog")),
                    .size = file.GetInt(section, "FontSizeDialog", 0),
                    .weight = file.GetInt(section, "FontWeightDialog", 400)};
  dialog.used =
      !dialog.name.isEmpty() || dialog.weight != 400 || file.GetInt(section, "FontCharsetDialog", 0);
  SetDialogFont(dialog);
  return fonts;
}

void ReadLanguage(const std::string& section) {
  LoadLanguageFile(CurrentSettings()->languageIni, MainSettings().GetInt(section, "FontCharsetDialog", 1));
  // All windows follow this. "Auto" is left to right, unless the program was started with -reverse.
  QGuiApplication::setLayoutDirection(LangRightToLeft() ? Qt::RightToLeft : Qt::LayoutDirectionAuto);
}
