#include "archives/ui/unpack_command.h"

#include "archives/first_use.h"
#include "archives/pack/pack_target.h"
#include "archives/ui/archive_job.h"
#include "archives/unpack/unpacker_choice.h"
#include "fileops/job/overwrite.h"
#include "fileops/job/ui/command_steps.h"
#include "foundation/settings.h"
#include "foundation/text_ids.h"
#include "foundation/texts.h"
#include "panels/result_list.h"

namespace archives {
namespace {
constexpr char kSection[] = "Packer", kPathsKey[] = "ExtractPathInZIP", kOverwriteKey[] = "UnZIPOverwrite";
}

void UnpackFilesCommand(QWidget* window, Side side, const std::string& proposedTarget) {
  auto taken = TakeEntriesOrTell(window, side);
  if (!taken) return;
  const Location place = Panel(side).location;
  const std::string folder = place.Dir();
  ConfigurePackersOnFirstUse();

  UnpackQuestion question{
      .caption = LoadLangString(text::kUnpackFiles),
      .prompt = FormatText(text::kUnpackSeveralTo, taken->entries.size()),
      .target = KindOfPath(proposedTarget) == PlaceKind::Folder ? proposedTarget : folder};
  const FolderLook seen = LookAtFolders({}, question.target);
  if (!AskForUnpackTarget(window, question, UnpackDialog)) return;
  const auto work = [=, entries = taken->entries](Operation& operation, EntryStates& states) {
    UnpackRequest request{.archive = std::string(place.ArchiveFile()),
                          .type = place.archiveType,
                          .entries = entries,
                          .shownFolder = std::string(place.ArchiveFolder())};
    TakeAnswer(question, folder, request);
    operation.flags = UnpackFlags(question);
    operation.targetFolders = seen.get();
    operation.progress->Action(LoadLangString(text::kUnpackAction));
    return UnpackFiles(request, operation, &states).outcome != UnpackResult::Cancelled;
  };
  StartArchiveJob(window, {.side = side, .taken = std::move(*taken), .work = work, .sound = kUnpackComplete});
}

bool HasLocalEntries(Side side) {
  return ListsLocalFiles(Panel(side)) || Panel(side).location.Kind() == PlaceKind::Shell;
}

bool AskForUnpackTarget(QWidget* window, UnpackQuestion& question,
                        bool (*dialog)(QWidget*, UnpackQuestion&)) {
  IniFile settings = MainSettings();
  const bool withPaths = question.withPaths = settings.GetInt(kSection, kPathsKey, 1) != 0;
  const bool overwrite = question.overwrite = settings.GetInt(kSection, kOverwriteKey, 0) != 0;
  if (!dialog(window, question)) return false;
  if (question.withPaths != withPaths) (void)settings.Set(kSection, kPathsKey, withPaths ? "0" : "1");
  if (question.overwrite != overwrite) (void)settings.Set(kSection, kOverwriteKey, overwrite ? "0" : "1");
  return true;
}

void TakeAnswer(const UnpackQuestion& question, std::string_view folder, UnpackRequest& request) {
  std::string target = question.target;
  if (HasOutsidePacker(request.type)) request.options = SplitPackerOptions(target, folder);
  request.target = NormaliseUnpackTarget(target, folder);
  request.mask = question.mask;
  request.withPaths = question.withPaths;
}

std::uint32_t UnpackFlags(const UnpackQuestion& question) {
  return (GetOverwriteFlags() & (overwrite::kReadOnly | overwrite::kHidden)) |
         (question.overwrite ? overwrite::kAll : 0);
}

}  // namespace archives
