// What the program's own icons are made of: coloured shapes, sharp at every size and scale.
#pragma once

#include <QIcon>
#include <vector>

namespace drawing {

// A shape on a grid of 16 x 16: "M x y" begins, "L x y" goes straight, "Q cx cy x y" in a curve, "Z" closes,
// "R x y w h r" is a rectangle with round corners, "O x y r" a circle.
struct Shape {
  unsigned color;  // 0xAARRGGBB
  const char* path;
  double stroke = 0;  // width of a line with round ends; 0: the shape is filled
};
using Drawing = std::vector<Shape>;

QIcon IconOf(const Drawing& drawing);
Drawing Joined(Drawing first, const Drawing& second);

constexpr unsigned kWhite = 0xFFFFFFFF, kInk = 0xFF7A8594, kPaperShade = 0xFFC9D0D9, kBlue = 0xFF2F7DD1,
                   kGreen = 0xFF2E9E5B, kAmber = 0xFFF2BC4B, kAmberDark = 0xFFD9982B,
                   kAmberLight = 0xFFFAD583;

Drawing Sheet();
Drawing Star();

}  // namespace drawing
