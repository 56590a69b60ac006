// The row of column captions above a list. A click on a section sorts, dragging a border resizes.
#pragma once

#include <QWidget>
#include <functional>
#include <string>
#include <string_view>
#include <vector>

class HeaderControl : public QWidget {
 public:
  explicit HeaderControl(QWidget* parent = nullptr);

  void SetSections(const std::vector<std::string>& captions);  // keeps the widths of those that exist
  void SetWidths(std::vector<int> widths);                     // pixels; the rest of the header stays empty
  const std::vector<int>& Widths() const { return widths_; }
  void SetResizable(bool on) { resizable_ = on; }
  void SetAlignment(int section, Qt::Alignment alignment);
  void SetSelected(int section, int arrow);  // arrow: 1 ascending, -1 descending, 0 none; section -1: none
  void SetFlat(bool flat);

  std::function<void(int section)> OnSectionClick;
  std::function<void(int x)> OnSizing;  // where the dragged border stands; -1 when the drag has ended
  std::function<void()> OnSized;        // once, at the end of a resize

  QSize sizeHint() const override;

 protected:
  void paintEvent(QPaintEvent* event) override;
  void mousePressEvent(QMouseEvent* event) override;
  void mouseMoveEvent(QMouseEvent* event) override;
  void mouseReleaseEvent(QMouseEvent* event) override;
  void leaveEvent(QEvent* event) override;
  bool eventFilter(QObject* object, QEvent* event) override;

 private:
  struct Section {
    QString caption;
    Qt::Alignment alignment = Qt::AlignLeft;
  };
  void PaintSection(QPainter& painter, std::size_t section, const QRect& place) const;
  void EndDrag();

  std::vector<Section> sections_;
  std::vector<int> widths_, widthsBefore_;
  int selected_ = -1, arrow_ = 0, hovered_ = -1;
  int pressX_ = 0, dragged_ = -1;  // the section whose border is held
  bool pressed_ = false, resized_ = false, resizable_ = true, flat_ = true;
};
