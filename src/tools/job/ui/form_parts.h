// Small helpers for the forms of the tools.
#pragma once

#include <initializer_list>

#include "foundation/ui/controls/wrapping_row.h"
#include "foundation/ui/named_controls.h"

namespace tools {

// The controls side by side. A null pointer stands for a stretch that takes the free room.
inline QHBoxLayout* RowOf(std::initializer_list<QWidget*> controls) {
  auto* row = new WrappingRow;
  for (QWidget* control : controls) {
    if (control)
      row->addWidget(control);
    else
      row->addStretch(1);
  }
  return row;
}

inline void EnableAll(std::initializer_list<QWidget*> controls, bool on) {
  for (QWidget* control : controls) control->setEnabled(on);
}

}  // namespace tools
