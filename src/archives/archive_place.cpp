#include "archives/archive_place.h"

#include <algorithm>
#include <map>
#include <mutex>

#include "archives/archive_listing.h"
#include "archives/pack/panel_changes.h"
#include "archives/packers/plugin_registry.h"
#include "archives/unpack/unpack.h"
#include "foundation/files/edited_copies.h"
#include "foundation/settings.h"
#include "foundation/text/path_text.h"
#include "foundation/text_ids.h"
#include "foundation/texts.h"
#include "panels/model/inner_archives.h"
#include "panels/tabs/folder_tabs.h"
#include "platform/files/changing.h"
#include "platform/paths.h"

namespace archives {
namespace {

using Table = archives::Contents;

const LoadOptions kIntoCopy{.quiet = true, .record = false};

// Goes on after every error, and gives no volume and an empty password: encrypted files are left out.
class Unattended : public UnattendedHost {
  int Ask(const Question&) override { return kFirstAnswer; }  // "Skip"
  int AskText(TextQuestion&) override { return kOk; }
  int Box(const BoxText& box) override {
    return box.text == LoadLangString(text::kInsertLastDisk) ? kCancel : kOk;
  }
};

struct Loaded {
  enum { Listed, Cancelled, NoFile, Damaged, NoFolder } outcome = Cancelled;
  Table contents = {};
  PanelListing listing = {};
  std::string fault = {};  // of Damaged: why its plug-in cannot read it
};

// `nearest`: when the folder is gone, lists the nearest one above it that exists.
Loaded ReadForPanel(const ListingRequest& request, bool nearest, Progress& progress, OperationHost& host) {
  const std::string_view archive = request.place.ArchiveFile();
  if (Entry file; Stat(archive, file) != 0) return {Loaded::NoFile};
  const Table contents =
      ContentsOfArchive(archive, {.type = request.place.archiveType, .host = &host, .progress = &progress});
  if (!progress.GoOn()) return {Loaded::Cancelled};
  if (!contents || (!contents->Complete() && contents->Entries().empty() && !contents->HeadersEncrypted()))
    return {.outcome = Loaded::Damaged, .fault = PluginFault(GetArchiveType(archive))};
  Location place = request.place;
  const TableOfContents::Folder* folder;
  const auto spelling = nearest ? TableOfContents::Spelling::Exact : TableOfContents::Spelling::Typed;
  while (!(folder = contents->FindFolder(place.ArchiveFolder(), spelling)) && nearest) place = place.Parent();
  if (!folder) return {Loaded::NoFolder};
  return {Loaded::Listed, contents, ListFolder(*contents, *folder, request, progress)};
}

void TellDamaged(std::string_view archive, const std::string& fault = {}) {
  PanelHost().Beep(BeepKind::Warning);
  PanelHost().Box({.text = fault.empty()
                               ? LoadLangString(text::kErrorInPackedFile) + DisplayName(archive) + "!"
                               : TextAbout(text::kPackerPluginDoesNotLoad, fault),
                   .icon = BoxIcon::Warning});
}

// What could be read of a damaged archive is shown all the same.
void TellAtEntering(std::string_view archive, const TableOfContents& contents) {
  if (!contents.Complete() && !contents.HeadersEncrypted()) TellDamaged(archive);
  if (contents.Type() == kArj && !contents.Entries().empty() &&
      (contents.Entries().front().flags & flag::kMultiVolume))
    PanelHost().Box({.text = LoadLangString(text::kArjVolumesOnlyUnpack), .icon = BoxIcon::Warning});
}

// The copy of an archive that lies in another one. The write-backs of files that were taken out of it hold on
// to this record, and so keep the copy.
struct InnerArchive {
  const std::string copy;
  const std::string outer;            // the archive that it was taken from
  Entry outerWas = {}, copyWas = {};  // when the copy was made or written back

  void NoteInStep() {
    (void)Stat(outer, outerWas);
    (void)Stat(copy, copyWas);
  }
  bool InStep() const {
    Entry outerNow, copyNow;
    return Stat(outer, outerNow) == 0 && Unchanged(outerWas, outerNow) && Stat(copy, copyNow) == 0 &&
           Unchanged(copyWas, copyNow);
  }
};
using InnerPtr = std::shared_ptr<InnerArchive>;

}  // namespace

struct ArchivePlace::State {
  Table shown[2];  // by side; keeps the tables alive
  mutable std::mutex mutex;
  // By the copy's path; only the window's thread changes it.
  std::map<std::string, InnerPtr, std::less<>> inner;

  InnerPtr Find(std::string_view copy) const {
    const std::lock_guard lock(mutex);
    const auto found = inner.find(copy);
    return found == inner.end() ? nullptr : found->second;
  }

  void Add(const InnerPtr& archive, const PlaceOrigin& origin) {
    NoteInnerArchive(archive->copy, origin);
    const std::lock_guard lock(mutex);
    inner[archive->copy] = archive;
  }

  void Remove(const std::string& copy) {
    ForgetInnerArchive(copy);
    const std::lock_guard lock(mutex);
    inner.erase(copy);
  }

