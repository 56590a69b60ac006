#include "panels/selection.h"

#include <algorithm>
#include <memory>

#include "foundation/settings.h"
#include "foundation/text/mask_list.h"
#include "panels/load.h"
#include "panels/model/match_file.h"
#include "panels/model/shell_place.h"
#include "panels/place_provider.h"
#include "panels/result_list.h"

namespace {

bool MayTake(const tfileitem& item, bool select) {
  return !item.IsParent() && (!item.IsDir() || !select || CurrentSettings()->markDirectories);
}

// Gives the number of matches, also of those that had the wanted state before.
int SetMatches(PanelState& panel, const std::vector<char>& matches, bool select) {
  panel.SetWhere([&](int row) { return matches[row] != 0; }, select);
  return static_cast<int>(std::ranges::count(matches, 1));
}

// Which of the panel's entries a saved search finds. Searching contents takes time, so a worker does it, with
// copies of the entries.
int SelectByMatcher(PanelState& panel, std::shared_ptr<const TMatchFile> matcher, bool select) {
  std::vector<FileData> entries;
  std::vector<char> settled;  // already selected, or unselected, as wanted
  for (int row = 0; row < panel.List().Count(); row++) {
    const tfileitem& item = panel.List()[row];
    entries.push_back(MayTake(item, select) ? WithRealPath(item) : FileData());
    settled.push_back(panel.Has(row) == select);
  }
  const std::uint32_t number = panel.listNumber;
  auto match = [=, entries = std::move(entries), place = PlaceOfEntries(panel)](Progress& progress,
                                                                                OperationHost&) {
    std::stop_token stop = progress.StopToken();
    std::vector<char> found(entries.size());
    bool any = false;
    for (std::size_t i = 0; i < entries.size() && !stop.stop_requested(); i++) {
      const FileData& entry = entries[i];
      if (entry.Name.empty() || (any && settled[i])) continue;
      LocalContents local;
      auto contents = [&] {
        local = ContentsOf(place, {&entry, 1}, progress, nullptr);
        return local.files.empty() ? std::string() : local.files.front().path;
      };
      found[i] = matcher->Match(entry, {.get = contents, .stop = [&] { return stop.stop_requested(); }});
      any |= found[i];
    }
    return found;
  };
  const std::optional<std::vector<char>> found = AwaitForPanel(std::move(match));
  return found && panel.listNumber == number ? SetMatches(panel, *found, select) : 0;
}

int SelectMatching(PanelState& panel, bool select,
                   const std::function<bool(std::string_view name)>& matches) {
  std::vector<char> found;
  for (const FileItemPtr& item : panel.List())
    found.push_back(MayTake(*item, select) && matches(item->LastPart()));
  return SetMatches(panel, found, select);
}

}  // namespace

int SelectByMask(PanelState& panel, std::string_view mask, bool select) {
  if (std::shared_ptr<TMatchFile> matcher = CreateMatcherFromFilter(mask))
    return SelectByMatcher(panel, std::move(matcher), select);
  MaskList masks(mask);
  return SelectMatching(panel, select, [&](std::string_view name) { return masks.Matches(name); });
}

int SelectByExtension(PanelState& panel, bool select) {
  const tfileitem* item = panel.CursorItem();
  if (!item) return 0;
  std::string_view name = item->LastPart();
  std::size_t dot = name.rfind('.');
  Mask mask("*" + (dot == std::string_view::npos ? "." : std::string(name.substr(dot))));
  return SelectMatching(panel, select,
                        [&](std::string_view other) { return mask.Matches(FoldedName(other)); });
}

void SelectAllFiles(PanelState& panel) {
  panel.SetWhere([&](int row) { return MayTake(panel.List()[row], true); }, true);
}

void UnselectAllFiles(PanelState& panel) {
  if (panel.SelectedCount() == 0) return;
  panel.RememberSelection();
  panel.SetAll(false);
}

void InvertSelection(PanelState& panel) {
  std::vector<bool> selected(panel.List().Count());
  for (int row = 0; row < panel.List().Count(); row++) selected[row] = panel.Has(row);
  for (bool on : {true, false})
    panel.SetWhere([&](int row) { return selected[row] != on && MayTake(panel.List()[row], true); }, on);
}
