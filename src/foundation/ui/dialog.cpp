#include "foundation/ui/dialog.h"

#include <QAbstractButton>
#include <QApplication>
#include <QDeadlineTimer>
#include <QDialogButtonBox>
#include <QEvent>
#include <QEventLoop>
#include <QKeyEvent>
#include <QLabel>
#include <QPointer>
#include <QPushButton>
#include <QScrollBar>
#include <QTimer>
#include <QWindow>
#include <algorithm>
#include <utility>
#include <vector>

#include "foundation/text_ids.h"
#include "foundation/texts.h"
#include "foundation/ui/access_letters.h"
#include "foundation/ui/controls/page_scroller.h"
#include "foundation/ui/desktop.h"
#include "foundation/ui/qt_text.h"
#include "foundation/ui/translate.h"
#include "foundation/work/messages.h"
#include "foundation/work/operation_host.h"
#include "platform/process/programs.h"

namespace {

std::vector<Dialog*> running;  // in the order in which they were opened
int loops = 0;                 // callers that wait in ShowFormModal
int comingByThemselves = 0;
QWidget* mainWindow = nullptr;
std::function<void()> minimizing;
std::function<void(int, QWidget*)> showHelp;

bool StandsOver(const QWidget* dialog, const QWidget* window) {
  return dialog->isVisible() && dialog->windowModality() == Qt::WindowModal && dialog->parentWidget() &&
         dialog->parentWidget()->window() == window;
}

// Whether the window can be seen. Window managers hide a window together with its parent.
bool IsShown(const QWidget* window) {
  for (; window; window = window->parentWidget())
    if (window->isWindow() && (!window->isVisible() || window->isMinimized())) return false;
  return true;
}

// A label that wraps its text, at most as wide as lines are easy to read.
class TextLabel : public QLabel {
 public:
  using QLabel::QLabel;
  QSize sizeHint() const override {
    const int natural = fontMetrics().size(0, text()).width() + 2 * margin() + 1;
    const int letter = fontMetrics().averageCharWidth(), width = std::min(natural, letter * 80);
    return {width + letter, heightForWidth(width)};  // at a scale of 1.5 a line can get a pixel less
  }
  QSize minimumSizeHint() const override { return sizeHint(); }
};

// Lets long paths wrap: adds a zero-width space behind each separator, and inside very long names.
QString Breakable(const QString& text) {
  constexpr int kLongest = 60;
  QString result;
  int length = 0;
  for (QChar c : text) {
    result += c;
    length = c.isSpace() ? 0 : length + 1;
    bool separator = c == '\\' || c == '/';
    if ((separator && length > 1) || (length >= kLongest && !c.isHighSurrogate())) {
      result += QChar(0x200B);
      length = 0;
    }
  }
  return result;
}

// Shows the dialogs again that were minimised with the main window, when that comes back. Some window
// managers do not.
class BringBack : public QObject {
 public:
  using QObject::QObject;

 protected:
  bool eventFilter(QObject*, QEvent* event) override {
    if (event->type() != QEvent::WindowStateChange || !mainWindow || mainWindow->isMinimized()) return false;
    for (Dialog* dialog : running)
      if (dialog->isMinimized()) dialog->setWindowState(dialog->windowState() & ~Qt::WindowMinimized);
    return false;
  }
};

// Protects a dialog that opens by itself while the user types elsewhere: it ignores keys until the typing has
// paused, so that they do not answer it. Deletes itself then.
class KeysAfterRest : public QObject {
 public:
  explicit KeysAfterRest(QWidget* dialog) : QObject(dialog) {
    setObjectName("KeysAfterRest");
    dialog->windowHandle()->installEventFilter(this);
    connect(&rest_, &QTimer::timeout, this, &QObject::deleteLater);
    rest_.start(kRest);
  }

 protected:
  bool eventFilter(QObject*, QEvent* event) override {
    if (event->type() != QEvent::KeyPress) return false;
    rest_.start(kRest);
    return true;
  }

 private:
  static constexpr int kRest = 700;
  QTimer rest_;
};

// Qt toggles a check box some 100 ms after Alt and its letter. True during that time: Enter must wait, or the
// dialog would end with the old state.
bool BoxIsChanging(const Dialog& dialog) {
  const auto buttons = dialog.findChildren<QAbstractButton*>();
  return std::ranges::any_of(
      buttons, [](const QAbstractButton* button) { return button->isCheckable() && button->isDown(); });
}

}  // namespace

