// Copies or moves a folder with all its contents.
#pragma once

#include <string_view>

#include "fileops/copy/copy_engine.h"

EntryResult CopyTree(Operation& operation, const HeldPath& source, std::string_view target);
