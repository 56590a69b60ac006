#include "panels/ui/drawn_icons.h"

#include <QIconEngine>
#include <QPainter>
#include <QPainterPath>
#include <cstdlib>
#include <vector>

namespace {

// A shape on a grid of 16 x 16: "M x y" begins, "L x y" goes straight, "Q cx cy x y" in a curve, "Z" closes,
// "R x y w h r" is a rectangle with round corners, "O x y r" a circle.
struct Shape {
  unsigned color;  // 0xAARRGGBB
  const char* path;
};
using Drawing = std::vector<Shape>;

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
    char* end = nullptr;
    const double number = std::strtod(at_ + 1, &end);
    at_ = end - 1;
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

constexpr const char* kFolderBack = "M 1 4 Q 1 3 2 3 L 6 3 L 8 5 L 14 5 Q 15 5 15 6 L 15 12 L 1 12 Z";
constexpr const char* kFolderFront = "R 1 6 14 8 1";
constexpr const char* kFolderShine = "R 1 6 14 1 0.5";
constexpr const char* kSheetEdge = "M 3 2 Q 3 1 4 1 L 10 1 L 14 5 L 14 14 Q 14 15 13 15 L 4 15 Q 3 15 3 14 Z";
constexpr const char* kSheet = "M 4 2 L 9.6 2 L 13 5.4 L 13 14 L 4 14 Z";
constexpr const char* kSheetFold = "M 9.5 1 L 14 5.5 L 9.5 5.5 Z";
constexpr const char* kArrowMark = "M 2 15 Q 2 10 6 10 L 6 8 L 10 11.5 L 6 15 L 6 13 Q 3.5 13 2 15 Z";
constexpr const char* kArrowMarkEdge =
    "M 1 16 L 1 14 Q 1.4 9 5 9 L 5 6 L 6.2 6 L 11.6 11.5 L 6.2 17 L 5 17 L 5 14 Q 3.4 14 2.4 16 Z";
constexpr const char* kPlus =
    "M 11 9 L 13 9 L 13 11 L 15 11 L 15 13 L 13 13 L 13 15 L 11 15 L 11 13 L 9 13 L 9 11 L 11 11 Z";
constexpr const char* kPlusEdge = "R 8 8 8 8 2";

constexpr unsigned kWhite = 0xFFFFFFFF, kInk = 0xFF7A8594, kPaperShade = 0xFFC9D0D9, kBlue = 0xFF2F7DD1,
                   kGreen = 0xFF2E9E5B, kAmber = 0xFFF2BC4B, kAmberDark = 0xFFD9982B,
                   kAmberLight = 0xFFFAD583;

Drawing Folder() {
  return {{kAmberDark, kFolderBack}, {kAmber, kFolderFront}, {kAmberLight, kFolderShine}};
}
Drawing Sheet() {
  return {{kInk, kSheetEdge}, {kWhite, kSheet}, {kPaperShade, kSheetFold}};
}
Drawing Box() {
  return {{0xFFA87444, "R 1 5 14 10 1"},
          {0xFFC99561, "R 1 2 14 4 1"},
          {0xFF8F5F35, "R 1 6 14 1 0"},
          {0xFFF0D9B5, "R 7 2 2 4 0"},
          {0xFFE3C394, "R 7 7 2 4 0"}};
}

Drawing Joined(Drawing first, const Drawing& second) {
  first.insert(first.end(), second.begin(), second.end());
  return first;
}

Drawing Faded(Drawing drawing) {
  for (Shape& shape : drawing) shape.color = (shape.color & 0xFFFFFF) | 0x73000000;
  return drawing;
}

Drawing DrawingOf(StandardIcon icon) {
  const Drawing arrow = {{kWhite, kArrowMarkEdge}, {kBlue, kArrowMark}};
  const Drawing plus = {{kWhite, kPlusEdge}, {kGreen, kPlus}};
  switch (icon) {
    case StandardIcon::Folder:
      return Folder();
    case StandardIcon::HiddenFolder:
      return Faded(Folder());
    case StandardIcon::DropFolder:
      return Joined(Folder(), plus);
    case StandardIcon::FolderLink:
      return Joined(Folder(), arrow);
    case StandardIcon::Up:
      return {{kBlue, "M 8 2 L 14 8 L 10 8 L 10 14 L 6 14 L 6 8 L 2 8 Z"}};
    case StandardIcon::File:
      return Joined(Sheet(), {{kPaperShade, "R 6 8 5 1 0 R 6 10 5 1 0 R 6 12 3 1 0"}});
    case StandardIcon::HiddenFile:
      return Faded(Sheet());
    case StandardIcon::Link:
      return Joined(Sheet(), arrow);
    case StandardIcon::EncodedFile:
      return Joined(Sheet(), {{kBlue, "R 6 7 1 3 0 R 8 7 3 3 0 R 6 11 3 3 0 R 10 11 1 3 0"},
                              {kWhite, "R 9 8 1 1 0 R 7 12 1 1 0"}});
    case StandardIcon::Program:
      return {{0xFF44546A, "R 1 2 14 12 1.5"},
              {0xFF8FA3BD, "R 2 3 12 1 0"},
              {kWhite, "M 3 6 L 4.2 6 L 7 8.5 L 4.2 11 L 3 11 L 5.6 8.5 Z R 8 10 4 1 0"}};
    case StandardIcon::Archive:
      return Box();
    case StandardIcon::DropArchive:
      return Joined(Box(), plus);
  }
  return {};
}

Drawing DrawingOf(DriveGlyph glyph) {
  const Drawing disk = {
      {0xFF5C6878, "R 1 5 14 7 1.5"}, {0xFFB9C3CF, "R 2 6 12 3 0.5"}, {kGreen, "R 11 10 2 1 0"}};
  const Drawing globe = {{kBlue, "O 8 8 7"},
                         {0xFFBFE0FF, "R 1.5 7.5 13 1 0 R 7.5 1.5 1 13 0 R 3 4 10 1 0 R 3 11 10 1 0"}};
  const Drawing cable = {{kBlue, "R 7 11 2 3 0 R 2 13 12 1 0 O 8 13.5 2"}};
  const Drawing netDisk = {
      {0xFF5C6878, "R 1 2 14 7 1.5"}, {0xFFB9C3CF, "R 2 3 12 3 0.5"}, {kGreen, "R 11 7 2 1 0"}};
  switch (glyph) {
    case DriveGlyph::Fixed:
      return disk;
    case DriveGlyph::Removable:
      return {{0xFF5C6878, "R 4 5 8 10 1.5"},
              {0xFFB9C3CF, "R 5 1 6 4 0"},
              {0xFF5C6878, "R 6 2 1 1 0 R 9 2 1 1 0"},
              {kGreen, "R 7 12 2 1 0"}};
    case DriveGlyph::Network:
      return Joined(netDisk, cable);
    case DriveGlyph::Unavailable:
      return Joined(netDisk, {{0xFFD33A3A,
                               "M 4 9 L 5.5 9 L 8 11.5 L 10.5 9 L 12 9 L 12 10 L 9.2 12.5 L 12 15 L 12 "
                               "16 L 10.5 16 L 8 13.5 L 5.5 16 L 4 16 L 4 15 L 6.8 12.5 L 4 10 Z"}});
    case DriveGlyph::Cd:
      return {
          {0xFF8593A5, "O 8 8 7"}, {0xFFD5DCE5, "O 8 8 6"}, {0xFF8593A5, "O 8 8 2.5"}, {kWhite, "O 8 8 1.2"}};
    case DriveGlyph::Ram:
      return {{0xFFD9982B, "R 2 10 2 4 0 R 5 10 2 4 0 R 9 10 2 4 0 R 12 10 2 4 0"},
              {kGreen, "R 1 4 14 7 1"},
              {0xFF1D5E37, "R 3 6 3 3 0 R 7 6 2 3 0 R 10 6 3 3 0"}};
    case DriveGlyph::Neighborhood:
      return globe;
    case DriveGlyph::Connection:
      return Joined(globe, {{kWhite, "R 7 7 9 9 2"},
                            {kGreen, "M 8 10 L 12 10 L 12 8 L 15 11 L 12 14 L 12 12 L 8 12 Z"}});
  }
  return {};
}

Drawing DrawingOf(PathGlyph glyph) {
  if (glyph == PathGlyph::History)
    return {{kInk, "O 8 8 7"}, {kWhite, "O 8 8 5.6"}, {kBlue, "R 7.3 4 1.4 4.7 0.4 R 7.3 7.3 4 1.4 0.4"}};
  return {
      {kAmberDark,
       "M 8 0.8 L 10.2 5.6 L 15.4 6.2 L 11.5 9.7 L 12.6 14.9 L 8 12.2 L 3.4 14.9 L 4.5 9.7 L 0.6 6.2 L 5.8 "
       "5.6 Z"},
      {kAmber, "M 8 3 L 9.5 6.5 L 13 7 L 10.3 9.3 L 11 13 L 8 11 L 5 13 L 5.7 9.3 L 3 7 L 6.5 6.5 Z"}};
}

class DrawnIconEngine : public QIconEngine {
 public:
  explicit DrawnIconEngine(const Drawing& drawing) {
    for (const Shape& shape : drawing)
      layers_.push_back({QColor::fromRgba(shape.color), PathReader(shape.path).Read()});
  }
  void paint(QPainter* painter, const QRect& rect, QIcon::Mode mode, QIcon::State) override {
    const double side = std::min(rect.width(), rect.height());
    painter->save();
    painter->setRenderHint(QPainter::Antialiasing);
    if (mode == QIcon::Disabled) painter->setOpacity(0.4);
    painter->translate(rect.x() + (rect.width() - side) / 2, rect.y() + (rect.height() - side) / 2);
    painter->scale(side / 16, side / 16);
    for (const Layer& layer : layers_) painter->fillPath(layer.path, layer.color);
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
  };
  std::vector<Layer> layers_;
};

}  // namespace

