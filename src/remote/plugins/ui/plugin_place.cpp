#include "remote/plugins/ui/plugin_place.h"

#include <atomic>

#include "foundation/files/look_up.h"
#include "foundation/text/path_text.h"
#include "foundation/text_ids.h"
#include "foundation/texts.h"
#include "panels/model/shell_place.h"
#include "panels/model/view_mode.h"
#include "panels/navigation.h"
#include "panels/refresh.h"
#include "platform/clock.h"
#include "platform/files/entry.h"
#include "platform/paths.h"
#include "remote/connections/boxes.h"
#include "remote/panel_items.h"
#include "remote/plugins/plugin_path.h"
#include "remote/plugins/plugin_transfer.h"
#include "remote/plugins/ui/entry_commands.h"
#include "remote/plugins/ui/plugin_job.h"

namespace fsplugin {
namespace {

// A text brings the wait window. A plug-in with neither of these newer functions may show a progress of its
// own, and gets time for that.
void ShowListingLate(PluginUse& plugin) {
  constexpr int kLate = 5000;
  const bool newStyle = plugin.Functions().FsExtractCustomIcon || plugin.Functions().FsSetDefaultParams;
  plugin.caller.onPercent = [&progress = plugin.caller.progress,
                             due = NowMs() + (newStyle ? 0 : kLate)](int percent) {
    progress.Percent(percent);
    if (NowMs() >= due) progress.Text(LoadLangString(text::kGetDirectory));
  };
  plugin.caller.onPercent(0);
}

std::optional<PanelListing> ListForPanel(PluginUse& plugin, const std::string& folder,
                                         const std::string& filter) {
  ShowListingLate(plugin);
  const StatusFrame status(plugin, folder, FS_OP_LIST);
  std::optional<PluginListing> listed = plugin.List(folder);
  if (!listed) return std::nullopt;
  return PanelListing{.place = {.path = folder + "\\"},
                      .items = remote::PanelItemsOf(std::move(listed->entries), filter)};
}

// Of a copy that went to an editor, taken from `origin` when that looked like `taken`. False: the changed
// copy stays.
bool WriteBack(const std::string& origin, const std::shared_ptr<FileData>& taken, const std::string& copy) {
  PanelHost().Beep(BeepKind::Question);
  const std::string question =
      FormatText(text::kUploadChangedFile, DisplayName(NameOf(copy)), DisplayName(origin));
  if (remote::AskYesNo(PanelHost(), question, "Zarvane") != kYes) return false;
  const auto sent = AwaitPlugin(origin, [=, before = *taken](PluginUse& plugin) {
    FileData now = before;
    const CopyResult end = FsPluginPutFile(plugin, *plugin.caller.host, copy, origin, now);
    return std::pair(end, now);
  });
  if (sent && sent->first == kSkipped) return false;
  if (!sent || sent->first != kDone)
    return remote::AskYesNo(PanelHost(), FormatText(text::kKeepChangedFile, DisplayName(copy)), "Zarvane") ==
           kNo;
  *taken = sent->second;
  PlacesChanged({{.path = origin}});
  return true;
}

class PluginRenames : public Renames {
 public:
  PluginRenames(PluginUse plugin, const std::string& folder)
      : plugin_(std::move(plugin)), status_(plugin_, folder, FS_OP_RENAME_SEVERAL) {
    plugin_.callsAfterCancel = true;
  }

  IoError Rename(const FileData& entry, std::string_view newName) override {
    const std::string target = std::string(FolderOf(entry.Name)).append(newName);
    const FileResult result = plugin_.RenMov(entry.Name, entry, target, {.move = true});
    return result == FileResult::Done ? 0 : result == FileResult::Exists ? io::kAlreadyExists : io::kDenied;
  }

 private:
  PluginUse plugin_;
  const StatusFrame status_;
};

class PluginPlace : public PlaceProvider {
 public:
  PlaceKind Kind() const override { return PlaceKind::Plugin; }

