#include "foundation/ui/controls/list_control.h"

#include <QApplication>
#include <QKeyEvent>
#include <QLineEdit>
#include <QPainter>
#include <QPointer>
#include <QScrollBar>
#include <algorithm>
#include <cmath>
#include <cstdlib>
#include <optional>
#include <utility>

#include "foundation/ui/qt_rect.h"
#include "foundation/ui/qt_text.h"
#include "foundation/ui/typing_focus.h"

namespace {

constexpr int kWheelStep = 120;  // what one notch of a wheel reports

std::optional<ListMove> MoveOf(int key) {
  switch (key) {
    case Qt::Key_Up:
      return ListMove::Up;
    case Qt::Key_Down:
      return ListMove::Down;
    case Qt::Key_Left:
      return ListMove::Left;
    case Qt::Key_Right:
      return ListMove::Right;
    case Qt::Key_PageUp:
      return ListMove::PageUp;
    case Qt::Key_PageDown:
      return ListMove::PageDown;
    case Qt::Key_Home:
      return ListMove::Home;
    case Qt::Key_End:
      return ListMove::End;
    default:
      return std::nullopt;
  }
}

}  // namespace

void PaintFrame(QPainter& painter, const QRect& place, const QBrush& brush) {
  painter.fillRect(QRect(place.left(), place.top(), place.width(), 1), brush);
  painter.fillRect(QRect(place.left(), place.bottom(), place.width(), 1), brush);
  painter.fillRect(QRect(place.left(), place.top() + 1, 1, place.height() - 2), brush);
  painter.fillRect(QRect(place.right(), place.top() + 1, 1, place.height() - 2), brush);
}

ListControl::ListControl(QWidget* parent, SelectMode mode) : QAbstractScrollArea(parent), mode_(mode) {
  selection_ = mode == SelectMode::Single ? static_cast<RowSelection*>(&underCursor_) : &bits_;
  setLayoutDirection(Qt::LeftToRight);
  setHorizontalScrollBarPolicy(Qt::ScrollBarAlwaysOff);
  setVerticalScrollBarPolicy(Qt::ScrollBarAlwaysOff);
  setFocusPolicy(Qt::StrongFocus);
  setAttribute(Qt::WA_InputMethodEnabled);
  viewport()->setAttribute(Qt::WA_OpaquePaintEvent);
  viewport()->setMouseTracking(true);
  fontHeight_ = fontMetrics().height();
  own_.SetRowHeight(fontHeight_ + 2);
  own_.changed = [this](int first, int last) { Update(first, last); };
}

ListControl::~ListControl() {
  list_->changed = nullptr;
}

void ListControl::Show(ListState& list, RowSelection& selection) {
  list_->changed = nullptr;
  list_ = &list;
  selection_ = &selection;
  list_->changed = [this](int first, int last) { Update(first, last); };
  FitWindow();
  Update(0, -1);
  viewport()->update();
}

int ListControl::ChosenRow() const {
  return selection_->Has(list_->Cursor()) ? list_->Cursor() : -1;
}

void ListControl::SetCount(int rows) {
  selection_->Set(0, list_->Count() - 1, false);
  bits_.Resize(rows);
  list_->SetCount(rows);
}

void ListControl::InsertRows(int at, int rows) {
  bits_.Insert(at, rows);
  list_->InsertRows(at, rows);
}

void ListControl::RemoveRows(int at, int rows) {
  bits_.Remove(at, rows);
  list_->RemoveRows(at, rows);
}

// Showing what changed

bool ListControl::Shown::SameShape(const Shown& other) const {
  return width == other.width && height == other.height && rowHeight == other.rowHeight &&
         columnWidth == other.columnWidth;
}

ListControl::Shown ListControl::StateNow() const {
  return {list_->Top(),   list_->Offset(), list_->Cursor(),    list_->Count(),
          list_->Width(), list_->Height(), list_->RowHeight(), list_->ColumnWidth()};
}

void ListControl::FitWindow() {
  const int frame = 2 * frameWidth();
  list_->SetWindow(width() - frame, height() - frame, verticalScrollBar()->sizeHint().width());
}

