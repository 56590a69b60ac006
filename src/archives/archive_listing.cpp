#include "archives/archive_listing.h"

#include "archives/unpack/unpack.h"
#include "foundation/text/path_text.h"
#include "panels/model/match_file.h"
#include "platform/files/entry.h"

namespace archives {
namespace {

class FileFilter {
 public:
  FileFilter(const ListingRequest& request, int type, Progress& progress)
      : request_(request),
        progress_(progress),
        masks_(request.mask),
        matcher_(CreateMatcherFromFilter(request.mask)) {
    if (matcher_ && (type == kRar || type == kAce))
      matcher_->FindText = false;  // too slow when they are solid
  }

  bool Takes(const ArchiveEntry& entry) const {
    if (matcher_) return Matches(entry);
    return masks_.TakesAllFiles() || masks_.Matches(NameOf(entry.name)) ||
           (request_.programs && entry.kind == EntryKind::File && (entry.mode & 0111));
  }

 private:
  bool Matches(const ArchiveEntry& entry) const {
    FileData file = entry.AsFileData();
    file.Name = NameOf(entry.name);
    ExtractedFile copy;
    const auto extract = [&] {
      copy = ExtractArchiveFileToTemp(request_.place.ArchiveFile(), entry.name, entry.locator, progress_);
      return copy.path;
    };
    return matcher_->MatchDirPath(entry.name) &&
           matcher_->Match(file, {.get = extract, .stop = [&] { return !progress_.GoOn(); }});
  }

  const ListingRequest& request_;
  Progress& progress_;
  const MaskList masks_;
  const std::unique_ptr<TMatchFile> matcher_;
};

FileData ItemOf(const TableOfContents::Folder& folder) {
  if (folder.entry) return folder.entry->AsFileData();
  return {.Name = std::string(folder.path),
          .Seq = folder.first->locator,
          .DateTime = folder.first->time,
          .Flags = flag::kUnpackable,
          .Source = folder.first->disk,
          .Attr = attr::kFolder};
}

}  // namespace

PanelListing ListFolder(const TableOfContents& contents, const TableOfContents::Folder& folder,
                        const ListingRequest& request, Progress& progress) {
  const std::string_view archive = request.place.ArchiveFile();
  PanelListing listing{.place = InArchive(archive, folder.path, contents.Type()),
                       .error = contents.Complete() ? 0 : io::kFault,
                       .branchView = request.branchView};
  const auto add = [&](FileData item) {
    if (!request.showHidden && (item.Attr & (attr::kHidden | attr::kSystem))) return;
    listing.items.push_back(std::make_unique<tfileitem>(std::move(item)));
    listing.items.back()->Place = listing.items.size() - 1;
  };
  const FileFilter filter(request, contents.Type(), progress);
  const auto addFile = [&](const ArchiveEntry& entry) {
    if (!entry.IsFolder() && filter.Takes(entry)) add(entry.AsFileData());
  };

  Entry file;
  add({.Name = "..",
       .Seq = -1,
       .DateTime = Stat(archive, file) == 0 ? FileTimeToPacked(file.modified) : kNoDate,
       .Attr = attr::kFolder});
  if (request.branchView) {
    for (const ArchiveEntry& entry : contents.Entries()) addFile(entry);
  } else {
    for (int index : folder.folders) add(ItemOf(contents.FolderAt(index)));
    for (const ArchiveEntry* entry : folder.files) addFile(*entry);
  }
  return listing;
}

}  // namespace archives
