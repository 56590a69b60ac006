// What the delete command asks, and whether entries go into the trash.
#pragma once

#include <cstdint>
#include <string>
#include <vector>

#include "fileops/job/operation.h"
#include "fileops/job/panel_entries.h"
#include "panels/model/file_item.h"

std::string DeleteQuestion(const std::vector<FileData>& entries, bool restorable);
// "They cannot be restored.", for the end of such a question.
std::string NotRestorableLine(std::size_t count);
bool UsesTrash(bool withShift);  // Shift turns the user's setting round
// False when the delete command erases some of these entries for good: the user has said so, or their volume
// has no trash. For workers: a dead network volume blocks it.
bool GoToTrash(const PanelEntries& taken, bool withShift);
// Removable and network volumes have no trash. The folder tells: a link may lead to another volume.
bool LiesBesideTrash(Operation& operation, const HeldPath& path);
std::uint32_t DeleteFlags();  // overwrite:: for protected files that are deleted without a question
