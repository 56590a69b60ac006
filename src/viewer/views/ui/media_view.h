// Plays a sound or a film.
#pragma once

#include <memory>

#include "viewer/contents.h"
#include "viewer/views/ui/view.h"

namespace viewer {

std::string FormatDuration(std::int64_t milliseconds);  // 0:05, 1:02:03

// The player gets the path of the open file under /proc, because Qt cannot open a name that is no UTF-8.
struct Media {
  File file;
  std::string hostPath;
};
// For workers: loads the player and opens the file. Null when either fails.
std::unique_ptr<Media> OpenMedia(const Source& source);

class MediaView : public View {
 public:
  MediaView(QWidget* pane, std::unique_ptr<Media> media);
  ~MediaView() override;

  std::function<void()> OnFailed;
  std::function<void(const std::string& length)> OnLength;
  std::function<void(const QSize& size)> OnFilm;

  void Release() override;
  bool Can(Action action) const override {
    return action == Action::Fit || (action == Action::FullScreen && film_);
  }
  void Use(const Look& look) override {
    fit_ = look.fit;
    OnPercent(-1);
  }

 private:
  const std::unique_ptr<Media> media_;
  std::unique_ptr<QWidget> player_;
  bool released_ = false, film_ = false, fit_ = false;
};

}  // namespace viewer