// ListState has computed which bars are needed. With Qt's own rule (ScrollBarAsNeeded) a bar changes the
// size, and the new size removes the bar, without end.
void ListControl::SetBars() {
  settingBars_ = true;
  const auto policy = [](bool on) { return on ? Qt::ScrollBarAlwaysOn : Qt::ScrollBarAlwaysOff; };
  setHorizontalScrollBarPolicy(policy(list_->HorizontalBar()));
  setVerticalScrollBarPolicy(policy(list_->VerticalBar()));
  const auto set = [](QScrollBar* bar, int last, int page, int step, int value) {
    bar->setRange(0, last);
    bar->setPageStep(page);
    bar->setSingleStep(step);
    bar->setValue(value);
  };
  const int rows = list_->RowsPerColumn();
  if (list_->ColumnWidth() > 0) {
    set(horizontalScrollBar(), list_->LastTop() / rows, list_->Columns(), 1, list_->Top() / rows);
  } else {
    set(horizontalScrollBar(), list_->LastOffset(), list_->Width() / 2, fontMetrics().averageCharWidth(),
        list_->Offset());
    set(verticalScrollBar(), list_->LastTop(), rows, 1, list_->Top());
  }
  settingBars_ = false;
}

void ListControl::Update(int first, int last) {
  const Shown before = shown_;
  shown_ = StateNow();
  const bool scrolled = before.top != shown_.top || before.offset != shown_.offset;
  SetBars();
  if (!before.SameShape(shown_) || (scrolled && !MovePixels(before))) {
    viewport()->update();
  } else {
    if (before.cursor != shown_.cursor) {
      UpdateRows(before.cursor, before.cursor);
      UpdateRows(shown_.cursor, shown_.cursor);
    }
    UpdateRows(first, last);
  }
  if (scrolled && OnScroll) OnScroll();
  if (OnUpdate) OnUpdate();
}

void ListControl::UpdateRows(int first, int last) {
  first = std::max(first, list_->Top());
  if (last < first) return;
  if (last >= list_->Count()) {  // rows that have gone left their pictures behind
    const QRect from = ToQt(list_->RowRect(std::min(first, list_->Count())));
    const QRect all = viewport()->rect();
    return viewport()->update(list_->ColumnWidth() > 0 ? all.adjusted(from.left(), 0, 0, 0)
                                                       : all.adjusted(0, from.top(), 0, 0));
  }
  last = std::min(last, list_->LastVisible());
  for (int row = first; row <= last; ++row) viewport()->update(ToQt(list_->RowRect(row)));
}

// Scrolls by moving the painted pixels, so that only the strip that appears is painted. False where that is
// impossible: at a fractional scale the rows do not begin at whole pixels.
bool ListControl::MovePixels(const Shown& before) {
  if (guide_ >= 0 || devicePixelRatioF() != std::floor(devicePixelRatioF())) return false;
  int dx = before.offset - shown_.offset, dy = 0;
  const int rows = before.top - shown_.top;
  if (shown_.columnWidth > 0) {
    if (rows % list_->RowsPerColumn() != 0) return false;
    dx = rows / list_->RowsPerColumn() * shown_.columnWidth;
  } else if (std::abs(rows) < list_->RowsPerColumn()) {
    dy = rows * shown_.rowHeight;
  } else {
    return false;
  }
  if (std::abs(dx) >= shown_.width) return false;
  viewport()->scroll(dx, dy);
  return true;
}

void ListControl::SetGuide(int x) {
  if (x == guide_) return;
  guide_ = x;
  viewport()->update();
}

void ListControl::PaintRowBackground(QPainter& painter, const QRect& place, RowLook look) const {
  if (look.selected) {
    painter.fillRect(
        place, palette().color(look.focused ? QPalette::Active : QPalette::Inactive, QPalette::Highlight));
    painter.setPen(palette().color(QPalette::HighlightedText));
  } else {
    painter.setPen(palette().color(QPalette::Text));
  }
  if (look.cursor && look.focused && !look.selected)
    PaintFrame(painter, place, palette().color(QPalette::Highlight));
}

void ListControl::paintEvent(QPaintEvent* event) {
  QPainter painter(viewport());
  painter.setLayoutDirection(layoutDirection());  // it begins with that of the program
  painter.setFont(font());
  painter.fillRect(event->rect(), palette().color(QPalette::Base));
  const bool focused = hasFocus();
  for (int row = list_->Top(); row <= list_->LastVisible() && PaintRow; ++row) {
    const QRect place = ToQt(list_->RowRect(row));
    if (!event->region().intersects(place)) continue;
    painter.setClipRect(place & event->rect());
    PaintRow(painter, row, place, {selection_->Has(row), row == list_->Cursor(), focused});
  }
  painter.setClipping(false);
  if (guide_ < 0) return;
  painter.setPen(palette().color(QPalette::Text));
  painter.drawLine(guide_, 0, guide_, viewport()->height());
}

