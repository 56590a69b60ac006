#include <algorithm>
#include <mutex>
#include <unordered_set>

#include "archives/pack/pack.h"
#include "archives/table_of_contents.h"
#include "archives/tar/tar_walk.h"
#include "archives/unpack/unpack.h"
#include "foundation/files/look_up.h"
#include "foundation/text/path_text.h"
#include "platform/files/contents.h"
#include "platform/files/entry.h"
#include "tools/sync/sides.h"

namespace tools {

namespace {

using namespace archives;

constexpr std::size_t kLongestLink = 4096;

class ArchiveSide : public SyncSide {
 public:
  explicit ArchiveSide(const Location& base)
      : SyncSide(base), file_(base.ArchiveFile()), inner_(base.ArchiveFolder()) {}

  std::optional<SideListing> List(const SyncScan& scan, Side side, const SyncSide& other) override {
    if (!ReadContents(scan.progress)) return std::nullopt;
    if (other.base.IsArchive() && SameFile(file_, other.LocalPath()))
      otherBase_ = FindTyped(other.base.ArchiveFolder());
    SideListing listing;
    complete_ = contents_->Complete() && !contents_->HeadersEncrypted() && !LacksEndMark();
    listing.base.complete = complete_ && side == kRight;
    if (const TableOfContents::Folder* folder = FindTyped(inner_)) {
      inner_ = folder->path;
      ListFolder(*folder, scan, 0, listing.base);
    }
    if (!listing.base.complete) listing.unread.emplace_back(DelBackslash(base.FullPath()));
    return listing;
  }

  bool ComparesContents() const override { return base.archiveType == kZip; }

  bool Read(const SyncFile& file, Sink& sink) override {
    const ArchiveEntry* entry = contents_->FindFile(InnerName(file.name), file.locator);
    return entry && Extract(*entry, sink);
  }

  LocalContents ContentsOfFiles(std::span<const SyncFile> files, Operation& operation) override {
    std::vector<FileData> entries;
    for (const SyncFile& file : files) entries.push_back(EntryOf(file));
    return ContentsOf(InArchive(file_, inner_, base.archiveType), entries, *operation.progress,
                      &operation.host);
  }

  // Those that need another name or a question take the way through a work folder.
  bool Fetch(std::span<const Transfer> transfers, const std::string& folder, SyncRun& run) override {
    std::vector<Transfer> direct, others;
    for (const Transfer& each : transfers) {
      if (!CheckFoldersOnWay(each, folder, run.operation)) return false;
      const bool plain =
          each.target == each.file.name && !(each.IsUnforeseenIn(folder) && PathExists(folder + each.target));
      (plain ? direct : others).push_back(each);
    }
    if (!direct.empty() && Unpack(direct, folder, run.operation).outcome != UnpackResult::Done) return false;
    if (others.empty()) return true;
    const WorkFolder work = WorkFolder::Create();
    if (work.Path().empty()) return TellFolderNotMade(run.operation, work.Path());
    const std::int64_t done = run.operation.doneBytes;
    if (Unpack(others, work.Path() + '\\', run.operation).outcome != UnpackResult::Done) return false;
    run.operation.doneBytes = done;
    return CopyLocally(others, work.Path() + '\\', folder, run);
  }

  bool Put(std::span<const Transfer> transfers, const std::string& folder, SyncRun& run) override {
    HeldArchive archive(file_, base.archiveType);
    if (archive.Take(run.operation) != PackOutcome::Done) return false;
    if (HoldsOneFile(base.archiveType) && PathExists(file_) &&
        !std::ranges::all_of(transfers, &Transfer::replaces))
      return ShowNotSupported(run.operation.host), false;
    std::vector<Transfer> taken(transfers.begin(), transfers.end());
    if (!LeaveOutChanged(taken, Spared::FromReplacing, archive, run.operation, folder)) return false;
    if (taken.empty()) return true;
    PackRequest request{.packer = base.archiveType,
                        .archive = file_,
                        .innerFolder = inner_,
                        .sourceFolder = folder,
                        .held = &archive};
    for (const Transfer& each : taken) {
      request.entries.push_back({.Name = each.file.name});
      request.exactNames.push_back(InnerName(each.target));
    }
    return PackFiles(request, run.operation) == PackOutcome::Done;
  }

  bool Delete(std::span<const SyncFile> files, SyncRun& run) override {
    std::vector<Transfer> doomed;
    for (const SyncFile& file : files)
      doomed.push_back({.file = file, .target = file.name, .replaces = &file});
    HeldArchive archive(file_, base.archiveType);
    if (archive.Take(run.operation) != PackOutcome::Done) return false;
    if (!LeaveOutChanged(doomed, Spared::FromDeleting, archive, run.operation)) return false;
    PackRequest request{
        .action = PackAction::Delete, .packer = base.archiveType, .archive = file_, .held = &archive};
    for (const Transfer& each : doomed) request.entries.push_back(EntryOf(each.file));
    return doomed.empty() || PackFiles(request, run.operation) == PackOutcome::Done;
  }

 private:
  bool ReadContents(Progress& progress) {
    contents_ = ContentsOfArchive(file_, {.type = base.archiveType, .progress = &progress, .wholeSet = true});
    return contents_ != nullptr;
  }

