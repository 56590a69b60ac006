// For building forms: a control with its name, and with the Tag under which Translate finds its text.
#pragma once

#include <QLabel>

#include "foundation/ui/dialog.h"
#include "foundation/ui/translate.h"

template <class Control>
Control* Tagged(int tag, Control* control) {
  SetTag(control, tag);
  return control;
}

template <class Control>
Control* Named(Control* control, const QString& name, int tag = 0) {
  control->setObjectName(name);
  return tag ? Tagged(tag, control) : control;
}

template <class Control>
Control* MakeControl(const char* name, int tag = 0) {
  return Named(new Control, name, tag);
}

inline QLabel* TaggedLabel(int tag, QWidget* buddy = nullptr) {
  return Tagged(tag, MakeLabel("", buddy));
}