void ListControl::resizeEvent(QResizeEvent*) {
  FitWindow();
}

bool ListControl::event(QEvent* event) {
  const QEvent::Type type = event->type();
  const bool handled = QAbstractScrollArea::event(event);
  if (type == QEvent::Resize || type == QEvent::StyleChange) FitWindow();
  return handled;
}

// A dialog gets its font after its controls are made.
void ListControl::changeEvent(QEvent* event) {
  QAbstractScrollArea::changeEvent(event);
  if (event->type() != QEvent::FontChange) return;
  const int before = std::exchange(fontHeight_, fontMetrics().height());
  own_.SetRowHeight(own_.RowHeight() + fontHeight_ - before);
}

void ListControl::scrollContentsBy(int, int) {
  if (settingBars_) return;
  if (list_->ColumnWidth() > 0) {
    list_->SetTop(horizontalScrollBar()->value() * list_->RowsPerColumn());
  } else {
    list_->SetTop(verticalScrollBar()->value());
    list_->SetOffset(horizontalScrollBar()->value());
  }
}

// Keys and mouse

// Reports a change of the cursor by the user. In a list with one selected row, selecting the row under the
// cursor is a change, too: at first none is.
void ListControl::ByUser(const std::function<void()>& act) {
  const auto current = [this] { return mode_ == SelectMode::Single ? ChosenRow() : Cursor(); };
  const int before = current();
  act();
  if (current() != before && OnChange) OnChange();
}

void ListControl::Visit(int row, RowVisit visit) {
  ByUser([&] { VisitRow(*list_, *selection_, mode_, row, visit); });
}

bool ListControl::MoveBy(QKeyEvent& event) {
  const auto move = MoveOf(event.key());
  if (!move || (event.modifiers() & Qt::AltModifier)) return false;
  if (list_->ColumnWidth() == 0 && (*move == ListMove::Left || *move == ListMove::Right)) {
    const int step = horizontalScrollBar()->singleStep();
    list_->SetOffset(list_->Offset() + (*move == ListMove::Left ? -step : step));
    return true;
  }
  Visit(list_->Target(*move), {false, event.modifiers().testFlag(Qt::ShiftModifier),
                               event.modifiers().testFlag(Qt::ControlModifier)});
  return true;
}

void ListControl::keyPressEvent(QKeyEvent* event) {
  if ((OnKey && OnKey(*event)) || MoveBy(*event)) return;
  const bool control = event->modifiers() & Qt::ControlModifier, alt = event->modifiers() & Qt::AltModifier;
  if (event->key() == Qt::Key_Space && !alt)
    return ByUser([&] { ToggleCursorRow(*list_, *selection_, mode_, control); });
  const QString text = event->text();
  if (OnText && !control && !alt && !text.isEmpty() && text[0].isPrint()) return OnText(text);
  event->ignore();
}

QLineEdit* ListControl::VisibleComposingLine() const {
  QLineEdit* line = ComposingLine ? ComposingLine() : nullptr;
  return line && line->isVisible() ? line : nullptr;
}

// The focus follows a complete text after the event. An input method that loses it during its event commits
// the text once more. Some texts come because the list is just losing the focus: then it goes where it is
// going.
void ListControl::inputMethodEvent(QInputMethodEvent* event) {
  const QString text = event->commitString();
  const auto later = [this](auto deed) {
    const auto unlessLeft = [this, deed] {
      if (hasFocus()) deed();
    };
    QMetaObject::invokeMethod(this, unlessLeft, Qt::QueuedConnection);
  };
  if (QLineEdit* line = VisibleComposingLine()) {
    if (line->hasSelectedText() || line->cursorPosition() < line->text().size()) line->end(false);
    QInputMethodEvent composed(event->preeditString(), event->attributes());
    composed.setCommitString(text);
    QApplication::sendEvent(line, &composed);
    if (!text.isEmpty())
      later([line = QPointer(line)] {
        if (line) line->setFocus(kWhileTyping);
      });
    return;
  }
  if (OnText && !text.isEmpty()) later([this, text] { OnText(text); });
}

