#include "viewer/views/ui/media_view.h"

#include "foundation/text/program_variables.h"
#include "foundation/ui/qt_text.h"
#include "platform/files/file.h"
#include "platform/paths.h"
#include "platform/process/shared_library.h"
#include "viewer/views/ui/media_module.h"

namespace viewer {
namespace {

// The module lies beside the program, or in lib/zarvane of an installed one. It is never unloaded: its
// libraries leave threads behind.
decltype(MakeMediaPlayer)* Module() {
  static const auto make = [] {
    decltype(MakeMediaPlayer)* function = nullptr;
    for (const char* place : {"", "..\\..\\lib\\zarvane\\"}) {
      const auto library = SharedLibrary::Load(FullPath(GetProgramDir() + place + "media_module.so"));
      if (!library) continue;
      static const auto* const kept = new auto(library);
      decltype(PrepareMediaPlayer)* prepare = nullptr;
      (*kept)->Find("PrepareMediaPlayer", prepare);
      if (prepare) prepare();
      (*kept)->Find("MakeMediaPlayer", function);
      break;
    }
    return function;
  }();
  return make;
}

}  // namespace

std::string FormatDuration(std::int64_t milliseconds) {
  const auto two = [](std::int64_t number) { return (number < 10 ? ":0" : ":") + std::to_string(number); };
  const std::int64_t seconds = milliseconds / 1000, minutes = seconds / 60, hours = minutes / 60;
  return (hours ? std::to_string(hours) + two(minutes % 60) : std::to_string(minutes)) + two(seconds % 60);
}

std::unique_ptr<Media> OpenMedia(const Source& source) {
  auto media = std::make_unique<Media>();
  if (!Module() || media->file.Open(source.path, Access::Read)) return nullptr;
  media->hostPath = HostPath(media->file.Reach(source.path));
  return media;
}

MediaView::MediaView(QWidget* pane, std::unique_ptr<Media> media) : View(pane), media_(std::move(media)) {
  const auto whileShown = [this](auto tell) {
    return [this, tell](const auto&... values) {
      if (!released_) tell(values...);
    };
  };
  const MediaEvents events{
      .failed = whileShown([this] { OnFailed(); }),
      .ended = whileShown([this] { TellEnded(); }),
      .length = whileShown([this](qint64 length) { OnLength(length > 0 ? FormatDuration(length) : ""); }),
      .wantsSize = whileShown([this](const QSize& size) {
        film_ = true;
        OnFilm(size);
      }),
      .timeText = [](qint64 time) { return ToQt(FormatDuration(time)); },
      .enlarges = [this] { return fit_ || window()->isFullScreen(); }};
  player_.reset(Module()(viewport(), ToQt(media_->hostPath), events));
  FillWith(player_.get(), true);
}

MediaView::~MediaView() = default;

void MediaView::Release() {
  View::Release();
  released_ = true;
}

}  // namespace viewer
