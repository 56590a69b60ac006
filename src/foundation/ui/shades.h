// Colours made from those of the palette, so that they suit a light one and a dark one alike.
#pragma once

#include <QColor>

// `part` of the way from `a` to `b`.
inline QColor Mixed(const QColor& a, const QColor& b, double part) {
  const auto mix = [&](int x, int y) { return static_cast<int>(x + (y - x) * part); };
  return {mix(a.red(), b.red()), mix(a.green(), b.green()), mix(a.blue(), b.blue())};
}

inline QColor Faint(QColor color, int alpha) {
  color.setAlpha(alpha);
  return color;
}

// As the eye sees it: yellow is light and blue is dark, though both are as far from white.
inline bool IsDark(const QColor& color) {
  return qGray(color.rgb()) < 128;
}

// A colour for text that nobody has chosen for this background: the usual one, if it can be read there.
inline QColor InkOn(const QColor& back, const QColor& usual) {
  if (IsDark(usual) != IsDark(back)) return usual;
  return IsDark(back) ? Qt::white : Qt::black;
}
