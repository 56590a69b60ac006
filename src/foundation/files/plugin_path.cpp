#include "foundation/files/plugin_path.h"

#include "foundation/settings.h"
#include "foundation/text/path_text.h"
#include "foundation/text/program_variables.h"
#include "platform/paths.h"

std::string PluginPath(std::string_view stored) {
  const std::string path = TypedPath(ExpandPercentVars(stored));
  return FullPath(IsAbsolutePath(path) ? path : std::string(FolderOf(MainSettings().Path())) + path);
}
