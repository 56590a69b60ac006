#include "panels/model/shell_place.h"

#include "foundation/text/path_text.h"
#include "foundation/text_ids.h"
#include "foundation/texts.h"
#include "platform/ascii.h"
#include "platform/paths.h"

namespace {

using namespace shell_folder;

constexpr struct {
  std::string_view name, parent;
  int caption;
} kFolders[] = {
    {kDesktop, {}, text::kDesktop},
    {kComputer, kDesktop, text::kComputer},
    {kControlPanel, kComputer, text::kControlPanel},
    {kFonts, kComputer, text::kFonts},
    {kPrinters, kComputer, text::kPrinters},
    {kTrash, kDesktop, text::kTrash},
    {kNetwork, kDesktop, text::kNetworkNeighborhood},
};

}  // namespace

Location ShellPlace(std::string_view name) {
  const std::string plain(name == kNetwork ? name : DelBackslash(name));
  return {.path = plain, .shellFolder = plain};
}

Location ShellPlaceShownAs(std::string_view path) {
  const std::string plain = ShellPlace(path).path;
  for (const auto& folder : kFolders)
    if (folder.name != kNetwork && SameNoCase(plain, std::string(kNetwork) + LoadLangString(folder.caption)))
      return ShellPlace(folder.name);
  return ShellPlace(plain);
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
