#include "foundation/files/find_rec.h"

#include <optional>
#include <utility>

#include "foundation/settings.h"
#include "foundation/text/dos_time.h"
#include "foundation/text/mask_list.h"
#include "foundation/text/path_text.h"
#include "platform/files/folders.h"
#include "platform/paths.h"

namespace {
constexpr std::uint8_t kEveryBit = 0x3F;

void Fill(TFindRec& record, Entry& entry, bool accessTime) {
  record.Name = std::move(entry.name);
  record.Size = entry.size;
  record.Attr = entry.attr & kEveryBit;
  record.FullAttr = record.Attr | (entry.link ? kLinkAttr : 0);
  record.ExactTime = accessTime ? entry.accessed : entry.modified;
  record.Time = FileTimeToPacked(record.ExactTime);
}

class LocalListing : public SearchSource {
 public:
  LocalListing(std::string_view mask, std::uint8_t attributes) : attributes_(attributes) {
    if (mask != "*.*" && mask != "*") mask_.emplace(mask);
  }
  IoError Open(std::string_view folder) { return reader_.Open(folder); }

  IoError First(TFindRec& record) {
    bool refused = false;
    for (;;) {
      if (IoError error = Matching()) return error != io::kNoMoreFiles || refused ? error : io::kNotFound;
      // The archive bit keeps nothing out here, and ".." is always taken.
      if (entry_.name == ".." || !(entry_.attr & ~attributes_ & ~attr::kArchive)) break;
      refused = true;
    }
    Fill(record, entry_, accessTime_);
    return 0;
  }

  IoError Next(TFindRec& record) override {
    do {
      if (IoError error = Matching()) return error;
    } while (entry_.attr & ~attributes_ & kEveryBit);
    Fill(record, entry_, accessTime_);
    return 0;
  }

 private:
  IoError Matching() {
    for (;;) {
      if (IoError error = reader_.Next(entry_)) return error;
      if (!mask_ || mask_->Matches(FoldedName(entry_.name))) return 0;
    }
  }

  DirReader reader_;
  std::optional<Mask> mask_;
  std::uint8_t attributes_;
  bool accessTime_ = CurrentSettings()->accessTime;
  Entry entry_;
};

IoError OneEntry(std::string_view path, std::uint8_t mask, TFindRec& record) {
  Entry entry;
  if (IoError error = Stat(path, entry)) return error;
  if (entry.attr & ~mask & ~attr::kArchive) return io::kNoMoreFiles;
  Fill(record, entry, CurrentSettings()->accessTime);
  return 0;
}
}  // namespace

IoError SearchFirst(std::string_view pattern, std::uint8_t mask, TFindRec& record) {
  SearchClose(record);
  std::string_view name = NameOf(pattern), folder = FolderOf(pattern);
  if (name.empty()) return io::kNotFound;
  if (name.find_first_of("*?") == name.npos) return OneEntry(pattern, mask, record);

  auto listing = std::make_unique<LocalListing>(name, mask);
  if (IoError error = listing->Open(folder.empty() ? CurrentDir() : folder)) return error;
  if (IoError error = listing->First(record)) return error;
  record.Open = std::move(listing);
  return 0;
}

IoError SearchNext(TFindRec& record) {
  if (!record.Open) return io::kNoMoreFiles;
  IoError error = record.Open->Next(record);
  if (error) SearchClose(record);
  return error;
}

void SearchClose(TFindRec& record) {
  record.Open.reset();
}

PathKind GetPathKind(std::string_view path) {
  if (path.empty()) return PathKind::Missing;
  Entry entry;
  if (Stat(IsRootPath(path) ? path : DelBackslash(path), entry)) return PathKind::Missing;
  return entry.IsFolder() ? PathKind::Folder : PathKind::File;
}
