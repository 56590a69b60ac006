// The help page: one HTML file beside the program, where a topic number is an anchor.
#pragma once

class QWidget;

constexpr int kKeyboardHelp = 420;
void ShowHelp(int topic, QWidget* over);  // topic 0: from the beginning
