#include "tools/sync/ui/sync_list.h"

#include <QKeyEvent>
#include <QPainter>
#include <QVBoxLayout>
#include <algorithm>
#include <numeric>
#include <utility>

#include "foundation/settings.h"
#include "foundation/text/number_text.h"
#include "foundation/text/path_text.h"
#include "foundation/text/short_text.h"
#include "foundation/text/shown_time.h"
#include "foundation/text_ids.h"
#include "foundation/texts.h"
#include "foundation/ui/controls/header_control.h"
#include "foundation/ui/desktop.h"
#include "foundation/ui/qt_text.h"
#include "platform/paths.h"
#include "tools/sync/ui/sync_symbol.h"

namespace tools {

namespace {

constexpr char kEdgesKey[] = "SyncTabs";
enum Edge { kLeftName, kLeftSize, kLeftDate, kSymbol, kRightDate, kRightSize };

// The desktop's own, so dark that the light green, blue and red of a row can be read on it.
QColor SelectionColor(const QPalette& palette) {
  constexpr int kLightest = 64;
  const QColor own = palette.color(QPalette::Highlight);
  return QColor::fromHsl(own.hslHue(), own.hslSaturation(), std::min(own.lightness(), kLightest));
}

QString DateText(DosTime time, bool dateOnly) {
  if (!HasDate(time)) return "   ?";
  return ToQt(FormatDosDate(time, CurrentSettings()->showCentury) +
              (dateOnly ? "" : ' ' + ShownTime(time, true)));
}

}  // namespace

SyncList::SyncList() : box(new ListControl(nullptr, SelectMode::Extended)), header_(new HeaderControl) {
  box->setObjectName("ResultBox");
  header_->setObjectName("HeaderClick1");
  auto* column = new QVBoxLayout(this);
  column->setContentsMargins({});
  column->setSpacing(0);
  column->addWidget(header_);
  column->addWidget(box, 1);
  const std::string captions = LoadLangString(text::kSyncColumns);
  std::vector<std::string> sections;
  for (const std::string_view each : Split(captions, ';')) sections.emplace_back(each);
  sections.resize(edges_.size() + 1);
  header_->SetSections(sections);
  for (const Edge size : {kLeftSize, kRightSize}) header_->SetAlignment(size, Qt::AlignRight);
  header_->OnSizing = [this](int x) { box->SetGuide(x); };
  header_->OnSized = [this] {
    std::partial_sum(header_->Widths().begin(), header_->Widths().begin() + edges_.size(), edges_.begin());
    ownEdges_ = true;
    ShowColumns();
  };
  box->PaintRow = [this](QPainter& painter, int line, const QRect& place, RowLook look) {
    Paint(painter, line, place, look);
  };
  box->OnKey = [this](QKeyEvent& event) { return KeyPressed(event); };
  box->OnPress = [this](QMouseEvent& event) { return Pressed(event); };
  box->OnRelease = [this](QMouseEvent& event) {
    const int line = std::exchange(pressedLine_, -1);
    if (event.button() == Qt::RightButton) return OpenMenu(event.globalPosition().toPoint());
    if (line >= 0 && line == SymbolLineAt(event.pos())) Change(line, RowAction::Click);
  };
  box->OnDoubleClick = [this](int line) {
    if (line >= 0 && line < std::ssize(visible_) && RowAt(line).IsPair()) OnOpenPair();
  };
}

void SyncList::Show(std::vector<SyncRow>* rows, bool asymmetric, int shown) {
  rows_ = rows;
  asymmetric_ = asymmetric;
  visible_ = rows ? VisibleRows(*rows, shown) : std::vector<int>();
  box->SetCount(static_cast<int>(visible_.size()));
  box->List().SetCursor(0);
  box->Selection().Set(0, 0, true);
  box->List().AllChanged();
}

void SyncList::Refill(int shown) {
  const std::vector<int> selected = Selected();
  const auto rowOf = [&](int line) { return line < std::ssize(visible_) ? visible_[line] : 0; };
  const int top = rowOf(box->List().Top()), cursor = rowOf(box->Cursor());
  Show(rows_, asymmetric_, shown);
  const auto lineOf = [&](int row) {
    return std::max(0, static_cast<int>(std::ranges::upper_bound(visible_, row) - visible_.begin()) - 1);
  };
  box->Selection().Set(0, 0, false);
  for (const int row : selected)
    if (std::ranges::binary_search(visible_, row)) box->Selection().Set(lineOf(row), lineOf(row), true);
  box->List().SetTop(lineOf(top));
  box->List().SetCursor(lineOf(cursor));
}

std::vector<int> SyncList::Selected() const {
  std::vector<int> selected;
  for (int line = 0; line < std::ssize(visible_); ++line)
    if (box->Selection().Has(line)) selected.push_back(visible_[line]);
  return selected;
}

const SyncRow* SyncList::CursorRow() const {
  return visible_.empty() ? nullptr : &RowAt(box->Cursor());
}

void SyncList::Apply(RowAction action) {
  for (const int index : Selected())
    (*rows_)[index].direction = DirectionAfter(action, (*rows_)[index], asymmetric_);
  box->List().AllChanged();
  OnChanged();
}

void SyncList::Change(int line, RowAction action) {
  RowAt(line).direction = DirectionAfter(action, RowAt(line), asymmetric_);
  box->List().RowsChanged(line, line);
  OnChanged();
}

int SyncList::SymbolLineAt(const QPoint& point) const {
  const int distance = std::abs(point.x() - (edges_[kLeftDate] + edges_[kSymbol]) / 2);
  return distance <= box->List().RowHeight() / 2 ? box->List().RowAt(point.x(), point.y()) : -1;
}

bool SyncList::Pressed(QMouseEvent& event) {
  const int line = box->List().RowAt(event.pos().x(), event.pos().y()), symbol = SymbolLineAt(event.pos());
  if (event.button() == Qt::RightButton && line >= 0) {
    if (!box->Selection().Has(line)) box->Selection().Set(0, box->List().Count() - 1, false);
    box->Selection().Set(line, line, true);
    box->List().SetCursor(line);
    box->List().AllChanged();
    return true;
  }
  if (event.button() != Qt::LeftButton || symbol < 0) return false;
  if (event.type() != QEvent::MouseButtonDblClick) return pressedLine_ = symbol, false;
  Change(symbol, RowAt(symbol).proposed == Direction::None ? RowAction::Click : RowAction::DoubleClick);
  return true;
}

bool SyncList::KeyPressed(QKeyEvent& event) {
  if (visible_.empty()) return false;
  const int line = box->Cursor(), key = event.key();
  if (key == Qt::Key_Menu || (key == Qt::Key_F10 && event.modifiers() == Qt::ShiftModifier)) {
    const Rect row = box->List().RowRect(line);
    OpenMenu(box->viewport()->mapToGlobal(QPoint(edges_[kLeftSize], row.y + row.height)));
    return true;
  }
  if (event.matches(QKeySequence::SelectAll)) {
    box->Selection().Set(0, box->List().Count() - 1, true);
    box->List().AllChanged();
    return true;
  }
  if ((key != Qt::Key_Space && key != Qt::Key_Insert) || (event.modifiers() & ~Qt::KeypadModifier))
    return false;
  Change(line, RowAction::Toggle);
  if (key == Qt::Key_Insert) {
    VisitRow(box->List(), box->Selection(), SelectMode::Extended, box->List().Target(ListMove::Down), {});
    box->List().AllChanged();
  }
  return true;
}

// A heading stands for its folder's rows.
void SyncList::OpenMenu(const QPoint& at) {
  if (visible_.empty()) return;
  if (int last = box->Cursor(); RowAt(last).IsHeading() && box->Selection().SelectedCount() <= 1) {
    while (last + 1 < std::ssize(visible_) && !RowAt(last + 1).IsHeading()) ++last;
    box->Selection().Set(0, box->List().Count() - 1, false);
    box->Selection().Set(box->Cursor(), last, true);
    box->List().AllChanged();
  }
  OnMenu(at);
}

void SyncList::LoadColumns() {
  box->List().SetRowHeight(fontMetrics().height() + 3);
  const std::string saved = MainSettings().Get(GetResolutionKey(), kEdgesKey);
  const std::vector<std::string_view> numbers = Split(saved, ',');
  ShowColumns();
  for (std::size_t i = 0; i < std::min(numbers.size(), edges_.size()); ++i)
    if (const std::optional<int> edge = ParseInteger(numbers[i])) {
      edges_[i] = *edge;
      ownEdges_ = true;
    }
  ShowColumns();
}

void SyncList::SaveColumns() const {
  std::string text;
  for (const int edge : edges_) text += (text.empty() ? "" : ",") + std::to_string(edge);
  if (ownEdges_) (void)MainSettings().Set(GetResolutionKey(), kEdgesKey, text);
}

void SyncList::resizeEvent(QResizeEvent*) {
  ShowColumns();
}

// Until the user drags one, they come from the font, and the names share the rest. Where that is too little,
// the time of day gives way.
void SyncList::ShowColumns() {
  std::vector<int> widths(edges_.size());
  if (ownEdges_) {
    std::adjacent_difference(edges_.begin(), edges_.end(), widths.begin());
  } else {
    const int size = fontMetrics().horizontalAdvance("0,000,000,000  "),
              symbol = fontMetrics().horizontalAdvance("<=>") + 14, room = (width() - symbol) / 2 - size;
    const auto dateWidth = [this](bool dateOnly) {
      return fontMetrics().horizontalAdvance(DateText(PackDosTime({2088, 12, 28, 20, 48, 48}), dateOnly)) + 8;
    };
    const int date = dateWidth(room - dateWidth(false) < size);
    widths = {std::max(0, room - date), size, date, symbol, date, size};
    std::partial_sum(widths.begin(), widths.end(), edges_.begin());
  }
  widths.push_back(std::max(0, width() - edges_.back()));
  header_->SetWidths(widths);
  box->viewport()->update();
}

void SyncList::Paint(QPainter& painter, int line, const QRect& place, RowLook look) const {
  const SyncRow& row = RowAt(line);
  if (look.selected)
    painter.fillRect(place, SelectionColor(palette()));
  else
    box->PaintRowBackground(painter, place, look);
  const QColor text = look.selected ? QColor(Qt::white) : palette().color(QPalette::Text);
  if (row.IsHeading()) {
    if (!look.selected) painter.fillRect(place.adjusted(1, 1, -1, -1), palette().button());
    PaintFrame(painter, place, look.cursor && look.focused ? palette().text() : palette().mid());
    painter.setPen(look.selected ? text : palette().color(QPalette::ButtonText));
    painter.drawText(place.adjusted(3, 0, 0, 0), Qt::AlignVCenter | Qt::TextSingleLine,
                     ToQt(DisplayName(row.files[kLeft].name)));
    return;
  }
  if (!look.cursor) painter.fillRect(place.x(), place.bottom(), place.width(), 1, QColor(192, 192, 192, 128));
  const SyncColors colors =
      SyncColorsOn(look.selected || palette().color(QPalette::Base).lightness() < 128, text);
  const bool equal = row.state == ContentState::Equal || row.state == ContentState::EqualAsText;
  painter.setPen(row.proposed == Direction::ToRight  ? colors.toRight
                 : row.proposed == Direction::ToLeft ? colors.toLeft
                 : equal                             ? text
                                                     : colors.unequal);
  for (const Side side : kSides)
    if (row.has[side]) PaintFile(painter, row.files[side], side, place);
  QRectF square(0, 0, place.height() - 4, place.height() - 4);
  square.moveCenter({(edges_[kLeftDate] + edges_[kSymbol]) / 2.0, QRectF(place).center().y()});
  PaintSyncSymbol(painter, SymbolOf(row), square, colors);
}

void SyncList::PaintFile(QPainter& painter, const SyncFile& file, Side side, const QRect& place) const {
  const auto draw = [&](int from, int to, const QString& text, int align) {
    painter.drawText(QRect(from, place.y(), to - from, place.height()),
                     align | Qt::AlignVCenter | Qt::TextSingleLine, text);
  };
  const QString size = file.link ? "<LNK>  " : file.size < 0 ? "?  " : ToQt(Int64ToStrSep(file.size) + "  ");
  const int sizeEnd = edges_[side == kLeft ? kLeftSize : kRightSize],
            sizeStart = sizeEnd - fontMetrics().horizontalAdvance(size);
  const int nameStart = side == kLeft ? 3 : sizeEnd + 2,
            nameEnd = side == kLeft ? sizeStart - 4 : place.right();
  const QString name = ToQt(DisplayName(NameOf(file.name)));
  draw(nameStart, nameEnd, fontMetrics().elidedText(name, Qt::ElideMiddle, nameEnd - nameStart),
       Qt::AlignLeft);
  draw(sizeStart, sizeEnd + 1, size, Qt::AlignLeft);
  const Edge date = side == kLeft ? kLeftDate : kRightDate;
  const int dateStart = edges_[date - 1] + 2;
  const QString whole = DateText(file.time, file.dateOnly);
  const bool fits = fontMetrics().horizontalAdvance(whole) <= edges_[date] - dateStart;
  draw(dateStart, edges_[date], fits ? whole : DateText(file.time, true), Qt::AlignLeft);
}

}  // namespace tools
