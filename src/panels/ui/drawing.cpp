#include "panels/ui/drawing.h"

#include <QIconEngine>
#include <QPainter>
#include <QPainterPath>
#include <charconv>
#include <cstring>

namespace drawing {
namespace {

class PathReader {
 public:
  explicit PathReader(const char* text) : at_(text) {}
  QPainterPath Read() {
    path_.setFillRule(Qt::WindingFill);
    for (; *at_; ++at_) Step(*at_);
    return path_;
  }

 private:
  double Number() {
    const char* first = at_ + 1 + (at_[1] == ' ');
    double number = 0;
    at_ = std::from_chars(first, first + std::strlen(first), number).ptr - 1;  // whatever the locale
    return number;
  }
  QPointF Point() {
    const double x = Number();
    ++at_;
    const double y = Number();
    return {x, y};
  }
  void Step(char command);

  const char* at_;
  QPainterPath path_;
};

void PathReader::Step(char command) {
  const auto next = [this] {
    const QPointF point = Point();
    ++at_;
    return point;
  };
  switch (command) {
    case 'M':
      path_.moveTo(Point());
      break;
    case 'L':
      path_.lineTo(Point());
      break;
    case 'Q': {
      const QPointF control = next();
      path_.quadTo(control, Point());
      break;
    }
    case 'R': {
      const QPointF corner = next(), size = next();
      const double radius = Number();
      path_.addRoundedRect(QRectF(corner, QSizeF(size.x(), size.y())), radius, radius);
      break;
    }
    case 'O': {
      const QPointF middle = next();
      const double radius = Number();
      path_.addEllipse(middle, radius, radius);
      break;
    }
    case 'Z':
      path_.closeSubpath();
      break;
    default:
      break;
  }
}

class DrawnIconEngine : public QIconEngine {
 public:
  explicit DrawnIconEngine(const Drawing& drawing) {
    for (const Shape& shape : drawing)
      layers_.push_back({QColor::fromRgba(shape.color), PathReader(shape.path).Read(), shape.stroke});
  }
  void paint(QPainter* painter, const QRect& rect, QIcon::Mode mode, QIcon::State) override {
    const double side = std::min(rect.width(), rect.height());
    painter->save();
    painter->setRenderHint(QPainter::Antialiasing);
    if (mode == QIcon::Disabled) painter->setOpacity(0.4);
    painter->translate(rect.x() + (rect.width() - side) / 2, rect.y() + (rect.height() - side) / 2);
    painter->scale(side / 16, side / 16);
    for (const Layer& layer : layers_) {
      if (layer.stroke > 0)
        painter->strokePath(layer.path,
                            QPen(layer.color, layer.stroke, Qt::SolidLine, Qt::RoundCap, Qt::RoundJoin));
      else
        painter->fillPath(layer.path, layer.color);
    }
    painter->restore();
  }
  QPixmap pixmap(const QSize& size, QIcon::Mode mode, QIcon::State state) override {
    QPixmap picture(size);
    picture.fill(Qt::transparent);
    QPainter painter(&picture);
    paint(&painter, QRect(QPoint(), size), mode, state);
    return picture;
  }
  QIconEngine* clone() const override { return new DrawnIconEngine(*this); }

 private:
  struct Layer {
    QColor color;
    QPainterPath path;
    double stroke;
  };
  std::vector<Layer> layers_;
};

constexpr const char* kSheetEdge = "M 3 2 Q 3 1 4 1 L 10 1 L 14 5 L 14 14 Q 14 15 13 15 L 4 15 Q 3 15 3 14 Z";
constexpr const char* kSheet = "M 4 2 L 9.6 2 L 13 5.4 L 13 14 L 4 14 Z";
constexpr const char* kSheetFold = "M 9.5 1 L 14 5.5 L 9.5 5.5 Z";

}  // namespace

QIcon IconOf(const Drawing& drawing) {
  return QIcon(new DrawnIconEngine(drawing));
}

Drawing Joined(Drawing first, const Drawing& second) {
  first.insert(first.end(), second.begin(), second.end());
  return first;
}

Drawing Sheet() {
  return {{kInk, kSheetEdge}, {kWhite, kSheet}, {kPaperShade, kSheetFold}};
}

Drawing Star() {
  return {
      {kAmberDark,
       "M 8 0.8 L 10.2 5.6 L 15.4 6.2 L 11.5 9.7 L 12.6 14.9 L 8 12.2 L 3.4 14.9 L 4.5 9.7 L 0.6 6.2 L 5.8 "
       "5.6 Z"},
      {kAmber, "M 8 3 L 9.5 6.5 L 13 7 L 10.3 9.3 L 11 13 L 8 11 L 5 13 L 5.7 9.3 L 3 7 L 6.5 6.5 Z"}};
}

}  // namespace drawing
