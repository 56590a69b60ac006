// Shows a page whole where there is room for it, and else scrolls it. It follows the keyboard.
#pragma once

#include <QApplication>
#include <QScrollArea>
#include <QTimer>

class PageScroller : public QScrollArea {
 public:
  explicit PageScroller(QWidget* page) {
    setWidget(page);
    setWidgetResizable(true);
    setFrameShape(NoFrame);
    setFocusPolicy(Qt::NoFocus);
    connect(qApp, &QApplication::focusChanged, this, [this] { ShowFocus(); });
  }
  QSize sizeHint() const override { return widget()->sizeHint(); }

 protected:
  void resizeEvent(QResizeEvent* event) override {
    QScrollArea::resizeEvent(event);
    QTimer::singleShot(0, this, [this] { ShowFocus(); });  // when the page has its layout
  }

 private:
  void ShowFocus() {
    QWidget* focused = QApplication::focusWidget();
    const bool clicked = QApplication::mouseButtons() != Qt::NoButton;  // it must not move away then
    if (!focused || clicked || !widget()->isAncestorOf(focused)) return;
    constexpr int kAround = 50;
    const QPoint center = focused->mapTo(widget(), focused->rect().center());
    ensureVisible(center.x(), center.y(), focused->width() / 2 + kAround, focused->height() / 2 + kAround);
  }
};
