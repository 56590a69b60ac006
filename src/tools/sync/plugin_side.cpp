#include <algorithm>
#include <unordered_map>

#include "foundation/text/path_text.h"
#include "foundation/text_ids.h"
#include "foundation/texts.h"
#include "platform/files/entry.h"
#include "platform/paths.h"
#include "remote/connections/boxes.h"
#include "remote/plugins/plugin_path.h"
#include "remote/plugins/plugin_transfer.h"
#include "tools/sync/sides.h"

namespace tools {

namespace {

using namespace fsplugin;

SyncFile FileOf(const FileData& entry) {
  return {.name = entry.Name, .size = entry.Size, .time = entry.DateTime};
}

// One step of a run, with what the plug-in holds by now.
class PluginRun {
 public:
  PluginRun(const std::string& base, SyncRun& run)
      : plugin(base, *run.operation.progress, &run.operation.host), run_(run) {}
  PluginUse plugin;

  // std::nullopt: there is no such file. One that cannot be listed gets values that match no listed file.
  std::optional<SyncFile> LookAgain(const std::string& path) {
    if (seenFolder_ != FolderOf(path)) {
      seenFolder_ = FolderOf(path);
      const std::optional<PluginListing> listing = plugin.List(seenFolder_);
      listed_ = listing.has_value();
      seen_.clear();
      if (listing)
        for (const FileData& entry : listing->entries)
          seen_[entry.Name] = entry.IsDir() ? SyncFile{.link = true} : FileOf(entry);
    }
    if (const auto found = seen_.find(std::string(NameOf(path))); found != seen_.end()) return found->second;
    return listed_ ? std::nullopt : std::optional(SyncFile{.link = true});
  }
  void ForgetSeen() { seenFolder_.clear(); }

  // False: the run ends.
  bool Transfer(std::string_view source, bool unforeseen, const std::function<CopyResult()>& transfer) {
    Operation& operation = run_.operation;
    if (unforeseen) std::swap(operation.flags, run_.unforeseenFlags);
    const CopyResult end = transfer();
    if (unforeseen) std::swap(operation.flags, run_.unforeseenFlags);
    if (end != kFailed) return end != kStopped;
    return remote::AskYesNo(operation.host, LoadLangString(text::kTransferFailedContinue),
                            DisplayName(source)) == kYes;
  }

 private:
  SyncRun& run_;
  std::string seenFolder_;
  bool listed_ = false;
  std::unordered_map<std::string, SyncFile> seen_;
};

class PluginSide : public SyncSide {
 public:
  using SyncSide::SyncSide;

  std::optional<SideListing> List(const SyncScan& scan, Side, const SyncSide&) override {
    PluginUse plugin(base.path, scan.progress, &scan.host);
    if (!plugin) return std::nullopt;
    const StatusFrame status(plugin, base.path, FS_OP_SYNC_LIST);
    SideListing listing;
    return ListFolder(plugin, base.path, scan, 0, listing.base, listing.unread)
               ? std::optional(std::move(listing))
               : std::nullopt;
  }

  std::string ListedOtherwise(const std::string& folder, const std::vector<std::string>&,
                              SyncRun& run) override {
    PluginUse plugin(base.path, *run.operation.progress, &run.operation.host);
    const std::string path(DelBackslash(PathOf(folder)));
    const auto listing = plugin ? plugin.List(path) : std::nullopt;
    return listing && NamesOf(listing->entries) == listed_[path] ? "" : path;
  }

  LocalContents ContentsOfFiles(std::span<const SyncFile> files, Operation& operation) override {
    LocalContents contents{.copies = WorkFolder::Create()};
    const std::string folder = AddBackslash(contents.copies.Path());
    std::vector<Transfer> transfers;
    for (const SyncFile& file : files) transfers.push_back({file, file.name});
    SyncRun run{.operation = operation};
    if (folder.empty() || !Fetch(transfers, folder, run)) return {};
    for (const SyncFile& file : files)
      if (const std::string copy = folder + LocalName(file.name); PathExists(copy))
        contents.files.push_back({copy});
    return contents;
  }

  bool Fetch(std::span<const Transfer> transfers, const std::string& folder, SyncRun& run) override {
    PluginRun step(base.path, run);
    if (!Offers(step.plugin, &EntryPoints::FsGetFile)) return false;
    const StatusFrame status(step.plugin, base.path, FS_OP_SYNC_GET);
    PluginDownload download(step.plugin, run.operation);
    return std::ranges::all_of(transfers, [&](const Transfer& each) {
      const std::string path = PathOf(each.file.name);
      const FileData entry{
          .Name = std::string(NameOf(path)), .Size = each.file.size, .DateTime = each.file.time};
      const bool unforeseen =
          each.IsUnforeseenIn(folder) || LocalName(each.target) != each.target ||
          (each.replaces && step.LookAgain(path).value_or(each.file).IsLessThan(each.file));
      return CheckFoldersOnWay(each, folder, run.operation) && step.Transfer(path, unforeseen, [&] {
        return download.Download(path, entry, folder, each.target);
      });
    });
  }

