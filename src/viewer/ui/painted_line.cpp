#include "viewer/ui/painted_line.h"

#include <QFontMetricsF>
#include <QPainter>
#include <algorithm>
#include <cmath>

namespace viewer {
namespace {

const QColor& TextColor(RunKind kind, const ZivuriColors& colors) {
  return kind == RunKind::Selected ? colors.selectedText : kind == RunKind::Link ? colors.link : colors.text;
}

QString TextOf(char32_t character) {
  return QStringView(QChar::fromUcs4(character)).toString();
}

}  // namespace

LineFont::LineFont(const QFont& wanted, int tabWidth, const QPaintDevice* device) : font(wanted, device) {
  const QFontMetricsF metrics(font, device);
  fixed = qFuzzyCompare(metrics.horizontalAdvance('M'), metrics.horizontalAdvance('i'));
  charWidth = std::max(metrics.horizontalAdvance('x'), 1.0);
  hexDigitWidth = std::max(metrics.horizontalAdvance('D'), 1.0);
  tabStop = charWidth * tabWidth;
  height = std::max(qCeil(metrics.lineSpacing()), 1);
  ascent = qRound(metrics.ascent());
}

PaintedLine::PaintedLine(std::vector<Character> characters, bool grid, const LineFont& font)
    : characters_(std::move(characters)), grid_(grid), font_(font) {
  grid_ ? LayOutCells() : LayOutText();
}

void PaintedLine::LayOutCells() {
  const QFontMetricsF metrics(font_.font);
  edges_ = {0};
  for (const Character& each : characters_) {
    const bool uniform = font_.fixed || each.length == 0;
    edges_.push_back(edges_.back() +
                     (uniform ? font_.hexDigitWidth : metrics.horizontalAdvance(TextOf(each.shown))));
  }
}

void PaintedLine::LayOutText() {
  QString text;
  offsets_ = {0};
  for (const Character& each : characters_) {
    text += QStringView(QChar::fromUcs4(each.shown));
    offsets_.push_back(static_cast<int>(text.size()));
  }
  QTextOption option;
  option.setWrapMode(QTextOption::NoWrap);
  option.setTextDirection(Qt::LeftToRight);
  option.setFlags(QTextOption::IncludeTrailingSpaces);
  option.setTabStopDistance(font_.tabStop);
  layout_.setText(text);
  layout_.setFont(font_.font);
  layout_.setTextOption(option);
  layout_.setCacheEnabled(true);
  layout_.beginLayout();
  layout_.createLine();
  layout_.endLayout();
}

void PaintedLine::Draw(QPainter& painter, const QPointF& corner, const ZivuriColors& colors) const {
  grid_ ? DrawCells(painter, corner, colors) : DrawText(painter, corner, colors);
}

std::size_t PaintedLine::EndOfRun(std::size_t first) const {
  std::size_t end = first;
  while (end < characters_.size() && characters_[end].kind == characters_[first].kind) ++end;
  return end;
}

// Cell by cell, so that no character moves another. Only what every fixed font has is drawn in one go.
void PaintedLine::DrawCells(QPainter& painter, const QPointF& corner, const ZivuriColors& colors) const {
  const auto joins = [&](std::size_t i) { return font_.fixed && characters_[i].shown < 0x100; };
  painter.setFont(font_.font);
  for (std::size_t i = 0; i < characters_.size();) {
    const std::size_t end = EndOfRun(i);
    if (characters_[i].kind == RunKind::Selected)
      painter.fillRect(QRectF(corner.x() + edges_[i], corner.y(), edges_[end] - edges_[i], font_.height),
                       colors.selectedBack);
    painter.setPen(TextColor(characters_[i].kind, colors));
    while (i < end) {
      const QPointF base = corner + QPointF(edges_[i], font_.ascent);
      QString text = TextOf(characters_[i++].shown);
      while (i < end && joins(i - 1) && joins(i)) text += QChar(characters_[i++].shown);
      painter.drawText(base, text);
    }
  }
}

void PaintedLine::DrawText(QPainter& painter, const QPointF& corner, const ZivuriColors& colors) const {
  QList<QTextLayout::FormatRange> runs;
  for (std::size_t i = 0, end; i < characters_.size(); i = end) {
    end = EndOfRun(i);
    if (characters_[i].kind == RunKind::Normal) continue;
    QTextCharFormat format;
    format.setForeground(TextColor(characters_[i].kind, colors));
    format.setBackground(characters_[i].kind == RunKind::Selected ? colors.selectedBack : colors.back);
    runs.push_back({offsets_[i], offsets_[end] - offsets_[i], format});
  }
  painter.setPen(colors.text);
  layout_.draw(&painter, corner + QPointF(0, font_.ascent - layout_.lineAt(0).ascent()), runs);
}

std::size_t PaintedLine::IndexAt(double x, QTextLine::CursorPosition where) const {
  if (!grid_)
    return std::ranges::lower_bound(offsets_, layout_.lineAt(0).xToCursor(x, where)) - offsets_.begin();
  std::size_t index = 0;
  const double part = where == QTextLine::CursorOnCharacter ? 1 : 0.5;
  while (index < characters_.size() && x >= std::lerp(edges_[index], edges_[index + 1], part)) ++index;
  return index;
}

const Character* PaintedLine::CharacterAt(double x) const {
  if (x < 0 || (!grid_ && x >= layout_.lineAt(0).naturalTextWidth())) return nullptr;
  const std::size_t index = IndexAt(x, QTextLine::CursorOnCharacter);
  return index < characters_.size() && characters_[index].length ? &characters_[index] : nullptr;
}

std::optional<Position> PaintedLine::BorderNearest(double x) const {
  if (characters_.empty()) return std::nullopt;
  const std::size_t index = IndexAt(x, QTextLine::CursorBetweenCharacters);
  return index < characters_.size() ? characters_[index].at
                                    : characters_.back().at + characters_.back().length;
}

}  // namespace viewer
