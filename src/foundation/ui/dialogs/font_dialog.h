// Asks for a font. The toolkit's own dialog offers styles that no setting keeps, and gives a font of another
// size and slant back when nothing was changed in it.
#pragma once

#include <QFont>
#include <optional>

class QWidget;

struct FontOffer {
  bool fixedWidthOnly = false;
  bool italic = false;  // the caller's settings keep it; family, size and bold are always offered
};

// What the user has not touched stays as it was in `font`, a size in pixels too. std::nullopt on Cancel.
std::optional<QFont> AskForFont(QWidget* owner, const QFont& font, const FontOffer& offer);
