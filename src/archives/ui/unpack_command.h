// F5 from an archive: asks for the target and unpacks the selected entries, in the background if the user
// likes.
#pragma once

#include <cstdint>
#include <string>

#include "archives/ui/unpack_dialog.h"
#include "archives/unpack/unpack.h"
#include "panels/model/location.h"
#include "panels/model/side.h"

class QWidget;

namespace archives {

void UnpackFilesCommand(QWidget* window, Side side, const std::string& proposedTarget);

// Steps that it shares with the other commands on archives.

bool HasLocalEntries(Side side);  // a folder, search results, a folder of the desktop
// The two boxes are remembered.
bool AskForUnpackTarget(QWidget* window, UnpackQuestion& question, bool (*dialog)(QWidget*, UnpackQuestion&));
// In a worker, once the request has its type.
void TakeAnswer(const UnpackQuestion& question, std::string_view folder, UnpackRequest& request);
std::uint32_t UnpackFlags(const UnpackQuestion& question);

}  // namespace archives
