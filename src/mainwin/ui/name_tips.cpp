#include "mainwin/ui/name_tips.h"

#include <QApplication>
#include <QCursor>
#include <QEvent>

#include "foundation/settings.h"
#include "foundation/text/path_text.h"
#include "foundation/text/shown_time.h"
#include "foundation/text/wrap_lines.h"
#include "foundation/work/worker_thread.h"
#include "mainwin/timers.h"
#include "panels/drawing/entry_text.h"
#include "panels/drawing/path_display.h"
#include "panels/model/file_comments.h"
#include "panels/model/panel_state.h"
#include "platform/desktop/desktop_folders.h"
#include "platform/files/entry.h"
#include "platform/paths.h"

namespace {

constexpr int kRest = 500, kFollow = 50, kBeside = 16;
constexpr int kLineLength = 81;  // characters

std::string ShownNameOf(const PanelState& panel, const tfileitem& item) {
  const std::string_view name = panel.location.IsArchive() ? item.LastPart() : std::string_view(item.Name);
  std::string text = DisplayName(name);
  if (CurrentSettings()->small83Names) text = DisplayCasePath(text);
  return item.IsDir() && CurrentSettings()->dirBrackets ? "[" + text + "]" : text;
}

// Type, date and size.
std::string GetShellInfoTip(const std::string& path) {
  Entry entry;
  if (NameOf(path) == ".." || Stat(path, entry) != 0) return {};
  const DosTime time = FileTimeToPacked(entry.modified);
  const std::string tip =
      TypeDescriptionOf(path) + "\n" + FormatDosDate(time, true) + " " + ShownTime(time, false);
  return entry.IsFolder()
             ? tip
             : tip + "\n" + FormatSizeWithUnit(static_cast<std::int64_t>(entry.size), kSizeInBytes);
}

}  // namespace

class NameTips::CommentReader : public TMiniThread {
 public:
  CommentReader(std::string folder, std::string name) : folder_(std::move(folder)), name_(std::move(name)) {}
  std::string comment;

 protected:
  void Execute() override {
    comment = FileComments(folder_).Get(name_);
    if (!CurrentSettings()->oleComments) return;
    const std::string info = GetShellInfoTip(folder_ + name_);
    comment += comment.empty() || info.empty() ? info : "\n" + info;
  }

 private:
  const std::string folder_, name_;
};

NameTips::NameTips(PanelWidget* const (&panels)[2]) : panels_{panels[kRight], panels[kLeft]} {
  for (PanelWidget* panel : panels_) panel->List->viewport()->installEventFilter(this);
  Timers().SetAction(WindowTimer::FileTip, [this] { Tick(); });
}

NameTips::~NameTips() {
  Timers().SetAction(WindowTimer::FileTip, {});
}

bool NameTips::eventFilter(QObject* object, QEvent* event) {
  switch (event->type()) {
    case QEvent::MouseMove:
      if (!CurrentSettings()->fileTipWindows || Timers().Pending(WindowTimer::FileTip)) break;
      side_ = object == panels_[kLeft]->List->viewport() ? kLeft : kRight;
      row_ = -1;
      Timers().Start(WindowTimer::FileTip, kRest);
      break;
    case QEvent::MouseButtonPress:
    case QEvent::Wheel:
      Hide();
      break;
    default:
      break;
  }
  return false;
}

void NameTips::Hide() {
  Timers().Stop(WindowTimer::FileTip);
  tip_.reset();
  comment_.reset();
}

QPoint NameTips::Pointer() const {
  return panels_[side_]->List->viewport()->mapFromGlobal(QCursor::pos());
}

int NameTips::RowUnderPointer() const {
  const QWidget* list = panels_[side_]->List->viewport();
  const QPoint at = Pointer();
  const bool ready = list->rect().contains(at) && list->window()->isActiveWindow() &&
                     QGuiApplication::mouseButtons() == Qt::NoButton && (!MayShow || MayShow());
  return ready ? Panel(side_).rows.RowAt(at.x(), at.y()) : -1;
}

// An entry must lie under the pointer twice before its tip shows. A pointer that has left the list is noticed
// here: its event comes also when a tip opens below it.
void NameTips::Tick() {
  const PanelState& panel = Panel(side_);
  const int row = RowUnderPointer();
  if (!panel.IsValidPanelItem(row)) return Hide();
  if (row != row_ || list_ != panel.listNumber) {
    Hide();
    row_ = row;
    list_ = panel.listNumber;
    return Timers().Start(WindowTimer::FileTip, kRest);
  }
  const std::string text = TextFor(row, Pointer().x());
  if (!text.empty())
    Show(row, text);
  else if (!comment_ || comment_->Finished())
    return Hide();
  Timers().Start(WindowTimer::FileTip, kFollow);
}

// Only where the whole name would stand.
std::string NameTips::NameFor(int row, int x) const {
  const PanelState& panel = Panel(side_);
  const int needed = panels_[side_]->MeasureTruncatedItem(row);
  if (needed < 0 || x > panel.rows.RowRect(row).x + panels_[side_]->TextStart(row) + needed) return {};
  return ShownNameOf(panel, panel.List()[row]);
}

std::string NameTips::TextFor(int row, int x) {
  const PanelState& panel = Panel(side_);
  std::string text = NameFor(row, x);
  if (!CurrentSettings()->win32TipWindows || panel.location.Kind() != PlaceKind::Folder) return text;
  if (!comment_) {
    comment_ = std::make_shared<CommentReader>(panel.GetPanelFullPath(), panel.List()[row].Name);
    comment_->Resume();
  }
  if (!comment_->Finished() || comment_->comment.empty()) return text;
  return text.empty() ? comment_->comment : text + "\n" + comment_->comment;
}

void NameTips::Show(int row, const std::string& text) {
  const QWidget* list = panels_[side_]->List->viewport();
  if (!tip_) tip_ = std::make_unique<ListTip>(panels_[side_]->List);
  if (CurrentSettings()->win32TipWindows) {
    const QPoint at = QCursor::pos() + QPoint(kBeside, kBeside);
    return tip_->ShowText(WrapLines(text, kLineLength), at.x(), at.y(), ListTip::Align::Left, true);
  }
  const Rect place = Panel(side_).rows.RowRect(row);
  const QPoint corner = list->mapToGlobal(QPoint(place.x + panels_[side_]->TextStart(row), place.y));
  tip_->ShowText(text, corner.x(), corner.y());
}

void NameTips::ShowAtCursor(Side side) {
  const PanelState& panel = Panel(side);
  panels_[side]->List->setFocus();
  const Rect place = panel.rows.RowRect(panel.rows.Cursor());
  if (place.Empty()) return;
  QCursor::setPos(panels_[side]->List->viewport()->mapToGlobal(
      QPoint(place.x + panels_[side]->TextStart(panel.rows.Cursor()) + kBeside, place.y + place.height / 2)));
  Hide();
  side_ = side;
  row_ = panel.rows.Cursor();
  list_ = panel.listNumber;
  Timers().Start(WindowTimer::FileTip, kFollow);
}
