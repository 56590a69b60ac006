#include "tools/print/ui/page_preview.h"

#include <QKeyEvent>
#include <QPainter>
#include <QScrollBar>
#include <QToolTip>
#include <cmath>

#include "foundation/text/number_text.h"
#include "foundation/text_ids.h"
#include "foundation/texts.h"
#include "foundation/ui/qt_text.h"
#include "platform/unicode.h"

namespace tools {

namespace {

constexpr int kAround = 8, kGrip = 4;  // pixels

double LengthOfUnit() {
  return UserLocale().inches ? viewer::kUnitsPerInch : 10;
}

}  // namespace

QString LengthText(int length, int millimetreDigits) {
  const QString text =
      QString::number(length / LengthOfUnit(), 'f', UserLocale().inches ? 2 : millimetreDigits);
  return QString(text).replace('.', ToQt(UserLocale().decimal));
}

std::string LengthUnit() {
  return LoadLangString(UserLocale().inches ? text::kInches : text::kMillimetres);
}

int LengthOf(const QString& typed) {
  return static_cast<int>(std::clamp(SafeStrToFloat(FromQt(typed)) * LengthOfUnit() + 1e-6, -2e9, 2e9));
}

PagePreview::PagePreview(const Pages& pages) : pages_(pages) {
  viewport()->setMouseTracking(true);
  setLayoutDirection(Qt::LeftToRight);
}

void PagePreview::Show(int page, Zoom zoom) {
  page_ = page;
  zoom_ = zoom;
  setVerticalScrollBarPolicy(zoom == kFitWidth ? Qt::ScrollBarAlwaysOn : Qt::ScrollBarAsNeeded);
  const QSizeF room = viewport()->size() - QSize(2 * kAround, 2 * kAround);
  const QSizeF sheet(std::max(1, pages_.layout.width), std::max(1, pages_.layout.height));
  const double byWidth = room.width() / sheet.width(), byHeight = room.height() / sheet.height();
  scale_ = std::max(0.01, zoom == kFitWidth    ? byWidth
                          : zoom == kFitWindow ? std::min(byWidth, byHeight)
                                               : (zoom - kFitWindow) / 4.0);
  const auto setBar = [&](QScrollBar* bar, double length, double shown) {
    bar->setRange(0, std::max(0, static_cast<int>(length * scale_ - shown)));
    bar->setPageStep(static_cast<int>(shown / 2));
    bar->setSingleStep(std::max(1, static_cast<int>(pages_.measures->lineHeight * scale_)));
  };
  setBar(horizontalScrollBar(), sheet.width(), room.width());
  setBar(verticalScrollBar(), sheet.height(), room.height());
  viewport()->update();
}

void PagePreview::resizeEvent(QResizeEvent*) {
  Show(page_, zoom_);
}

QTransform PagePreview::ToScreen() const {
  const double left = std::max<double>(kAround, (viewport()->width() - pages_.layout.width * scale_) / 2);
  return QTransform::fromTranslate(left - horizontalScrollBar()->value(),
                                   kAround - verticalScrollBar()->value())
      .scale(scale_, scale_);
}

std::array<PagePreview::MarginLine, 5> PagePreview::Lines() const {
  const PageLayout& layout = pages_.layout;
  const Rect& body = layout.body;
  return {{{&PrintSettings::left, true, body.x, 0},
           {&PrintSettings::right, true, body.x + body.width, layout.width},
           {&PrintSettings::top, false, body.y, 0},
           {&PrintSettings::bottom, false, body.y + body.height, layout.height},
           {&PrintSettings::header, false, layout.headerTop, 0}}};
}

std::optional<PagePreview::MarginLine> PagePreview::MarginLineAt(const QPoint& point) const {
  const QPointF place = ToScreen().inverted().map(QPointF(point));
  for (const MarginLine& line : Lines())
    if (std::abs((line.upright ? place.x() : place.y()) - line.at) * scale_ <= kGrip) return line;
  return std::nullopt;
}

void PagePreview::paintEvent(QPaintEvent*) {
  QPainter painter(viewport());
  painter.fillRect(viewport()->rect(), palette().dark());
  painter.setTransform(ToScreen());
  const QRect sheet(0, 0, pages_.layout.width, pages_.layout.height);
  painter.setClipRect(sheet);
  painter.fillRect(sheet, Qt::white);
  const auto draw = [&](const MarginLine& line, const QColor& color) {
    painter.setPen(QPen(color, 0));
    painter.drawLine(line.upright ? QLine(line.at, 0, line.at, sheet.height())
                                  : QLine(0, line.at, sheet.width(), line.at));
  };
  for (const MarginLine& line : Lines()) draw(line, QColor(192, 192, 192));
  if (dragged_) draw(*dragged_, Qt::black);
  painter.setRenderHint(QPainter::Antialiasing);
  pages_.Paint(painter, page_);
}

void PagePreview::keyPressEvent(QKeyEvent* event) {
  QScrollBar& bar = *verticalScrollBar();
  if (event->key() == Qt::Key_PageDown && bar.value() == bar.maximum()) {
    if (OnTurn(1)) bar.setValue(0);
  } else if (event->key() == Qt::Key_PageUp && bar.value() == 0) {
    if (OnTurn(-1)) bar.setValue(bar.maximum());
  } else {
    QAbstractScrollArea::keyPressEvent(event);
  }
}

void PagePreview::mousePressEvent(QMouseEvent* event) {
  if (event->button() == Qt::LeftButton) dragged_ = MarginLineAt(event->pos());
}

void PagePreview::mouseMoveEvent(QMouseEvent* event) {
  const std::optional<MarginLine> line = dragged_ ? dragged_ : MarginLineAt(event->pos());
  viewport()->setCursor(!line ? Qt::ArrowCursor : line->upright ? Qt::SplitHCursor : Qt::SplitVCursor);
  if (!dragged_) return;
  const QPoint place = ToScreen().inverted().map(event->pos());
  const Rect& printable = pages_.layout.printable;
  dragged_->at = line->upright ? std::clamp(place.x(), printable.x, printable.x + printable.width)
                               : std::clamp(place.y(), printable.y, printable.y + printable.height);
  QToolTip::showText(event->globalPosition().toPoint(),
                     LengthText(std::abs(line->farEdge - dragged_->at), 1) + ' ' + ToQt(LengthUnit()), this);
  viewport()->update();
}

void PagePreview::mouseReleaseEvent(QMouseEvent*) {
  const std::optional<MarginLine> line = dragged_;
  EndDrag();
  if (line) OnMargin(line->margin, std::abs(line->farEdge - line->at));
}

void PagePreview::focusOutEvent(QFocusEvent* event) {
  EndDrag();
  QAbstractScrollArea::focusOutEvent(event);
}

void PagePreview::EndDrag() {
  dragged_.reset();
  QToolTip::hideText();
  viewport()->update();
}

}  // namespace tools
