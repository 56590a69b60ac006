#include <algorithm>
#include <deque>
#include <unordered_map>

#include "fileops/copy/copy_engine.h"
#include "fileops/copy/small_file.h"
#include "fileops/delete/delete_engine.h"
#include "fileops/delete/delete_plan.h"
#include "fileops/question_buttons.h"
#include "foundation/files/look_up.h"
#include "foundation/files/make_and_erase.h"
#include "foundation/files/tree_walk.h"
#include "foundation/text/file_date.h"
#include "foundation/text/path_text.h"
#include "foundation/text_ids.h"
#include "foundation/texts.h"
#include "foundation/work/thread_pool.h"
#include "foundation/work/warn.h"
#include "panels/tree/tree_cache.h"
#include "platform/desktop/trash.h"
#include "platform/files/changing.h"
#include "platform/files/links.h"
#include "tools/sync/sides.h"

namespace tools {

namespace {

constexpr std::uint32_t kOwnerMayAll = 0700;

// Helpers copy small files ahead, in groups of one folder each; all that may ask happens behind them, in
// order.
class LocalCopy {
 public:
  LocalCopy(const std::string& from, const std::string& to, SyncRun& run)
      : from_(from), to_(to), run_(run), operation_(run.operation) {}

  bool Run(std::span<const Transfer> transfers) {
    if (IoError error = ForceCreateDir(to_); error && !IsDirectory(to_))
      return TellFolderNotMade(operation_, to_);
    Entry source;
    style_ = StyleOf(operation_, Stat(from_, source) ? 0 : source.volume, from_);
    bool goOn = true;
    while (goOn && !transfers.empty()) {
      std::size_t count = 1;
      while (count < std::min(transfers.size(), kMostInGroup) &&
             FolderOf(transfers[count].file.name) == FolderOf(transfers[0].file.name) &&
             FolderOf(transfers[count].target) == FolderOf(transfers[0].target))
        ++count;
      goOn = SendAhead(transfers.first(count)) && FinishCopies(kMostWaiting);
      transfers = transfers.subspan(count);
    }
    goOn = goOn && FinishCopies(0);
    pool_.Drop();
    for (auto folder = locked_.rbegin(); folder != locked_.rend(); ++folder)
      if (!operation_.targetFolders.Swapped(folder->first)) (void)SetMode(folder->first, folder->second);
    return goOn;
  }

 private:
  static constexpr std::size_t kMostInGroup = 128, kMostWaiting = 32;  // each group holds its folder open

  struct Group {
    std::span<const Transfer> transfers;
    std::vector<SmallFile> files = {};
    ThreadPool::Ticket job = {};
  };

  // Makes the folders of `target` with the modes of their sources. Both names end in a backslash. True: the
  // last one is new; false: it existed; std::nullopt: it could not be made.
  std::optional<bool> MakeFolders(std::string_view source, std::string_view target) {
    if (target.empty()) return false;
    if (const auto known = isNew_.find(std::string(target)); known != isNew_.end()) return known->second;
    source = DelBackslash(source);
    if (!MakeFolders(FolderOf(source), FolderOf(DelBackslash(target))).has_value()) return std::nullopt;
    const std::string original = from_ + std::string(source), path = to_ + std::string(DelBackslash(target));
    Entry entry;
    const std::uint32_t mode = Stat(original, entry) ? kOwnerMayAll : entry.mode & 0777;
    const bool made = MakeDir(path, mode | kOwnerMayAll) == 0;
    if (!made && !IsDirectory(path)) return std::nullopt;
    if (made) NoteCreatedDir(path);
    if (made && operation_.copyAccess && CopyAccess(original, path) == 0 && Stat(path, entry) == 0)
      (void)SetMode(path, (entry.mode & 07777) | kOwnerMayAll);
    if (made && (~mode & kOwnerMayAll) && Stat(path, entry) == 0) {
      operation_.targetFolders.NoteIfNew(path);
      locked_.emplace_back(path, entry.mode & 07777 & (mode | ~kOwnerMayAll));
    }
    if (made && run_.takesAll) AddEmptyFolders(original, path);
    return isNew_[std::string(target)] = made;
  }

