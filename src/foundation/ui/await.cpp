#include "foundation/ui/await.h"

#include <QApplication>
#include <QDialog>
#include <QEventLoop>
#include <QKeyEvent>
#include <QPointer>
#include <QTimer>
#include <QWindow>
#include <algorithm>
#include <chrono>
#include <thread>
#include <vector>

#include "foundation/text_ids.h"
#include "foundation/texts.h"
#include "foundation/ui/application.h"
#include "foundation/ui/dialogs/progress_window.h"
#include "foundation/work/messages.h"
#include "foundation/work/worker_thread.h"

namespace {

using Clock = std::chrono::steady_clock;
using std::chrono::milliseconds;
constexpr int kUnnoticed = 50;
constexpr milliseconds kWindowAfter{400};         // shorter waits show the cursor only
constexpr milliseconds kSilentWindowAfter{3000};  // for a job that tells nothing, on a dead mount for example
constexpr milliseconds kLeaveAfter{300};          // after Esc
constexpr milliseconds kLook{10};

int waiting = 0;

class AwaitedJob : public TMiniThread {
 public:
  AwaitedJob(std::function<void(Progress&)> job, std::shared_ptr<Progress> progress)
      : job_(std::move(job)), progress_(std::move(progress)) {}

 protected:
  void Execute() override { job_(*progress_); }

 private:
  std::function<void(Progress&)> job_;
  std::shared_ptr<Progress> progress_;
};

// The window that shows an operation, or a question over it.
bool BelongsToOperation(const QWidget* window) {
  while (window && !IsProgressWindow(window)) window = window->parentWidget();
  return window;
}

// Stores the input and timers of the windows that are open now, and delivers them after the wait. Windows
// that open meanwhile (questions of the job, the wait window) and those of other running operations get
// theirs at once.
class HoldBack : public QObject {
 public:
  HoldBack(Progress& progress, const QWidget* waits) : progress_(progress) {
    for (QWidget* window : QApplication::topLevelWidgets())
      if (window->isVisible() && (!BelongsToOperation(window) || (waits && window == waits->window())))
        held_.emplace_back(window);
    ++waiting;
    qApp->installEventFilter(this);
    ShowCursor();
  }
  ~HoldBack() override {
    qApp->removeEventFilter(this);
    if (cursor_) QApplication::restoreOverrideCursor();
    for (auto& input : input_)  // a wait further out takes what is meant for its windows
      if (input.receiver) QCoreApplication::postEvent(input.receiver, input.event.release());
    if (--waiting) return;
    QMetaObject::invokeMethod(
        qApp, [] { Application::Deliver(); }, Qt::QueuedConnection);
  }

  // Shows the wait cursor, but not while a question is open: that does not wait.
  void ShowCursor() {
    const bool dialog = std::ranges::any_of(QApplication::topLevelWidgets(),
                                            [this](QWidget* window) { return IsFreeDialog(window); });
    if (cursor_ == !dialog) return;
    cursor_ = !dialog;
    cursor_ ? QApplication::setOverrideCursor(Qt::WaitCursor) : QApplication::restoreOverrideCursor();
  }

  bool QuestionIsOpen() const {
    return std::ranges::any_of(QApplication::topLevelWidgets(), [this](QWidget* window) {
      return IsFreeDialog(window) && !BelongsToOperation(window);
    });
  }

 protected:
  bool eventFilter(QObject* receiver, QEvent* event) override {
    switch (event->type()) {
      case QEvent::KeyPress:
      case QEvent::KeyRelease:
        if (!IsHeld(WindowOfReceiver(receiver))) return false;
        HoldKey(receiver, static_cast<QKeyEvent*>(event));
        return true;
      case QEvent::MouseButtonPress:
      case QEvent::MouseButtonDblClick:
        if (!IsHeld(WindowOfReceiver(receiver))) return false;
        pressedInVain_ |= static_cast<QMouseEvent*>(event)->button();
        return true;
      case QEvent::MouseButtonRelease:
        if (!IsHeld(WindowOfReceiver(receiver))) return false;
        HoldRelease(receiver, static_cast<QMouseEvent*>(event));
        return true;
      case QEvent::ShortcutOverride:
        if (!IsHeld(WindowOfReceiver(receiver))) return false;
        event->accept();
        return true;
      case QEvent::Timer:
        if (!IsHeld(WindowOfReceiver(receiver))) return false;
        // A timer with interval 0 fires again at once, so it is not stored.
        if (auto* timer = qobject_cast<QTimer*>(receiver); timer && timer->interval() == 0)
          std::this_thread::sleep_for(milliseconds(1));
        return true;
      case QEvent::MouseMove:
      case QEvent::Wheel:
      case QEvent::ContextMenu:
      case QEvent::Shortcut:
      case QEvent::TouchBegin:
      case QEvent::TouchUpdate:
      case QEvent::TouchEnd:
      case QEvent::DragEnter:
      case QEvent::DragMove:
      case QEvent::Drop:
      case QEvent::ToolTip:
        return IsHeld(WindowOfReceiver(receiver));
      case QEvent::Close:
        if (!IsHeld(WindowOfReceiver(receiver))) return false;
        event->ignore();
        return true;
      default:
        return false;
    }
  }

