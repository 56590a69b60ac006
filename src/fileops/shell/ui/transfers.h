// Copying, moving and deleting where no dialog asks for a target: pastes, drops from other programs, and
// everything from or to a shell folder.
#pragma once

#include <functional>
#include <string>
#include <vector>

#include "fileops/ui/copy_command.h"

namespace shell {

std::vector<FileData> EntriesAt(QWidget* window, const std::vector<std::string>& paths);
// Brings entries with full paths into the folder `command.target`. An entry that is moved into the folder
// where it lies stays untouched; one that is copied there gets a free name. `ended` is that of GivenTransfer.
void BringEntries(QWidget* window, const CopyCommand& command, std::vector<FileData> entries,
                  std::function<void(bool all)> ended = {});
// "Copy 3 file(s) to ...?", unless the user wants no questions after a drop.
bool AgreesToTransfer(QWidget* window, const CopyCommand& command, std::size_t count);

void CopyWithShellFolder(QWidget* window, CopyCommand command);  // the source, the target or both are one

// For the selected entries of a panel that shows the trash.
void RestoreFromTrash(QWidget* window, Side side);
void DeleteFromTrash(QWidget* window, Side side);
void EmptyTrash(QWidget* window, Side side);

}  // namespace shell
