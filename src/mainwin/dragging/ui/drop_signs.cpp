#include "mainwin/dragging/ui/drop_signs.h"

#include <QCursor>
#include <QMenu>

#include "foundation/text_ids.h"
#include "foundation/texts.h"
#include "foundation/ui/qt_text.h"

void DropMark::Show(const DropSpot& spot, const std::optional<DropAction>& action) {
  const int row = action && action->intoEntry ? spot.row : -1;
  if (row == row_ && spot.side == side_ && list_ == Panel(side_).listNumber) return;
  Clear();
  if (row < 0) return;
  side_ = spot.side;
  row_ = row;
  list_ = Panel(side_).listNumber;
  entry_ = spot.entry;
  Panel(side_).SetMark(row_, mark::kDropTarget, true);
}

void DropMark::Clear() {
  PanelState& panel = Panel(side_);
  if (panel.listNumber == list_ && panel.IsValidPanelItem(row_))
    panel.SetMark(row_, mark::kDropTarget, false);
  row_ = -1;
}

bool DropMark::Outdated(const DropSpot& now) const {
  return row_ >= 0 && Panel(side_).listNumber != list_ && now.entry != entry_;
}

std::optional<OperationKind> ShowDropMenu(QWidget* window, bool mayMove) {
  QMenu menu(window);
  std::optional<OperationKind> chosen;
  const auto add = [&](int text, std::optional<OperationKind> operation) {
    return menu.addAction(ToQt(LoadLangString(text)), [&chosen, operation] { chosen = operation; });
  };
  add(text::kMenuCopy, OperationKind::Copy);
  add(text::kMenuMove, OperationKind::Move)->setEnabled(mayMove);
  add(text::kMenuCreateShortcut, OperationKind::Link);
  menu.addSeparator();
  add(text::kCancel, std::nullopt);
  menu.exec(QCursor::pos());
  return chosen;
}
