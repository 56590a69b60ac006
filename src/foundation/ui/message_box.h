// Message boxes for code in the GUI thread. Workers ask through their OperationHost.
#pragma once

#include <string_view>

#include "foundation/operation_host.h"

class Dialog;
class QWidget;

int Box(QWidget* window, const BoxText& box);  // a BoxAnswer
int Box(QWidget* window, std::string_view text, std::string_view caption = "Zarvane",
        BoxButtons buttons = BoxButtons::Ok, BoxIcon icon = BoxIcon::None);
// Up to eight buttons in up to three rows: 101 for the first and so on, 2 for Esc.
int ExtMsgBox(QWidget* window, const Question& question);

// The dialogs themselves, for whoever shows them without waiting.
Dialog* MakeBox(const BoxText& box);
Dialog* MakeExtMsgBox(const Question& question);
