// Shows a picture at its own size, or fitted into the window.
#pragma once

#include <QImage>

#include "foundation/ui/background_job.h"
#include "viewer/contents.h"
#include "viewer/views/ui/view.h"

namespace viewer {

struct Picture {
  QImage image;        // null: it cannot be decoded
  QSize size;          // its own, which may be more than was decoded
  bool drawn = false;  // from lines and not from pixels: sharp in any size
};
// For workers. With a valid `room` no larger than fits into it, which is much faster for a photo.
Picture DecodePicture(const Source& source, const QSize& room = {});

class PictureView : public View {
 public:
  PictureView(QWidget* pane, Source source, Picture picture);

  void Release() override;
  bool Can(Action action) const override { return action == Action::Fit || action == Action::Print; }
  void Use(const Look& look) override;
  void Print(const std::string& path) override;

 protected:
  void paintEvent(QPaintEvent* event) override;
  void resizeEvent(QResizeEvent*) override { Arrange(); }

 private:
  QSizeF ShownSize() const;
  void Arrange();

  const Source source_;
  Picture picture_;
  bool fit_ = false;
  BackgroundJob decoding_{this};
};

}  // namespace viewer
