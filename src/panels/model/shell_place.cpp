#include "panels/model/shell_place.h"

#include "foundation/text/path_text.h"
#include "foundation/texts.h"
#include "platform/paths.h"

namespace {

using namespace shell_folder;

constexpr struct {
  std::string_view name, parent;
  int caption;
} kFolders[] = {
    {kDesktop, {}, 31100},
    {kComputer, kDesktop, 31101},
    {kControlPanel, kComputer, 31102},
    {kFonts, kComputer, 31103},
    {kPrinters, kComputer, 31104},
    {kTrash, kDesktop, 31105},
    {kNetwork, kDesktop, 1151 /* Network Neighborhood */},
};

}  // namespace

Location ShellPlace(std::string_view name) {
  const std::string plain(name == kNetwork ? name : DelBackslash(name));
  return {.path = plain, .shellFolder = plain};
}

std::string ShellNameOf(const Location& place) {
  if (place.Kind() != PlaceKind::Shell) return {};
  return place.shellFolder.empty() ? ShellPlace(place.path).path : place.shellFolder;
}

std::string ShellCaption(std::string_view name) {
  for (const auto& folder : kFolders)
    if (folder.name == name) return LoadLangString(folder.caption);
  return std::string(NameOf(name));
}

Location ShellParent(std::string_view name) {
  for (const auto& folder : kFolders)
    if (folder.name == name) return ShellPlace(folder.parent);
  return ShellPlace(kNetwork);
}

std::string_view IdListOf(const tfileitem& item) {
  const auto* entry = dynamic_cast<const tIdListFileItem*>(&item);
  return entry ? std::string_view(entry->IdList) : std::string_view();
}

FileData WithRealPath(const tfileitem& item) {
  FileData entry = item;
  if (item.Flags & flag::kHasPath) entry.Name = IdListOf(item);
  return entry;
}

std::string GetPanelShellDir(const Location& place) {
  return ShellNameOf(place) == kDesktop ? AddBackslash(KnownDir(Known::Desktop)) : "";
}
