#include "tools/compare/two_files.h"
#include "panels/model/shell_place.h"

namespace tools {

namespace {

std::vector<FileData> FirstSelected(const PanelState& panel, std::size_t most) {
  std::vector<FileData> entries;
  for (int row = 0; row < panel.List().Count() && entries.size() < most; ++row)
    if (panel.Has(row)) entries.push_back(WithRealPath(panel.List()[row]));
  return entries;
}

std::optional<FileData> PartnerIn(const PanelState& panel, const FileData& own) {
  if (const auto selected = FirstSelected(panel, 1); !selected.empty()) return selected[0];
  for (const std::string_view name : {std::string_view(own.Name), own.LastPart()})
    if (const int row = panel.List().FindItemNoCase(name); row >= 0) return WithRealPath(panel.List()[row]);
  return std::nullopt;
}

}  // namespace

std::optional<BySide<ChosenFile>> ChooseTwoFiles(Side active) {
  const PanelState &panel = Panel(active), &other = Panel(Other(active));
  std::vector<FileData> own = FirstSelected(panel, 2);
  if (own.empty() && panel.CursorItem()) own.push_back(WithRealPath(*panel.CursorItem()));
  if (own.empty() || own.front().IsDir() || own.back().IsDir()) return std::nullopt;

  BySide<ChosenFile> files;
  if (own.size() == 2) {
    files[kLeft] = {panel.location, own[0]};
    files[kRight] = {panel.location, own[1]};
    return files;
  }
  std::optional<FileData> partner = PartnerIn(other, own[0]);
  if (partner && partner->IsDir()) partner.reset();
  files[active] = {panel.location, own[0]};
  files[Other(active)] = {other.location, partner};
  return files;
}

}  // namespace tools
