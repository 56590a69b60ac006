#include "archives/pack/panel_changes.h"

#include <functional>

#include "archives/pack/pack.h"
#include "archives/pack/sources.h"
#include "fileops/job/overwrite.h"
#include "fileops/job/typed_names.h"
#include "foundation/files/look_up.h"
#include "foundation/text/path_text.h"
#include "foundation/text/target_mask.h"
#include "foundation/text_ids.h"
#include "foundation/texts.h"
#include "panels/load.h"
#include "panels/refresh.h"
#include "platform/paths.h"

namespace archives {
namespace {

bool AwaitChange(const std::function<PackOutcome(Operation&)>& change) {
  bool done = false;
  RunForPanel(
      [&](Progress& progress, OperationHost& host) {
        Operation operation(host, {std::shared_ptr<void>(), &progress});  // which outlives the job
        progress.Text(LoadLangString(text::kPackingPleaseWait));
        done = change(operation) == PackOutcome::Done;
        operation.Finish();
      },
      false);
  PlacesChanged();
  return done;
}

// The cursor goes to what leads to the new name.
bool ChangeShownArchive(Side side, PackRequest request) {
  const Location place = Panel(side).location;
  request.archive = place.ArchiveFile();
  if (!AwaitChange([&](Operation& operation) { return PackFiles(request, operation); })) return false;
  const std::size_t end = request.newName.find('\\', AddBackslash(place.ArchiveFolder()).size());
  Panel(side).cursorNameAfterReread =
      request.newName.substr(0, Panel(side).branchView ? std::string::npos : end);
  return true;
}

std::string InnerPath(std::string_view folder, std::string_view typed) {
  const bool fromTop = typed.starts_with('\\') || typed.starts_with('/');
  return ResolveInnerName(SpellTypedNames("\\" + (fromTop ? "" : AddBackslash(folder)) + std::string(typed)));
}

bool AskAboutChange(int question, const FileData& entry, OperationHost& host) {
  return host.Box({.text = FormatText(question, DisplayName(entry.LastPart())),
                   .buttons = BoxButtons::YesNo,
                   .icon = BoxIcon::Warning,
                   .defaultButton = 2}) == kYes;
}

}  // namespace

bool MakeDirInZip(Side side, std::string_view typed) {
  return ChangeShownArchive(side, {.action = PackAction::MakeFolder,
                                   .newName = InnerPath(Panel(side).location.ArchiveFolder(), typed)});
}

bool RenameInZip(Side side, const FileData& entry, std::string_view typed) {
  std::string name(typed);
  if (NameOf(typed).find_first_of("*?") != std::string_view::npos)
    name = std::string(FolderOf(typed)) + ApplyTargetMask(NameOf(typed), entry.LastPart());
  else if (NameOf(typed) == "..")
    name += "\\" + std::string(entry.LastPart());
  return ChangeShownArchive(
      side,
      {.action = PackAction::Rename, .entries = {entry}, .newName = InnerPath(FolderOf(entry.Name), name)});
}

void OfferSelfExtractor(std::string_view oldPath, const std::string& newPath) {
  if (!HasExt(oldPath, "zip") || !HasExt(newPath, "exe")) return;
  const BoxText question{.text = LoadLangString(text::kMakeSelfExtracting),
                         .buttons = BoxButtons::YesNo,
                         .icon = BoxIcon::Question};
  if (PanelHost().Box(question) != kYes) return;
  AwaitChange([&](Operation& operation) {
    return PackFiles({.action = PackAction::Rewrite, .archive = newPath}, operation);
  });
}

void PackFilesFromList(const std::string& listFile, const std::string& archive, const std::string& folder) {
  AwaitChange([&](Operation& operation) {
    const PackRequest request{.packer = kBuiltInZip,
                              .archive = archive,
                              .sourceFolder = folder,
                              .entries = EntriesOfListFile(listFile, folder)};
    operation.flags = GetOverwriteFlags();
    return request.entries.empty() ? PackOutcome::Done : PackFiles(request, operation);
  });
}

std::string PackedOriginal::VersionIn(const Contents& contents) const {
  const ArchiveEntry* now = contents ? contents->FindFile(entry.Name, entry.Seq) : nullptr;
  if (now && (now->kind == EntryKind::SymbolicLink || now->kind == EntryKind::HardLink))
    now = FileBehindLink(archive, *contents, *now, password);
  return now ? std::to_string(now->size) + ' ' + std::to_string(now->exactTime.value_or(now->time)) + ' ' +
                   std::to_string(now->crc)
             : "";
}

bool RepackEditedCopy(const std::string& copy, PackedOriginal& original) {
  return AwaitChange([&](Operation& operation) {
    if (!PathExists(original.archive)) {
      operation.host.Box({LoadLangString(text::kNoSuchFile), DisplayName(original.archive), BoxButtons::Ok,
                          BoxIcon::Warning});
      return PackOutcome::Failed;
    }
    HeldArchive archive(original.archive, original.type);
    if (const PackOutcome outcome = archive.Take(operation); outcome != PackOutcome::Done) return outcome;
    const auto version = [&] { return original.VersionIn(archive.Read(operation)); };
    for (std::string now; (now = version()) != original.version; original.version = now)
      if (!AskAboutChange(now.empty() ? text::kGoneFromArchive : text::kChangedInArchive, original.entry,
                          operation.host))
        return PackOutcome::Cancelled;
    const PackOutcome outcome =
        RepackIntoArchive(copy, archive, original.entry, original.password, operation);
    if (outcome == PackOutcome::Done) original.version = version();
    return outcome;
  });
}

}  // namespace archives
