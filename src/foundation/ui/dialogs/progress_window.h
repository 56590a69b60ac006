// The windows that show a running operation. They look at its Progress; the worker never waits for them. A
// window closes by itself when the operation calls Finish; its close box means Cancel.
#pragma once

#include <functional>
#include <memory>
#include <string>
#include <string_view>

#include "foundation/work/progress.h"

class QWidget;

enum class ProgressLayout {
  OneBar = 0,
  OneBarMinimizable = 1,
  TwoBars = 2,  // file and whole operation
  NoBar = 3,
  Wait = 4,  // a centred text
};

struct ProgressOptions {
  ProgressLayout layout = ProgressLayout::OneBarMinimizable;
  bool background = false;  // offers the button "Background"
  bool hidden = false;      // until the worker tells its first Action
  std::string title = "Zarvane";
  std::string text = {};  // the first line, until the worker tells one
};

// The dialog over `window`, which it blocks while it is visible. Call it right after starting the worker:
// what is done within some 50 ms shows no window.
void OpenProgress(std::shared_ptr<Progress> progress, QWidget* window, const ProgressOptions& options = {});
// The small window along the top edge of the screen for work in the background. Blocks nothing.
void OpenTransferWindow(std::shared_ptr<Progress> progress);
// Where questions of the operation belong; nullptr when no window shows it.
QWidget* WindowOf(const Progress& progress);

// Marks another window of a running operation, so that its buttons work while the program awaits a job.
void MarkProgressWindow(QWidget* window);
bool IsProgressWindow(const QWidget* window);

// What the main window does for running operations, set by it at start.
struct ProgressHooks {
  // Called while it is hidden or minimised, each time something changes.
  std::function<void(std::string_view text)> title = {};  // "": its own again
  std::function<void(int percent)> trayPercent = {};      // 100: the normal picture
  std::function<void(std::string_view text)> trayTip = {};
  // An operation went to the background and the window is free: nothing stays selected in the active panel.
  std::function<void()> toBackground = {};
};
void SetProgressHooks(const ProgressHooks& hooks);

// When UM_WORKERSTATE arrives: closes the windows of finished operations at once.
void CloseFinishedProgress();

// The rules of what the windows show.
int ShownPercent(const ProgressState& state);  // of the whole operation when it is known, else of the file
std::string TitlePercent(const ProgressState& state);  // "45 % - Copy"
struct TransferTexts {
  std::string line, caption;
};
TransferTexts TransferTextsOf(const ProgressState& state);
