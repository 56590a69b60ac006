#include "mainwin/actions/item_rules.h"

#include <algorithm>

#include "foundation/text/path_text.h"
#include "foundation/text_ids.h"
#include "foundation/texts.h"
#include "panels/model/fs_plugin_list.h"
#include "platform/ascii.h"

namespace {

// With the folder under the cursor, if there is one.
std::string CursorFolder(const PanelState& panel, const std::string& folder) {
  const tfileitem* item = panel.CursorItem();
  if (panel.view == PanelView::Tree) return panel.AppendTreeCursorDir(folder);
  return item && item->IsDir() && !item->IsParent() && !panel.location.IsArchive() ? PathOfEntry(panel, *item)
                                                                                   : folder;
}

std::string WithoutFinalBackslash(const std::string& path) {
  return IsRootPath(path) ? path : std::string(DelBackslash(path));
}

}  // namespace

PropertiesDo DecideProperties(const PanelState& panel, bool shift) {
  const tfileitem* item = panel.CursorItem();
  const PlaceKind kind = panel.location.Kind();
  if (!item) return PropertiesDo::Nothing;
  if (kind == PlaceKind::Connection) return shift ? PropertiesDo::ServerType : PropertiesDo::ServerListing;
  if (shift && panel.view != PanelView::Tree)
    return kind == PlaceKind::Shell ? PropertiesDo::Nothing : PropertiesDo::FolderSizes;
  if (kind == PlaceKind::Archive && !item->IsDir()) return PropertiesDo::PackedInfo;
  if (kind == PlaceKind::Plugin || IsFsPluginRoot(*item)) return PropertiesDo::OfPlugin;
  return item->IsDir() ? PropertiesDo::Space : PropertiesDo::Version;
}

std::string ExtensionToAssociate(const PanelState& panel) {
  constexpr std::string_view kOfPrograms[] = {"exe", "com", "bat", "pif"};
  const std::string_view ext = panel.CursorItem() ? panel.CursorItem()->GetExt() : "";
  return std::ranges::any_of(kOfPrograms, [&](std::string_view each) { return SameNoCase(each, ext); })
             ? ""
             : std::string(ext);
}

std::string FolderToShare(const PanelState& panel) {
  return WithoutFinalBackslash(CursorFolder(panel, panel.GetPanelDir()));
}

std::optional<std::string> FaultOfLabel(std::string_view label) {
  if (label.starts_with(' ')) return LoadLangString(text::kLabelBeginsWithSpace);
  if (label.find_first_of("\"&()*+,./:;<=>?[]\\^|") != label.npos || label.find("¦") != label.npos)
    return LoadLangString(text::kLabelHasBadCharacters);
  return std::nullopt;
}
