#include "archives/ui/unpack_command.h"

#include "archives/archive_texts.h"
#include "archives/first_use.h"
#include "archives/ui/unpack_dialog.h"
#include "archives/unpack/unpack.h"
#include "fileops/overwrite.h"
#include "fileops/ui/command_steps.h"
#include "fileops/ui/panel_job.h"
#include "foundation/settings.h"
#include "foundation/texts.h"
#include "foundation/work/event_sound.h"
#include "panels/place_provider.h"

namespace archives {
namespace {

constexpr char kSection[] = "Packer", kPathsKey[] = "ExtractPathInZIP", kOverwriteKey[] = "UnZIPOverwrite";

class tUnPackThread : public JobWorker {
 public:
  tUnPackThread(UnpackRequest request, std::uint32_t flags, PanelJob& job)
      : JobWorker(request.entries.size(), *job.host, job.progress), request_(std::move(request)), job_(job) {
    operation_.flags = flags;
  }

 private:
  void Execute() override {
    Work(
        LoadLangString(text::kUnpacking), [this] { return Unpack(); },
        [this](bool background) { job_.Ended(background, kUnpackComplete); });
  }

  CopyResult Unpack() {
    try {
      return UnpackFiles(request_, operation_, &notes_).outcome == UnpackResult::Cancelled ? kAborted : kDone;
    } catch (const std::exception&) {
      TellUser(operation_.host, "Fatal error in unzip thread, aborting!");
      return kAborted;
    }
  }

  const UnpackRequest request_;
  PanelJob& job_;
};

// The two boxes are remembered.
bool AskForTarget(QWidget* window, UnpackQuestion& question) {
  IniFile settings = MainSettings();
  const bool withPaths = question.withPaths = settings.GetInt(kSection, kPathsKey, 1) != 0;
  const bool overwrite = question.overwrite = settings.GetInt(kSection, kOverwriteKey, 0) != 0;
  if (!UnpackDialog(window, question)) return false;
  if (question.withPaths != withPaths) (void)settings.Set(kSection, kPathsKey, withPaths ? "0" : "1");
  if (question.overwrite != overwrite) (void)settings.Set(kSection, kOverwriteKey, overwrite ? "0" : "1");
  return true;
}

}  // namespace

void UnpackFilesCommand(QWidget* window, Side side, std::string proposedTarget) {
  std::optional<PanelEntries> taken = TakeEntriesOrTell(window, side);
  if (!taken) return;
  const Location place = Panel(side).location;
  // For an archive inside another one, the folder that holds the outermost: its own is a work folder.
  Location outermost = place;
  while (const auto origin = ProviderOf(PlaceKind::Archive)->OriginOf(InArchive(outermost.ArchiveFile(), {})))
    outermost = origin->place;
  ConfigurePackersOnFirstUse();

  UnpackQuestion question{.caption = LoadLangString(text::kUnpackCaption),
                          .prompt = FormatText(text::kUnpackSelected, taken->entries.size()),
                          .target = KindOfPath(proposedTarget) == PlaceKind::Folder
                                        ? std::move(proposedTarget)
                                        : outermost.Dir()};
  if (!AskForTarget(window, question)) return;
  UnpackRequest request{.archive = std::string(place.ArchiveFile()),
                        .type = place.archiveType,
                        .entries = taken->entries,
                        .shownFolder = std::string(place.ArchiveFolder()),
                        .target = NormaliseUnpackTarget(question.target, outermost.Dir()),
                        .withPaths = question.withPaths};
  const std::uint32_t flags = (GetOverwriteFlags() & (overwrite::kReadOnly | overwrite::kHidden)) |
                              (question.overwrite ? overwrite::kAll : 0);
  const bool oneFile = request.entries.size() == 1 && !request.entries[0].IsDir();

  auto* job = new PanelJob(window, side, std::move(*taken));
  job->Run(std::make_shared<tUnPackThread>(std::move(request), flags, *job),
           oneFile ? ProgressLayout::OneBar : ProgressLayout::TwoBars,
           [side] { RefreshPanels(side, kBothPanels); });
}

}  // namespace archives
