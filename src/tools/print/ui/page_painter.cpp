#include "tools/print/ui/page_painter.h"

#include <QFontMetricsF>
#include <QPainter>
#include <cmath>

#include "foundation/ui/qt_text.h"
#include "tools/sync/ui/sync_symbol.h"

namespace tools {

namespace {

constexpr int kPointsPerInch = 72;

MeasureText MeasureOf(const QFont& font) {
  return [metrics = QFontMetricsF(font)](std::string_view text) {
    return text.empty() ? 0 : static_cast<int>(std::ceil(metrics.horizontalAdvance(ToQt(text))));
  };
}

// The rows of one column, from its upper left corner downwards.
class ColumnPainter {
 public:
  ColumnPainter(QPainter& painter, const Pages& pages)
      : painter_(painter),
        list_(*pages.list),
        measures_(*pages.measures),
        layout_(pages.layout),
        measure_(MeasureOf(pages.font)),
        ascent_(QFontMetricsF(pages.font).ascent()) {}

  void Paint(int column, int x) {
    x_ = x;
    y_ = layout_.body.y;
    for (std::size_t row = layout_.columnStart[column]; row < layout_.columnStart[column + 1]; ++row) {
      if (list_.kind == PrintKind::Synchronized)
        PaintPair(row);
      else
        PaintEntry(row);
      y_ += line_;
    }
  }

  void PaintHeader(const std::string& text) {
    const std::string shown = CutToWidth(text, layout_.body.width, measure_);
    x_ = layout_.body.x;
    y_ = layout_.headerTop;
    Write((layout_.body.width - measure_(shown)) / 2, shown);
  }

 private:
  void Write(int x, std::string_view text) {
    painter_.setPen(Qt::black);
    painter_.drawText(QPointF(x_ + x, y_ + ascent_), ToQt(text));
  }
  void WriteBefore(int x, std::string_view text) { Write(x - measure_(text), text); }
  void Line(int x1, int y1, int x2, int y2, Qt::PenStyle style) {
    painter_.setPen(QPen(Qt::black, 2, style));
    painter_.drawLine(x_ + x1, y_ + y1, x_ + x2, y_ + y2);
  }

  void PaintTreeLines(const TreeRow& row) {
    if (row.depth < 0) return;
    for (int level = 0; level <= row.depth; ++level)
      if (const int x = TreeLineX(level, line_); row.HasLine(level) || level == row.depth)
        Line(x, 0, x, row.HasLine(level) ? line_ : line_ / 2, Qt::SolidLine);
    Line(TreeLineX(row.depth, line_), line_ / 2, TreeIndent(row.depth, line_), line_ / 2, Qt::SolidLine);
  }

  void PaintEntry(std::size_t row) {
    const RowTexts texts = TextsOfEntry(list_, row);
    const bool tree = list_.kind == PrintKind::Tree;
    const int indent = tree ? TreeIndent(list_.tree[row].depth, line_) : 0;
    if (tree) PaintTreeLines(list_.tree[row]);
    if (LinesOf(list_, row, measures_, layout_) == 1) {
      Write(indent, texts.name);
    } else {
      const std::string_view first = FittingPart(texts.name, layout_.body.width - indent, measure_);
      Write(indent, first);
      y_ += line_;
      Write(indent, CutToWidth(texts.name.substr(first.size()), layout_.nameWidth - indent, measure_));
    }
    WriteBefore(sizeEnd_, texts.size);
    Write(sizeEnd_ + gap_, texts.date);
    Write(sizeEnd_ + measures_.date + 2 * gap_, texts.attributes);
    if (list_.entries[row].Flags & flag::kGroupEnd) Line(0, line_, layout_.rowWidth, line_, Qt::DotLine);
  }

  void PaintPair(std::size_t index) {
    const SyncRow& row = list_.pairs[index];
    const RowTexts left = TextsOfSide(row, kLeft), right = TextsOfSide(row, kRight);
    const int height = LinesOf(list_, index, measures_, layout_) * line_;
    if (row.IsHeading()) painter_.fillRect(x_, y_, layout_.rowWidth, height, QColor(224, 224, 224));
    for (const int y : {0, height}) Line(0, y, layout_.rowWidth, y, Qt::DotLine);
    Write(0, CutToWidth(left.name,
                        row.IsHeading() ? layout_.rowWidth : RoomForName(list_, index, measures_, layout_),
                        measure_));
    WriteBefore(sizeEnd_, left.size);
    Write(sizeEnd_ + gap_, left.date);
    const int dateEnd = sizeEnd_ + gap_ + measures_.date, size = std::min(2 * gap_, line_ * 8 / 10);
    const QRectF square(x_ + dateEnd + (3 * gap_ - size) / 2.0, y_ + (line_ - size) / 2.0, size, size);
    PaintSyncSymbol(painter_, SymbolOf(row), square, SyncColorsOn(false, Qt::black));

    y_ += height - line_;
    const int beforeName = measures_.date + measures_.size + 2 * gap_;
    const int x = layout_.twoLineRows ? std::max(gap_, layout_.body.width - beforeName - layout_.widestRight)
                                      : dateEnd + 3 * gap_;
    Write(x, right.date);
    WriteBefore(x + beforeName - gap_, right.size);
    Write(x + beforeName, CutToWidth(right.name, layout_.nameWidth, measure_));
  }

  QPainter& painter_;
  const PrintedList& list_;
  const ListMeasures& measures_;
  const PageLayout& layout_;
  const MeasureText measure_;
  const double ascent_;
  const int line_ = measures_.lineHeight, gap_ = measures_.gap,
            sizeEnd_ = layout_.widestName + gap_ + measures_.size;
  int x_ = 0, y_ = 0;
};

}  // namespace

QFont PrintFont(const PrintSettings& settings) {
  QFont font(ToQt(settings.fontName));
  font.setPixelSize((std::clamp(settings.fontSize, 1, 999) * viewer::kUnitsPerInch + kPointsPerInch / 2) /
                    kPointsPerInch);
  font.setBold(settings.bold);
  font.setItalic(settings.italic);
  font.setHintingPreference(QFont::PreferNoHinting);
  return font;
}

ListMeasures MeasureInFont(const PrintedList& list, const QFont& font, const std::stop_token& stop) {
  return MeasureList(list, static_cast<int>(std::ceil(QFontMetricsF(font).height())), MeasureOf(font), stop);
}

void Pages::Paint(QPainter& painter, int page) const {
  if (!layout.HasRoom()) return;
  painter.setFont(font);
  painter.setLayoutDirection(Qt::LeftToRight);
  ColumnPainter columns(painter, *this);
  columns.PaintHeader(ExpandHeaderText(headerText, list->title, page, layout.PageCount()));
  const int first = (page - 1) * layout.columnsPerPage;
  for (int i = 0; i < layout.columnsPerPage && first + i < layout.ColumnCount(); ++i)
    columns.Paint(first + i, layout.body.x + i * (layout.columnWidth + measures->gap));
}

}  // namespace tools
