#include "archives/ui/pack_commands.h"

#include <QWidget>
#include <algorithm>

#include "archives/detection.h"
#include "archives/first_use.h"
#include "archives/pack/listed_deletion.h"
#include "archives/pack/pack.h"
#include "archives/pack/pack_error.h"
#include "archives/pack/panel_changes.h"
#include "archives/ui/archive_job.h"
#include "archives/ui/pack_dialog.h"
#include "archives/ui/unpack_archives_command.h"
#include "archives/ui/unpack_command.h"
#include "archives/unpack/unpack.h"
#include "fileops/delete/delete_plan.h"
#include "fileops/job/typed_names.h"
#include "fileops/job/ui/command_steps.h"
#include "fileops/ui/copy_command.h"
#include "fileops/ui/entry_commands.h"
#include "foundation/settings.h"
#include "foundation/text/path_text.h"
#include "foundation/text_ids.h"
#include "foundation/texts.h"
#include "foundation/ui/await.h"
#include "foundation/ui/dialogs/input_dialogs.h"
#include "foundation/ui/message_box.h"
#include "panels/local_folder_of.h"
#include "panels/refresh.h"
#include "platform/paths.h"

namespace archives {
namespace {

constexpr char kSection[] = "Packer", kPackerKey[] = "LastUsedPacker", kPathsKey[] = "ZIPDirectoryOfFile",
               kRecurseKey[] = "ZIPRecurseSubdirs";

int Remembered(const char* key) {
  return MainSettings().GetInt(kSection, key, 1);
}

void Remember(const char* key, int value) {
  if (value != Remembered(key)) (void)MainSettings().Set(kSection, key, std::to_string(value));
}

// Asking

// What a target without a folder counts from. A folder in a tree is not packed into itself.
std::string SourceFolder(const PanelState& panel) {
  return panel.view == PanelView::Tree ? panel.GetPanelDir() : LocalFolderOf(panel);
}

PackQuestion AskFor(QWidget* window, Side side, const PanelEntries& taken, int packer, bool fixed) {
  PackQuestion question{.folder = SourceFolder(Panel(side)),
                        .recurse = Remembered(kRecurseKey) != 0,
                        .withPaths = Remembered(kPathsKey) != 0};
  PackForm& form = question.form;
  form.files = taken.entries.size();
  form.fixed = fixed;
  Await(window, [&](Progress&) {
    form.plugins = OfferedPlugins(PackerPlugins(), packer, fixed);
    const bool offered = IsPluginType(packer) ? std::ranges::count(form.plugins, packer, &PluginChoice::type)
                                              : ParsePackerPrefix(GetPackerPrefix(packer) + ":") == packer &&
                                                    packer != kBuiltInZip && packer != kOutsideZip;
    form.packer = offered || fixed ? packer : kZip;
  });
  return question;
}

// In the other panel's folder, or with the name alone beside the sources.
PackQuestion AskForNewArchive(QWidget* window, Side side, const PanelEntries& taken, bool besideSource) {
  PackQuestion question = AskFor(window, side, taken, Remembered(kPackerKey), false);
  const ArchiveProposal proposal = MakeDefaultArchiveName(taken.entries, taken.folder, question.form.packer);
  question.archive = (besideSource ? "" : ShownLocalFolder(Panel(Other(side)))) + proposal.name;
  question.form.fileExtension = proposal.fileExtension;
  return question;
}

// Finds out the type of the archive. False: it is none, or its packer cannot do that, and the user knows.
bool CanChange(QWidget* window, PackRequest& request) {
  OperationHost& host = PanelHost();
  return Await(window, [&](Progress&) {
    request.packer = GetArchiveType(request.archive);
    if (request.packer == kNoArchive) return Refuse(host, LoadLangString(text::kNoValidArchive)), false;
    const bool can = CheckPackerCapabilities(request);
    if (!can) TellNotSupported(host, request.packer);
    return can;
  });
}

// Nothing: it cannot take these files, and the user knows.
std::optional<PackQuestion> AskForOldArchive(QWidget* window, Side side, const PanelEntries& taken,
                                             const Location& target, bool fromArchive) {
  PackRequest request{.archive = std::string(target.ArchiveFile()), .entries = taken.entries};
  if (!CanChange(window, request)) return std::nullopt;
  const int type = request.packer;
  const bool hasFolders =
      type == kZip || type == kRar || type == kUc2 || (!fromArchive && (type == kTar || IsPluginType(type)));
  const std::string_view inner = target.ArchiveFolder();
  if (!inner.empty() && !hasFolders)
    return Warn(window, LoadLangString(text::kNotIntoSubfolderOfArchive)), std::nullopt;
  PackQuestion question = AskFor(window, side, taken, type, true);
  question.archive = request.archive + (inner.empty() ? "" : "/" + std::string(inner));
  return question;
}

PackRequest RequestOf(const PackAnswer& answer, const PackQuestion& question, const PanelEntries& taken) {
  const PackTarget& target = answer.target;
  return {.action = answer.move ? PackAction::Move : PackAction::Add,
          .packer = answer.packer,
          .archive = (target.folder.empty() ? question.folder : target.folder) + SpellTypedNames(target.name),
          .innerFolder = target.innerFolder,
          .options = target.options,
          .password = answer.password,
          .sourceFolder = taken.folder,
          .entries = taken.entries,
          .recurse = answer.recurse,
          .withPaths = answer.withPaths};
}

// Working

bool NoteDone(PackOutcome outcome, const PackRequest& request, EntryStates& states) {
  if (outcome != PackOutcome::Done) return false;
  for (std::size_t i = 0; i < request.entries.size(); ++i) states.Set(i, EntryStates::Done);
  return true;
}

bool Run(const PackRequest& request, Operation& operation, EntryStates& states) {
  return NoteDone(PackFiles(request, operation), request, states);
}

bool RunSeparately(const PackRequest& all, const PackTarget& target, Operation& operation,
                   EntryStates& states) {
  PackRequest common = all;
  common.entries.clear();
  for (std::size_t i = 0; i < all.entries.size(); ++i) {
    operation.progress->Overall(100 * i / all.entries.size());
    if (PackFiles(SeparateRequest(common, all.entries[i], target), operation) != PackOutcome::Done)
      return false;
    states.Set(i, EntryStates::Done);
  }
  return true;
}

void PackLocalFiles(QWidget* window, Side side, PanelEntries taken, const PackQuestion& question) {
  const FolderLook seen = LookAtFolders(taken, std::string(FolderOf(question.archive)));
  const std::optional<PackAnswer> answer = ShowPackDialog(window, question);
  if (!answer) return;
  if (answer->packer == 0) {
    const OperationKind kind = answer->move ? OperationKind::Move : OperationKind::Copy;
    return StartCopyMove(window, {.kind = kind, .side = side, .target = answer->typed}, std::move(taken),
                         seen);
  }
  Remember(kPathsKey, answer->withPaths);
  Remember(kRecurseKey, answer->recurse);
  if (!question.form.fixed) Remember(kPackerKey, answer->packer);
  const auto work = [asked = RequestOf(*answer, question, taken), answer = *answer, seen](
                        Operation& operation, EntryStates& states) {
    PackRequest request = asked;
    request.seen = std::make_shared<SeenFolders>(seen.get());
    operation.targetFolders = *request.seen;
    return answer.separate ? RunSeparately(request, answer.target, operation, states)
                           : Run(request, operation, states);
  };
  StartArchiveJob(window,
                  {.side = side, .taken = std::move(taken), .work = work, .entriesLeave = answer->move});
}

// Through a work folder, which goes whatever the end is. Without a password of its own the new archive gets
// that of the old one, where the packer can take one.
bool Repack(UnpackRequest from, PackRequest to, Operation& operation, EntryStates& states) {
  if (!CheckPackerCapabilities(to)) return TellNotSupported(operation.host, to.packer), false;
  const WorkFolder work = WorkFolder::Create();
  if (work.Path().empty()) return operation.host.Beep(BeepKind::Error), false;
  from.target = to.sourceFolder = AddBackslash(work.Path());
  const std::uint32_t flags =
      std::exchange(operation.flags, overwrite::kAll | overwrite::kReadOnly | overwrite::kHidden);
  const UnpackResult unpacked = UnpackFiles(from, operation);
  if (unpacked.outcome != UnpackResult::Done) return false;
  operation.flags = flags;
  for (FileData& entry : to.entries) entry.Name = std::string(from.NameInTarget(entry.Name));
  if (to.password.empty() && Encrypts(to)) to.password = unpacked.password;
  return Run(to, operation, states);
}

// Commands

// From the archive that the panel shows into `target`, or into a new one.
void PackFilesCommand(QWidget* window, Side side, const std::optional<Location>& target, bool besideSource) {
  auto taken = TakeEntriesOrTell(window, side);
  if (!taken) return;
  const Location place = Panel(side).location;
  ConfigurePackersOnFirstUse();
  std::optional<PackQuestion> question = target ? AskForOldArchive(window, side, *taken, *target, true)
                                                : AskForNewArchive(window, side, *taken, besideSource);
  if (!question) return;
  question->mayMove = false;
  question->recurse = question->withPaths = true;
  const std::optional<PackAnswer> answer = ShowPackDialog(window, *question);
  if (!answer) return;
  if (answer->packer == 0) return UnpackFilesCommand(window, side, answer->typed);
  if (!target) Remember(kPackerKey, answer->packer);
  const UnpackRequest from{.archive = std::string(place.ArchiveFile()),
                           .type = place.archiveType,
                           .entries = taken->entries,
                           .shownFolder = std::string(place.ArchiveFolder())};
  const auto work = std::bind_front(Repack, from, RequestOf(*answer, *question, *taken));
  StartArchiveJob(window, {.side = side, .taken = std::move(*taken), .work = work});
}

// Entries with full paths count from the folder that holds them all.
std::optional<ChosenEntries> TakeFilesToPack(QWidget* window, Side side) {
  auto taken = TakeEntriesOrTell(window, side);
  if (!taken || !taken->folder.empty()) return taken;
  PanelEntries named = InCommonFolder(std::move(taken->entries));
  taken->folder = std::move(named.folder);
  taken->entries = std::move(named.entries);
  return taken;
}

void PackCommand(QWidget* window, Side side, bool besideSource, bool move) {
  if (Panel(side).location.IsArchive()) return PackFilesCommand(window, side, std::nullopt, besideSource);
  if (!HasLocalEntries(side)) return PanelHost().Beep(BeepKind::Warning);
  auto taken = TakeFilesToPack(window, side);
  if (!taken) return;
  PackQuestion question = AskForNewArchive(window, side, *taken, besideSource);
  question.move = move;
  question.form.maySeparate = true;
  PackLocalFiles(window, side, std::move(*taken), question);
}

Location TargetOf(const FileOrder& order) {
  return order.place.value_or(Panel(Other(order.side)).location);
}

void PackInto(QWidget* window, const FileOrder& order) {
  const bool move = order.operation == OperationKind::Move;
  if (!order.entries.empty())
    return PackFilesTo(window, order.side, InCommonFolder(order.entries), TargetOf(order), move);
  if (!HasLocalEntries(order.side)) return ShowNotSupported(PanelHost());
  if (auto taken = TakeFilesToPack(window, order.side))
    PackFilesTo(window, order.side, std::move(*taken), TargetOf(order), move);
}

void PackFromArchive(QWidget* window, const FileOrder& order) {
  const auto target = order.held.alt ? std::nullopt : std::optional(TargetOf(order));
  PackFilesCommand(window, order.side, target, order.held.ctrl);
}

std::string RemoveQuestion(const std::vector<FileData>& entries, bool toTrash) {
  const std::string what =
      entries.size() == 1
          ? FormatText(text::kReallyRemoveFromArchive, DisplayName(entries[0].Name))
          : FormatText(text::kReallyRemoveSeveralFromArchive, entries.size()) + FirstNames(entries);
  return toTrash ? what : what + NotRestorableLine(entries.size());
}

void DeleteFromArchiveCommand(QWidget* window, Side side, const ArchivePlace& place) {
  auto taken = TakeEntriesOrTell(window, side);
  if (!taken) return;
  const Contents listed = place.Shown(side);
  PackRequest request{.action = PackAction::Delete,
                      .archive = std::string(Panel(side).location.ArchiveFile()),
                      .entries = taken->entries};
  if (!CanChange(window, request)) return;
  ConfigurePackersOnFirstUse();
  // A GZ archive goes with its one file.
  const bool toTrash = Panel(side).location.archiveType == kGz && UsesTrash(false);
  if (!Agrees(window, kDeleteHelp, RemoveQuestion(taken->entries, toTrash), BoxButtons::YesNoCancel)) return;
  const auto work = [request, listed](Operation& operation, EntryStates& states) {
    return NoteDone(DeleteListed(request, *listed, operation), request, states);
  };
  StartArchiveJob(window, {.side = side, .taken = std::move(*taken), .work = work, .entriesLeave = true});
}

void MakeFolderCommand(QWidget* window, Side side) {
  TextQuestion question{.caption = "Zarvane", .prompt = LoadLangString(text::kNewFolder)};
  if (InputDialog(window, question) != kOk || question.text.empty()) return;
  const std::string path = SpellTypedNames(question.text);
  if (path.starts_with('\\') || IsAbsolutePath(path))
    CreatePanelDirectory(window, side, question.text);
  else
    MakeDirInZip(side, question.text);
}

// The type numbers may have shifted.
void UnloadPlugins() {
  UnloadPackerPlugins();
  for (const Side side : kSides) {
    if (!IsPluginType(Panel(side).location.archiveType)) continue;
    Panel(side).location.archiveType = kNoArchive;
    PlacesChanged({Panel(side).location});
  }
}

}  // namespace

void PackFilesTo(QWidget* window, Side side, PanelEntries entries, const Location& target, bool move) {
  ConfigurePackersOnFirstUse();
  std::optional<PackQuestion> question = AskForOldArchive(window, side, entries, target, false);
  if (!question) return;
  question->move = move;
  PackLocalFiles(window, side, std::move(entries), *question);
}

void AddPackCommands(Subsystem& archives, QWidget& window, std::shared_ptr<ArchivePlace> place) {
  QWidget* const over = &window;
  archives.unloadPlugins = UnloadPlugins;
  archives.Add({
      {cm_PackFiles,
       [=](const UserCommand& command) { PackCommand(over, ActivePanel(), command.modifiers.ctrl, false); }},
      {cm_UnpackFiles, [=](const UserCommand&) { UnpackCommand(over, ActivePanel(), false); }},
      {cm_TestArchives, [=](const UserCommand&) { UnpackCommand(over, ActivePanel(), true); }},
  });
  archives.fileCalls.insert(
      archives.fileCalls.end(),
      {
          {FileCall::PackFiles,
           [=](const FileOrder& order) { PackCommand(over, order.side, order.held.ctrl, order.held.shift); }},
          {FileCall::PackInto, std::bind_front(PackInto, over)},
          {FileCall::PackFromArchive, std::bind_front(PackFromArchive, over)},
          {FileCall::MakeFolderInArchive,
           [=](const FileOrder& order) { MakeFolderCommand(over, order.side); }},
          {FileCall::DeleteFromArchive,
           [=](const FileOrder& order) { DeleteFromArchiveCommand(over, order.side, *place); }},
      });
}

}  // namespace archives
