// The system's dialogs for choosing a file. Paths are program paths.
#pragma once

#include <QStringList>
#include <string>
#include <string_view>

class QLineEdit;
class QWidget;

// Starts in the folder of `path`, else in the current one. False when the user gave up. `mask` is offered as
// the only filter; one that begins with "!" is followed by "all files".
enum class NewName { Refused, Allowed };
bool ShowOpenDialog(QWidget* owner, std::string& path, std::string_view mask, std::string_view title = {},
                    NewName newName = NewName::Refused);
// Starts at `path`; asks before an existing file is taken. The mask's extension is added to a name without
// one.
bool ShowSaveDialog(QWidget* owner, std::string& path, std::string_view mask);
// Starts in the folder of what the line holds, which becomes the current one, and writes the choice into it.
bool BrowseFileIntoEdit(QLineEdit& line, std::string_view mask);

QStringList DialogFilters(std::string_view mask);