  // Of a new one. Some programs need them, as git does.
  static void AddEmptyFolders(const std::string& source, const std::string& target) {
    TreeWalk walk(source, {.namesOnly = true});
    while (const TreeStep* step = walk.Next()) {
      if (step->kind != TreeStep::Folder || step->depth == 0) continue;
      for (const auto& [path, mode] : FoldersWithoutFiles(step->path))
        if (const std::string made = target + path.substr(source.size()); MakeDir(made, mode) == 0)
          NoteCreatedDir(made);
      walk.SkipFolder();
    }
  }

  // With their modes; none, where there is a file in one of them.
  static std::vector<std::pair<std::string, std::uint32_t>> FoldersWithoutFiles(const std::string& top) {
    std::vector<std::pair<std::string, std::uint32_t>> folders;
    TreeWalk walk(top);
    while (const TreeStep* step = walk.Next()) {
      if (step->kind == TreeStep::File || step->kind == TreeStep::Failed) return {};
      if (step->kind == TreeStep::Folder) folders.emplace_back(step->path, step->entry.mode & 0777);
    }
    return folders;
  }

  bool SendAhead(std::span<const Transfer> transfers) {
    const std::string_view folder = FolderOf(transfers[0].target);
    if (const std::string link = LinkOnWay(transfers[0].target, to_); !link.empty())
      return FinishCopies(0) && SkipBehindLink(run_, link);
    if (!CheckFoldersOnWay(transfers[0], to_, operation_)) return false;
    const std::optional<bool> isNew = MakeFolders(FolderOf(transfers[0].file.name), folder);
    if (!isNew) return FinishCopies(0) && SkipUnmadeFolder(run_, to_ + std::string(folder));
    operation_.targetFolders.NoteIfNew(to_ + std::string(folder));
    Group& group = waiting_.emplace_back(Group{transfers});
    const HeldPath first(from_ + transfers[0].file.name);
    for (const Transfer& each : transfers)
      group.files.push_back({.source = {from_ + each.file.name, first.Folder()},
                             .target = to_ + each.target,
                             .mayExist = !*isNew});
    const std::optional<HeldPath> held = operation_.targetFolders.HoldUnlessSwapped(group.files[0].target);
    group.job = pool_.Add(
        [this, &group, into = held ? held->Folder() : nullptr, stop = operation_.progress->StopToken()] {
          for (std::size_t i = 0; i < group.files.size() && !stop.stop_requested(); ++i)
            if (into && !group.transfers[i].file.link)
              CopySmallFile(group.files[i], {group.files[i].target, into}, style_);
        });
    return true;
  }

  // Ends groups in their order until at most `left` wait. False: the run ends.
  bool FinishCopies(std::size_t left) {
    for (; waiting_.size() > left; waiting_.pop_front()) {
      const Group& group = waiting_.front();
      pool_.Await(group.job);
      for (std::size_t i = 0; i < group.files.size(); ++i)
        if (!operation_.GoOn() || Stops(Finish(group.files[i], group.transfers[i]))) return false;
    }
    return true;
  }

  CopyResult Finish(const SmallFile& file, const Transfer& transfer) {
    operation_.progress->Names(file.source.Path(), file.target);
    if (file.done) return TakeOverCopy(operation_, file);
    const bool unforeseen = transfer.IsUnforeseenIn(to_) || transfer.BringsLessFrom(from_);
    if (unforeseen) std::swap(operation_.flags, run_.unforeseenFlags);
    const CopyResult result = BringEntry(operation_, file.source, file.target).result;
    if (unforeseen) std::swap(operation_.flags, run_.unforeseenFlags);
    return result;
  }

  const std::string &from_, &to_;
  SyncRun& run_;
  Operation& operation_;
  CopyStyle style_;
  std::unordered_map<std::string, bool> isNew_;                // target folders that are there
  std::vector<std::pair<std::string, std::uint32_t>> locked_;  // they get their modes when they are filled
  std::deque<Group> waiting_;
  ThreadPool pool_{CoreCount()};  // last: its threads use the others
};

class FolderSide : public SyncSide {
 public:
  using SyncSide::SyncSide;

