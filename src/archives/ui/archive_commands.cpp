#include "archives/ui/archive_commands.h"

#include <QWidget>

#include "archives/ui/open_packed_file.h"
#include "archives/ui/pack_commands.h"
#include "archives/ui/unpack_command.h"

namespace archives {

Subsystem Archives(QWidget& window) {
  const auto unpack = [&](const FileOrder& order) { UnpackFilesCommand(&window, order.side, order.target); };
  const auto place = std::make_shared<OpeningArchivePlace>(window);
  Subsystem archives{.fileCalls = {{FileCall::UnpackFiles, unpack}}, .places = {place}};
  AddPackCommands(archives, window, place);
  return archives;
}

}  // namespace archives
