#include "foundation/ui/dialogs/progress_window.h"

#include <QApplication>
#include <QCloseEvent>
#include <QGridLayout>
#include <QKeyEvent>
#include <QLabel>
#include <QPainter>
#include <QPointer>
#include <QPushButton>
#include <QScreen>
#include <QStackedWidget>
#include <QTimer>
#include <algorithm>
#include <chrono>
#include <thread>
#include <vector>

#include "foundation/text_ids.h"
#include "foundation/texts.h"
#include "foundation/ui/controls/controls.h"
#include "foundation/ui/controls/speed_limit_row.h"
#include "foundation/ui/desktop.h"
#include "foundation/ui/dialog.h"
#include "foundation/ui/named_controls.h"
#include "foundation/ui/qt_text.h"
#include "foundation/ui/translate.h"
#include "foundation/work/operation_host.h"

namespace {

constexpr std::chrono::milliseconds kTick{40}, kUnnoticed{50};
constexpr char kProgressMark[] = "ShowsOperation";

ProgressHooks hooks;

class ProgressView;
std::vector<ProgressView*> views;

class ProgressView {
 public:
  explicit ProgressView(std::shared_ptr<Progress> progress) : progress_(std::move(progress)) {
    views.push_back(this);
  }
  virtual ~ProgressView() { std::erase(views, this); }
  ProgressView(const ProgressView&) = delete;

  virtual QWidget* Window() = 0;
  virtual void Show(const ProgressState& state) = 0;
  virtual void Close() = 0;
  bool Shows(const Progress& progress) const { return progress_.get() == &progress; }
  void Tick() {
    ProgressState state = progress_->State();
    if (!state.finished) {
      Show(state);
    } else if (!DialogIsOpenOver(Window())) {
      Close();
    }
  }

 protected:
  std::shared_ptr<Progress> progress_;
};

void LookAtAll() {
  for (ProgressView* view : std::vector(views))
    if (std::find(views.begin(), views.end(), view) != views.end()) view->Tick();
}

// One timer for all progress windows, stopped while there is none.
void StartLooking() {
  static QPointer<QTimer> timer;
  if (!timer) {
    timer = new QTimer(qApp);
    QObject::connect(timer, &QTimer::timeout, [] {
      LookAtAll();
      if (views.empty()) timer->stop();
    });
  }
  timer->start(kTick);
}

void SetChanged(QLabel* label, const QString& text) {
  if (label->text() != text) label->setText(text);
}

// The caption without its blanks: the texts "From:  " and "To  : " were padded to stand one below the other.
std::string NameCaption(int id) {
  return FromQt(ToQt(LoadLangStringQuiet(id)).simplified().replace(" :", ":"));
}

// One line that is cut in its middle when it does not fit.
class PathLabel : public QLabel {
 public:
  explicit PathLabel(const char* name) {
    setObjectName(name);
    setTextFormat(Qt::PlainText);
    setSizePolicy(QSizePolicy::Ignored, QSizePolicy::Fixed);
  }

 protected:
  void paintEvent(QPaintEvent*) override {
    QPainter painter(this);
    QString shown = fontMetrics().elidedText(text(), Qt::ElideMiddle, width());
    style()->drawItemText(&painter, rect(), static_cast<int>(alignment()), palette(), isEnabled(), shown,
                          foregroundRole());
  }
};

// While the main window cannot be seen, its title and its tray picture tell how far an operation is.
class HiddenMainWindow {
 public:
  ~HiddenMainWindow() { Restore(); }
  void Show(const ProgressState& state) {
    QWidget* window = MainWindow();
    if (!window || (window->isVisible() && !window->isMinimized())) return Restore();
    if (int percent = ShownPercent(state); percent != percent_) {
      percent_ = percent;
      if (hooks.title) hooks.title(TitlePercent(state));
      if (hooks.trayPercent) hooks.trayPercent(percent);
    }
    const std::string& text = state.from.empty() ? state.text : state.from;
    if (text == tip_) return;
    tip_ = text;
    if (hooks.trayTip) hooks.trayTip(tip_);
  }

