#include "tools/find/hit.h"

#include "foundation/text/path_text.h"
#include "panels/model/inner_archives.h"
#include "platform/paths.h"

namespace tools {

namespace {

tfilecollection Numbered(const std::vector<Hit>& hits, ListOrder order) {
  std::vector<FileItemPtr> items;
  items.reserve(hits.size());
  for (const Hit& hit : hits) {
    auto item = std::make_unique<tsearchfileitem>(static_cast<const FileData&>(hit));
    item->Locator = hit.locator;
    item->Seq = static_cast<std::int64_t>(items.size());
    item->Source = 0;
    items.push_back(std::move(item));
  }
  tfilecollection list(order);
  list.InsertAll(std::move(items));
  return list;
}

}  // namespace

std::string ShownPath(const Hit& hit) {
  if (!hit.InArchive()) return hit.Name;
  const std::string archive = PathThroughArchives(InArchive(hit.ArchiveFile(), {}));
  return std::string(DelBackslash(archive)) + hit.Name.substr(hit.archiveLength);
}

std::vector<Hit> SortedHits(std::vector<Hit> hits, ListOrder order) {
  std::vector<Hit> sorted;
  sorted.reserve(hits.size());
  for (const FileItemPtr& item : Numbered(hits, order)) sorted.push_back(std::move(hits[item->Seq]));
  return sorted;
}

tfilecollection ListOfHits(const std::vector<Hit>& hits) {
  return Numbered(hits, {.type = kSortSource});
}

std::string PathsOfHits(const std::vector<Hit>& hits) {
  std::string text;
  for (const Hit& hit : hits) text += HostPath(ShownPath(hit)) + (hit.IsDir() ? "/\r\n" : "\r\n");
  return text;
}

}  // namespace tools
