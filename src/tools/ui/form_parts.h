// Controls that get their texts from Translate.
#pragma once

#include <QBoxLayout>
#include <QLabel>
#include <initializer_list>

#include "foundation/ui/dialog.h"
#include "foundation/ui/translate.h"

namespace tools {

template <class Control>
Control* MakeControl(const char* name, int tag = 0) {
  auto* control = new Control;
  control->setObjectName(name);
  if (tag) SetTag(control, tag);
  return control;
}

template <class Control>
Control* Tagged(int tag, Control* control) {
  SetTag(control, tag);
  return control;
}

inline QLabel* TaggedLabel(int tag, QWidget* buddy = nullptr) {
  QLabel* label = MakeLabel("", buddy);
  SetTag(label, tag);
  return label;
}

// Side by side; a null pointer takes up the room that is left.
inline QHBoxLayout* RowOf(std::initializer_list<QWidget*> controls) {
  auto* row = new QHBoxLayout;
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