 private:
  void Restore() {
    if (percent_ < 0) return;
    percent_ = -1;
    tip_.clear();
    if (hooks.title) hooks.title("");
    if (hooks.trayPercent) hooks.trayPercent(100);
    if (hooks.trayTip) hooks.trayTip("");
  }
  int percent_ = -1;
  std::string tip_;
};

class ProgressDialog : public Dialog, public ProgressView {
 public:
  ProgressDialog(std::shared_ptr<Progress> progress, QWidget* window, const ProgressOptions& options)
      : Dialog(options.title, "DLG2FILEACTIONMIN"),
        ProgressView(std::move(progress)),
        window_(window),
        layout_(options.layout),
        firstText_(options.text) {
    MarkProgressWindow(this);
    if (layout_ != ProgressLayout::OneBar) MinimizesMainWindow();
    AddTexts();
    AddBars();
    AddButtons(options.background);
    Translate(this, 0);
    SetWidth(layout_ == ProgressLayout::Wait ? 48 : 76);
    Show(progress_->State());
    if (!options.hidden) Appear();
  }

  QWidget* Window() override { return this; }

  void Show(const ProgressState& state) override {
    if (state.background && isVisible()) return ToBackground();  // the worker has sent itself there
    if (state.shown) Appear();
    SetChanged(action_, ShownText(state.action));
    bool names = !state.from.empty();
    texts_->setCurrentIndex(names);
    if (names) {
      SetChanged(from_, ToQt(state.from));
      SetChanged(to_, ToQt(state.to));
      toCaption_->setVisible(!state.to.empty());
    } else {
      SetChanged(text_, ShownText(state.text.empty() ? firstText_ : state.text));
    }
    bool twoBars = layout_ == ProgressLayout::TwoBars;
    bar_->SetPercent(twoBars ? state.percent : ShownPercent(state));
    if (twoBars) secondBar_->SetPercent(std::max(state.overall, 0));
    cancel_->setEnabled(!state.cancelled);
    if (isVisible() && layout_ != ProgressLayout::Wait) mainWindow_.Show(state);
  }

  void Close() override {
    bool wait = layout_ == ProgressLayout::Wait;
    QWidget* main = MainWindow();
    if (isVisible() && !wait && (!QApplication::activeWindow() || (main && main->isMinimized()))) {
      QApplication::beep();
      QApplication::beep();
    }
    open_ ? Finish(kOk) : deleteLater();
  }

  bool CanClose(int) override {
    progress_->Cancel();
    return false;
  }

 protected:
  void keyPressEvent(QKeyEvent* event) override {
    bool minimize = event->key() == Qt::Key_Escape && event->modifiers() == Qt::ShiftModifier;
    if (!minimize) return Dialog::keyPressEvent(event);
    if (layout_ != ProgressLayout::OneBar) MinimizeMainWindow();
  }

 private:
  void Appear() {
    if (open_) return;
    open_ = true;
    ShowFormLater(this, window_, [progress = progress_](int result) {
      if (result == kCancel) progress->Cancel();  // the program ends
    });
  }

  void AddTexts() {
    action_ = Named(MakeLabel(""), "Action");
    text_ = Named(MakeText(""), "TextField");
    text_->setAlignment(layout_ == ProgressLayout::Wait ? Qt::AlignCenter : Qt::AlignTop);
    from_ = new PathLabel("From");
    to_ = new PathLabel("To");
    toCaption_ = MakeLabel(NameCaption(text::kToCaption));
    auto* names = new QWidget;
    auto* grid = new QGridLayout(names);
    grid->setContentsMargins(0, 0, 0, 0);
    grid->setColumnStretch(1, 1);
    grid->addWidget(MakeLabel(NameCaption(text::kFromCaption)), 0, 0);
    grid->addWidget(from_, 0, 1);
    grid->addWidget(toCaption_, 1, 0);
    grid->addWidget(to_, 1, 1);
    texts_ = new QStackedWidget;
    texts_->addWidget(text_);
    texts_->addWidget(names);
    Body()->addWidget(action_);
    Body()->addWidget(texts_, 1);
    action_->setVisible(layout_ != ProgressLayout::Wait);
  }

