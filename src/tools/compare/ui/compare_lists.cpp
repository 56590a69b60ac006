#include "tools/compare/ui/compare_lists.h"

#include <QApplication>
#include <QClipboard>
#include <QKeyEvent>
#include <QMenu>
#include <QPainter>
#include <utility>

#include "foundation/settings.h"
#include "foundation/text/number_text.h"
#include "foundation/text_ids.h"
#include "foundation/texts.h"
#include "foundation/ui/keys.h"
#include "foundation/ui/qt_text.h"
#include "panels/drawing/panel_colors.h"
#include "platform/unicode.h"

namespace tools {

namespace {

constexpr std::size_t kLongestMarkedLine = 4096, kMostKeptRanges = 1000, kMostKeptBlocks = 8;
constexpr int kBinaryColumns = 36, kMarkHeight = 2, kMargin = 2;

QString Shown(std::u32string characters) {
  for (char32_t& c : characters) {
    if ((c < ' ' && c != '\t') || (c >= 0x7F && c < 0xA0) || c == 0x2028 || c == 0x2029) c = ' ';
    if (QChar::isSurrogate(c)) c = QChar::ReplacementCharacter;
  }
  return QString::fromStdU32String(characters);
}

// Where a character stands in the text of the toolkit.
int UnitsBefore(const std::u32string& characters, std::size_t position) {
  const auto end = characters.begin() + std::min(position, characters.size());
  return static_cast<int>(end - characters.begin() +
                          std::count_if(characters.begin(), end, QChar::requiresSurrogates));
}

bool IsDark() {
  return QApplication::palette().color(QPalette::Base).lightness() < 128;
}

struct {
  QColor text, textSelected, binary, binarySelected;
} colors;

}  // namespace

// Pure red cannot be read on a dark ground, so there the colour that nobody has set is lighter.
void ReadCompareColors() {
  const auto read = [](const char* key, const QColor& fallback) {
    const int value = ReadColor(MainSettings(), key);
    return value < 0 ? fallback : QColor(value & 255, value >> 8 & 255, value >> 16 & 255);
  };
  const QColor red = IsDark() ? QColor(255, 110, 110) : QColor(255, 0, 0);
  const QColor onHighlight(255, 225, 120);
  colors = {read("CompareText", red), read("CompareTextSel", read("CompareText", onHighlight)),
            read("CompareBinary", red), read("CompareBinarySel", read("CompareBinary", onHighlight))};
}

CompareLists::CompareLists() {
  for (const Side side : kSides) {
    ListControl* list = lists_[side] = new ListControl(nullptr, SelectMode::Toggle);
    list->setObjectName(side == kLeft ? "LeftList" : "RightList");
    list->PaintRow = [=, this](QPainter& painter, int row, const QRect& place, RowLook look) {
      PaintRow(painter, side, row, place, look);
    };
    list->OnKey = [=, this](QKeyEvent& event) { return Key(side, event); };
    list->OnPress = [=, this](QMouseEvent& event) { return Press(side, event); };
    list->OnMove = [=, this](QMouseEvent& event) { Drag(side, event); };
  }
  lists_[kLeft]->List().Link(&lists_[kRight]->List());
  for (const Side side : kSides) lists_[side]->OnScroll = [=, this] { Follow(side); };
  ReadCompareColors();
}

void CompareLists::Show(std::shared_ptr<const Comparison> comparison) {
  text_ = std::dynamic_pointer_cast<const TextComparison>(comparison);
  binary_ = std::dynamic_pointer_cast<const BinaryComparison>(comparison);
  reader_.Cancel();
  blocks_.clear();
  ranges_.clear();
  marks_ = {};
  const int rows = comparison ? comparison->Rows() : 0;
  numberWidth_ =
      binary_ ? DigitsFor(std::uint64_t{BinaryComparison::kRowBytes} * rows, 16) : DigitsFor(rows, 10);
  for (ListControl* list : lists_) list->SetCount(rows);
  Measure();
}

void CompareLists::ShowRow(int row, int top) {
  for (ListControl* list : lists_) list->List().SetCursor(row);
  lists_[kLeft]->List().SetTop(std::max(top, 0));
  ShowInWidth(row);
}

// Scrolls long lines to what was found in them, or to their first difference.
void CompareLists::ShowInWidth(int row) {
  for (const Side side : kSides) {
    const int number =
        text_ && row >= 0 && row < text_->Rows() ? text_->LineInRow(side, row) : TextComparison::kGap;
    if (number == TextComparison::kGap) continue;
    const ComparedLine line = text_->Line(side, number);
    const std::uint64_t start = text_->RowToOffset(side, row);
    const std::optional<TextHit>& mark = marks_[side];
    std::size_t column = 0;
    if (mark && mark->at >= start && mark->at < start + line.bytes.size()) {
      column = line.Characters(text_->Rules(), std::min<std::uint64_t>(mark->at - start, kLongestShownLine))
                   .size();
    } else if (text_->Differs(row)) {
      const auto& ranges = RangesOf(side, row, line.Characters(text_->Rules(), kLongestShownLine));
      if (ranges.empty()) continue;
      column = ranges[0].begin;
    }
    ListState& list = lists_[side]->List();
    const int x = qCeil((numberWidth_ + 1 + column) * characterWidth_),
              end = list.Offset() + list.Width() * 3 / 4;
    if (x < list.Offset() || x > end) list.SetOffset(std::max(x - list.Width() / 2, 0));
    return;  // the other list follows
  }
}

void CompareLists::SetFont(const QFont& font) {
  characterWidth_ = QFontMetricsF(font).horizontalAdvance('5');
  for (ListControl* list : lists_) {
    list->setFont(font);
    list->List().SetRowHeight(list->fontMetrics().height());
  }
  Measure();
}

void CompareLists::SetMarks(const BySide<std::optional<TextHit>>& marks) {
  marks_ = marks;
  for (ListControl* list : lists_) list->List().AllChanged();
}

void CompareLists::Measure() {
  const std::size_t columns = numberWidth_ + (text_ ? text_->WidestLine() + 2 : binary_ ? kBinaryColumns : 0);
  for (ListControl* list : lists_) {
    list->List().SetContentWidth(qCeil(columns * characterWidth_) + kMargin);
    list->viewport()->update();
  }
}

void CompareLists::Follow(Side side) {
  if (std::exchange(following_, true)) return;
  const ListState& leader = lists_[side]->List();
  ListState& other = lists_[Other(side)]->List();
  // A wider list ends earlier; it must not pull the other one back.
  if (leader.Offset() < leader.LastOffset() || leader.Offset() > other.Offset())
    other.SetOffset(leader.Offset());
  following_ = false;
}

void CompareLists::PaintRow(QPainter& painter, Side side, int row, const QRect& place, RowLook look) {
  look.focused |= look.cursor;  // both lists show where the current difference is
  lists_[side]->PaintRowBackground(painter, place, look);
  const QRect inside = place.adjusted(kMargin, 0, 0, 0);
  if (text_) PaintLine(painter, side, row, inside, look.selected ? colors.textSelected : colors.text);
  if (binary_) PaintBytes(painter, side, row, inside, look.selected ? colors.binarySelected : colors.binary);
}

const std::vector<CharacterRange>& CompareLists::RangesOf(Side side, int row,
                                                          const std::u32string& characters) {
  if (ranges_.size() > kMostKeptRanges) ranges_.clear();
  const auto [found, isNew] = ranges_.try_emplace({row, side});
  if (!isNew) return found->second;
  const int other = text_->LineInRow(Other(side), row);
  if (other == TextComparison::kGap ||
      text_->Line(side, text_->LineInRow(side, row)).bytes.size() > kLongestMarkedLine)
    return found->second = {{0, characters.size()}};
  const TextRules& rules = text_->Rules();
  return found->second =
             MarkedRanges(characters, text_->Line(Other(side), other).Characters(rules, kLongestShownLine),
                          rules.ignoreCase);
}

void CompareLists::PaintLine(QPainter& painter, Side side, int row, const QRect& place,
                             const QColor& differing) {
  const int number = text_->LineInRow(side, row);
  if (number == TextComparison::kGap) return;
  const TextRules& rules = text_->Rules();
  const ComparedLine line = text_->Line(side, number);
  const std::u32string characters = line.Characters(rules, kLongestShownLine);
  const bool differs = text_->Differs(row);

  QList<QTextLayout::FormatRange> formats;
  QTextCharFormat marked;
  marked.setForeground(differing);
  if (differs)
    for (const CharacterRange& range : RangesOf(side, row, characters)) {
      const int begin = UnitsBefore(characters, range.begin);
      formats.append({begin, UnitsBefore(characters, range.end) - begin, marked});
    }
  QTextOption option(Qt::AlignLeft | Qt::AlignAbsolute);
  option.setTextDirection(Qt::LeftToRight);
  option.setWrapMode(QTextOption::NoWrap);
  option.setTabStopDistance(rules.tabWidth * characterWidth_);
  QTextLayout layout(Shown(characters), painter.font());
  layout.setTextOption(option);
  layout.beginLayout();
  const QTextLine laidOut = layout.createLine();
  layout.endLayout();
  const qreal left = place.left() + (numberWidth_ + 1) * characterWidth_,
              baseline = place.top() + painter.fontMetrics().ascent();
  layout.draw(&painter, {left, baseline - laidOut.ascent()}, formats);

  if (differs) painter.setPen(differing);
  painter.drawText(QPointF(place.left(), baseline),
                   QString::number(number + 1).rightJustified(numberWidth_) + ':');

  const std::uint64_t start = text_->RowToOffset(side, row);
  const std::optional<TextHit>& mark = marks_[side];
  if (!mark || mark->at + mark->length <= start || mark->at >= start + line.bytes.size()) return;
  const auto xOf = [&](std::uint64_t offset) {
    const std::size_t bytes = std::min<std::uint64_t>(std::max(offset, start) - start, kLongestShownLine);
    return left + laidOut.cursorToX(UnitsBefore(characters, line.Characters(rules, bytes).size()));
  };
  const qreal bottom = place.bottom() + 1;
  painter.fillRect(
      QRectF(QPointF(xOf(mark->at), bottom - kMarkHeight), QPointF(xOf(mark->at + mark->length), bottom))
          .normalized(),
      IsDark() ? QColor(0, 200, 0) : QColor(0, 128, 0));
}

const BinaryComparison::Block* CompareLists::BlockOf(int row) {
  const int number = row / BinaryComparison::kBlockRows;
  if (const auto found = blocks_.find(number); found != blocks_.end()) return &found->second;
  if (reader_.Running()) return nullptr;
  reader_.Start([this, number, binary = binary_](std::stop_token) {
    return [this, number, block = binary->ReadBlock(number)] {
      if (blocks_.size() >= kMostKeptBlocks)
        std::erase_if(blocks_, [&](const auto& kept) { return std::abs(kept.first - number) > 1; });
      blocks_[number] = block;
      for (ListControl* list : lists_) list->viewport()->update();
    };
  });
  return nullptr;
}

void CompareLists::PaintBytes(QPainter& painter, Side side, int row, const QRect& place,
                              const QColor& differing) {
  constexpr int kBytes = BinaryComparison::kRowBytes;
  const std::uint64_t offset = std::uint64_t{kBytes} * row;
  const QColor normal = painter.pen().color();
  const int hexColumn = numberWidth_ + 2, barColumn = hexColumn + 3 * kBytes, textColumn = barColumn + 2;
  const auto xOf = [&](int column) { return place.left() + column * characterWidth_; };
  const auto draw = [&](int column, std::string_view text, const QColor& color) {
    painter.setPen(color);
    painter.drawText(QPointF(xOf(column), place.top() + painter.fontMetrics().ascent()), ToQt(text));
  };
  draw(0, IntToHex(offset, numberWidth_) + ":", normal);
  const BinaryComparison::Block* block = BlockOf(row);
  if (!block) return;
  if (block->readError) return draw(hexColumn, LoadLangString(text::kReadError), differing);
  draw(barColumn, "|", normal);

  const std::string_view bytes = block->Row(side, row), other = block->Row(Other(side), row);
  for (int i = 0; i < std::ssize(bytes); ++i) {
    const unsigned char byte = bytes[i];
    const QColor& color = i < std::ssize(other) && bytes[i] == other[i] ? normal : differing;
    draw(hexColumn + 3 * i, IntToHex(byte, 2), color);
    if (const std::string shown = TextFromFile(bytes.substr(i, 1)); ToQt(shown).front().isPrint())
      draw(textColumn + i, shown, color);
    if (const auto& mark = marks_[side];
        mark && offset + i >= mark->at && offset + i < mark->at + mark->length)
      painter.fillRect(
          QRectF(xOf(textColumn + i), place.bottom() + 1 - kMarkHeight, characterWidth_, kMarkHeight),
          IsDark() ? QColor(110, 150, 255) : QColor(0, 0, 255));
  }
}

bool CompareLists::Key(Side side, QKeyEvent& event) {
  constexpr int kColumnsPerStep = 30;
  ListControl& list = *lists_[side];
  ListState& rows = list.List();
  const Modifiers held = HeldKeys(event.modifiers());
  const int key = event.key(), row = list.Cursor();
  if (key == Qt::Key_Menu || (key == Qt::Key_F10 && held.shift)) {
    ShowMenu(side, list.viewport()->mapToGlobal(
                       QPoint(0, std::clamp((row + 1 - rows.Top()) * rows.RowHeight(), 0, rows.Height()))));
  } else if (held.ctrl && (key == Qt::Key_C || key == Qt::Key_Insert)) {
    CopySelection(side);
  } else if (key == Qt::Key_Insert && rows.Count() > 0) {
    list.Selection().Set(row, row, !list.Selection().Has(row));
    rows.RowsChanged(row, row);
    rows.SetCursor(rows.Target(ListMove::Down));
  } else if (held.alt && (key == Qt::Key_Left || key == Qt::Key_Right)) {
    rows.SetOffset(rows.Offset() +
                   qRound(kColumnsPerStep * characterWidth_) * (key == Qt::Key_Left ? -1 : 1));
  } else {
    return false;
  }
  return true;
}

bool CompareLists::Press(Side side, QMouseEvent& event) {
  if (event.button() == Qt::RightButton) ShowMenu(side, event.globalPosition().toPoint());
  ListControl& list = *lists_[side];
  const int row = list.List().RowAt(event.pos().x(), event.pos().y());
  if (event.button() != Qt::LeftButton || row < 0) return true;
  const Modifiers held = HeldKeys(event.modifiers());
  if (!held.ctrl && list.Selection().SelectedCount() > 0)
    list.Selection().Set(0, list.List().Count() - 1, false);
  selecting_ = held.shift || !list.Selection().Has(row);
  list.Selection().Set(held.shift ? list.Cursor() : row, row, selecting_);
  list.List().SetCursorPartly(row);
  list.List().AllChanged();
  return true;
}

void CompareLists::Drag(Side side, QMouseEvent& event) {
  ListControl& list = *lists_[side];
  ListState& rows = list.List();
  if (!(event.buttons() & Qt::LeftButton) || rows.Count() == 0) return;
  const int y = event.pos().y();
  const int row =
      std::clamp(y < 0 ? rows.Top() - 1 : rows.Top() + std::min(y / rows.RowHeight(), rows.RowsPerColumn()),
                 0, rows.Count() - 1);
  list.Selection().Set(list.Cursor(), row, selecting_);
  rows.SetCursor(row);
  rows.AllChanged();
}

void CompareLists::ShowMenu(Side side, const QPoint& at) {
  if (!text_) return;
  auto* menu = new QMenu(lists_[side]);
  menu->setAttribute(Qt::WA_DeleteOnClose);
  menu->setFont(lists_[side]->window()->font());
  const std::string translated = GetLanguageString(text::kCopyAsText);
  menu->addAction(translated.empty() ? "Copy selection to clipboard" : ToQt(translated),
                  [=, this] { CopySelection(side); });
  menu->popup(at);
}

void CompareLists::CopySelection(Side side) const {
  if (!text_ || lists_[side]->Selection().SelectedCount() == 0) return;
  QString text;
  for (int row = 0; row < text_->Rows(); ++row) {
    if (!lists_[side]->Selection().Has(row)) continue;
    if (const int line = text_->LineInRow(side, row); line != TextComparison::kGap)
      text += QString::fromStdU32String(text_->Line(side, line).Characters(text_->Rules()));
    text += "\r\n";
  }
  QGuiApplication::clipboard()->setText(text);
}

}  // namespace tools
