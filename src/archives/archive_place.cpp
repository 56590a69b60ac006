#include "archives/archive_place.h"

#include <algorithm>
#include <map>
#include <unordered_map>

#include "archives/archive_listing.h"
#include "archives/archive_texts.h"
#include "archives/pack/panel_changes.h"
#include "archives/unpack/unpack.h"
#include "foundation/files/drives.h"
#include "foundation/files/edited_copies.h"
#include "foundation/settings.h"
#include "foundation/text/path_text.h"
#include "foundation/texts.h"
#include "platform/paths.h"

namespace archives {
namespace {

using Table = archives::Contents;

// Goes on after every error, and gives no password and no volume.
class Unattended : public OperationHost {
  int Ask(const Question&) override { return kCancel; }
  int Box(const BoxText&) override { return kOk; }
  int AskText(TextQuestion&) override { return kCancel; }
  void Tell(Message) override {}
  void Beep(BeepKind) override {}
};

struct Loaded {
  enum { Listed, Cancelled, NoFile, Damaged, NoFolder } outcome = Cancelled;
  Table contents = {};
  PanelListing listing = {};
};

// `nearest`: a folder that is gone gives way to the one above it.
Loaded ReadForPanel(const ListingRequest& request, bool nearest, Progress& progress, OperationHost& host) {
  const std::string_view archive = request.place.ArchiveFile();
  if (Entry file; Stat(archive, file) != 0) return {Loaded::NoFile};
  const Table contents =
      ContentsOfArchive(archive, {.type = request.place.archiveType, .host = &host, .progress = &progress});
  if (!progress.GoOn()) return {Loaded::Cancelled};
  if (!contents || (!contents->Complete() && contents->Entries().empty() && !contents->HeadersEncrypted()))
    return {Loaded::Damaged};
  Location place = request.place;
  const TableOfContents::Folder* folder;
  while (!(folder = contents->FindFolder(place.ArchiveFolder())) && nearest) place = place.Parent();
  if (!folder) return {Loaded::NoFolder};
  return {Loaded::Listed, contents, ListFolder(*contents, *folder, request, progress)};
}

void TellDamaged(std::string_view archive) {
  PanelHost().Beep(BeepKind::Warning);
  PanelHost().Box({.text = LoadLangString(text::kErrorInPackedFile) + DisplayName(archive) + "!",
                   .icon = BoxIcon::Warning});
}

void TellAtEntering(const TableOfContents& contents) {
  if (!contents.Complete()) PanelHost().Beep(BeepKind::Default);
  if (contents.Type() == kArj && !contents.Entries().empty() &&
      (contents.Entries().front().flags & flag::kMultiVolume))
    PanelHost().Box({.text = LoadLangString(text::kArjVolume), .icon = BoxIcon::Warning});
}

}  // namespace

struct ArchivePlace::State {
  Table shown[2];                              // by side; keeps the tables alive
  std::map<std::string, PlaceOrigin> origins;  // by the path of an inner archive's copy

  // By a panel, or because an archive that was taken out of it is.
  bool InUse(const std::string& copy) const {
    for (const Side side : kSides)
      if (Panel(side).location.ArchiveFile() == copy) return true;
    return std::ranges::any_of(origins,
                               [&](const auto& inner) { return inner.second.place.ArchiveFile() == copy; });
  }

