#include "viewer/views/ui/picture_view.h"

#include <QImageReader>
#include <QPainter>
#include <QScrollBar>

#include "viewer/print/ui/print_contents.h"
#include "viewer/ui/file_device.h"

namespace viewer {
namespace {

QSize DecodedSize(const QSize& own, bool drawn, const QSize& room) {
  if (!room.isValid()) return own;
  const QSize fitted = own.scaled(room, Qt::KeepAspectRatio);
  return (drawn ? fitted : fitted.boundedTo(own)).expandedTo({1, 1});
}

}  // namespace

Picture DecodePicture(const Source& source, const QSize& room) {
  constexpr int kMostMegabytes = 2048;
  [[maybe_unused]] static const bool raised = (QImageReader::setAllocationLimit(kMostMegabytes), true);
  SourceDevice device(source);
  QImageReader reader(&device);
  reader.setAutoTransform(true);
  const bool drawn = reader.format().startsWith("svg");
  const bool turned = reader.transformation() & QImageIOHandler::TransformationRotate90;
  const QSize own = turned ? reader.size().transposed() : reader.size();
  if (const QSize wanted = DecodedSize(own, drawn, room); own.isValid() && wanted != own)
    reader.setScaledSize(turned ? wanted.transposed() : wanted);
  const QImage image = reader.read();
  return {image, own.isValid() ? own : image.size(), drawn};
}

PictureView::PictureView(QWidget* pane, Source source, Picture picture)
    : View(pane), source_(std::move(source)), picture_(std::move(picture)) {
  constexpr int kStep = 24;
  for (QScrollBar* bar : {horizontalScrollBar(), verticalScrollBar()}) bar->setSingleStep(kStep);
}

void PictureView::Release() {
  View::Release();
  decoding_.Cancel();
}

void PictureView::Use(const Look& look) {
  fit_ = look.fit;
  Arrange();
}

// At its own size a pixel of the picture is one of the screen, whatever the desktop's scale.
QSizeF PictureView::ShownSize() const {
  return fit_ ? QSizeF(picture_.size.scaled(size(), Qt::KeepAspectRatio))
              : QSizeF(picture_.size) / devicePixelRatioF();
}

// Shows the decoded picture at once, scaled where needed, and decodes it anew in the size that is shown.
void PictureView::Arrange() {
  const QSize room = viewport()->size(), hidden = fit_ ? QSize(0, 0) : ShownSize().toSize() - room;
  horizontalScrollBar()->setRange(0, std::max(hidden.width(), 0));
  horizontalScrollBar()->setPageStep(room.width());
  verticalScrollBar()->setRange(0, std::max(hidden.height(), 0));
  verticalScrollBar()->setPageStep(room.height());
  viewport()->update();
  OnPercent(qRound(100.0 * ShownSize().width() * devicePixelRatioF() / std::max(picture_.size.width(), 1)));
  const auto pixels = [this] { return fit_ ? size() * devicePixelRatioF() : QSize(); };
  const QSize asked = pixels();
  if (decoding_.Running() || picture_.image.size() == DecodedSize(picture_.size, picture_.drawn, asked))
    return;
  decoding_.Start([source = source_, asked](Progress&) { return DecodePicture(source, asked); },
                  [this, asked, pixels](Picture picture) {
                    if (!picture.image.isNull()) picture_ = std::move(picture);
                    pixels() == asked ? viewport()->update() : Arrange();
                  });
}

void PictureView::paintEvent(QPaintEvent* event) {
  View::paintEvent(event);
  QPainter painter(viewport());
  painter.setRenderHint(QPainter::SmoothPixmapTransform, fit_);
  const QSizeF shown = ShownSize(), beside = (QSizeF(viewport()->size()) - shown).expandedTo({0, 0}) / 2;
  const QPointF corner(beside.width() - horizontalScrollBar()->value(),
                       beside.height() - verticalScrollBar()->value());
  const qreal ratio = devicePixelRatioF();
  const QPointF onPixel = QPointF((corner * ratio).toPoint()) / ratio;
  painter.drawImage(QRectF(onPixel, shown), picture_.image);
}

void PictureView::Print(const std::string& path) {
  PrintPicture(
      this, path, [source = source_] { return DecodePicture(source).image; }, fit_);
}

}  // namespace viewer
