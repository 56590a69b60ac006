#include "viewer/views/ui/media_module.h"

#include <QAudioOutput>
#include <QBoxLayout>
#include <QLabel>
#include <QLibrary>
#include <QMediaPlayer>
#include <QPainter>
#include <QSlider>
#include <QStyle>
#include <QToolButton>
#include <QVideoFrame>
#include <QVideoSink>

namespace {

// Paints the frames itself, which needs no graphics driver and no window of its own.
class Screen : public QWidget {
 public:
  QVideoSink sink;
  std::function<bool()> enlarges;

 protected:
  void paintEvent(QPaintEvent*) override {
    const QImage frame = sink.videoFrame().toImage();
    if (frame.isNull()) return;
    QSize shown = frame.size().scaled(size(), Qt::KeepAspectRatio);
    if (!enlarges()) shown = shown.boundedTo(frame.size());
    QPainter painter(this);
    painter.fillRect(rect(), Qt::black);
    painter.setRenderHint(QPainter::SmoothPixmapTransform);
    painter.drawImage(QStyle::alignedRect(Qt::LeftToRight, Qt::AlignCenter, shown, rect()), frame);
  }
};

class Player : public QWidget {
 public:
  Player(QWidget* parent, const QString& file, const MediaEvents& events) : QWidget(parent), events_(events) {
    MakeControls();
    FollowPlayer();
    player_.setAudioOutput(new QAudioOutput(this));  // without a sound device it plays in silence
    player_.setVideoSink(&screen_->sink);
    player_.setSource(QUrl::fromLocalFile(file));  // a QIODevice would be read in the window's thread
    player_.play();
  }
  ~Player() override { player_.disconnect(this); }

 private:
  void MakeControls() {
    setAutoFillBackground(true);
    setFocusPolicy(Qt::StrongFocus);
    screen_->enlarges = events_.enlarges;
    auto* controls = new QHBoxLayout;
    controls->setContentsMargins(4, 2, 8, 2);
    controls->setSpacing(6);
    for (QWidget* each : std::initializer_list<QWidget*>{play_, position_, time_}) {
      each->setFocusPolicy(Qt::NoFocus);
      controls->addWidget(each);
    }
    auto* rows = new QVBoxLayout(this);
    rows->setContentsMargins(0, 0, 0, 0);
    rows->setSpacing(0);
    rows->addWidget(screen_, 1);
    rows->addLayout(controls);
    position_->setPageStep(10'000);
    connect(play_, &QToolButton::clicked, this, [this] { Playing() ? player_.pause() : player_.play(); });
    connect(position_, &QSlider::actionTriggered, this,
            [this] { player_.setPosition(position_->sliderPosition()); });
    ShowState();
  }

  void FollowPlayer() {
    connect(&player_, &QMediaPlayer::playbackStateChanged, this, &Player::ShowState);
    connect(&player_, &QMediaPlayer::positionChanged, this, &Player::ShowState);
    connect(&player_, &QMediaPlayer::errorOccurred, this, events_.failed,
            Qt::ConnectionType(Qt::QueuedConnection | Qt::SingleShotConnection));
    connect(&player_, &QMediaPlayer::durationChanged, this, events_.length, Qt::QueuedConnection);
    connect(
        &player_, &QMediaPlayer::mediaStatusChanged, this,
        [this](QMediaPlayer::MediaStatus status) {
          if (status == QMediaPlayer::EndOfMedia) events_.ended();
        },
        Qt::QueuedConnection);
    connect(&screen_->sink, &QVideoSink::videoFrameChanged, this, &Player::ShowFrame, Qt::QueuedConnection);
  }

  bool Playing() const { return player_.playbackState() == QMediaPlayer::PlayingState; }

  void ShowState() {
    play_->setIcon(style()->standardIcon(Playing() ? QStyle::SP_MediaPause : QStyle::SP_MediaPlay));
    position_->setMaximum(static_cast<int>(player_.duration()));
    if (!position_->isSliderDown()) position_->setValue(static_cast<int>(player_.position()));
    time_->setText(events_.timeText(player_.position()));
  }

  void ShowFrame(const QVideoFrame& frame) {
    screen_->update();
    if (frame.isValid() && !std::exchange(sized_, true))
      events_.wantsSize(frame.size() + QSize(0, height() - screen_->height()));
  }

  const MediaEvents events_;
  Screen* const screen_ = new Screen;
  QToolButton* const play_ = new QToolButton;
  QSlider* const position_ = new QSlider(Qt::Horizontal);
  QLabel* const time_ = new QLabel;
  QMediaPlayer player_;  // goes before the widgets
  bool sized_ = false;
};

template <class Function>
Function* InGStreamer(const char* name) {
  return reinterpret_cast<Function*>(QLibrary::resolve("gstreamer-1.0", 0, name));
}

// A playlist in the place of a song, even behind its tags, names addresses anywhere in the web or in the
// user's own network, and the player would fetch them as soon as the cursor stands on it. Without a reader
// for playlists it fails, and the file is shown as text.
void RefusePlaylists() {
  constexpr unsigned kNeverChosen = 0;
  const auto registry = InGStreamer<void*()>("gst_registry_get");
  const auto find = InGStreamer<void*(void* registry, const char* name)>("gst_registry_lookup_feature");
  const auto setRank = InGStreamer<void(void* feature, unsigned rank)>("gst_plugin_feature_set_rank");
  if (!registry || !find || !setRank) return;
  for (const char* reader : {"hlsdemux", "hlsdemux2", "dashdemux", "dashdemux2", "mssdemux", "mssdemux2"})
    if (void* feature = find(registry(), reader)) setRank(feature, kNeverChosen);
}

}  // namespace

// GStreamer, the toolkit's backend, reads or builds its register of plug-ins when it is first called.
void PrepareMediaPlayer() {
  const auto init = InGStreamer<int(int* argc, char*** argv, void** error)>("gst_init_check");
  if (init && init(nullptr, nullptr, nullptr)) RefusePlaylists();
}

QWidget* MakeMediaPlayer(QWidget* parent, const QString& file, const MediaEvents& events) {
  return new Player(parent, file, events);
}
