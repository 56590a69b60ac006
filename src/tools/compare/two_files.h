// Which two files the user means when he compares by content.
#pragma once

#include "panels/model/panel_state.h"
#include "tools/compare/comparison.h"

namespace tools {

struct ChosenFile {
  Location place;
  std::optional<FileData> entry;  // none: the other panel has no such file
};

// Two selected ones of the active panel; else its own, and of the other panel the selected one or that with
// the same name. std::nullopt: the active panel has no file there.
std::optional<BySide<ChosenFile>> ChooseTwoFiles(Side active);

}  // namespace tools
