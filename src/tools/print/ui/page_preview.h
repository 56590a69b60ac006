// One page at a chosen size, with margin lines that can be dragged.
#pragma once

#include <QAbstractScrollArea>
#include <array>
#include <functional>
#include <optional>

#include "tools/print/ui/page_painter.h"

namespace tools {

class PagePreview : public QAbstractScrollArea {
 public:
  enum Zoom { kFitWidth, kFitWindow, kQuarter, kHalf, kThreeQuarters, kWhole };
  using Margin = int PrintSettings::*;

  explicit PagePreview(const Pages& pages);  // which outlive it
  void Show(int page, Zoom zoom);            // also after the pages have changed

  std::function<bool(int by)> OnTurn;  // false: there is no such page
  std::function<void(Margin margin, int distance)> OnMargin;

 protected:
  void paintEvent(QPaintEvent* event) override;
  void resizeEvent(QResizeEvent* event) override;
  void keyPressEvent(QKeyEvent* event) override;
  void mousePressEvent(QMouseEvent* event) override;
  void mouseMoveEvent(QMouseEvent* event) override;
  void mouseReleaseEvent(QMouseEvent* event) override;
  void focusOutEvent(QFocusEvent* event) override;

 private:
  struct MarginLine {
    Margin margin;
    bool upright;
    int at;
    int farEdge;  // that its distance counts from; 0: the near one
  };
  std::array<MarginLine, 5> Lines() const;
  std::optional<MarginLine> MarginLineAt(const QPoint& point) const;
  QTransform ToScreen() const;
  void EndDrag();

  const Pages& pages_;
  int page_ = 1;
  Zoom zoom_ = kFitWidth;
  double scale_ = 1;
  std::optional<MarginLine> dragged_;
};

// "20.0" and "mm", or "0.79" and "in", as the user measures.
QString LengthText(int length, int millimetreDigits);
std::string LengthUnit();
int LengthOf(const QString& typed);

}  // namespace tools