  bool Put(std::span<const Transfer> transfers, const std::string& folder, SyncRun& run) override {
    PluginRun step(base.path, run);
    if (!Offers(step.plugin, &EntryPoints::FsPutFile)) return false;
    const StatusFrame status(step.plugin, base.path, FS_OP_SYNC_PUT);
    PluginUpload upload(step.plugin, run.operation);
    return std::ranges::all_of(transfers, [&](const Transfer& each) {
      const std::string local = folder + each.file.name, path = PathOf(each.target);
      const bool unforeseen = each.replaces ? each.IsUnforeseen(step.LookAgain(path).value_or(SyncFile())) ||
                                                  each.BringsLessFrom(folder)
                                            : each.unforeseen;
      NoteSent(run, base.path, path);
      return step.Transfer(local, unforeseen, [&] { return upload.Upload(local, path, RootOf(path)); });
    });
  }

  bool Delete(std::span<const SyncFile> files, SyncRun& run) override {
    PluginRun step(base.path, run);
    if (!Offers(step.plugin, &EntryPoints::FsDeleteFile)) return false;
    const StatusFrame status(step.plugin, base.path, FS_OP_SYNC_DELETE);
    Operation& operation = run.operation;
    std::string firstFailed;
    const auto firstMissing = [&](const std::string& folder, const std::set<std::string>& names) {
      const auto missing =
          std::ranges::find_if(names, [&](const auto& each) { return !step.LookAgain(folder + each); });
      return missing == names.end() ? std::nullopt : std::optional(*missing);
    };
    for (std::size_t i = 0; i < files.size(); ++i) {
      const std::string path = PathOf(files[i].name);
      operation.progress->Names(DisplayName(path), {});
      operation.progress->Percent(static_cast<int>(i * 100 / files.size()));
      const Deleting deleting = CheckRenamed(run, path, firstMissing);
      const std::optional<SyncFile> now = step.LookAgain(path);
      if (!step.plugin.GoOn() || deleting == Deleting::RunEnds) return false;
      if (deleting == Deleting::Spared) continue;
      if (now && !now->LooksLike(files[i])) {
        if (!TellChanged(operation, path, Spared::FromDeleting)) return false;
        step.ForgetSeen();  // the question may have been open for long
      } else if (now && !step.plugin.DeleteFile(path) && firstFailed.empty()) {
        firstFailed = path;
      }
    }
    if (!firstFailed.empty() && step.plugin.GoOn())
      WarnAbout(operation.host, text::kFileNotDeleted, DisplayName(firstFailed));
    return firstFailed.empty();
  }

 private:
  template <class Function>
  static bool Offers(const PluginUse& plugin, Function EntryPoints::*function) {
    if (plugin && plugin.Functions().*function) return true;
    if (plugin.GoOn()) ShowNotSupported(*plugin.caller.host);
    return false;
  }

  // False: it cannot be listed at all.
  bool ListFolder(PluginUse& plugin, const std::string& path, const SyncScan& scan, int depth,
                  ListedFolder& folder, std::vector<std::string>& unread) {
    scan.CountFolder();
    const std::optional<PluginListing> listing = plugin.List(path);
    folder.complete = listing.has_value();
    if (!listing) unread.push_back(path);
    if (!listing) return false;
    listed_[path] = NamesOf(listing->entries);
    for (const FileData& entry : listing->entries) {
      if (entry.Flags & flag::kLink)
        folder.unlisted.push_back(entry.Name);
      else if (entry.IsDir() && scan.Enters(entry.Name, depth))
        ListFolder(plugin, path + "\\" + entry.Name, scan, depth + 1,
                   folder.folders.emplace_back(ListedFolder{entry.Name}), unread);
      else if (!entry.IsDir() && scan.Takes(entry.Name, depth))
        folder.files.push_back(FileOf(entry));
      // Its copy on a disk bears another name, and must not be deleted as one that lacks a partner.
      if (LocalName(entry.Name) != entry.Name) folder.unlisted.push_back(LocalName(entry.Name));
    }
    if (!listing->complete) folder.complete = false;
    return true;
  }

  NamesByFolder listed_;
};

}  // namespace

std::shared_ptr<SyncSide> MakePluginSide(const std::string& path) {
  return std::make_shared<PluginSide>(Location{.path = ResolvePath(path, {})});
}

}  // namespace tools
