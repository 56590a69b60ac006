// What the delete command asks, and where the entries go.
#pragma once

#include <cstdint>
#include <string>
#include <vector>

#include "panels/model/file_item.h"
#include "platform/drives/volumes.h"

std::string DeleteQuestion(const std::vector<FileData>& entries);
// `otherWay`: the user holds Shift, which turns the setting around. Removable and network volumes have no
// trash.
bool GoesToTrash(bool useTrash, bool otherWay, VolumeKind kind);
std::uint32_t DeleteFlags();  // overwrite:: for protected files that are deleted without a question
