// One more of tfileitem::Marks (file_item.h): the entry is drawn as an open folder or archive. In a tree it
// is the folder that the other panel shows, in a list the entry that is just being opened.
#pragma once

#include "panels/model/file_item.h"

namespace mark {
constexpr std::uint8_t kOpened = 16;
constexpr std::uint8_t kDrawnOpen = kDropTarget | kOpened;  // a drop target also gets a frame
}  // namespace mark
