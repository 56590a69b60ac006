// A viewer plug-in that shows files of comma-separated values as a table.
#include <QApplication>
#include <QClipboard>
#include <QTableWidget>
#include <cstdio>
#include <fstream>
#include <string>

#include "viewer_plugin.h"

namespace {

constexpr int kMostRows = 2000, kMostColumns = 100, kLongestLine = 1 << 16;  // ListLoad must return soon

QTableWidget& TableOf(void* window) {
  return *static_cast<QTableWidget*>(static_cast<QWidget*>(window));
}

void Fill(QTableWidget& table, std::istream& file) {
  std::string line(kLongestLine, '\0');
  for (int row = 0; row < kMostRows && file.getline(line.data(), kLongestLine); ++row) {
    const QStringList cells = QString(line.c_str()).trimmed().split(',').mid(0, kMostColumns);
    table.setRowCount(row + 1);
    table.setColumnCount(std::max<int>(table.columnCount(), cells.size()));
    for (int column = 0; column < cells.size(); ++column)
      table.setItem(row, column, new QTableWidgetItem(cells[column]));
  }
}

}  // namespace

void ListGetDetectString(char* buffer, int length) {
  std::snprintf(buffer, length, "EXT=\"CSV\" | (FORCE & FIND(\",\"))");
}

void* ListLoad(void* parent, const char* file, int showFlags) {
  std::ifstream contents(file);
  if (contents.peek() == EOF) return nullptr;
  auto* viewer = static_cast<QWidget*>(parent);
  auto* table = new QTableWidget(viewer);
  table->setEditTriggers(QAbstractItemView::NoEditTriggers);
  table->setTabKeyNavigation(false);
  table->setWordWrap(showFlags & LIST_SHOW_WRAP);
  Fill(*table, contents);
  QObject::connect(table, &QTableWidget::currentCellChanged, table, [table, viewer](int row) {
    QMetaObject::invokeMethod(viewer, LIST_NOTIFY_METHOD, Q_ARG(int, LIST_NOTIFY_PERCENT),
                              Q_ARG(int, 100 * (row + 1) / std::max(table->rowCount(), 1)));
  });
  return static_cast<QWidget*>(table);
}

int ListSendCommand(void* window, int command, int parameter) {
  QTableWidget& table = TableOf(window);
  QStringList cells;
  switch (command) {
    case LIST_COPY:
      for (const QTableWidgetItem* item : table.selectedItems()) cells << item->text();
      QApplication::clipboard()->setText(cells.join('\t'));
      return LIST_OK;
    case LIST_NEW_FLAGS:
      table.setWordWrap(parameter & LIST_SHOW_WRAP);
      return LIST_OK;
    case LIST_SELECT_ALL:
      table.selectAll();
      return LIST_OK;
    case LIST_GO_TO_PERCENT:
      table.setCurrentCell((table.rowCount() - 1) * parameter / 100, 0);
      return LIST_OK;
  }
  return LIST_FAILED;
}

int ListSearchText(void* window, const char* text, int searchFlags) {
  QTableWidget& table = TableOf(window);
  const int columns = table.columnCount(), count = table.rowCount() * columns;
  const int step = searchFlags & LIST_FIND_BACKWARDS ? -1 : 1;
  const auto cases = searchFlags & LIST_FIND_CASE ? Qt::CaseSensitive : Qt::CaseInsensitive;
  int at = table.currentRow() * columns + table.currentColumn() + step;
  if (searchFlags & LIST_FIND_FIRST || !table.currentItem()) at = step > 0 ? 0 : count - 1;
  for (; at >= 0 && at < count; at += step) {
    QTableWidgetItem* item = table.item(at / columns, at % columns);
    if (!item || !item->text().contains(text, cases)) continue;
    table.setCurrentItem(item);
    return LIST_OK;
  }
  return LIST_FAILED;
}
