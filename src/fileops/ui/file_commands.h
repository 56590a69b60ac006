// The commands that work on entries of local panels: copy, move, link, delete, new folders, attributes,
// occupied space.
#pragma once

class QWidget;

void SetFileCommands(QWidget& window);  // once, at start