QIcon DrawnIcon(StandardIcon icon) {
  return QIcon(new DrawnIconEngine(DrawingOf(icon)));
}

QIcon ProgramIcon() {
  static const Drawing twoPanels = {
      {0xFF2F5F9E, "R 0.5 1.5 15 13 2"},
      {kWhite, "R 1.8 4.6 5.7 8.6 0.6 R 8.5 4.6 5.7 8.6 0.6"},
      {kAmber, "R 2.8 5.8 3.7 1.2 0.3 R 9.5 5.8 3.7 1.2 0.3"},
      {kPaperShade, "R 2.8 8 3.7 1.2 0.3 R 9.5 8 3.7 1.2 0.3 R 2.8 10.2 3.7 1.2 0.3"},
      {kBlue, "R 9.5 10.2 3.7 1.2 0.3"}};
  return QIcon(new DrawnIconEngine(twoPanels));
}

QIcon DriveIcon(DriveGlyph glyph) {
  return QIcon(new DrawnIconEngine(DrawingOf(glyph)));
}

QIcon PathIcon(PathGlyph glyph) {
  return QIcon(new DrawnIconEngine(DrawingOf(glyph)));
}

void PaintLinkMark(QPainter& painter, const QRect& icon) {
  static DrawnIconEngine mark({{kWhite, kArrowMarkEdge}, {kBlue, kArrowMark}});
  mark.paint(&painter, icon, QIcon::Normal, QIcon::Off);
}
