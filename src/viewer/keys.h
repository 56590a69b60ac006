// What the user can ask of a viewer, and by which keys. The menu only shows them.
#pragma once

#include <optional>

#include "foundation/work/messages.h"

namespace viewer {

enum class Action {
  // Carried out by the view
  LineUp,
  LineDown,
  PageUp,
  PageDown,
  Top,
  Bottom,
  Left,
  Right,
  // By the pane
  Open,
  SaveAs,
  NextFile,
  PreviousFile,
  Reload,
  Print,
  PrintSetup,
  Copy,
  SelectAll,
  Find,
  FindBackwards,
  FindNext,
  FindNextReversed,
  GoToPercent,
  Text,
  Binary,
  Hex,
  Picture,
  Html,
  Unicode,
  Utf8,
  Ansi,
  Ascii,
  Variable,
  Wrap,
  Fit,
  Configure,
  Help,
  // By the window or the quick view that holds the pane
  Close,
  SavePosition,
  FullScreen,
  PanelUp,
  PanelDown,
};

// `key` is a virtual-key code, `typed` the character that it gives.
std::optional<Action> ActionOfKey(int key, char32_t typed, Modifiers held, bool quickView);
// The keys that the window of a plug-in or a player leaves to the viewer.
bool IsViewerKey(int key, Modifiers held);

}  // namespace viewer
