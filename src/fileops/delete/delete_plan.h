// What the delete command asks, and what goes into the trash.
#pragma once

#include <cstdint>
#include <string>
#include <vector>

#include "fileops/operation.h"
#include "panels/model/file_item.h"

std::string DeleteQuestion(const std::vector<FileData>& entries);
bool UsesTrash(bool otherWay);  // as the user has set it; Shift means the other way
// Removable and network volumes have no trash. The folder tells: a link may lead to another volume.
bool LiesBesideTrash(Operation& operation, const HeldPath& path);
std::uint32_t DeleteFlags();  // overwrite:: for protected files that are deleted without a question
