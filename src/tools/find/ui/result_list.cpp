#include "tools/find/ui/result_list.h"

#include <QPainter>
#include <QTimer>
#include <algorithm>

#include "foundation/text/number_text.h"
#include "foundation/text/path_text.h"
#include "foundation/text/shown_time.h"
#include "foundation/text/text_direction.h"
#include "foundation/text_ids.h"
#include "foundation/texts.h"
#include "foundation/ui/qt_text.h"
#include "platform/paths.h"

namespace tools {

namespace {

std::string TextOf(const Hit& hit, bool duplicate) {
  const std::string path = ShownPath(hit);
  if (duplicate) return DisplayName(NameOf(path)) + "  -  " + PathInOrder(DisplayName(FolderOf(path)));
  const std::string shown = PathInOrder(DisplayName(path));
  return hit.IsDir() ? '[' + shown + ']' : shown;
}

}  // namespace

ResultList::ResultList() {
  PaintRow = [this](QPainter& painter, int row, const QRect& place, RowLook look) {
    Paint(painter, row, place, look);
  };
}

void ResultList::Clear() {
  hits_.clear();
  summary_.clear();
  duplicates_ = false;
  SetCount(0);
  List().SetRowHeight(fontMetrics().height() + 2);
  List().SetContentWidth(widest_ = 0);
}

void ResultList::Append(std::vector<Hit> hits) {
  if (hits.empty()) return;
  std::ranges::move(hits, std::back_inserter(hits_));
  const int count = List().Count();
  if (count == 0)
    SetCount(static_cast<int>(hits_.size()));
  else
    InsertRows(count, static_cast<int>(hits.size()));
}

void ResultList::ShowFinal(std::vector<Hit> hits, std::string summary, bool duplicates) {
  const auto kept = Chosen() ? std::ranges::find(hits, Chosen()->Seq, &Hit::Seq) : hits.end();
  const int row = hits.empty() ? 0 : kept == hits.end() ? 1 : static_cast<int>(kept - hits.begin()) + 1;
  const int above = row == 0 ? 0 : Cursor() - List().Top();
  hits_ = std::move(hits);
  summary_ = std::move(summary);
  duplicates_ = duplicates;
  SetCount(static_cast<int>(hits_.size()) + 1);
  List().SetTop(row - above);
  Selection().Set(row, row, true);
  List().AllChanged();
}

const Hit* ResultList::HitAt(int row) const {
  if (!summary_.empty()) --row;
  return row >= 0 && row < std::ssize(hits_) ? &hits_[row] : nullptr;
}

std::string ResultList::Details() const {
  const Hit* hit = Chosen();
  if (!hit) return summary_;
  const std::string size = hit->Size < 0 ? "?" : Int64ToStrSep(hit->Size);
  const std::string date = HasDate(hit->DateTime)
                               ? FormatDosDate(hit->DateTime, true) + ' ' + ShownTime(hit->DateTime, true)
                               : "?";
  return date + ", " + size + LoadLangString(text::kBytesUnit);
}

void ResultList::Paint(QPainter& painter, int row, const QRect& place, RowLook look) {
  PaintRowBackground(painter, place, look);
  const Hit* hit = HitAt(row);
  const QString text = ToQt(hit ? TextOf(*hit, duplicates_) : summary_);
  painter.setPen(palette().color(look.selected ? QPalette::HighlightedText : QPalette::Text));
  painter.drawText(place.adjusted(3, 0, 0, 0), Qt::AlignVCenter | Qt::TextSingleLine | Qt::TextDontClip,
                   text);
  if (hit && (hit->Flags & flag::kGroupEnd)) {
    painter.setPen(QPen(painter.pen().color(), 1, Qt::DotLine));
    painter.drawLine(place.bottomLeft(), place.bottomRight());
  }
  if (const int width = fontMetrics().horizontalAdvance(text) + 8; width > widest_) {
    widest_ = width;
    QTimer::singleShot(0, this, [this] { List().SetContentWidth(widest_); });
  }
}

}  // namespace tools
