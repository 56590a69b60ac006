// "Properties of packed file", with the buttons that unpack and open it.
#pragma once

#include "archives/packed_file_info.h"

class QWidget;

namespace archives {

enum class PackedFileChoice { Close, Open, UnpackAllAndOpen };
PackedFileChoice ShowPackedFileInfo(QWidget* window, const PackedFileInfo& info);

}  // namespace archives
