#include "panels/local_folders.h"

#include "foundation/files/drives.h"
#include "foundation/files/tree_walk.h"
#include "foundation/settings.h"
#include "foundation/text/path_text.h"
#include "foundation/text_ids.h"
#include "foundation/texts.h"
#include "panels/tree/tree_cache.h"
#include "panels/tree/tree_panel.h"
#include "platform/files/changing.h"
#include "platform/files/folders.h"

namespace {

void ShowNoDrive(Side side) {
  PanelState& panel = Panel(side);
  panel.SetList(tfilecollection(panel.Order()));
  panel.listing = Listing::Stale;
  panel.listKind = PanelListKind::Location;
  panel.branchView = false;
  panel.infoText = LoadLangString(text::kDriveNotFound);
  panel.SetPath({});
  PanelHost().Beep(BeepKind::Error);
}

bool LoadFolder(Side side, std::string path, const LoadOptions& options) {
  PanelState& panel = Panel(side);
  FolderRequest request{.path = std::move(path),
                        .mask = panel.mask,
                        .programs = panel.filter == PanelFilter::Programs,
                        .branchView = options.branchView,
                        .comments = panel.commentsView,
                        .quiet = options.quiet,
                        .current = std::string(DelBackslash(panel.GetPanelFullPath())),
                        .other = std::string(DelBackslash(Panel(Other(side)).GetPanelDir())),
                        .shownArchive = std::string(panel.location.ArchiveFile())};
  auto answer = AwaitForPanel(
      [=](Progress& progress, OperationHost& host) { return ReadPanelFolder(request, host, progress); });
  if (!answer) return !options.quiet;
  switch (answer->outcome) {
    case FolderAnswer::Listed:
      InstallListing(side, std::move(answer->listing), options);
      (void)ChangeDir(panel.location.path);
      return true;
    case FolderAnswer::Archive:
      return LoadPanelPath(side, answer->listing.place, options);
    case FolderAnswer::NoDrive:
      ShowNoDrive(side);
      return true;
    case FolderAnswer::Failed:
      break;
  }
  return false;
}

}  // namespace

bool LocalFolders::Load(Side side, const Location& place, const LoadOptions& options) {
  PanelState& panel = Panel(side);
  if (panel.view == PanelView::Tree) {
    if (LoadTreePanel(side, {.path = place.path}, options)) return true;
    panel.view = panel.savedView;
  }
  return LoadFolder(side, place.path, options);
}

LocalContents LocalFolders::Contents(const Location& place, std::span<const FileData> entries, Progress&,
                                     OperationHost*) {
  LocalContents contents;
  for (const FileData& entry : entries) contents.files.push_back({place.PathOf(entry.Name)});
  return contents;
}

std::optional<FolderSum> LocalFolders::SumOfFolder(const Location& place, std::string_view folder,
                                                   std::int64_t cluster, const std::stop_token& stop) {
  FolderSum sum;
  for (TreeWalk walk(place.PathOf(folder), {.stop = stop}); const TreeStep* step = walk.Next();)
    if (step->kind == TreeStep::File) sum.AddFile(static_cast<std::int64_t>(step->entry.size), cluster);
  return sum;
}

IoError LocalFolders::AllNames(const Location& place, std::vector<std::string>& names, Progress&,
                               OperationHost&) {
  DirReader reader;
  IoError error = reader.Open(place.FullPath(), true);
  for (Entry entry; !error && !(error = reader.Next(entry));)
    if (!IsDotDir(entry.name)) names.push_back(std::move(entry.name));
  return error == io::kNoMoreFiles ? 0 : error;
}

namespace {

class LocalRenames : public Renames {
 public:
  ~LocalRenames() override { UpdateTreeCaches(); }

  IoError Rename(const FileData& entry, std::string_view newName) override {
    const std::string target = std::string(FolderOf(entry.Name)).append(newName);
    if (const IoError error = ::Rename(entry.Name, target)) return error;
    Entry renamed;
    if (Stat(target, renamed) != 0 || renamed.link) return 0;
    if (renamed.IsFolder())
      NoteRenamedDir(entry.Name, target);
    else if (!(renamed.attr & attr::kArchive) && CurrentSettings()->setArchiveBitOnRename)
      (void)SetAttributes(target, renamed.OwnAttributes() | attr::kArchive);  // not every volume stores it
    return 0;
  }
};

}  // namespace

std::unique_ptr<Renames> LocalFolders::BeginRenames(const Location&, Progress&, OperationHost&) {
  return std::make_unique<LocalRenames>();
}