  void Forget(const std::string& copy) {
    const PlaceOrigin origin = origins.extract(copy).mapped();
    for (const Side side : kSides) {
      if (Panel(side).location.FullPath() != FolderOf(copy)) continue;
      Panel(side).cursorNameAfterReread = origin.name;
      LoadPanelPath(side, origin.place);
    }
  }
};

ArchivePlace::ArchivePlace() : state_(std::make_shared<State>()) {
  for (const Side side : kSides) {
    Panel(side).placeChanged.Add([side, held = std::weak_ptr(state_)] {
      if (const auto state = held.lock(); state && !Panel(side).location.IsArchive())
        state->shown[side].reset();
    });
  }
}

const TableOfContents* ArchivePlace::Shown(Side side) const {
  return state_->shown[side].get();
}

bool ArchivePlace::Load(Side side, const Location& place, const LoadOptions& options) {
  PanelState& panel = Panel(side);
  const ListingRequest request{.place = place,
                               .mask = panel.mask,
                               .programs = panel.filter == PanelFilter::Programs,
                               .branchView = options.branchView,
                               .showHidden = CurrentSettings()->showHiddenSystem};
  const bool nearest = options.keepPosition || panel.location.Kind() == PlaceKind::None;
  const auto loaded = std::make_shared<Loaded>();
  const auto read = [=](Progress& progress, OperationHost& host) {
    *loaded = ReadForPanel(request, nearest, progress, host);
  };
  if (!RunForPanel(read) || loaded->outcome == Loaded::Cancelled) return !options.quiet;
  if (loaded->outcome == Loaded::Damaged) {
    TellDamaged(place.ArchiveFile());
    return false;
  }
  if (loaded->outcome != Loaded::Listed) {
    if (options.quiet || nearest) return false;
    PanelHost().Beep(BeepKind::Default);
    return true;
  }
  const bool enters = panel.location.ArchiveFile() != place.ArchiveFile();
  if (panel.view == PanelView::Tree) panel.view = panel.savedView;
  state_->shown[side] = loaded->contents;
  InstallListing(side, std::move(loaded->listing), options);
  if (enters) TellAtEntering(*loaded->contents);
  return true;
}

void ArchivePlace::EnterCopy(Side side, const std::string& name, LocalContents copy) {
  const LocalFile& file = copy.files.front();
  const PlaceOrigin origin{Panel(side).location, name};
  (void)SetAttributes(file.path, attr::kArchive);
  if (!LoadPanelPath(side, InArchive(file.path, {}), {.quiet = true, .record = false})) return;
  copy.copies.Keep();
  state_->origins[file.path] = origin;
  WatchEditedCopy({.path = file.path,
                   .inUse = [state = state_, path = file.path] { return state->InUse(path); },
                   .question = file.question,
                   .writeBack = file.writeBack,
                   .done = [state = state_, path = file.path] { state->Forget(path); }});
}

std::optional<PlaceOrigin> ArchivePlace::OriginOf(const Location& place) {
  const auto found = state_->origins.find(std::string(place.ArchiveFile()));
  if (found == state_->origins.end() || !place.ArchiveFolder().empty()) return std::nullopt;
  return found->second;
}

std::optional<Location> ArchivePlace::Recognise(std::string_view file) {
  const int type = GetArchiveType(file);
  return type == kNoArchive ? std::nullopt : std::optional(InArchive(file, {}, type));
}

LocalContents ArchivePlace::Contents(const Location& place, std::span<const FileData> entries,
                                     Progress& progress, OperationHost* host) {
  LocalContents contents{.copies = WorkFolder::Create()};
  if (contents.copies.Path().empty()) return contents;
  const UnpackRequest request{.archive = std::string(place.ArchiveFile()),
                              .type = place.archiveType,
                              .entries = {entries.begin(), entries.end()},
                              .shownFolder = std::string(place.ArchiveFolder()),
                              .target = contents.copies.Path() + '\\',
                              .mayRename = false,
                              .linksAsFiles = true};
  Unattended nobody;
  Operation operation(host ? *host : nobody, std::shared_ptr<Progress>(&progress, [](Progress*) {}));
  operation.flags = overwrite::kAll | overwrite::kReadOnly | overwrite::kHidden;
  progress.Text(LoadLangString(text::kUnpacking));
  EntryStates states(entries.size());
  const UnpackResult result = UnpackFiles(request, operation, &states);
  operation.Finish();
  if (result.outcome == UnpackResult::Cancelled) return {};

  const std::vector<EntryStates::State> reached = states.Look();
  for (std::size_t i = 0; i < entries.size(); ++i) {
    if (reached[i] != EntryStates::Done) continue;
    const std::string& name = entries[i].Name;
    const std::size_t cut = IsInsideFolder(name, request.shownFolder) ? request.shownFolder.size() + 1 : 0;
    contents.files.push_back(
        {.path = *request.target + name.substr(cut),
         .question = FormatText(text::kRepack, DisplayName(NameOf(name)), DisplayName(request.archive)),
         .writeBack = [archive = request.archive, entry = entries[i],
                       password = result.password](const std::string& copy) {
           return RepackEditedCopy(copy, archive, entry, password);
         }});
  }
  return contents;
}

std::optional<FolderSum> ArchivePlace::SumOfFolder(const Location& place, std::string_view folder,
                                                   std::int64_t cluster, const std::stop_token&) {
  const Table contents = ContentsOfArchive(place.ArchiveFile(), {.type = place.archiveType});
  const TableOfContents::Folder* found = contents ? contents->FindFolder(folder) : nullptr;
  if (!found) return std::nullopt;
  FolderSum sum;
  for (const ArchiveEntry* entry : contents->Below(*found)) {
    if (entry->IsFolder()) continue;
    const std::int64_t size = entry->SizeForSum();
    sum.size += size;
    sum.inClusters += ClusteredSize(size, cluster);
    ++sum.files;
  }
  return sum;
}

}  // namespace archives
