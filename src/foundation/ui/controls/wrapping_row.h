// Controls side by side. On a screen that is too narrow for them all, the last ones go on below.
#pragma once

#include <QBoxLayout>

class WrappingRow : public QHBoxLayout {
 public:
  using QHBoxLayout::QHBoxLayout;
  QSize minimumSize() const override;
  QSize sizeHint() const override;
  bool hasHeightForWidth() const override;
  int heightForWidth(int width) const override;
  int minimumHeightForWidth(int width) const override;
  void setGeometry(const QRect& place) override;

 private:
  int Room() const;
  bool FitsInto(int width) const;
  int LeastWidth(int index) const;
  int Share(int index) const;  // of the free room
  // Breaks the row, and returns the height that this takes.
  int PlaceBelowEachOther(const QRect& place, bool move) const;
};
