// The pictures of buttons: the program's own set, and what the icon value of an entry names.
#pragma once

#include <QIcon>
#include <optional>
#include <vector>

#include "mainwin/menus/user_entries.h"

class QWidget;

int LibraryIconCount();
QIcon LibraryIcon(int index);

// At once and never blank: an icon of the own set, or else a drawing by the kind of the entry.
QIcon QuickButtonIcon(const UserEntry& entry);
bool NeedsIconFile(const UserEntry& entry);
// The real ones. Files are read in a worker; Esc leaves one that hangs, and nothing comes back.
std::optional<std::vector<QIcon>> LoadButtonIcons(QWidget* window, const UserEntries& entries);
