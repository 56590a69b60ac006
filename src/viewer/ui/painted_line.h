// The characters of one line, measured once: to draw them on the screen or on paper, and to find the one
// under the mouse.
#pragma once

#include <QFont>
#include <QTextLayout>
#include <vector>

#include "viewer/line_characters.h"
#include "viewer/ui/fonts_and_colors.h"

class QPainter;

namespace viewer {

// A font with the measures that laying out a line needs.
struct LineFont {
  LineFont() = default;
  LineFont(const QFont& font, int tabWidth, const QPaintDevice* device);
  QFont font;
  bool fixed = true;
  double charWidth = 1, hexDigitWidth = 1, tabStop = 1;
  int height = 1, ascent = 1;
};

class PaintedLine {
 public:
  PaintedLine(std::vector<Character> characters, bool grid, const LineFont& font);

  void Draw(QPainter& painter, const QPointF& corner, const ZivuriColors& colors) const;
  const Character* CharacterAt(double x) const;  // null beside the text
  // Where a selection begins or ends: between two characters. std::nullopt in an empty line.
  std::optional<Position> BorderNearest(double x) const;

 private:
  void LayOutCells();
  void LayOutText();
  void DrawCells(QPainter& painter, const QPointF& corner, const ZivuriColors& colors) const;
  void DrawText(QPainter& painter, const QPointF& corner, const ZivuriColors& colors) const;
  std::size_t EndOfRun(std::size_t first) const;
  std::size_t IndexAt(double x, QTextLine::CursorPosition where) const;

  const std::vector<Character> characters_;
  const bool grid_;
  const LineFont& font_;
  // Both have one more entry than there are characters.
  std::vector<double> edges_;  // of cells
  std::vector<int> offsets_;   // in the text of the layout
  QTextLayout layout_;
};

}  // namespace viewer
