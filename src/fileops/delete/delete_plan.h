// What the delete command asks, and which volumes have a trash.
#pragma once

#include <cstdint>
#include <string>
#include <vector>

#include "panels/model/file_item.h"
#include "platform/drives/volumes.h"

std::string DeleteQuestion(const std::vector<FileData>& entries);
bool HasTrash(VolumeKind kind);  // removable and network volumes have none
std::uint32_t DeleteFlags();     // overwrite:: for protected files that are deleted without a question
