#include "archives/ui/archive_commands.h"

#include <QWidget>

#include "archives/ui/open_packed_file.h"
#include "archives/ui/unpack_command.h"

namespace archives {

Subsystem Archives(QWidget& window) {
  const auto unpack = [&](const FileOrder& order) { UnpackFilesCommand(&window, order.side, order.target); };
  return {.fileCalls = {{FileCall::UnpackFiles, unpack}},
          .places = {std::make_shared<OpeningArchivePlace>(window)}};
}

}  // namespace archives