  void AddBars() {
    bar_ = MakeControl<PercentBar>("PercentBar");
    secondBar_ = MakeControl<PercentBar>("SecondPercentBar");
    Body()->addWidget(bar_);
    Body()->addWidget(secondBar_);
    bar_->setVisible(layout_ < ProgressLayout::NoBar);
    secondBar_->setVisible(layout_ == ProgressLayout::TwoBars);
  }

  void AddButtons(bool background) {
    if (background) {
      auto* button = AddButton("BackgroundBtn", text::kBackground);
      // Its letter clicks it only 100 ms after the key, and until then "Cancel" would get what is typed
      // ahead.
      connect(button, &QPushButton::pressed, this, [this] { ToBackground(); });
    }
    cancel_ = AddButton("CancelButton", text::kCancel, kCancel);
    // A wait window may open while the user types ahead. So Enter and Space do not press its button: only Esc
    // and a click cancel.
    const bool wait = layout_ == ProgressLayout::Wait;
    cancel_->setAutoDefault(!wait);
    if (wait) return cancel_->setFocusPolicy(Qt::NoFocus);
    cancel_->setDefault(true);
    cancel_->setFocus();
  }

  void ToBackground() {
    progress_->ToBackground();
    if (!progress_->State().background) return;  // it has just ended
    auto progress = progress_;
    Finish(kOk);
    if (hooks.toBackground) hooks.toBackground();
    OpenTransferWindow(progress);
  }

  QPointer<QWidget> window_;
  ProgressLayout layout_;
  std::string firstText_;
  HiddenMainWindow mainWindow_;
  QLabel *action_, *text_, *toCaption_;
  PathLabel *from_, *to_;
  QStackedWidget* texts_;
  PercentBar *bar_, *secondBar_;
  QPushButton* cancel_;
  bool open_ = false;
};

class TransferWindow : public QWidget, public ProgressView {
 public:
  explicit TransferWindow(std::shared_ptr<Progress> progress)
      : QWidget(nullptr, Qt::Window | Qt::CustomizeWindowHint | Qt::WindowTitleHint |
                             Qt::WindowSystemMenuHint | Qt::WindowMinimizeButtonHint |
                             Qt::WindowCloseButtonHint),
        ProgressView(std::move(progress)) {
    setObjectName("DOWNDLG");
    MarkProgressWindow(this);
    line_ = new PathLabel("100");
    bar_ = new PercentBar;
    pause_ = new QPushButton;
    connect(pause_, &QPushButton::clicked, this, [this] { progress_->Pause(!progress_->State().paused); });
    auto* grid = new QGridLayout(this);
    grid->addWidget(line_, 0, 0, 1, 2);
    grid->addWidget(bar_, 1, 0);
    grid->addWidget(pause_, 1, 1);
    if (progress_->State().obeysLimit) grid->addWidget(new SpeedLimitRow(progress_), 2, 0, 1, 2);
    grid->setColumnStretch(0, 1);
    Translate(this, 0);
    Show(progress_->State());
    setFixedSize(fontMetrics().averageCharWidth() * 56, sizeHint().height());
    TakePlace();
  }

  QWidget* Window() override { return this; }

  void Show(const ProgressState& state) override {
    TransferTexts texts = TransferTextsOf(state);
    SetChanged(line_, ToQt(texts.line));
    if (auto title = ToQt(texts.caption); title != windowTitle()) setWindowTitle(title);
    bar_->SetPercent(ShownPercent(state));
    QString pause = ToQt(LoadLangStringQuiet(state.paused ? text::kStart : text::kPause));
    if (pause_->text() != pause) pause_->setText(pause);
    pause_->setEnabled(!state.cancelled);
  }