Dialog::Dialog(std::string_view title, std::string_view name)
    : QDialog(nullptr, Qt::Dialog | Qt::CustomizeWindowHint | Qt::WindowTitleHint | Qt::WindowSystemMenuHint |
                           Qt::WindowCloseButtonHint) {
  setWindowTitle(ToQt(title));
  setObjectName(ToQt(name));
  auto* all = new QVBoxLayout(this);
  body_ = new QVBoxLayout;
  all->addLayout(body_, 1);
  buttons_ = new QHBoxLayout;
  buttons_->addStretch(1);
}

Dialog::~Dialog() {
  if (!buttons_->parent()) delete buttons_;
  if (running_) Finish(kCancel);
}

QPushButton* Dialog::AddButton(const char* name, int tag, int result, bool atLeft) {
  auto* button = AddButton(name, LoadLangStringQuiet(tag), result, atLeft);
  SetTag(button, tag);
  return button;
}

QPushButton* Dialog::AddButton(const char* name, std::string_view text, int result, bool atLeft) {
  auto* button = new QPushButton(ToQt(text), this);
  button->setObjectName(name);
  if (!buttons_->parent()) {
    auto* all = static_cast<QVBoxLayout*>(layout());
    all->addSpacing(all->spacing());
    all->addLayout(buttons_);
  }
  if (atLeft) {
    buttons_->insertWidget(leftButtons_++, button);
  } else {
    buttons_->addWidget(button);
  }
  if (result) connect(button, &QPushButton::clicked, this, [this, result] { End(result); });
  if (result == kOk && !hasDefault_) {
    button->setDefault(true);
    hasDefault_ = true;
  }
  return button;
}

void Dialog::AddOkCancel() {
  AddButton("OK", text::kOk, kOk);
  AddButton("Cancel", text::kCancel, kCancel);
}

void Dialog::OpensTree(QPushButton* button, std::function<void()> choose) {
  treeButton_ = button;
  connect(button, &QPushButton::clicked, this, std::move(choose));
}

void Dialog::AddHelpButton(int topic) {
  SetHelp(topic);
  auto* button = AddButton("Help", text::kHelp, 0, true);
  buttons_->removeWidget(button);
  buttons_->insertWidget(0, button);  // always the leftmost
  connect(button, &QPushButton::clicked, this, [this] { ShowHelpTopic(helpTopic_, this); });
}

bool Dialog::CanClose(int) {
  return true;
}

void Dialog::MinimizesMainWindow() {
  setWindowFlag(Qt::WindowMinimizeButtonHint);
}

void Dialog::done(int result) {
  if (!running_) return;
  if (CanClose(result) && running_) Finish(result);
}

void Dialog::reject() {
  done(kCancel);
}

void Dialog::Finish(int result) {
  running_ = false;
  std::erase(running, this);
  setResult(result);
  if (auto ended = std::exchange(ended_, nullptr)) ended(result);
}

void Dialog::setVisible(bool visible) {
  if (visible && !isVisible()) Arrange();
  QDialog::setVisible(visible);
}

// The arrangement that all dialogs share. Done when the dialog is shown, since it depends on the font and on
// the translated texts.
void Dialog::Arrange() {
  int character = fontMetrics().averageCharWidth(), margin = fontMetrics().height() * 3 / 4;
  layout()->setContentsMargins(margin, margin, margin, margin);
  std::vector<QWidget*> row;
  for (int i = 0; i < buttons_->count(); ++i)
    if (QWidget* button = buttons_->itemAt(i)->widget(); button && !button->isHidden()) row.push_back(button);
  SameWidth(row);
  // Tab leads from the last field to the answers, and only then to the buttons at the left.
  const auto atLeft = [this](QWidget* button) { return buttons_->indexOf(button) < leftButtons_; };
  std::rotate(row.begin(), std::ranges::find_if_not(row, atLeft), row.end());
  for (std::size_t i = 1; i < row.size(); ++i) setTabOrder(row[i - 1], row[i]);
  GiveAccessLetters(*this);
  ScrollIfTooLarge();
  const QSize room = RoomForWindow(*this);
  if (width_) {  // replaces the layout's own minimum, which a remembered size may be below
    const int least = std::max(width_ * character + 2 * margin, layout()->totalMinimumSize().width());
    setMinimumWidth(std::min(least, room.width()));
  }
  if (testAttribute(Qt::WA_Resized) && size().boundedTo(room) != size()) resize(size().boundedTo(room));
}