  std::optional<SideListing> List(const SyncScan& scan, Side, const SyncSide& other) override {
    Entry otherSide;
    const bool otherIsLocal = !other.IsRemote() && Stat(other.LocalPath(), otherSide) == 0;
    SideListing listing;
    std::vector<ListedFolder*> open;  // null: one that is passed over
    bool hadSubfolder = false;        // the folder that ends next
    TreeWalk walk(
        base.path,
        {.stop = scan.progress.StopToken(), .enterStart = true, .wholeDrive = IsRootPath(base.path)});
    while (const TreeStep* step = walk.Next()) {
      const Entry& entry = step->entry;
      const bool isOther = otherIsLocal && entry.volume == otherSide.volume && entry.inode == otherSide.inode;
      // What this very tool has deleted there is no part of a backup.
      const bool isTrash = entry.IsFolder() && IsTrash(step->path);
      if (step->depth == 0 && (step->kind == TreeStep::Failed || step->kind == TreeStep::File))
        return std::nullopt;
      if (step->kind == TreeStep::File) {
        AddFile(*open.back(), *step, scan, isOther);
      } else if (step->kind == TreeStep::Failed) {
        open.back()->complete = false;
        listing.unread.push_back(step->path);
      } else if (step->kind == TreeStep::FolderEnd) {
        // Incomplete, but not through a subfolder: the walk has stayed out of it.
        if (open.back() && !step->complete && !hadSubfolder) open.back()->complete = false;
        open.pop_back();
        hadSubfolder = true;
      } else if (step->depth > 0 && (isOther || isTrash || !scan.Enters(entry.name, step->depth - 1))) {
        if (isOther || isTrash) open.back()->unlisted.push_back(entry.name);
        open.push_back(nullptr);
        walk.SkipFolder();
      } else {
        open.push_back(open.empty() ? &listing.base
                                    : &open.back()->folders.emplace_back(ListedFolder{
                                          .name = entry.name, .volume = entry.volume, .inode = entry.inode}));
        hadSubfolder = false;
        if (step->depth == 0 || walk.Folder()->IsMounted()) listing.places.Note(step->Held());
        scan.CountFolder();
      }
    }
    return listing;
  }

  bool ComparesContents() const override { return true; }

  LocalContents ContentsOfFiles(std::span<const SyncFile> files, Operation&) override {
    LocalContents contents;
    for (const SyncFile& file : files) contents.files.push_back({PathOf(file.name)});
    return contents;
  }

  bool Fetch(std::span<const Transfer> transfers, const std::string& folder, SyncRun& run) override {
    return CopyLocally(transfers, base.FullPath(), folder, run);
  }
  bool Put(std::span<const Transfer> transfers, const std::string& folder, SyncRun& run) override {
    return CopyLocally(transfers, folder, base.FullPath(), run);
  }

  bool Delete(std::span<const SyncFile> files, SyncRun& run) override {
    for (std::size_t i = 0; i < files.size(); ++i) {
      const HeldPath file(PathOf(files[i].name), OpenThroughNoLink(FolderOf(files[i].name)));
      run.operation.progress->Names(file.Path(), {});
      if (!run.operation.GoOn() || Stops(DeleteListed(file, files[i], run))) return false;
      run.operation.progress->Percent(static_cast<int>((i + 1) * 100 / files.size()));
    }
    return true;
  }

 private:
  static CopyResult DeleteListed(const HeldPath& file, const SyncFile& listed, SyncRun& run) {
    if (!HasChanged(file.Reach(), listed))
      return DeleteOneFile(run.operation, file, run.recycle && LiesBesideTrash(run.operation, file), true);
    return TellChanged(run.operation, file.Path(), Spared::FromDeleting) ? kSkipped : kStopped;
  }

  // FAT keeps every other second, and a server may have its files there.
  bool MayCutTimes(const TreeStep& step) {
    const auto [known, added] = cutsTimes_.try_emplace(step.entry.volume);
    if (Volume volume; added && VolumeOf(step.path, volume) == 0)
      known->second = !volume.keepsTimesAndRights || volume.kind == VolumeKind::Network;
    return known->second;
  }

  void AddFile(ListedFolder& folder, const TreeStep& step, const SyncScan& scan, bool isOther) {
    Entry entry = step.entry;
    if (entry.link) folder.links.push_back(entry.name);
    SyncFile file{.name = entry.name, .link = entry.link && !scan.followsLinks, .isOtherSide = isOther};
    if (file.link ? ReadLinkText(step.Held().Reach(), file.linkText, entry) != 0 : !entry.IsPlainFile())
      return folder.unlisted.push_back(file.name);
    file.size = static_cast<std::int64_t>(file.link ? file.linkText.size() : entry.size);
    file.SetTime(entry.modified);
    file.roughTime = entry.modified % kFatStep == 0 && MayCutTimes(step);
    if (scan.Takes(file.name, step.depth - 1)) folder.files.push_back(std::move(file));
  }