  const TableOfContents::Folder* FindTyped(std::string_view folder) const {
    return contents_->FindFolder(folder, TableOfContents::Spelling::Typed);
  }

  // By its exact name in the archive.
  std::optional<SyncFile> FileNamed(const std::string& name) {
    const ArchiveEntry* entry = contents_->FindFile(name);
    return entry && entry->name == name ? std::optional(FileOf(*entry)) : std::nullopt;
  }

  // The list may be old, and so is a look at the archive after a question. An entry that is gone needs no
  // deletion. False: the run ends.
  bool LeaveOutChanged(std::vector<Transfer>& transfers, Spared spared, HeldArchive& archive,
                       Operation& operation, const std::string& sources = {}) const {
    for (;;) {
      ArchiveSide now(base);
      now.contents_ = archive.Read(operation);
      if (!now.contents_) return operation.progress->GoOn();
      std::vector<std::pair<std::string, Spared>> changed;
      std::erase_if(transfers, [&](const Transfer& each) {
        if (!sources.empty() && each.BringsLessFrom(sources)) {
          changed.emplace_back(sources + each.file.name, Spared::FromCopying);
          return true;
        }
        const std::optional<SyncFile> there = now.FileNamed(InnerName(each.target));
        if (!there) return spared == Spared::FromDeleting;
        if (each.IsUnforeseen(*there)) changed.emplace_back(file_ + '\\' + InnerName(each.target), spared);
        return each.IsUnforeseen(*there);
      });
      if (changed.empty()) return true;
      for (const auto& [path, why] : changed)
        if (!TellChanged(operation, path, why)) return false;
    }
  }

  // A TAR that was cut between two entries reads like a whole one. A full disk often cuts there.
  bool LacksEndMark() const {
    if (contents_->Type() != kTar || contents_->Entries().empty()) return false;
    const ArchiveEntry& last = contents_->Entries().back();
    Entry file;
    return Stat(file_, file) ||
           static_cast<std::int64_t>(file.size) < last.locator + last.packedSize + 2 * kTarBlock;
  }

  std::string InnerName(std::string_view name) const { return AddBackslash(inner_).append(name); }

  FileData EntryOf(const SyncFile& file) const {
    return {.Name = InnerName(file.name), .Size = file.size, .Seq = file.locator, .DateTime = file.time};
  }

  bool Extract(const ArchiveEntry& entry, Sink& sink) {
    std::call_once(opened_, [this] { archive_ = OpenArchive(file_, {.type = base.archiveType}); });
    std::unique_lock lock(mutex_, std::defer_lock);
    if (archive_ && !archive_->SideBySide()) lock.lock();
    return archive_ && archive_->Extract(entry, sink) == Result::Ok;
  }

  UnpackResult Unpack(const std::vector<Transfer>& transfers, const std::string& folder,
                      Operation& operation) const {
    UnpackRequest request{
        .archive = file_, .type = base.archiveType, .shownFolder = inner_, .target = folder};
    for (const Transfer& each : transfers) request.entries.push_back(EntryOf(each.file));
    return UnpackFiles(request, operation);
  }

  void ListFolder(const TableOfContents::Folder& folder, const SyncScan& scan, int depth,
                  ListedFolder& listed) {
    scan.CountFolder();
    listed.complete = complete_;
    std::unordered_set<std::string_view> names;  // of equal ones the last counts
    for (auto each = folder.files.rbegin(); each != folder.files.rend(); ++each) {
      const std::string_view name = NameOf((*each)->name);
      if (!names.insert(name).second) continue;
      if ((*each)->kind == EntryKind::SymbolicLink) listed.links.emplace_back(name);
      if (scan.Takes(name, depth)) listed.files.push_back(FileOf(**each));
    }
    for (const int index : folder.folders) {
      const TableOfContents::Folder& below = contents_->FolderAt(index);
      if (const std::string name(NameOf(below.path)); &below == otherBase_)
        listed.unlisted.push_back(name);
      else if (scan.Enters(name, depth))
        ListFolder(below, scan, depth + 1, listed.folders.emplace_back(ListedFolder{name}));
    }
  }

  SyncFile FileOf(const ArchiveEntry& entry) {
    SyncFile file{.name = std::string(NameOf(entry.name)),
                  .size = entry.size,
                  .locator = entry.locator,
                  .time = entry.time,
                  .exactTime = entry.exactTime.value_or(0),
                  .link = entry.kind == EntryKind::SymbolicLink};
    if (entry.kind == EntryKind::HardLink)
      if (const ArchiveEntry* original = contents_->Resolve(entry, entry.link)) file.size = original->size;
    if (file.link) file.linkText = entry.link;
    if (StringSink text(kLongestLink); file.link && entry.link.empty() && Extract(entry, text))
      file.linkText = text.text;
    return file;
  }

  const std::string file_;
  std::string inner_;  // after List as the archive spells it
  Contents contents_;
  bool complete_ = false;
  const TableOfContents::Folder* otherBase_ = nullptr;  // where both sides lie in this archive
  std::once_flag opened_;
  std::mutex mutex_;
  std::unique_ptr<Archive> archive_;
};

}  // namespace

std::shared_ptr<SyncSide> MakeArchiveSide(const Location& base) {
  return std::make_shared<ArchiveSide>(base);
}

}  // namespace tools