void Dialog::ScrollIfTooLarge() {
  const QSize least = layout()->totalMinimumSize(), room = RoomForWindow(*this);
  const bool scrolls = body_->parentWidget() != this;
  if (scrolls || least.boundedTo(room) == least) return;
  QWidget* const focused = focusWidget();
  auto* page = new QWidget(this);
  layout()->removeItem(body_);
  page->setLayout(body_);
  body_->setContentsMargins({});
  auto* scroller = new PageScroller(page);
  static_cast<QVBoxLayout*>(layout())->insertWidget(0, scroller, 1);
  const QSize bar(scroller->verticalScrollBar()->sizeHint().width(), 0);
  const QMargins around = layout()->contentsMargins();
  scroller->setMinimumWidth((page->minimumSizeHint() + bar).boundedTo(room.shrunkBy(around)).width());
  scroller->show();
  if (focused) focused->setFocus();
  const QSize wanted = sizeHint() + bar;
  resize((testAttribute(Qt::WA_Resized) ? wanted.expandedTo(size()) : wanted).boundedTo(room));
}

void Dialog::changeEvent(QEvent* event) {
  QDialog::changeEvent(event);
  if (event->type() == QEvent::WindowStateChange && isMinimized()) MinimizeMainWindow();
}

void Dialog::keyPressEvent(QKeyEvent* event) {
  if (event->key() == Qt::Key_F10 && treeButton_) return treeButton_->click();
  const bool enter = event->key() == Qt::Key_Return || event->key() == Qt::Key_Enter;
  if (enter && BoxIsChanging(*this)) {
    constexpr int kLookAgain = 20;
    return QTimer::singleShot(kLookAgain, this, [this, key = event->key(), held = event->modifiers()] {
      QKeyEvent again(QEvent::KeyPress, key, held);
      keyPressEvent(&again);
    });
  }
  if (event->key() != Qt::Key_F1) return QDialog::keyPressEvent(event);
  // A dialog without a topic shows that of the dialog below it, or the contents.
  const Dialog* about = this;
  while (about && !about->helpTopic_) about = dynamic_cast<const Dialog*>(about->parentWidget());
  ShowHelpTopic(about ? about->helpTopic_ : 0, this);
}

void PutOver(QDialog& dialog, QWidget* window) {
  QWidget* over = window ? TopmostDialog(window) : nullptr;
  if (over == &dialog || !IsShown(over)) over = nullptr;
  if (dialog.parentWidget() != over) dialog.setParent(over, dialog.windowFlags());
  dialog.setWindowModality(over ? Qt::WindowModal : Qt::NonModal);
}

void Dialog::Open(QWidget* window, std::function<void(int)> ended, bool worksElsewhere) {
  // The toolkit gives the keyboard to every dialog that blocks a window.
  const bool leavesKeyboard = worksElsewhere && onlyTells_;
  PutOver(*this, leavesKeyboard ? nullptr : window);
  ended_ = std::move(ended);
  running_ = true;
  running.push_back(this);
  setResult(0);
  leavesKeyboard ? ShowBehind(*this) : show();
  raise();
  leavesKeyboard ? QApplication::alert(this) : activateWindow();
  if (worksElsewhere || comingByThemselves > 0) new KeysAfterRest(this);
}

namespace {

// The window in which the user works while a dialog opens that does not block it.
QWidget* WorksElsewhere(const Dialog& dialog) {
  QWidget* active = QApplication::activeWindow();
  const QWidget* over = dialog.parentWidget();
  while (over && over != active) over = over->parentWidget();
  return active && active->isVisible() && !over ? active : nullptr;
}

// Grows with each free window of ours and with each program that may show one.
std::ptrdiff_t OtherWindows() {
  return StartedPrograms() +
         std::ranges::count_if(QApplication::topLevelWidgets(), [](const QWidget* window) {
           return window->isVisible() && window->windowType() == Qt::Window;
         });
}

// Hides the dialog and gives the focus to `next`. The window manager needs a moment for that; when `next`
// closes meanwhile, too, the focus goes to the window below.
void Leave(Dialog& dialog, QWidget* next) {
  constexpr int kOnItsWay = 500;
  static QDeadlineTimer onItsWay;
  const QWidget* now = QApplication::activeWindow();
  const bool nowhere = !now || !now->isVisible();
  const bool active = dialog.isActiveWindow() || (nowhere && !onItsWay.hasExpired());
  dialog.hide();
  if (!active || !next) return;
  next->activateWindow();
  onItsWay.setRemainingTime(kOnItsWay);
  // Tries again later: some window managers lose the focus when several windows close at once.
  for (const int after : {kOnItsWay / 5, kOnItsWay})
    QTimer::singleShot(after, next, [next, before = OtherWindows()] {
      if (OtherWindows() > before) return;  // the focus is on its way to a new viewer or editor
      if (!QApplication::activeWindow() && next->isVisible()) TopmostDialog(next)->activateWindow();
    });
}

}  // namespace

