#include "viewer/ui/fonts_and_colors.h"

#include <QApplication>
#include <QFontDatabase>
#include <QFontInfo>
#include <QFontMetrics>
#include <QPalette>
#include <algorithm>

#include "foundation/settings.h"
#include "foundation/text/number_text.h"
#include "foundation/ui/desktop.h"
#include "foundation/ui/qt_text.h"
#include "foundation/ui/shades.h"

namespace viewer {
namespace {

constexpr int kLargest = 500;

bool IsForPrinting(FontKind kind) {
  return kind == FontKind::PrintFixed || kind == FontKind::PrintVariable;
}

// A decimal 0xBBGGRR.
QColor StoredColor(const char* key, const QColor& otherwise) {
  const int value = ParseInteger(MainSettings().Get(kSection, key)).value_or(-1);
  return value < 0 ? otherwise : QColor(value & 255, value >> 8 & 255, value >> 16 & 255);
}

ZivuriColors colors;

}  // namespace

bool IsFixedFont(FontKind kind) {
  return kind != FontKind::Variable && kind != FontKind::PrintVariable;
}

QFont MakeZivuriFont(FontKind kind, std::string_view spec) {
  QFont font =
      QFontDatabase::systemFont(IsFixedFont(kind) ? QFontDatabase::FixedFont : QFontDatabase::GeneralFont);
  std::string text = spec.empty() ? StoredFont(kind) : std::string(spec);
  if (text.empty() && !IsForPrinting(kind)) return font;
  if (text.empty()) text = IsFixedFont(kind) ? "Courier New,10" : "Arial,10";
  const FontSpec wanted = ParseFontSpec(text);
  if (FontExists(wanted.face)) font.setFamilies({ToQt(wanted.face)});
  font.setBold(wanted.bold);
  font.setItalic(wanted.italic);
  const int size = std::abs(std::clamp(wanted.size, -kLargest, kLargest));
  if (size == 0) return font;
  IsForPrinting(kind) ? font.setPointSize(size) : font.setPixelSize(size);
  if (!IsForPrinting(kind) && wanted.size > 0)  // the height of a whole line
    font.setPixelSize(std::max(size * size / std::max(QFontMetrics(font).height(), 1), 1));
  return font;
}

FontSpec SpecOfFont(const QFont& font, FontKind kind) {
  const QFontInfo info(font);
  return {FromQt(font.family()), IsForPrinting(kind) ? qRound(font.pointSizeF()) : -info.pixelSize(),
          font.weight() >= QFont::DemiBold, font.italic()};
}

const ZivuriColors& Colors() {
  if (!colors.back.isValid()) ReadZivuriColors();
  return colors;
}

void ReadZivuriColors() {
  const QPalette desktop = QApplication::palette();
  colors.back = StoredColor("BgColor", desktop.color(QPalette::Base));
  colors.text = StoredColor("FgColor", InkOn(colors.back, desktop.color(QPalette::Text)));
  colors.selectedBack = StoredColor("BgSelColor", colors.text);
  colors.selectedText = StoredColor("FgSelColor", InkOn(colors.selectedBack, colors.back));
  colors.link = StoredColor("LinkColor", IsDark(colors.back) ? QColor(128, 176, 255) : QColor(0, 0, 128));
}

}  // namespace viewer
