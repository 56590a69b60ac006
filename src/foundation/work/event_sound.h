// The sound at the end of a long operation. Section [Sounds] of the settings file names a file for each
// event.
#pragma once

#include <string_view>

constexpr char kTransferComplete[] = "QuivanTransferComplete", kConnected[] = "QuivanConnected",
               kCopyComplete[] = "QuivanCopyComplete", kDeleteComplete[] = "QuivanDeleteComplete",
               kPackComplete[] = "QuivanPackComplete", kUnpackComplete[] = "QuivanUnpackComplete",
               kSearchComplete[] = "QuivanSearchComplete";

void MarkOperationStart();  // on the thread that will call PlayEventSound
// False when the operation was too short or the event has no sound.
bool PlayEventSound(std::string_view event);
