#include "panels/model/path_display.h"

#include <algorithm>

#include "foundation/settings.h"
#include "foundation/text/path_text.h"
#include "platform/paths.h"
#include "platform/unicode.h"

namespace {

bool IsShortCapitalName(std::string_view name) {
  std::size_t dot = std::min(name.rfind('.'), name.size());
  return CharacterCount(name.substr(0, dot)) <= 8 && CharacterCount(name.substr(dot)) <= 4 &&
         name.find(' ') == std::string_view::npos && Upper(name) == name;
}

}  // namespace

std::string DisplayCasePath(std::string_view path) {
  std::string shown;
  for (std::string_view name : Split(path, '\\')) {
    std::size_t first = FirstCharacters(name, 1).size();
    shown += name.substr(0, first);
    shown += IsShortCapitalName(name) ? Lower(name.substr(first)) : std::string(name.substr(first));
    shown += '\\';
  }
  shown.pop_back();
  for (std::size_t i = 0; i < std::min<std::size_t>(2, shown.size()); i++)
    if (shown[i] >= 'A' && shown[i] <= 'Z') shown[i] += 'a' - 'A';
  return shown;
}

std::string PathForDisplay(std::string_view path) {
  std::string shown = CurrentSettings()->small83Names ? DisplayCasePath(path) : std::string(path);
  if (!shown.empty() && shown[0] >= 'A' && shown[0] <= 'Z') shown[0] += 'a' - 'A';
  return DisplayName(shown);
}

std::string CommandLinePrompt(const PanelState& panel) {
  const bool shell = panel.location.Kind() == PlaceKind::Shell;
  std::string text = shell ? panel.GetLocalDir() : panel.AppendTreeCursorDir(panel.GetPanelDir());
  if (text.empty()) return text;
  text = PathForDisplay(text);
  if (text.size() > 3 && text.ends_with('\\')) text.pop_back();
  return text + ">";
}
