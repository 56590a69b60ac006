// The subsystem that works on entries of local panels: copy, move, link, delete, new folders, attributes,
// comments, occupied space.
#pragma once

#include "commands/subsystem.h"

class QWidget;

Subsystem FileOperations(QWidget& window);
