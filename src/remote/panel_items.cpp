#include "remote/panel_items.h"

#include "panels/model/match_file.h"

namespace remote {

std::vector<FileItemPtr> PanelItemsOf(std::vector<FileData> entries, const std::string& filter) {
  const std::unique_ptr<TMatchFile> matcher = CreateMatcherFromFilter(filter);
  if (matcher) matcher->FindText = false;  // remote files are not searched
  const MaskList masks(filter);
  std::vector<FileItemPtr> items;
  items.reserve(entries.size() + 1);
  items.push_back(std::make_unique<tfileitem>(FileData{.Name = "..", .Attr = attr::kFolder}));
  for (FileData& entry : entries) {
    if (!entry.IsDir() && !(matcher ? matcher->Match(entry) : masks.Matches(entry.Name))) continue;
    entry.Seq = static_cast<std::int64_t>(items.size());
    items.push_back(std::make_unique<tfileitem>(std::move(entry)));
  }
  return items;
}

}  // namespace remote