 private:
  struct HeldInput {
    QPointer<QObject> receiver;
    std::unique_ptr<QEvent> event;
  };

  void HoldKey(QObject* receiver, QKeyEvent* event) {
    if (event->key() == Qt::Key_Escape) {
      if (event->type() == QEvent::KeyPress && !event->isAutoRepeat()) progress_.Cancel();
    } else {
      input_.push_back({receiver, std::unique_ptr<QEvent>(event->clone())});
    }
  }

  // The release of a mouse button that was pressed before the wait: without it the pressed button widget
  // would stay down.
  void HoldRelease(QObject* receiver, QMouseEvent* event) {
    if (pressedInVain_.testFlag(event->button()))
      pressedInVain_.setFlag(event->button(), false);
    else
      input_.push_back({receiver, std::unique_ptr<QEvent>(event->clone())});
  }

  bool IsFreeDialog(QWidget* window) const {
    return window->isVisible() && qobject_cast<QDialog*>(window) && !IsHeld(window);
  }

  bool IsHeld(const QWidget* window) const {
    return window && std::find(held_.begin(), held_.end(), window) != held_.end();
  }

  static QWidget* WindowOfReceiver(QObject* receiver) {
    if (receiver->isWindowType()) {
      for (QWidget* window : QApplication::topLevelWidgets())
        if (window->windowHandle() == receiver) return window;
      return nullptr;
    }
    while (receiver && !receiver->isWidgetType()) receiver = receiver->parent();
    return receiver ? static_cast<QWidget*>(receiver)->window() : nullptr;
  }

  Progress& progress_;
  std::vector<QPointer<QWidget>> held_;
  std::vector<HeldInput> input_;
  Qt::MouseButtons pressedInVain_;
  bool cursor_ = false;
};

// Runs the event loop until the job has ended; false: it was left behind.
bool WaitWithWindows(AwaitedJob& worker, const std::shared_ptr<Progress>& progress, QWidget* window,
                     const WaitWindow& wait, bool mayLeave) {
  HoldBack hold(*progress, window);
  QTimer tick;  // so that the loop below looks again
  tick.start(kLook);
  QEventLoop loop;
  auto start = Clock::now(), cancelled = Clock::time_point::max();
  bool shown = false;
  while (!worker.Finished()) {
    loop.processEvents(QEventLoop::WaitForMoreEvents);
    hold.ShowCursor();
    auto now = Clock::now();
    if (AnsweringWithCancel()) progress->Cancel();
    if (!shown && hold.QuestionIsOpen()) start = now;  // the wait window would cover it and take its keys
    const ProgressState state = progress->State();
    const std::string& told = wait.text.empty() ? state.text : wait.text;
    const bool callerShowsIt = told.empty() && wait.progress;
    if (!shown && !callerShowsIt && now - start > (told.empty() ? kSilentWindowAfter : kWindowAfter)) {
      const bool transfer = !state.to.empty();
      const ProgressLayout layout = wait.bar || transfer ? ProgressLayout::OneBar : ProgressLayout::Wait;
      const std::string text = told.empty() ? LoadLangString(text::kPleaseWait) : told;
      OpenProgress(progress, window, {.layout = layout, .title = wait.title, .text = text});
      shown = true;
    }
    if (cancelled == Clock::time_point::max() && state.cancelled) cancelled = now;
    if (mayLeave && cancelled < now - kLeaveAfter) return worker.Abandon();
  }
  return true;
}

}  // namespace

bool RunAwaited(QWidget* window, std::function<void(Progress&)> job, const WaitWindow& wait, bool mayLeave) {
  auto progress = wait.progress ? wait.progress : std::make_shared<Progress>();
  auto worker = std::make_shared<AwaitedJob>(std::move(job), progress);
  worker->Resume();
  bool ended = worker->WaitFor(kUnnoticed) || WaitWithWindows(*worker, progress, window, wait, mayLeave);
  progress->Finish();
  CloseFinishedProgress();
  if (ended) worker->WaitFor();  // rethrows
  return ended;
}

bool Awaiting() {
  return waiting > 0;
}
