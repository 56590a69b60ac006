// The windows that show a running operation. They look at its Progress; the worker never waits for them. A
// window closes by itself when the operation calls Finish, and its close box means Cancel.
#pragma once

#include <memory>
#include <string>
#include <string_view>

#include "foundation/progress.h"

class QWidget;

enum class ProgressLayout {
  OneBar = 0,
  OneBarMinimizable = 1,
  TwoBars = 2,  // file and whole operation
  NoBar = 3,
  Wait = 4,  // text only
};

struct ProgressOptions {
  ProgressLayout layout = ProgressLayout::OneBarMinimizable;
  bool background = false;  // offers the button "Background"
  bool hidden = false;      // until the worker tells its first Action
  std::string title = "Zarvane";
  std::string text;  // the first line, until the worker tells one
};

// The dialog over `window`, which it blocks while it is visible.
void OpenProgress(std::shared_ptr<Progress> progress, QWidget* window, const ProgressOptions& options = {});
// The small window along the top edge of the screen for work in the background. Blocks nothing.
void OpenTransferWindow(std::shared_ptr<Progress> progress);
// Where questions of the operation belong; nullptr when no window shows it.
QWidget* WindowOf(const Progress& progress);

// What the main window shows of running operations, as far as it is hidden or minimised.
struct ProgressHooks {
  void (*title)(std::string_view text) = nullptr;  // "" gives the own title back
  void (*trayPercent)(int percent) = nullptr;      // 100: the normal picture
  void (*trayTip)(std::string_view text) = nullptr;
  void (*toBackground)() = nullptr;  // the main window is free again: deselect the active panel
  void (*focusPanel)() = nullptr;
};
void SetProgressHooks(const ProgressHooks& hooks);

// Called when UM_WORKERSTATE arrives: closes the windows of finished operations at once.
void CloseFinishedProgress();

// Pure rules of the views, for themselves and for tests.
struct TransferLines {
  std::string file;     // the line above the bar
  std::string caption;  // of the window
};
int OverallPercent(
    const ProgressState& state);  // whole operation, 0 to 100; the file's when nothing else is known
TransferLines TransferTexts(const ProgressState& state);