int ShowFormModal(Dialog& dialog, QWidget* window) {
  if (AnsweringWithCancel()) return kCancel;
  QEventLoop loop;
  int depth = ++loops;
  int result = kCancel;
  // While another dialog waits in a loop that began later, this loop can only return after that one. So the
  // answered dialog stays visible and its window blocked until then. Otherwise the user could start the next
  // command before this one has gone on.
  dialog.Open(window ? window : dialog.parentWidget(), [&](int answer) {
    result = answer;
    if (loops > depth) dialog.setEnabled(false);
    loop.quit();
  });
  loop.exec();
  --loops;
  Leave(dialog, dialog.parentWidget());
  dialog.setEnabled(true);
  dialog.setParent(nullptr, dialog.windowFlags());
  return result;
}

void ShowFormLater(Dialog* dialog, QWidget* window, std::function<void(int)> ended) {
  if (AnsweringWithCancel()) {
    ended(kCancel);
    dialog->deleteLater();  // it may be the one that calls
    return;
  }
  PutOver(*dialog, window);
  QPointer<QWidget> working = WorksElsewhere(*dialog);
  const auto leave = [dialog, working, ended = std::move(ended)](int result) {
    ended(result);
    Leave(*dialog, working && working->isVisible() ? TopmostDialog(working) : dialog->parentWidget());
    dialog->deleteLater();
  };
  dialog->Open(window, leave, working);
}

DialogsComeByThemselves::DialogsComeByThemselves() {
  ++comingByThemselves;
}
DialogsComeByThemselves::~DialogsComeByThemselves() {
  --comingByThemselves;
}

int ShowToolkitDialog(QDialog& dialog, QWidget* window) {
  if (AnsweringWithCancel()) return kCancel;
  PutOver(dialog, window);
  for (const auto* box : dialog.findChildren<QDialogButtonBox*>())
    for (QAbstractButton* button : box->buttons()) button->setIcon({});  // as ours
  dialog.resize(dialog.size().boundedTo(RoomForWindow(dialog)));
  ++loops;
  int result = dialog.exec();
  --loops;
  dialog.setParent(nullptr, dialog.windowFlags());
  return result == QDialog::Accepted ? kOk : kCancel;
}

QWidget* TopmostDialog(QWidget* window) {
  QWidget* top = window->window();
  auto windows = QApplication::topLevelWidgets();
  for (;;) {
    auto over = std::find_if(windows.begin(), windows.end(), [&](QWidget* w) { return StandsOver(w, top); });
    if (over == windows.end()) return top;
    top = *over;
  }
}

bool DialogIsOpenOver(QWidget* window) {
  return TopmostDialog(window) != window->window();
}

void EndAllDialogs() {
  AnswerEverythingWithCancel();
  while (!running.empty()) running.back()->Finish(kCancel);
  for (QWidget* window : QApplication::topLevelWidgets())
    if (auto* dialog = qobject_cast<QDialog*>(window); dialog && dialog->isVisible()) dialog->reject();
}

void SetMainWindow(QWidget* window) {
  static BringBack bringBack;
  mainWindow = window;
  if (window) window->installEventFilter(&bringBack);
}
QWidget* MainWindow() {
  return mainWindow;
}

void MinimizeMainWindow() {
  if (minimizing)
    minimizing();
  else if (mainWindow)
    mainWindow->showMinimized();
}

void SetMinimizing(std::function<void()> minimize) {
  minimizing = std::move(minimize);
}
void ShowHelpTopic(int topic, QWidget* over) {
  if (showHelp) showHelp(topic, over);
}

void SetHelpHook(std::function<void(int, QWidget*)> show) {
  showHelp = std::move(show);
}

void SameWidth(const std::vector<QWidget*>& buttons) {
  int width = 0;
  for (QWidget* button : buttons)
    width = std::max(width, button->sizeHint().width() + button->fontMetrics().averageCharWidth());
  for (QWidget* button : buttons) button->setMinimumWidth(width);
}

QLabel* MakeLabel(std::string_view text, QWidget* buddy) {
  auto* label = new QLabel;
  label->setTextFormat(Qt::PlainText);
  label->setText(ShownText(text));
  label->setBuddy(buddy);
  return label;
}

QLabel* MakeText(std::string_view text) {
  auto* label = new TextLabel;
  label->setTextFormat(Qt::PlainText);
  label->setWordWrap(true);
  label->setText(Breakable(ShownText(text)));
  return label;
}