  static bool LiesIn(const Location& place, const std::string& copy) {
    const auto origin = OriginOfArchive(place.ArchiveFile());
    return origin && (place.ArchiveFile() == copy || LiesIn(origin->place, copy));
  }

  bool InPanel(const std::string& copy) const {
    return std::ranges::any_of(kSides, [&](Side side) { return LiesIn(Panel(side).location, copy); });
  }

  bool Wanted(const std::string& copy) const {
    for (const Side side : kSides)
      for (const DirTab& tab : Tabs(side).tabs)
        if (LiesIn(tab.place, copy)) return true;
    return inner.at(copy).use_count() > 1;
  }

  void Forget(const std::string& copy) {
    const PlaceOrigin origin = *OriginOfArchive(copy);
    Remove(copy);
    for (const Side side : kSides) {
      Panel(side).history.RemoveArchive(copy);
      if (Panel(side).location.FullPath() != FolderOf(copy)) continue;
      LoadPanelPath(side, origin.place, {.cursorName = origin.name});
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

const Table& ArchivePlace::Shown(Side side) const {
  return state_->shown[side];
}

bool ArchivePlace::Load(Side side, const Location& place, const LoadOptions& options) {
  PanelState& panel = Panel(side);
  const ListingRequest request{.place = place,
                               .mask = panel.mask,
                               .programs = panel.filter == PanelFilter::Programs,
                               .branchView = options.branchView,
                               .showHidden = CurrentSettings()->showHiddenSystem};
  const bool nearest = options.keepPosition || panel.location.Kind() == PlaceKind::None;
  auto loaded = AwaitForPanel([=](Progress& progress, OperationHost& host) {
    return ReadForPanel(request, nearest, progress, host);
  });
  if (!loaded || loaded->outcome == Loaded::Cancelled) return !options.quiet;
  if (loaded->outcome == Loaded::Damaged) {
    TellDamaged(place.ArchiveFile(), loaded->fault);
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
  if (enters) TellAtEntering(place.ArchiveFile(), *loaded->contents);
  return true;
}

bool ArchivePlace::EnterKeptCopy(Side side, const std::string& name) {
  for (const auto& [copy, inner] : state_->inner) {
    const bool same =
        inner->outer == Panel(side).location.ArchiveFile() && OriginOfArchive(copy)->name == name;
    if (same && inner->InStep()) return LoadPanelPath(side, InArchive(copy, {}), kIntoCopy);
  }
  return false;
}

void ArchivePlace::EnterCopy(Side side, const std::string& name, LocalContents copy) {
  const LocalFile& file = copy.files.front();
  (void)SetAttributes(file.path, attr::kArchive);
  const Location& outer = Panel(side).location;
  const auto inner =
      std::make_shared<InnerArchive>(InnerArchive{file.path, std::string(outer.ArchiveFile())});
  inner->NoteInStep();
  state_->Add(inner, {outer, name});
  if (!LoadPanelPath(side, InArchive(file.path, {}), kIntoCopy)) return state_->Remove(file.path);
  copy.copies.Keep();
  const auto writeBack = [state = state_, repack = file.writeBack](const std::string& path) {
    if (!repack(path)) return false;
    state->Find(path)->NoteInStep();
    return true;
  };
  WatchEditedCopy({.path = file.path,
                   .inUse = std::bind_front(&State::InPanel, state_, file.path),
                   .wanted = std::bind_front(&State::Wanted, state_, file.path),
                   .question = file.question,
                   .writeBack = writeBack,
                   .done = std::bind_front(&State::Forget, state_, file.path)});
}

std::optional<PlaceOrigin> ArchivePlace::OriginOf(const Location& place) {
  return place.ArchiveFolder().empty() ? OriginOfArchive(place.ArchiveFile()) : std::nullopt;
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
  progress.Text(LoadLangString(text::kUnpackAction));
  EntryStates states(entries.size());
  const UnpackResult result = UnpackFiles(request, operation, &states);
  operation.Finish();
  if (result.outcome == UnpackResult::Cancelled) return {};

  const std::string shown = DisplayName(DelBackslash(PathThroughArchives(InArchive(request.archive, {}))));
  const InnerPtr keeps = state_->Find(request.archive);
  const std::vector<EntryStates::State> reached = states.States();
  for (std::size_t i = 0; i < entries.size(); ++i) {
    if (reached[i] != EntryStates::Done) continue;
    const std::string& name = entries[i].Name;
    const auto original = std::make_shared<PackedOriginal>(
        PackedOriginal{request.archive, request.type, entries[i], result.password});
    original->version = original->VersionIn(result.contents);
    contents.files.push_back(
        {.path = std::string(*request.target).append(request.NameInTarget(name)),
         .question = FormatText(text::kRepackChangedFile, DisplayName(NameOf(name)), shown),
         .writeBack = [original, keeps](const std::string& copy) {
           return RepackEditedCopy(copy, *original);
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
  for (const ArchiveEntry* entry : contents->Below(*found))
    if (!entry->IsFolder()) sum.AddFile(entry->SizeForSum(), cluster);
  return sum;
}

}  // namespace archives
