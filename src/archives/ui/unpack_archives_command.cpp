#include "archives/ui/unpack_archives_command.h"

#include <algorithm>

#include "archives/detection.h"
#include "archives/first_use.h"
#include "archives/ui/archive_job.h"
#include "archives/ui/unpack_command.h"
#include "fileops/job/ui/command_steps.h"
#include "foundation/settings.h"
#include "foundation/text/path_text.h"
#include "foundation/text_ids.h"
#include "foundation/texts.h"
#include "foundation/ui/await.h"
#include "foundation/ui/message_box.h"
#include "panels/load.h"
#include "panels/local_folder_of.h"
#include "platform/files/file.h"
#include "platform/paths.h"

namespace archives {
namespace {

void HintOnFirstUse() {
  IniFile settings = MainSettings();
  if (settings.GetInt("Configuration", "FirstTimeUnpack", 1) == 0) return;
  (void)settings.Set("Configuration", "FirstTimeUnpack", "0");
  PanelHost().Beep(BeepKind::Default);
  PanelHost().Box({.text = LoadLangString(text::kUnpackHint), .icon = BoxIcon::Information});
}

// Why it cannot be unpacked, as a text. 0: it can.
int FaultOf(std::string_view path) {
  if (GetArchiveType(path) != kNoArchive) return 0;
  return File().Open(path, Access::Read) == 0 ? text::kNoKnownArchive : text::kDiskReadError;
}

int TellNoArchive(OperationHost& host, std::string_view path, int fault, BoxButtons buttons) {
  host.Beep(BeepKind::Default);
  return host.Box({.text = LoadLangString(fault),
                   .caption = DisplayName(path),
                   .buttons = buttons,
                   .icon = BoxIcon::Warning});
}

std::optional<ChosenEntries> TakeArchives(QWidget* window, Side side) {
  PanelState& panel = Panel(side);
  if (panel.location.IsArchive())
    return ChosenEntries{{.entries = {{.Name = std::string(panel.location.ArchiveFile())}}}};
  panel.SetWhere([&](int row) { return panel.List()[row].IsDir(); }, false);
  const tfileitem* item = panel.CursorItem();
  if (panel.SelectedCount() == 0 && item && item->IsDir())
    return Warn(window, LoadLangString(text::kNoFilesSelected)), std::nullopt;
  auto taken = TakeEntriesOrTell(window, side);
  const int fault = taken ? Await(window, [&](Progress&) { return FaultOf(taken->PathOf(0)); }) : 0;
  if (fault == 0) return taken;
  TellNoArchive(PanelHost(), taken->PathOf(0), fault, BoxButtons::Ok);
  return std::nullopt;
}

bool HoldsTar(const FileData& archive) {
  const std::string_view name = archive.Name;
  return HasExt(name, "tgz") || (HasExt(name, "gz") && HasExt(name.substr(0, name.rfind('.')), "tar"));
}

std::string FolderNamedAfter(std::string_view archive) {
  const std::string_view name = NameOf(archive), base = name.substr(0, name.rfind('.'));
  return NameFromHost(NameToHost(base.empty() || IsDotDir(base) ? name : base)) + "\\";
}

// After an entry that failed the user has chosen between OK and Cancel. Other failures end the command.
bool UserGoesOn(const UnpackResult& result) {
  if (result.outcome != UnpackResult::Failed) return result.outcome == UnpackResult::Done;
  return std::ranges::count(result.entries, UnpackedEntry::Failed, &UnpackedEntry::state) > 0;
}

// Without a question they are tested. What is no archive stays selected, and is told only then, as it is told
// when all are sound.
bool UnpackAll(const PanelEntries& taken, const std::optional<UnpackQuestion>& question,
               const std::string& folder, Operation& operation, EntryStates& states) {
  EntryTargets targets(&operation.host);
  std::size_t sound = 0;
  operation.progress->Action(LoadLangString(question ? text::kUnpackAction : text::kVerifyAction));
  if (question) operation.flags = UnpackFlags(*question);
  for (std::size_t i = 0; i < taken.entries.size(); ++i) {
    states.Set(i, EntryStates::Running);
    UnpackRequest request{.archive = taken.PathOf(i), .type = GetArchiveType(taken.PathOf(i))};
    if (question) TakeAnswer(*question, folder, request);
    if (request.type == kNoArchive) {
      if (!question && TellNoArchive(operation.host, request.archive, FaultOf(request.archive),
                                     BoxButtons::OkCancel) != kOk)
        return false;
      states.Set(i, EntryStates::Skipped);
      continue;
    }
    if (question && question->separateFolders) {
      const std::string subfolder = *request.target + FolderNamedAfter(request.archive);
      if (!targets.MayEnter(subfolder)) {
        states.Set(i, EntryStates::Skipped);
        continue;
      }
      request.target = subfolder;
    }
    const UnpackResult result = UnpackArchive(request, operation, &targets);
    if (!UserGoesOn(result)) return false;
    const bool done = result.outcome == UnpackResult::Done;
    states.Set(i, done ? EntryStates::Done : EntryStates::Skipped);
    sound += done;
  }
  if (!question && sound == taken.entries.size())
    operation.host.Box({.text = FormatText(text::kNoErrorsInArchives, sound), .icon = BoxIcon::Information});
  return true;
}

}  // namespace

void UnpackCommand(QWidget* window, Side side, bool test) {
  if (!HasLocalEntries(side) && !Panel(side).location.IsArchive()) return PanelHost().Beep(BeepKind::Warning);
  HintOnFirstUse();
  auto taken = TakeArchives(window, side);
  if (!taken) return;
  ConfigurePackersOnFirstUse();
  const std::string folder = LocalFolderOf(Panel(side)), other = ShownLocalFolder(Panel(Other(side)));
  std::optional<UnpackQuestion> question;
  FolderLook seen;
  if (!test) {
    question = {
        .caption = LoadLangString(text::kUnpackFiles),
        .prompt = LoadLangString(text::kUnpackFromArchiveTo),
        .target = other.empty() ? folder : other,
        .note = std::ranges::any_of(taken->entries, HoldsTar) ? LoadLangString(text::kTarGzHoldsTar) : ""};
    seen = LookAtFolders({}, question->target);
    if (!AskForUnpackTarget(window, *question, UnpackAllDialog)) return;
  }
  const auto work = [=, archives = PanelEntries(*taken)](Operation& operation, EntryStates& states) {
    if (seen.valid()) operation.targetFolders = seen.get();
    return UnpackAll(archives, question, folder, operation, states);
  };
  StartArchiveJob(window, {.side = side, .taken = std::move(*taken), .work = work, .sound = kUnpackComplete});
}

}  // namespace archives