  // The list may be old: a link that has taken the place of a folder leads nowhere.
  std::shared_ptr<const OpenFolder> OpenThroughNoLink(std::string_view folder) const {
    auto open = std::make_shared<OpenFolder>();
    if (folder.empty()) {
      (void)open->Open(base.path, true);
    } else {
      folder = DelBackslash(folder);
      (void)open->Open(HeldPath(PathOf(folder), OpenThroughNoLink(FolderOf(folder))));
    }
    return open;
  }

  std::unordered_map<std::uint64_t, bool> cutsTimes_;  // by volume
};

}  // namespace

bool HasChanged(std::string_view path, const SyncFile& listed) {
  Entry now;
  if (Stat(path, now)) return false;
  if (std::string text; listed.link) return ReadLinkText(path, text, now) != 0 || text != listed.linkText;
  SyncFile there{.size = static_cast<std::int64_t>(now.size)};
  there.SetTime(now.modified);
  return !now.IsPlainFile() || !there.LooksLike(listed);
}

bool TellChanged(Operation& operation, std::string_view path, Spared spared) {
  return AskUser(operation.host, FormatText(static_cast<int>(spared), ShortPath(path)),
                 LoadLangString(buttons::SkipCancel::kText)) == buttons::SkipCancel::kSkip;
}

std::string LinkOnWay(std::string_view target, const std::string& folder) {
  for (std::string_view way = FolderOf(target); !way.empty(); way = FolderOf(DelBackslash(way)))
    if (Entry entry; Stat(DelBackslash(folder + std::string(way)), entry) == 0 && entry.link)
      return folder + std::string(way);
  return "";
}

bool CheckFoldersOnWay(const Transfer& transfer, const std::string& folder, Operation& operation) {
  if (const std::string link = LinkOnWay(transfer.target, folder); !link.empty())
    return Warn(operation.host, FormatText(text::kNothingWrittenBehindLink, ShortPath(link))), false;
  for (std::string_view way = FolderOf(transfer.target);; way = FolderOf(DelBackslash(way))) {
    const std::string path = folder + std::string(way);
    if (operation.targetFolders.Swapped(path))
      return Warn(operation.host, FormatText(text::kTargetFolderSwapped, ShortPath(path))), false;
    if (way.empty()) return true;
  }
}

bool SkipBehindLink(SyncRun& run, const std::string& link) {
  if (run.unmadeFolder == link) return true;
  run.unmadeFolder = link;
  return AskUser(run.operation.host, FormatText(text::kNothingWrittenBehindLink, ShortPath(link)),
                 LoadLangString(buttons::SkipCancel::kText)) == buttons::SkipCancel::kSkip;
}

bool TellFolderNotMade(Operation& operation, std::string_view folder) {
  Warn(operation.host, FormatText(text::kFolderNotCreated, ShortPath(folder)));
  return false;
}

bool SkipUnmadeFolder(SyncRun& run, std::string_view folder) {
  if (!run.unmadeFolder.empty() && folder.starts_with(run.unmadeFolder)) return true;
  const std::size_t root = CutToRoot(folder).size();
  for (std::string_view above = folder; above.size() > root && !IsDirectory(above);) {
    folder = above;
    above = FolderOf(DelBackslash(above));
  }
  run.unmadeFolder = folder;
  return AskUser(run.operation.host, FormatText(text::kFolderNotCreated, ShortPath(folder)),
                 LoadLangString(buttons::SkipCancel::kText)) == buttons::SkipCancel::kSkip;
}

bool CopyLocally(std::span<const Transfer> transfers, const std::string& from, const std::string& to,
                 SyncRun& run) {
  return transfers.empty() || LocalCopy(from, to, run).Run(transfers);
}

std::shared_ptr<SyncSide> MakeFolderSide(const std::string& folder) {
  return std::make_shared<FolderSide>(Location{.path = folder});
}

}  // namespace tools
