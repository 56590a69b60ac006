#include "viewer/plugins/plugin_list.h"

#include "foundation/settings.h"
#include "foundation/text/short_text.h"
#include "panels/model/fs_plugin_list.h"
#include "platform/ascii.h"
#include "platform/unicode.h"

namespace viewer {

PluginLines ReadPluginList(PluginKind kind) {
  const IniFile settings = MainSettings();
  PluginLines lines;
  if (kind == PluginKind::FileSystem) {
    for (const auto& [name, path] : settings.Section(kFsPluginSection))
      if (!path.empty()) lines.push_back({.name = ReplaceChar(name, '\\', "_"), .path = path});
    return lines;
  }
  for (;;) {
    const std::string key = std::to_string(lines.size());
    PluginLine line{.path = settings.Get(kPluginSection, key),
                    .detect = settings.Get(kPluginSection, key + "_detect")};
    if (line.path.empty()) return lines;
    lines.push_back(std::move(line));
  }
}

IoError WritePluginList(PluginKind kind, const PluginLines& lines) {
  Pairs pairs;
  for (std::size_t i = 0; i < lines.size(); ++i) {
    const std::string key = kind == PluginKind::Viewer ? std::to_string(i) : lines[i].name;
    pairs.emplace_back(key, lines[i].path);
    if (!lines[i].detect.empty()) pairs.emplace_back(key + "_detect", lines[i].detect);
  }
  return MainSettings().ReplaceSection(kind == PluginKind::Viewer ? kPluginSection : kFsPluginSection, pairs);
}

bool IsFreePluginName(const PluginLines& lines, std::string_view name, int own) {
  if (name.empty() || name != Trimmed(name) || name.find_first_of("=/\\\r\n") != name.npos ||
      name[0] == '[' || name[0] == ';')
    return false;
  for (int i = 0; i < std::ssize(lines); ++i)
    if (i != own && FoldCase(lines[i].name) == FoldCase(name)) return false;
  return true;
}

}  // namespace viewer
