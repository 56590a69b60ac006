// Controls of the connection dialogs, with the numbers under which Translate finds their texts.
#pragma once

#include <QLabel>

#include "foundation/ui/dialog.h"
#include "foundation/ui/translate.h"

namespace remote {

// The session and firewall dialogs count from one base, and share some texts.
constexpr int kConnectionForms = 6010;
constexpr int kUserTag = 5, kPasswordTag = 6, kInsecureTag = 7, kUseFirewallTag = 12;

template <class Control>
Control* Tagged(int tag, Control* control) {
  SetTag(control, tag);
  return control;
}

inline QLabel* TaggedLabel(int tag, std::string_view text, QWidget* buddy = nullptr) {
  return Tagged(tag, MakeLabel(text, buddy));
}

}  // namespace remote
