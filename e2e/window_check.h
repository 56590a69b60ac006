// What a machine can see of a window's look. The driver asks it of every window that a run comes by.
#pragma once

#include <string>
#include <vector>

class QWidget;

// A test whose language file begins every text with this finds the texts that have no number there.
constexpr char kMarkOfTranslation[] = "\u2060";  // has no width

// In words, of the page that is shown: an underlined letter used twice, a text that is cut off or stays
// English, a control that Tab does not reach, a window without a title or too large for a small screen.
std::vector<std::string> FlawsOf(QWidget& window);
