#include "foundation/ui/dialogs/progress_log_window.h"

#include <QClipboard>
#include <QGuiApplication>
#include <QKeyEvent>
#include <QPainter>
#include <QPushButton>
#include <QTimer>
#include <algorithm>
#include <utility>

#include "foundation/text_ids.h"
#include "foundation/texts.h"
#include "foundation/ui/controls/list_control.h"
#include "foundation/ui/dialogs/progress_window.h"
#include "foundation/ui/named_controls.h"
#include "foundation/ui/qt_text.h"
#include "foundation/ui/translate.h"
#include "foundation/work/operation_host.h"

namespace {

constexpr int kTick = 40;  // milliseconds

class LogDialog : public Dialog {
 public:
  LogDialog(std::shared_ptr<Progress> progress, std::shared_ptr<ProgressLog> log,
            const ProgressLogOptions& options)
      : Dialog(options.title, "ProgressDialog"),
        progress_(std::move(progress)),
        log_(std::move(log)),
        abortable_(options.abortable),
        closesItself_(options.closesItself) {
    MakeList();
    button_ = AddButton("Button1", text::kAbort, kCancel);
    button_->setDefault(true);
    SetHelp(options.help);
    Translate(this, 0);
    MarkProgressWindow(this);
    connect(&timer_, &QTimer::timeout, this, [this] { Tick(); });
    timer_.start(kTick);
    Tick();
    list_->setFocus();
  }

  // The first click cancels the operation and leaves the window open, since it may go on for a while and
  // report more.
  bool CanClose(int) override {
    if (!Aborts()) return true;
    progress_->Cancel();
    Tick();
    return false;
  }

 private:
  bool Aborts() const {
    const ProgressState state = progress_->State();
    return abortable_ && !state.finished && !state.cancelled;
  }

  void MakeList() {
    list_ = Named(new ListControl(nullptr, SelectMode::Extended), "ListBox1");
    list_->setMinimumSize(fontMetrics().averageCharWidth() * 70, fontMetrics().height() * 14);
    list_->PaintRow = [this](QPainter& painter, int row, const QRect& place, RowLook look) {
      list_->PaintRowBackground(painter, place, look);
      painter.drawText(place.adjusted(3, 0, 0, 0), Qt::AlignVCenter | Qt::TextSingleLine,
                       ToQt(shown_.texts[row]));
    };
    list_->OnKey = [this](QKeyEvent& event) {
      const bool control = event.modifiers() & Qt::ControlModifier;
      if (!control || (event.key() != Qt::Key_C && event.key() != Qt::Key_Insert)) return false;
      CopySelected();
      return true;
    };
    Body()->addWidget(list_, 1);
  }

  void CopySelected() const {
    std::string text;
    for (int row = 0; row < list_->List().Count(); ++row)
      if (list_->Selection().Has(row)) text += shown_.texts[row] + "\r\n";
    if (!text.empty()) QGuiApplication::clipboard()->setText(ToQt(text));
  }

  void Tick() {
    button_->setText(ToQt(LoadLangString(Aborts() ? text::kAbort : text::kClose)));
    const bool finished = progress_->State().finished;
    ShowLines();
    if (!finished) return;
    timer_.stop();
    if (closesItself_) QTimer::singleShot(0, this, [this] { End(kOk); });
  }

  // Rows that stay keep their selection.
  void ShowLines() {
    ProgressLog::Lines now;
    if (!log_->Read(shown_.change, now)) return;
    const int before = list_->List().Count(), after = static_cast<int>(now.texts.size());
    const int gone = static_cast<int>(std::min<std::uint64_t>(now.gone - shown_.gone, before));
    shown_ = std::move(now);
    if (gone > 0) list_->RemoveRows(0, gone);
    const int stay = before - gone;
    if (after > stay) list_->InsertRows(stay, after - stay);
    if (after < stay) list_->RemoveRows(after, stay - after);
    for (int row = std::max(stay - 1, 0); row < after; ++row)
      width_ = std::max(width_, list_->fontMetrics().horizontalAdvance(ToQt(shown_.texts[row])));
    list_->List().SetContentWidth(width_ + 6);
    list_->List().SetTop(list_->List().LastTop());
    list_->List().AllChanged();
  }

  std::shared_ptr<Progress> progress_;
  std::shared_ptr<ProgressLog> log_;
  const bool abortable_, closesItself_;
  ProgressLog::Lines shown_;
  int width_ = 0;
  QTimer timer_;
  ListControl* list_;
  QPushButton* button_;
};

}  // namespace

QPointer<Dialog> OpenProgressLog(QWidget* window, std::shared_ptr<Progress> progress,
                                 std::shared_ptr<ProgressLog> log, const ProgressLogOptions& options) {
  QPointer<Dialog> dialog = new LogDialog(std::move(progress), std::move(log), options);
  ShowFormLater(dialog, window ? window : MainWindow(), [](int) {});
  return dialog;
}