  bool Load(Side side, const Location& place, const LoadOptions& options) override {
    const std::string folder = ResolvePath(place.path, {});
    const auto usable = std::make_shared<std::atomic<bool>>(true);
    auto listing = AwaitForPanel([=, filter = Panel(side).mask](Progress& progress, OperationHost& host) {
      std::optional<PanelListing> listing;
      PluginUse plugin(folder, progress, &host);
      if (plugin) listing = ListForPanel(plugin, folder, filter);
      if (listing || !progress.GoOn()) return listing;
      *usable = static_cast<bool>(plugin);
      Warn(host, plugin.WithReason(FormatText(text::kCannotRead, ShortPath(folder))));
      return listing;
    });
    // In a local folder in its stead the next key would hit other files than the user thinks.
    if (!listing || !*listing)
      return !options.quiet && *usable && RootOf(Panel(side).location.path) == RootOf(folder);
    if (Panel(side).view == PanelView::Tree) BackToFiles(Panel(side));
    InstallListing(side, std::move(**listing), options);
    return true;
  }

  std::optional<PlaceOrigin> OriginOf(const Location& place) override {
    if (FsPluginRemotePath(place.path) != "\\") return std::nullopt;
    return PlaceOrigin{ShellPlace(shell_folder::kNetwork), PluginNameOf(place.path)};
  }

  bool OpenEntry(Side side, const FileData& entry, const EntryOpening& how) override {
    OpenFsPluginEntry(side, entry, how.inTerminal);
    return true;
  }
  bool TakeTypedLine(Side side, std::string_view line) override {
    SendFsPluginQuote(side, line);
    return true;
  }
  bool RenameInRow(Side side, std::string_view typed) override {
    RenameCursorEntry(side, typed);
    return true;
  }
  bool ChangeAttributes(Side side) override {
    ChangeFsPluginAttributes(side);
    return true;
  }

  LocalContents Contents(const Location& place, std::span<const FileData> entries, Progress& progress,
                         OperationHost* host) override {
    PluginUse plugin(place.path, progress, host);
    if (!plugin || !plugin.Functions().FsGetFile) return {.supported = !progress.GoOn()};
    LocalContents contents{.copies = WorkFolder::Create()};
    if (contents.copies.Path().empty()) return {};
    for (const FileData& entry : entries) {
      const std::string path = place.PathOf(entry.Name);
      std::string local = contents.copies.Path() + "\\" + LocalName(entry.Name);
      while (PathExists(local)) local = NextCopyName(local);
      const FileResult result = FsPluginGetFile(plugin, path, entry, local);
      if (result == FileResult::Aborted) return {};
      if (result == FileResult::Done)
        contents.files.push_back(
            {.path = local,
             .writeBack = std::bind_front(WriteBack, path, std::make_shared<FileData>(entry))});
      else if (Entry part; host && Stat(local, part) == 0 && part.IsPlainFile() && part.size > 0)
        contents.files.push_back({.path = local, .complete = false});
    }
    return contents;
  }

  std::optional<FolderSum> SumOfFolder(const Location& place, std::string_view folder, std::int64_t cluster,
                                       const std::stop_token& stop) override {
    Progress progress;
    const std::stop_callback cancel(stop, [&] { progress.Cancel(); });
    PluginUse plugin(place.path, progress, nullptr);
    if (!plugin) return std::nullopt;
    const FileData entry{.Name = std::string(folder), .Attr = attr::kFolder};
    const StatusFrame status(plugin, place.PathOf(folder), FS_OP_SUM);
    return SumFsPluginSelection(plugin, place.path, {&entry, 1}, cluster);
  }

  IoError AllNames(const Location& place, std::vector<std::string>& names, Progress& progress,
                   OperationHost& host) override {
    PluginUse plugin(place.path, progress, &host);
    if (!plugin) return io::kNoPath;
    if (!plugin.Functions().FsRenMovFile) return io::kNotSupported;
    const StatusFrame status(plugin, place.path, FS_OP_LIST);
    const std::optional<PluginListing> listing = plugin.List(place.path);
    if (!listing) return io::kNoPath;
    for (const FileData& entry : listing->entries) names.push_back(entry.Name);
    return 0;
  }

  std::unique_ptr<Renames> BeginRenames(const Location& place, Progress& progress,
                                        OperationHost& host) override {
    PluginUse plugin(place.path, progress, &host);
    return plugin ? std::make_unique<PluginRenames>(std::move(plugin), place.path) : nullptr;
  }
};

}  // namespace

std::shared_ptr<PlaceProvider> MakePluginPlace() {
  return std::make_shared<PluginPlace>();
}

}  // namespace fsplugin
