#include "panels/model/fs_plugin_list.h"

#include "foundation/settings.h"
#include "foundation/text/path_text.h"
#include "foundation/text/short_text.h"
#include "panels/model/shell_place.h"

std::vector<FsPluginLine> ListedFsPlugins() {
  std::vector<FsPluginLine> lines;
  if (CurrentSettings()->restrictInterface & kNoFsPlugins) return lines;
  for (const auto& [name, library] : MainSettings().Section(kFsPluginSection))
    if (!name.empty() && !library.empty()) lines.push_back({ReplaceChar(name, '\\', "_"), library});
  return lines;
}

bool FsPluginsConfigured() {
  return !ListedFsPlugins().empty();
}

bool IsFsPluginRoot(const tfileitem& item) {
  return IsPluginFsPath(IdListOf(item));
}
