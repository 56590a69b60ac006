// Message boxes for code in the GUI thread. Workers ask through their OperationHost.
#pragma once

#include <memory>
#include <string>
#include <string_view>
#include <vector>

#include "foundation/work/operation_host.h"

class Dialog;
class QWidget;

int Box(QWidget* window, const BoxText& box);  // a BoxAnswer
int Box(QWidget* window, std::string_view text, std::string_view caption = "Zarvane",
        BoxButtons buttons = BoxButtons::Ok, BoxIcon icon = BoxIcon::None);
// Tells the user one sentence, as Warn(OperationHost&, ...) does from a worker.
void Warn(QWidget* window, std::string_view text);
// What happened (a number of foundation/text_ids.h), also as the caption, and to what.
void TellAbout(QWidget* window, int text, std::string_view what, BoxIcon icon = BoxIcon::None);

// The dialogs themselves, for whoever shows them without waiting. They end with kCancel for Esc and the close
// box; CancelAnswer tells what that means for a box without that button.
Dialog* MakeBox(const BoxText& box);
// Up to eight buttons in up to three rows; it ends with kFirstAnswer for the first, and so on.
Dialog* MakeExtMsgBox(const Question& question);
int CancelAnswer(BoxButtons buttons);

// The captions of a question, row by row; at most eight.
using AnswerRows = std::vector<std::vector<std::string>>;
AnswerRows SplitAnswers(std::string_view list);
