#include "panels/drawing/path_display.h"

#include <algorithm>

#include "foundation/settings.h"
#include "foundation/text/path_text.h"
#include "foundation/text/short_text.h"
#include "foundation/text/text_direction.h"
#include "panels/local_folder_of.h"
#include "panels/model/inner_archives.h"
#include "panels/model/shell_place.h"
#include "platform/paths.h"
#include "platform/unicode.h"

namespace {

bool IsShortCapitalName(std::string_view name) {
  std::size_t dot = std::min(name.rfind('.'), name.size());
  return CharacterCount(name.substr(0, dot)) <= 8 && CharacterCount(name.substr(dot)) <= 4 &&
         name.find(' ') == std::string_view::npos && Upper(name) == name;
}

}  // namespace

std::string DisplayCaseName(std::string_view name) {
  const std::string_view first = FirstCharacters(name, 1);
  return IsShortCapitalName(name) ? std::string(first) + Lower(name.substr(first.size())) : std::string(name);
}

std::string DisplayCasePath(std::string_view path) {
  std::string shown;
  for (std::string_view name : Split(path, '\\')) shown += DisplayCaseName(name) + '\\';
  shown.pop_back();
  for (std::size_t i = 0; i < std::min<std::size_t>(2, shown.size()); i++)
    if (shown[i] >= 'A' && shown[i] <= 'Z') shown[i] += 'a' - 'A';
  return shown;
}

std::string PathForDisplay(std::string_view path) {
  std::string shown = CurrentSettings()->small83Names ? DisplayCasePath(path) : std::string(path);
  if (!shown.empty() && shown[0] >= 'A' && shown[0] <= 'Z') shown[0] += 'a' - 'A';
  return PathInOrder(DisplayName(shown));
}

std::string TextOfPlace(const Location& place) {
  if (!place.url.empty()) return PathInOrder(DisplayName(AddSlash(place.url)));
  if (const std::string name = ShellNameOf(place); !name.empty()) return "\\\\" + ShellCaption(name) + "\\";
  return PathForDisplay(AddPathDelim(PathThroughArchives(place)));
}

std::string GetPanelPathCaption(const PanelState& panel) {
  if (panel.location.path.empty()) return {};
  if (const std::string name = ShellNameOf(panel.location); !name.empty())
    return "\\\\" + ShellCaption(name) + "\\" + panel.mask;
  return PathForDisplay(AddPathDelim(PathThroughArchives(panel.location)) + panel.mask);
}

std::string CommandLinePrompt(const PanelState& panel) {
  const bool shell = panel.location.Kind() == PlaceKind::Shell;
  std::string text = shell ? LocalFolderOf(panel) : panel.AppendTreeCursorDir(panel.GetPanelDir());
  if (text.empty()) return text;
  if (text.size() > 3 && text.ends_with('\\')) text.pop_back();
  return PathForDisplay(text) + ">";
}
