// Draws the pages of a list, on paper and in the preview alike. Any thread may.
#pragma once

#include <QFont>
#include <memory>

#include "tools/print/page_layout.h"

class QPainter;

namespace tools {

QFont PrintFont(const PrintSettings& settings);  // in tenths of a millimetre, and the same at any scale
ListMeasures MeasureInFont(const PrintedList& list, const QFont& font, const std::stop_token& stop);

struct Pages {
  std::shared_ptr<const PrintedList> list;
  std::shared_ptr<const ListMeasures> measures = std::make_shared<ListMeasures>();
  QFont font = {};  // that was measured
  std::string headerText = {};
  PageLayout layout = {};

  void Paint(QPainter& painter, int page) const;  // counted from 1
};

}  // namespace tools
