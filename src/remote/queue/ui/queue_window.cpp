#include "remote/queue/ui/queue_window.h"

#include <QApplication>
#include <QGridLayout>
#include <QKeyEvent>
#include <QLabel>
#include <QMenu>
#include <QPainter>
#include <QPushButton>
#include <QScopedValueRollback>
#include <QScreen>
#include <QShortcut>
#include <QTimer>
#include <algorithm>

#include "foundation/files/launch.h"
#include "foundation/text_ids.h"
#include "foundation/texts.h"
#include "foundation/ui/controls/controls.h"
#include "foundation/ui/controls/list_control.h"
#include "foundation/ui/controls/speed_limit_row.h"
#include "foundation/ui/desktop.h"
#include "foundation/ui/dialog.h"
#include "foundation/ui/dialogs/progress_window.h"
#include "foundation/ui/gui_host.h"
#include "foundation/ui/qt_text.h"
#include "foundation/ui/translate.h"
#include "platform/paths.h"
#include "remote/connections/boxes.h"
#include "remote/queue/ui/queue_commands.h"

namespace remote {
namespace {

constexpr int kHelp = 680, kTextMargin = 3;
constexpr int kLook = 40, kIdleLook = 1000;  // milliseconds

class QueueWindow;
std::vector<QueueWindow*> windows;

class QueueWindow : public QWidget {
 public:
  QueueWindow(QueueDefaults defaults, std::vector<QueueEntry> entries, std::optional<ListFile> list)
      : localFolder_(defaults.local.folder), listFile_(list ? list->Path() : "") {
    setObjectName("DOWNDLGLIST2");
    MarkProgressWindow(this);
    MakeControls();
    MakeKeys();
    host_->help = kHelp;
    Translate(this, 0);
    queue = std::make_shared<TransferQueue>(std::move(defaults), std::move(entries), std::move(list), host_,
                                            progress_);
    queue->Resume();
    connect(&timer_, &QTimer::timeout, this, [this] { Tick(); });
    timer_.start(kLook);
    TakePlace();
    windows.push_back(this);
  }
  ~QueueWindow() override { std::erase(windows, this); }

  std::shared_ptr<TransferQueue> queue;

 protected:
  void closeEvent(QCloseEvent* event) override {
    queue->End();
    timer_.start(kLook);
    event->ignore();  // it goes when the queue has ended
  }

 private:
  void MakeControls() {
    line_->setSizePolicy(QSizePolicy::Ignored, QSizePolicy::Fixed);
    list_->setObjectName("QueueLines");
    list_->PaintRow = [this](QPainter& painter, int row, const QRect& place, RowLook look) {
      PaintLine(painter, row, place, look);
    };
    auto* remove = new QPushButton("-");
    for (QPushButton* button : {add_, remove}) button->setFixedWidth(button->sizeHint().height() * 3 / 2);
    connect(add_, &QPushButton::clicked, this, [this] { ShowAddMenu(); });
    connect(remove, &QPushButton::clicked, this, [this] { RemoveLines(); });
    connect(pause_, &QPushButton::clicked, this, [this] { progress_->Pause(!progress_->State().paused); });
    auto* buttons = new QHBoxLayout;
    for (QWidget* each : {add_, remove, pause_}) buttons->addWidget(each);
    buttons->addWidget(new SpeedLimitRow(progress_), 1);
    auto* column = new QVBoxLayout(this);
    column->addWidget(line_);
    column->addWidget(bar_);
    column->addWidget(list_, 1);
    column->addLayout(buttons);
    list_->setFocus();
  }

  void MakeKeys() {
    new QShortcut(Qt::Key_Plus, this, [this] { ShowAddMenu(); });
    new QShortcut(Qt::Key_Minus, this, [this] { RemoveLines(); });
    new QShortcut(
        Qt::Key_Delete, list_, [this] { RemoveLines(); }, Qt::WidgetWithChildrenShortcut);
    new QShortcut(Qt::ControlModifier | Qt::Key_C, this, [this] { progress_->Cancel(); });
    new QShortcut(Qt::Key_Escape, this, [this] {
      if (queue->State().count == 0) close();  // it would end what is in work
    });
    new QShortcut(Qt::Key_F1, this, [this] { ShowHelpTopic(kHelp, this); });
  }

  // Side by side along the top edge, and again from the left when the edge is full.
  void TakePlace() {
    static int next = 0;
    resize(fontMetrics().averageCharWidth() * 72, fontMetrics().height() * 15);
    const QRect screen = QGuiApplication::primaryScreen()->availableGeometry();
    if (windows.empty() || next + width() > screen.width()) next = 0;
    move(screen.left() + next, screen.top());
    next += width();
  }

  // Only what is painted is measured.
  void PaintLine(QPainter& painter, int row, const QRect& place, RowLook look) {
    list_->PaintRowBackground(painter, place, look);
    const std::optional<QueueEntry> entry = queue->At(queue->State().gone + row);  // it goes on between looks
    if (!entry) return;
    const QString line = ToQt(DisplayName(LineOf(*entry)));
    widest_ = std::max(widest_, list_->fontMetrics().horizontalAdvance(line) + 2 * kTextMargin);
    painter.drawText(place.adjusted(kTextMargin, 0, 0, 0), Qt::AlignVCenter | Qt::TextSingleLine, line);
  }

