// The two lists of a compare window: they scroll as one, paint the rows of a comparison and copy from it.
#pragma once

#include <QTextLayout>
#include <map>

#include "foundation/ui/background_job.h"
#include "foundation/ui/controls/list_control.h"
#include "tools/compare/binary_comparison.h"
#include "tools/compare/search_both.h"
#include "tools/compare/text_comparison.h"

namespace tools {

void ReadCompareColors();  // for all compare windows, from their next painting on

class CompareLists {
 public:
  CompareLists();  // the window gives the lists their places, and owns them

  ListControl* List(Side side) const { return lists_[side]; }
  int Top() const { return lists_[kLeft]->List().Top(); }
  int Below() const { return Top() + lists_[kLeft]->List().RowsPerColumn(); }  // the first row below the view

  void Show(std::shared_ptr<const Comparison> comparison);  // null: nothing
  void ShowRow(int row, int top);
  void SetFont(const QFont& font);
  void SetMarks(const BySide<std::optional<TextHit>>& marks);

 private:
  void ShowInWidth(int row);
  void Measure();
  void Follow(Side side);
  void PaintRow(QPainter& painter, Side side, int row, const QRect& place, RowLook look);
  void PaintLine(QPainter& painter, Side side, int row, const QRect& place, const QColor& differing);
  void PaintBytes(QPainter& painter, Side side, int row, const QRect& place, const QColor& differing);
  const std::vector<CharacterRange>& RangesOf(Side side, int row, const std::u32string& characters);
  const BinaryComparison::Block* BlockOf(int row);  // null: it is being read

  bool Key(Side side, QKeyEvent& event);
  bool Press(Side side, QMouseEvent& event);
  void Drag(Side side, QMouseEvent& event);
  void ShowMenu(Side side, const QPoint& at);
  void CopySelection(Side side) const;

  BySide<ListControl*> lists_;
  std::shared_ptr<const TextComparison> text_;  // at most one of these two
  std::shared_ptr<const BinaryComparison> binary_;
  BySide<std::optional<TextHit>> marks_;
  std::map<std::pair<int, Side>, std::vector<CharacterRange>> ranges_;  // of the rows that were painted last
  std::map<int, BinaryComparison::Block> blocks_;
  BackgroundJob reader_;
  qreal characterWidth_ = 8;
  int numberWidth_ = 0;
  bool selecting_ = true, following_ = false;
};

}  // namespace tools
