// The dialog that changes the start menu and the hotlist. Nothing is written before OK; true: it was pressed.
#pragma once

class QWidget;

bool EditStartMenu(QWidget* window);
bool EditDirMenu(QWidget* window);
