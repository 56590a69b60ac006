#include "tools/rename/ui/rename_list.h"

#include <QApplication>
#include <QBoxLayout>
#include <QKeyEvent>
#include <QPainter>
#include <QScrollBar>
#include <algorithm>
#include <numeric>

#include "foundation/settings.h"
#include "foundation/text/number_text.h"
#include "foundation/text/path_text.h"
#include "foundation/text/short_text.h"
#include "foundation/text/shown_time.h"
#include "foundation/text_ids.h"
#include "foundation/texts.h"
#include "foundation/ui/qt_rect.h"
#include "foundation/ui/qt_text.h"
#include "platform/paths.h"
#include "platform/unicode.h"

namespace tools {

namespace {

constexpr int kMargin = 4, kTipRest = 500, kTipLook = 50;

// By column; the others cannot be sorted by.
constexpr SortType kSortTypes[] = {kSortName, kSortExtension, kSortSource, kSortSize, kSortDate, kSortSource};

QString DateText(DosTime time) {
  return ToQt(FormatDosDate(time, true) + " " + ShownTime(time, true));
}

}  // namespace

RenameList::RenameList(std::vector<RenameRow> rows, ListOrder order) : order_(order) {
  header_->setObjectName("HeaderClick1");
  list_->setObjectName("ResultBox");
  auto* column = new QVBoxLayout(this);
  column->setContentsMargins({});
  column->setSpacing(0);
  column->addWidget(header_);
  column->addWidget(list_, 1);

  const std::string text = LoadLangString(text::kRenameColumns);
  std::vector<std::string> captions;
  for (const std::string_view caption : Split(text, ';')) captions.emplace_back(caption);
  captions.resize(kColumns);
  header_->SetSections(captions);
  header_->SetAlignment(kSize, Qt::AlignRight);
  header_->OnSectionClick = [this](int section) { SortBy(section); };
  header_->OnSizing = [this](int) { list_->viewport()->update(); };
  header_->OnSized = [this] { SetWidths(header_->Widths()); };
  SetUsualWidths();
  list_->PaintRow = [this](QPainter& painter, int row, const QRect& place, RowLook look) {
    PaintRow(painter, row, place, look);
  };
  list_->OnKey = [this](QKeyEvent& event) { return Key(event); };
  list_->OnPress = [this](QMouseEvent& event) {
    tip_->hide();
    dragging_ =
        event.button() == Qt::LeftButton && list_->List().RowAt(event.pos().x(), event.pos().y()) >= 0;
    return false;
  };
  list_->OnMove = [this](QMouseEvent& event) { MouseMoved(event); };
  tipTimer_.setSingleShot(true);
  connect(&tipTimer_, &QTimer::timeout, this, [this] { ShowTip(); });
  SetRows(std::move(rows));
  ShowOrder();
}

void RenameList::SetUsualWidths() {
  const int letter = fontMetrics().averageCharWidth();
  const int date = fontMetrics().horizontalAdvance(DateText(PackDosTime({2000, 12, 28, 20, 38, 58})));
  SetWidths({26 * letter, 7 * letter, 34 * letter, 18 * letter, date + 4 * kMargin});
}

void RenameList::changeEvent(QEvent* event) {
  if (event->type() == QEvent::FontChange) SetUsualWidths();
}

void RenameList::SetRows(std::vector<RenameRow> rows) {
  rows_ = std::move(rows);
  list_->SetCount(static_cast<int>(rows_.size()));
  list_->viewport()->update();
}

void RenameList::SetRule(RenameRule rule) {
  rule_ = std::move(rule);
  list_->viewport()->update();
}

std::optional<std::string> RenameList::Sample(bool extension) const {
  if (rows_.empty()) return std::nullopt;
  const auto length = [](const RenameRow& row) { return CharacterCount(NameOf(row.entry.Name)); };
  const int chosen = list_->ChosenRow();
  const RenameRow& row = chosen >= 0 ? rows_[chosen]
                         : extension ? rows_[0]
                                     : *std::ranges::max_element(rows_, {}, length);
  const std::string name = DisplayName(NameOf(row.entry.Name));
  const std::size_t dot = std::min(name.rfind('.'), name.size());
  return extension ? name.substr(std::min(dot + 1, name.size())) : name.substr(0, dot);
}

std::string RenameList::Tabs() const {
  std::string tabs;
  for (int column = 0, edge = 0; column < kLocation; ++column)
    tabs += (column ? "," : "") + std::to_string(edge += widths_[column]);
  return tabs;
}

void RenameList::SetTabs(std::string_view tabs) {
  constexpr int kNarrowest = 10, kFarthest = 30000;
  const std::vector<std::string_view> edges = Split(tabs, ',');
  std::vector<int> widths = widths_;
  for (int column = 0, left = 0; column < kLocation && column < std::ssize(edges); left += widths[column++])
    if (const auto edge = ParseInteger(edges[column]))
      widths[column] = std::max(std::clamp(*edge, 0, kFarthest) - left, kNarrowest);
  widths[kDate] = std::max(widths[kDate], widths_[kDate]);  // the font may have been smaller
  SetWidths(widths);
}

void RenameList::SetWidths(std::vector<int> widths) {
  widths_ = std::move(widths);
  widths_.resize(kLocation);
  ShowWidths();
}

// In a narrow window the names give way, so that sizes and dates can be read.
void RenameList::ShowWidths() {
  std::vector<int> widths = widths_;
  const int all = std::reduce(widths.begin(), widths.end()),
            names = std::reduce(widths.begin(), widths.begin() + kSize),
            room = width() - 2 * list_->frameWidth() - list_->verticalScrollBar()->sizeHint().width(),
            over = std::min(all - room, names);
  for (int column = 0; over > 0 && column < kSize; ++column)
    widths[column] = widths[column] * (names - over) / names;
  widths.push_back(std::max(width() - all, 0));
  header_->SetWidths(std::move(widths));
  list_->viewport()->update();
}

void RenameList::resizeEvent(QResizeEvent*) {
  ShowWidths();
}

// The old name reaches over the column of its extension.
QRect RenameList::Cell(Column column, const QRect& row) const {
  const std::vector<int>& widths = header_->Widths();
  const int left = std::reduce(widths.begin(), widths.begin() + column);
  const int width = widths[column] + (column == kOldName ? widths[kExtension] : 0);
  return QRect(left + kMargin, row.top(), width - 2 * kMargin, row.height()) & row;
}

QString RenameList::Text(Column column, int row) const {
  const FileData& entry = rows_[row].entry;
  switch (column) {
    case kOldName:
      return ToQt(DisplayName(NameOf(entry.Name)));
    case kNewName: {
      const auto name = rule_.NewName(entry.Name, entry.DateTime, row);
      return ToQt(name ? DisplayName(*name) : LoadLangString(text::kErrorMark));
    }
    case kSize:
      return entry.IsDir() ? "<DIR> " : entry.Size < 0 ? "" : ToQt(Int64ToStrSep(entry.Size));
    case kDate:
      return HasDate(entry.DateTime) ? DateText(entry.DateTime) : "";
    default:
      return ToQt(DisplayName(FolderOf(entry.Name)));
  }
}

void RenameList::PaintRow(QPainter& painter, int row, const QRect& place, RowLook look) const {
  list_->PaintRowBackground(painter, place, look);
  for (const Column column : {kOldName, kNewName, kSize, kDate, kLocation}) {
    QFont font = list_->font();
    font.setBold(font.bold() || (column == kOldName && rows_[row].failed));
    painter.setFont(font);
    const QRect cell = Cell(column, place);
    painter.drawText(
        cell, Qt::AlignVCenter | Qt::TextSingleLine | (column == kSize ? Qt::AlignRight : Qt::AlignLeft),
        painter.fontMetrics().elidedText(Text(column, row), Qt::ElideMiddle, cell.width()));
  }
}

void RenameList::SortBy(int column) {
  const SortType type = kSortTypes[column];
  if (type == kSortSource) return QApplication::beep();
  order_ = {.type = type,
            .descending = order_.type == type ? !order_.descending : column >= kSize,
            .lastPartOnly = true};
  std::vector<FileData> entries;
  for (const RenameRow& row : rows_) {
    entries.push_back(row.entry);
    entries.back().Seq = std::ssize(entries) - 1;
  }
  tfilecollection sorted(order_);
  sorted.InsertAll(std::move(entries));
  std::vector<RenameRow> rows;
  for (const FileItemPtr& item : sorted) rows.push_back(std::move(rows_[item->Seq]));
  SetRows(std::move(rows));
  ShowOrder();
}

void RenameList::ShowOrder() {
  const auto found = std::ranges::find(kSortTypes, order_.type);
  const bool sorted = order_.type <= kSortDate;
  header_->SetSelected(sorted ? static_cast<int>(found - kSortTypes) : -1, !sorted             ? 0
                                                                           : order_.descending ? -1
                                                                                               : 1);
}

void RenameList::MoveRow(int to) {
  const int from = list_->Cursor();
  if (to == from || to < 0 || to >= std::ssize(rows_)) return;
  const auto row = rows_.begin();
  to < from ? std::rotate(row + to, row + from, row + from + 1)
            : std::rotate(row + from, row + from + 1, row + to + 1);
  list_->Selection().Set(to, to, true);
  list_->List().SetCursor(to);
  list_->List().AllChanged();
  order_ = {};
  ShowOrder();
}

bool RenameList::Key(QKeyEvent& event) {
  if (!(event.modifiers() & Qt::ShiftModifier) || (event.key() != Qt::Key_Up && event.key() != Qt::Key_Down))
    return false;
  MoveRow(list_->Cursor() + (event.key() == Qt::Key_Up ? -1 : 1));
  return true;
}

void RenameList::MouseMoved(QMouseEvent& event) {
  const ListState& rows = list_->List();
  const int y = event.pos().y();
  if (dragging_ && event.buttons() & Qt::LeftButton)
    MoveRow(y < 0 ? rows.Top() - 1
                  : std::min(rows.Top() + std::min(y / rows.RowHeight(), rows.RowsPerColumn()),
                             rows.Count() - 1));
  else if (CurrentSettings()->fileTipWindows && !tip_->isVisible())
    tipTimer_.start(kTipRest);
}

void RenameList::ShowTip() {
  const QPoint mouse = list_->viewport()->mapFromGlobal(QCursor::pos());
  const int row = list_->List().RowAt(mouse.x(), mouse.y());
  if (row < 0 || !isActiveWindow() || QApplication::activePopupWidget() || QApplication::mouseButtons())
    return tip_->hide();
  const QRect place = ToQt(list_->List().RowRect(row));
  const Column column = mouse.x() <= Cell(kOldName, place).right() ? kOldName : kNewName;
  const QRect cell = Cell(column, place);
  const QString text = Text(column, row);
  if (list_->fontMetrics().horizontalAdvance(text) <= cell.width()) return tip_->hide();
  const QPoint corner = list_->viewport()->mapToGlobal(cell.topLeft());
  tip_->ShowText(FromQt(text), corner.x(), corner.y());
  tipTimer_.start(kTipLook);
}

}  // namespace tools