  void Close() override {
    hide();
    deleteLater();
  }

 protected:
  void closeEvent(QCloseEvent* event) override {
    progress_->Cancel();
    event->ignore();  // the operation closes it
  }

 private:
  // Side by side along the top edge, and again from the left when the edge is full.
  void TakePlace() {
    static int next = 0;
    QRect screen = QGuiApplication::primaryScreen()->availableGeometry();
    if (next + width() > screen.width()) next = 0;
    move(screen.left() + next, screen.top());
    next += width();
  }

  PathLabel* line_;
  PercentBar* bar_;
  QPushButton* pause_;
};

std::string_view LastPart(std::string_view path) {
  path.remove_prefix(path.rfind('\\') + 1);  // npos + 1 is 0
  return path.substr(path.rfind('/') + 1);
}

}  // namespace

void OpenProgress(std::shared_ptr<Progress> progress, QWidget* window, const ProgressOptions& options) {
  auto end = std::chrono::steady_clock::now() + kUnnoticed;
  bool mayEndUnseen = !options.hidden && options.layout != ProgressLayout::Wait;
  while (mayEndUnseen && !progress->State().finished && std::chrono::steady_clock::now() < end)
    std::this_thread::sleep_for(std::chrono::milliseconds(1));
  if (progress->State().finished) return;
  new ProgressDialog(std::move(progress), window, options);
  StartLooking();
}

void OpenTransferWindow(std::shared_ptr<Progress> progress) {
  progress->ToBackground();
  ShowBehind(*new TransferWindow(std::move(progress)));
  StartLooking();
}

QWidget* WindowOf(const Progress& progress) {
  for (ProgressView* view : views)
    if (view->Shows(progress) && view->Window()->isVisible()) return view->Window();
  return nullptr;
}

void MarkProgressWindow(QWidget* window) {
  window->setProperty(kProgressMark, true);
}
bool IsProgressWindow(const QWidget* window) {
  return window->property(kProgressMark).toBool();
}

void SetProgressHooks(const ProgressHooks& newHooks) {
  hooks = newHooks;
}

void CloseFinishedProgress() {
  LookAtAll();
}

int ShownPercent(const ProgressState& state) {
  return state.overall >= 0 ? state.overall : state.percent;
}

std::string TitlePercent(const ProgressState& state) {
  std::string action = state.action;
  if (action.ends_with(':')) action.pop_back();
  return std::to_string(ShownPercent(state)) + " % - " + action;
}

TransferTexts TransferTextsOf(const ProgressState& state) {
  std::string_view action = state.action, speed;
  if (std::size_t colon = action.find(':'); colon != std::string_view::npos) {
    speed = action.substr(colon + 1);
    action = action.substr(0, colon);
  }
  action = action.substr(0, action.find('('));

  std::string_view from = state.from, to = state.to;
  if (from.empty()) {
    std::string_view text = state.text;
    std::size_t end = text.find_first_of("\r\n");
    from = text.substr(0, end);
    if (end != std::string_view::npos) {
      to = text.substr(std::min(text.size(), text.find_first_not_of("\r\n", end)));
      to = to.substr(0, to.find_first_of("\r\n"));
    }
  }
  TransferTexts texts;
  std::string_view file = LastPart(from), target = LastPart(to);
  texts.line = file;
  if (!target.empty()) texts.line.append("->").append(target);
  if (speed.find_first_not_of(' ') != std::string_view::npos) texts.line.append("  ").append(speed);
  if (file.empty()) {
    texts.caption = action;
    return texts;
  }
  texts.caption = std::to_string(ShownPercent(state)).append("% ").append(file);
  if (!action.empty()) texts.caption.append(" (").append(action).append(")");
  return texts;
}
