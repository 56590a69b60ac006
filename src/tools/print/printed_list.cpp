#include "tools/print/printed_list.h"

#include <algorithm>

#include "fileops/entry_filter.h"
#include "foundation/files/tree_walk.h"
#include "foundation/text/number_text.h"
#include "foundation/text/path_text.h"
#include "foundation/text_ids.h"
#include "foundation/texts.h"
#include "platform/files/entry.h"

namespace tools {

namespace {

FileData SizeLine(const std::vector<FileData>& entries) {
  std::int64_t bytes = 0, files = 0;
  for (const FileData& entry : entries)
    if (!entry.IsDir()) bytes += entry.SizeForSum(), ++files;
  return {.Name = Int64ToStrSep(bytes / 1024) + LoadLangString(text::kKilobytesIn) + Int64ToStrSep(files) +
                  " " + LoadLangString(text::kFilesUnit),
          .Flags = flag::kHeading};
}

class Expansion {
 public:
  Expansion(const SubfolderListing& listing, const std::stop_token& stop)
      : listing_(listing), stop_(stop), filter_(listing.fileType) {}

  std::vector<FileData> Run() {
    std::vector<FileData> names, folders;
    for (const FileData& entry : listing_.entries)
      if (entry.IsDir() || filter_.Takes(entry, PathOf(entry.Name)))
        (GetsBlock(entry, 1) ? folders : names).push_back(entry);
    lines_ = std::move(names);
    AppendSizeLine(lines_);
    for (const FileData& folder : folders) AddBlock(folder.Name, 1);
    return std::move(lines_);
  }

 private:
  std::string PathOf(const std::string& name) const {
    return IsAbsolutePath(name) ? name : listing_.folder + name;
  }

  bool GetsBlock(const FileData& entry, int level) const {
    return entry.IsDir() && !(entry.Flags & flag::kLink) && level <= listing_.levels;
  }

  std::optional<std::vector<FileData>> Read(const std::string& folder) const {
    std::vector<FileData> entries;
    for (TreeWalk walk(PathOf(folder), {.stop = stop_}); const TreeStep* step = walk.Next();) {
      if (step->depth == 0 && step->kind != TreeStep::Folder && step->kind != TreeStep::FolderEnd)
        return std::nullopt;
      if (step->depth == 0 || step->kind == TreeStep::FolderEnd) continue;
      const Entry& entry = step->entry;
      if (entry.IsFolder() || filter_.Takes(entry, step->path))
        entries.push_back({.Name = entry.IsFolder() ? folder + '\\' + entry.name : entry.name,
                           .Size = static_cast<std::int64_t>(entry.size),
                           .Seq = std::ssize(entries),
                           .DateTime = FileTimeToPacked(entry.modified),
                           .Flags = entry.link ? flag::kLink : 0,
                           .Attr = entry.attr});
      if (step->kind == TreeStep::Folder) walk.SkipFolder();
    }
    return stop_.stop_requested() ? std::nullopt : std::optional(std::move(entries));
  }

  void AddBlock(const std::string& folder, int level) {
    std::optional<std::vector<FileData>> entries = Read(folder);
    if (!entries) return;
    tfilecollection sorted(listing_.order);
    sorted.InsertAll(std::move(*entries));
    std::vector<FileData> names, folders;
    for (const FileItemPtr& item : sorted) (GetsBlock(*item, level + 1) ? folders : names).push_back(*item);
    if (filter_.TakesAll() || !std::ranges::all_of(names, &FileData::IsDir)) {
      if (!lines_.empty()) lines_.push_back({.Flags = flag::kHeading});
      lines_.push_back({.Name = folder, .Flags = flag::kHeading, .Attr = attr::kFolder});
      lines_.insert(lines_.end(), names.begin(), names.end());
      lines_.push_back(SizeLine(names));
    }
    for (const FileData& below : folders) AddBlock(below.Name, level + 1);
  }

  const SubfolderListing& listing_;
  const std::stop_token stop_;
  const EntryFilter filter_;
  std::vector<FileData> lines_;
};

}  // namespace

void AppendSizeLine(std::vector<FileData>& entries) {
  if (!std::ranges::all_of(entries, &FileData::IsDir)) entries.push_back(SizeLine(entries));
}

std::vector<FileData> ExpandSubdirLevels(const SubfolderListing& listing, const std::stop_token& stop) {
  return Expansion(listing, stop).Run();
}

}  // namespace tools