// Tells the input method where the caret stands, so that its list of choices opens there.
QVariant ListControl::inputMethodQuery(Qt::InputMethodQuery query) const {
  if (query != Qt::ImCursorRectangle) return QAbstractScrollArea::inputMethodQuery(query);
  const QLineEdit* line = VisibleComposingLine();
  if (!line) return ToQt(list_->RowRect(list_->Cursor()));
  const QRect caret = line->inputMethodQuery(query).toRect();
  return QRect(mapFromGlobal(line->mapToGlobal(caret.topLeft())), caret.size());
}

void ListControl::mousePressEvent(QMouseEvent* event) {
  if (OnPress && OnPress(*event)) return;
  const int row = list_->RowAt(event->position().toPoint().x(), event->position().toPoint().y());
  if (row < 0 || event->button() != Qt::LeftButton) return event->ignore();
  Visit(row, {true, event->modifiers().testFlag(Qt::ShiftModifier),
              event->modifiers().testFlag(Qt::ControlModifier)});
}

void ListControl::mouseMoveEvent(QMouseEvent* event) {
  if (OnMove) OnMove(*event);
}

void ListControl::mouseReleaseEvent(QMouseEvent* event) {
  if (OnRelease) OnRelease(*event);
}

void ListControl::mouseDoubleClickEvent(QMouseEvent* event) {
  if (OnPress && OnPress(*event)) return;
  const int row = list_->RowAt(event->position().toPoint().x(), event->position().toPoint().y());
  if (row >= 0 && event->button() == Qt::LeftButton && OnDoubleClick) OnDoubleClick(row);
}

// One turn is one scroll; what a finer wheel reports adds up. Several columns move by one column per turn.
void ListControl::wheelEvent(QWheelEvent* event) {
  event->accept();
  const QPoint delta = event->angleDelta();
  const bool columns = list_->ColumnWidth() > 0;
  if (delta.y() == 0 && !columns) return list_->SetOffset(list_->Offset() - delta.x() / 2);
  const int turn = delta.y() != 0 ? delta.y() : delta.x();
  if ((turn < 0) != (wheel_ < 0)) wheel_ = 0;
  const int lines = columns ? 1 : QApplication::wheelScrollLines();
  wheel_ += turn * lines;
  const int steps = wheel_ / kWheelStep;
  wheel_ -= steps * kWheelStep;
  list_->SetTop(list_->Top() - steps * (columns ? list_->RowsPerColumn() : 1));
}

void ListControl::focusInEvent(QFocusEvent*) {
  viewport()->update();
  if (OnFocus) OnFocus(true);
}

void ListControl::focusOutEvent(QFocusEvent*) {
  viewport()->update();
  if (OnFocus) OnFocus(false);
}

TextListControl::TextListControl(QWidget* parent, SelectMode mode) : ListControl(parent, mode) {
  PaintRow = [this](QPainter& painter, int row, const QRect& place, RowLook look) {
    PaintRowBackground(painter, place, look);
    painter.drawText(place.adjusted(3, 0, 0, 0), Qt::AlignVCenter | Qt::TextSingleLine, ToQt(texts_[row]));
  };
  OnText = [this](const QString& typed) { GoToLetter(typed); };
}

void TextListControl::SetTexts(std::vector<std::string> texts) {
  texts_ = std::move(texts);
  Measure();
  SetCount(static_cast<int>(texts_.size()));
}

void TextListControl::Choose(int row) {
  if (row < 0 || row >= List().Count()) return Selection().Set(0, List().Count() - 1, false);
  Selection().Set(row, row, true);
  List().SetCursor(row);
  List().RowsChanged(row, row);
}

void TextListControl::changeEvent(QEvent* event) {
  ListControl::changeEvent(event);
  if (event->type() == QEvent::FontChange) Measure();
}

void TextListControl::Measure() {
  int width = 0;
  for (const std::string& text : texts_) width = std::max(width, fontMetrics().horizontalAdvance(ToQt(text)));
  List().SetContentWidth(width + 6);
}

void TextListControl::GoToLetter(const QString& typed) {
  const int count = List().Count();
  for (int i = 1; i <= count; ++i) {
    const int row = (List().Cursor() + i) % count;
    if (!ToQt(texts_[row]).startsWith(typed, Qt::CaseInsensitive)) continue;
    return Visit(row, {});
  }
}