  void Tick() {
    const ProgressState state = progress_->State();
    if (state.finished && !asking_ && !DialogIsOpenOver(this)) {
      timer_.stop();
      hide();
      return deleteLater();
    }
    FollowLines();
    const bool idle = shown_.count == 0;
    const int next = idle ? kIdleLook : kLook;
    if (timer_.interval() != next) timer_.start(next);
    const TransferTexts texts = TransferTextsOf(state);
    line_->setText(idle || texts.line.empty() ? "-" : ToQt(texts.line));
    bar_->SetPercent(idle ? 0 : state.percent);
    pause_->setText(ToQt(LoadLangString(state.paused ? text::kStart : text::kPause)));
    const std::string doing = state.paused ? LoadLangString(text::kPaused)
                              : idle       ? LoadLangString(text::kReady)
                                           : state.action.substr(0, state.action.find(':'));
    setWindowTitle(ToQt(idle || state.paused || state.from.empty()
                            ? LoadLangString(text::kBackgroundTransfers) + " (" + doing + ")"
                            : texts.caption));
  }

  // Rows that stay keep their selection.
  void FollowLines() {
    const TransferQueue::Lines before = std::exchange(shown_, queue->State());
    const int gone = static_cast<int>(std::min<std::uint64_t>(shown_.gone - before.gone, before.count));
    const int stay = static_cast<int>(before.count) - gone, added = static_cast<int>(shown_.count) - stay;
    if (gone > 0) list_->RemoveRows(0, gone);
    if (added > 0) list_->InsertRows(stay, added);
    if (widest_ != std::exchange(contentWidth_, widest_)) list_->List().SetContentWidth(widest_);
  }

  void ShowAddMenu() {
    if (DialogIsOpenOver(MainWindow())) return Warn(*host_, text::kMainProgramBusy, "error");
    QMenu menu;
    const auto offer = [&](int caption, std::function<void()> act) {
      connect(menu.addAction(ToQt(LoadLangString(caption))), &QAction::triggered, this, std::move(act));
    };
    for (const QueueEntry::Kind kind : KindsOfActivePanel())
      offer(AddText(kind), [this, kind] { Add(AskForPanelEntries(*host_, kind, localFolder_)); });
    offer(text::kAddUrlToDownload, [this] { Add(AskForUrlEntry(*host_, localFolder_)); });
    if (!listFile_.empty()) offer(text::kEditListFile, [this] { EditList(); });
    const QScopedValueRollback asking(asking_, true);
    menu.exec(add_->mapToGlobal(add_->rect().bottomRight()));
  }

  static int AddText(QueueEntry::Kind kind) {
    return kind == QueueEntry::Download ? text::kAddForDownloading
           : kind == QueueEntry::Upload ? text::kAddForUploading
           : kind == QueueEntry::Copy   ? text::kAddForCopying
                                        : text::kAddForMoving;
  }

  // This queue may have ended while the user typed.
  void Add(const std::vector<QueueEntry>& entries) {
    if (!entries.empty() && !queue->Add(entries)) StartQueue(DefaultsForQueue(localFolder_), entries);
  }

  void EditList() {
    const std::string editor = EditorOrTell(*host_);
    if (!editor.empty()) ShowExecError(*host_, RunStoredCommand(editor, listFile_));
  }

  // The queue goes on while the questions are open, so the answers are about ids, not rows.
  void RemoveLines() {
    FollowLines();
    const std::optional<QueueEntry> first = queue->At(shown_.gone);
    if (!first) return;
    std::unordered_set<std::uint64_t> ids;
    for (int row = 1; row < list_->List().Count(); ++row)
      if (list_->Selection().Has(row))
        if (const auto entry = queue->At(shown_.gone + row)) ids.insert(entry->id);
    const bool skip = ids.empty() || list_->Selection().Has(0);
    const QScopedValueRollback asking(asking_, true);
    if (!ids.empty()) {
      if (AskYesNo(*host_, LoadLangString(text::kRemoveFromList)) != kYes) return;
      queue->Remove(ids);
      shown_ = queue->State();
      list_->SetCount(static_cast<int>(shown_.count));
    }
    if (skip && AskYesNo(*host_, LoadLangString(text::kSkipCurrentTransfer)) == kYes) queue->Skip(first->id);
  }

  const std::string localFolder_, listFile_;
  const std::shared_ptr<Progress> progress_ = std::make_shared<Progress>();
  const std::shared_ptr<GuiHost> host_ = std::make_shared<GuiHost>(this);
  QLabel* const line_ = MakeLabel("-");
  PercentBar* const bar_ = new PercentBar;
  ListControl* const list_ = new ListControl(nullptr, SelectMode::Extended);
  QPushButton* const add_ = new QPushButton("+");
  QPushButton* const pause_ = new QPushButton;
  QTimer timer_;
  TransferQueue::Lines shown_;
  int widest_ = 0, contentWidth_ = 0;
  bool asking_ = false;  // a menu or question of this window is open: it must stay
};

}  // namespace

void StartQueue(QueueDefaults defaults, std::vector<QueueEntry> entries, std::optional<ListFile> list) {
  const bool hasWork = !entries.empty();
  auto* window = new QueueWindow(std::move(defaults), std::move(entries), std::move(list));
  hasWork ? ShowBehind(*window) : window->show();
}

bool AddToFirstQueue(const std::vector<QueueEntry>& entries) {
  return !windows.empty() && windows.front()->queue->Add(entries);
}

void EndAllQueues() {
  for (QueueWindow* window : windows) window->queue->End();
}

}  // namespace remote
