// Plays a sound or a film.
#pragma once

#include <memory>

#include "viewer/ui/file_device.h"
#include "viewer/views/ui/view.h"

namespace viewer {

std::string FormatDuration(std::int64_t milliseconds);  // 0:05, 1:02:03

// For workers: loads the player and opens the file. Null when there is no player.
std::unique_ptr<SourceDevice> OpenMedia(const Source& source);

class MediaView : public View {
 public:
  MediaView(QWidget* pane, std::unique_ptr<SourceDevice> media);
  ~MediaView() override;

  std::function<void()> OnFailed;
  std::function<void(const std::string& length)> OnLength;
  std::function<void(const QSize& size)> OnFilm;

  void Release() override;
  bool Can(Action action) const override {
    return action == Action::Fit || (action == Action::FullScreen && film_);
  }
  void Use(const Look& look) override { fit_ = look.fit; }

 private:
  const std::unique_ptr<SourceDevice> media_;
  std::unique_ptr<QWidget> player_;
  bool released_ = false, film_ = false, fit_ = false;
};

}  // namespace viewer
