// The viewer's fonts and colours, as the settings name them.
#pragma once

#include <QColor>
#include <QFont>
#include <string_view>

#include "viewer/options.h"

namespace viewer {

// Without `spec` the stored font counts, without that the desktop's font.
QFont MakeZivuriFont(FontKind kind, std::string_view spec = {});
FontSpec SpecOfFont(const QFont& font, FontKind kind);
bool IsFixedFont(FontKind kind);

struct ZivuriColors {
  QColor back, text, selectedBack, selectedText, link;
};
const ZivuriColors& Colors();
void ReadZivuriColors();  // after a change of the settings or of the desktop's colours

}  // namespace viewer
