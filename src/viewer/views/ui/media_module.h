// All that the program knows of its player. The player is a module of its own, loaded with the first sound or
// film, because its libraries would slow every start.
#pragma once

#include <QSize>
#include <QString>
#include <functional>

class QWidget;

// Called in the window's thread, never before MakeMediaPlayer has returned.
struct MediaEvents {
  std::function<void()> failed, ended;
  std::function<void(qint64 milliseconds)> length;
  std::function<void(const QSize& size)> wantsSize;  // of the whole player, once the film's is known
  std::function<QString(qint64 milliseconds)> timeText;
  std::function<bool()> enlarges;  // a film that is smaller than the player
};

// The slow part of the first start, for a worker.
extern "C" [[gnu::visibility("default")]] void PrepareMediaPlayer();
// Begins to play. The file, named by a host path, is read in threads of the player.
extern "C" [[gnu::visibility("default")]] QWidget* MakeMediaPlayer(QWidget* parent, const QString& file,
                                                                   const MediaEvents& events);
