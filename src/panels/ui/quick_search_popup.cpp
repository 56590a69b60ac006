#include "panels/ui/quick_search_popup.h"

#include <QApplication>
#include <QHBoxLayout>
#include <QKeyEvent>
#include <QLabel>
#include <QLineEdit>
#include <algorithm>

#include "foundation/ui/dialog.h"
#include "foundation/ui/keys.h"
#include "foundation/ui/named_controls.h"
#include "foundation/ui/qt_text.h"
#include "foundation/ui/translate.h"

namespace {

constexpr int kTextBase = 5760;

enum class Leave { No, Close, CloseAndPassOn };

Leave LeaveBy(const QKeyEvent& event) {
  const int key = event.key();
  if (key == Qt::Key_Escape || key == Qt::Key_Insert) return Leave::Close;
  const bool enter = key == Qt::Key_Return || key == Qt::Key_Enter;
  if (enter && !(event.modifiers() & Qt::ControlModifier)) return Leave::CloseAndPassOn;
  constexpr int keys[] = {Qt::Key_Tab,      Qt::Key_Backtab, Qt::Key_PageUp,
                          Qt::Key_PageDown, Qt::Key_Left,    Qt::Key_Right};
  const bool leaves =
      std::ranges::find(keys, key) != std::end(keys) || (key >= Qt::Key_F1 && key <= Qt::Key_F20);
  return leaves ? Leave::CloseAndPassOn : Leave::No;
}

// Ctrl+Alt may stay down for the whole name.
QString TypedBy(const QKeyEvent& event) {
  return event.modifiers() & Qt::AltModifier ? CharacterOfKey(event) : event.text();
}

}  // namespace

QuickSearchPopup::QuickSearchPopup(QWidget* mainWindow) : QFrame(mainWindow) {
  setObjectName("TQUICKSEARCH");
  setAutoFillBackground(true);
  auto* row = new QHBoxLayout(this);
  row->setContentsMargins(5, 0, 0, 0);
  line_ = MakeControl<QLineEdit>("quickline");
  line_->setFrame(false);
  row->addWidget(Named(TaggedLabel(1, line_), "SearchLabel"));
  row->addWidget(line_);
  line_->installEventFilter(this);
  Translate(this, kTextBase);
  hide();
}

QuickSearchPopup::~QuickSearchPopup() = default;

void QuickSearchPopup::Open(PanelState& panel, ListControl& list, const QString& typed) {
  list_ = &list;
  search_ = std::make_unique<QuickSearch>(panel);
  line_->setFont(list.font());
  line_->clear();
  // In place of the status line, all of it; without one, over the end of the list.
  const QWidget& around = list.parentWidget() ? *list.parentWidget() : list;
  const int height =
      std::max(around.height() - list.geometry().bottom() - 1, list.fontMetrics().height() + 2);
  const QPoint corner(list.mapTo(parentWidget(), QPoint()).x(),
                      around.mapTo(parentWidget(), QPoint(0, around.height() - height)).y());
  setGeometry({corner, QSize(list.width(), height)});
  show();
  raise();
  line_->setFocus();
  Type(typed);
}

void QuickSearchPopup::Type(const QString& typed) {
  if (!search_) return;
  const QString before = line_->text().left(line_->cursorPosition());
  search_->SetText(FromQt(line_->text()));
  if (search_->Type(FromQt(typed), FromQt(before).size())) Show(before.size() + typed.size());
}

void QuickSearchPopup::Show(qsizetype caret) {
  line_->setText(ToQt(search_->Text()));
  line_->setCursorPosition(static_cast<int>(caret));
}

void QuickSearchPopup::Close() {
  if (!search_) return;
  const bool focused = line_->hasFocus();
  search_.reset();
  hide();
  if (focused && list_) list_->setFocus();
}

void QuickSearchPopup::PassOn(const QKeyEvent& event) {
  if (list_) QApplication::postEvent(list_, event.clone());
}

bool QuickSearchPopup::HandleKey(const QKeyEvent& event) {
  if (const Leave leave = LeaveBy(event); leave != Leave::No) {
    Close();
    if (leave == Leave::CloseAndPassOn) PassOn(event);
    return true;
  }
  search_->SetText(FromQt(line_->text()));
  const bool enter = event.key() == Qt::Key_Return || event.key() == Qt::Key_Enter;
  if (event.key() == Qt::Key_Up) {
    search_->Previous();
  } else if (event.key() == Qt::Key_Down || enter) {
    search_->Next();
  } else if (const QString typed = TypedBy(event); !typed.isEmpty() && typed[0].isPrint()) {
    Type(typed);
  } else {
    const bool edits = event.key() == Qt::Key_Backspace || event.key() == Qt::Key_Delete;
    return !edits && !event.text().isEmpty();  // no pasting and the like
  }
  return true;
}

// The line shows what is being composed; a complete text is searched for as if it had been typed.
bool QuickSearchPopup::HandleInputMethod(const QInputMethodEvent& event) {
  if (event.commitString().isEmpty()) return false;
  QInputMethodEvent nothingComposed;
  QApplication::sendEvent(line_, &nothingComposed);
  Type(event.commitString());
  return true;
}

bool QuickSearchPopup::eventFilter(QObject* object, QEvent* event) {
  if (!search_) return QFrame::eventFilter(object, event);
  if (event->type() == QEvent::ShortcutOverride) {
    event->accept();  // every key is for the search first
    return true;
  }
  if (event->type() == QEvent::KeyPress) return HandleKey(*static_cast<QKeyEvent*>(event));
  if (event->type() == QEvent::InputMethod) return HandleInputMethod(*static_cast<QInputMethodEvent*>(event));
  if (event->type() == QEvent::FocusOut) Close();
  return QFrame::eventFilter(object, event);
}
