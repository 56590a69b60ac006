// Fills and reads edit lines that may hold names or paths, in the program's own spelling: use these in place
// of setText and text, and never pass a DisplayName. The rule stands in foundation/controls/line_spelling.h.
#pragma once

#include <string>
#include <string_view>

class QComboBox;
class QLineEdit;

void SetLineText(QLineEdit& line, std::string_view text);
std::string LineText(const QLineEdit& line);

// The same for boxes that can be edited, and for the items of their lists.
void SetLineText(QComboBox& box, std::string_view text);
std::string LineText(const QComboBox& box);
void AddLineItem(QComboBox& box, std::string_view text);
std::string LineItem(const QComboBox& box, int index);  // "" when there is none
