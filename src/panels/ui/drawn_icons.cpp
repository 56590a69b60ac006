#include "panels/ui/drawn_icons.h"

#include "foundation/settings.h"
#include "foundation/text/path_text.h"
#include "foundation/text/program_variables.h"
#include "foundation/ui/qt_text.h"
#include "panels/ui/drawing.h"
#include "platform/paths.h"
#include "platform/process/environment.h"

using namespace drawing;

namespace {

constexpr const char* kFolderBack = "M 1 4 Q 1 3 2 3 L 6 3 L 8 5 L 14 5 Q 15 5 15 6 L 15 12 L 1 12 Z";
constexpr const char* kFolderFront = "R 1 6 14 8 1";
constexpr const char* kFolderShine = "R 1 6 14 1 0.5";
constexpr const char* kArrowMark = "M 2 15 Q 2 10 6 10 L 6 8 L 10 11.5 L 6 15 L 6 13 Q 3.5 13 2 15 Z";
constexpr const char* kArrowMarkEdge =
    "M 1 16 L 1 14 Q 1.4 9 5 9 L 5 6 L 6.2 6 L 11.6 11.5 L 6.2 17 L 5 17 L 5 14 Q 3.4 14 2.4 16 Z";

Drawing Folder() {
  return {{kAmberDark, kFolderBack}, {kAmber, kFolderFront}, {kAmberLight, kFolderShine}};
}
Drawing Box() {
  return {{0xFFA87444, "R 1 5 14 10 1"},
          {0xFFC99561, "R 1 2 14 4 1"},
          {0xFF8F5F35, "R 1 6 14 1 0"},
          {0xFFF0D9B5, "R 7 2 2 4 0"},
          {0xFFE3C394, "R 7 7 2 4 0"}};
}

Drawing Faded(Drawing drawing) {
  for (Shape& shape : drawing) shape.color = (shape.color & 0xFFFFFF) | 0x73000000;
  return drawing;
}

Drawing DrawingOf(StandardIcon icon) {
  const Drawing arrow = {{kWhite, kArrowMarkEdge}, {kBlue, kArrowMark}};
  switch (icon) {
    case StandardIcon::Folder:
      return Folder();
    case StandardIcon::HiddenFolder:
      return Faded(Folder());
    case StandardIcon::DropFolder:
      return {{kAmberDark, kFolderBack},
              {kWhite, "R 3 6 10 6 0"},
              {kAmber, "M 4 8 L 16 8 L 13.5 14 L 1.5 14 Z"},
              {kAmberLight, "M 4 8 L 16 8 L 15.6 9 L 3.6 9 Z"}};
    case StandardIcon::SharedFolder:
      return Joined(Folder(), {{kBlue, "R 7 10 2 4 0 R 1 14 14 2 1 R 6 13 4 3 1"}});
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
      return {{0xFF8F5F35, "R 2 5 12 4 0"},
              {0xFFA87444, "R 2 8 12 7 1"},
              {0xFFC99561, "M 2 8 L 0 4.5 L 5 4.5 L 7 8 Z M 14 8 L 16 4.5 L 11 4.5 L 9 8 Z"}};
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
  return Star();
}

}  // namespace

QIcon DrawnIcon(StandardIcon icon) {
  return IconOf(DrawingOf(icon));
}

QIcon IconOfLibrary(int number) {
  const std::string folder = AddBackslash(ExpandPercentVars(CurrentSettings()->iconLib));
  if (folder.empty()) return {};
  const QPixmap picture(ToQt(HostPath(folder + std::to_string(number) + ".png")));
  return picture.isNull() ? QIcon() : QIcon(picture);
}

QIcon ProgramIcon() {
  if (const QIcon own = IconOfLibrary(1); !own.isNull()) return own;
  static const Drawing twoPanels = {
      {0xFF2F5F9E, "R 0.5 1.5 15 13 2"},
      {kWhite, "R 1.8 4.6 5.7 8.6 0.6 R 8.5 4.6 5.7 8.6 0.6"},
      {kAmber, "R 2.8 5.8 3.7 1.2 0.3 R 9.5 5.8 3.7 1.2 0.3"},
      {kPaperShade, "R 2.8 8 3.7 1.2 0.3 R 9.5 8 3.7 1.2 0.3 R 2.8 10.2 3.7 1.2 0.3"},
      {kBlue, "R 9.5 10.2 3.7 1.2 0.3"}};
  return IconOf(twoPanels);
}

QIcon DriveIcon(DriveGlyph glyph) {
  return IconOf(DrawingOf(glyph));
}

QIcon PathIcon(PathGlyph glyph) {
  return IconOf(DrawingOf(glyph));
}

void PaintLinkMark(QPainter& painter, const QRect& icon) {
  static const QIcon mark = IconOf({{kWhite, kArrowMarkEdge}, {kBlue, kArrowMark}});
  mark.paint(&painter, icon);
}
