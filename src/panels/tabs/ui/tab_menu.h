// The menu of a folder tab, with the dialogs behind it.
#pragma once

#include "panels/model/side.h"

class QPoint;
class QWidget;

void ShowTabMenu(QWidget* window, Side side, int index, const QPoint& at);
