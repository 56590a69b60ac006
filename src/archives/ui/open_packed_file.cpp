#include "archives/ui/open_packed_file.h"

#include <algorithm>

#include "archives/ui/packed_file_dialog.h"
#include "archives/unpack/unpack.h"
#include "fileops/ui/launch_copy.h"
#include "foundation/files/edited_copies.h"
#include "foundation/files/launch.h"
#include "foundation/settings.h"
#include "foundation/text_ids.h"
#include "foundation/texts.h"
#include "foundation/ui/await.h"
#include "platform/clock.h"
#include "platform/paths.h"

namespace archives {
namespace {

WaitWindow Unpacking() {
  return {.text = LoadLangString(text::kUnpackAction), .bar = true};
}

}  // namespace

bool OpeningArchivePlace::OpenEntry(Side side, const FileData& shown, const EntryOpening& how) {
  // Copies: the panel may be read again while a dialog is open.
  const Location place = Panel(side).location;
  const FileData entry = shown;
  if (how.asArchive) {
    if (EnterKeptCopy(side, entry.Name)) return true;
    if (LocalContents copy = TakeOut(place, entry); !copy.files.empty())
      EnterCopy(side, entry.Name, std::move(copy));
    return true;
  }
  const ArchiveEntry* packed = Shown(side) ? Shown(side)->FindFile(entry.Name, entry.Seq) : nullptr;
  if (!packed) return true;
  const PackedFileChoice choice =
      CurrentSettings()->expertMode && !how.infoOnly
          ? PackedFileChoice::Open
          : ShowPackedFileInfo(&window_, DescribePackedFile(place.archiveType, *packed));
  if (choice == PackedFileChoice::Close) return true;
  if (CurrentSettings()->restrictInterface & kStartNoPrograms)
    PanelHost().Beep(BeepKind::Default);
  else if (choice == PackedFileChoice::Open)
    OpenCopy(&window_, TakeOut(place, entry), how.inTerminal);
  else
    OpenWithAll(place, entry, how.inTerminal);
  return true;
}

LocalContents OpeningArchivePlace::TakeOut(const Location& place, const FileData& entry) {
  OperationHost& host = PanelHost();
  return Await(
      &window_,
      [&](Progress& progress) {
        return Contents(place, {&entry, 1}, progress, &host);
      },
      Unpacking());
}

void OpeningArchivePlace::OpenWithAll(const Location& place, const FileData& entry, bool inTerminal) {
  WorkFolder folder = WorkFolder::Create();
  if (folder.Path().empty()) return PanelHost().Beep(BeepKind::Error);
  OperationHost& host = PanelHost();
  const auto unpack = [&](Progress& progress) {
    Operation operation(host, std::shared_ptr<Progress>(&progress, [](Progress*) {}));
    operation.flags = overwrite::kAll | overwrite::kReadOnly | overwrite::kHidden;
    const UnpackResult result = UnpackArchive({.archive = std::string(place.ArchiveFile()),
                                               .type = place.archiveType,
                                               .target = folder.Path() + '\\'},
                                              operation);
    operation.Finish();
    return result.outcome == UnpackResult::Done;
  };
  Process process;
  const bool started = Await(&window_, unpack, Unpacking()) &&
                       LaunchLocalCopy(&window_, folder.Path() + '\\' + entry.Name, inTerminal, process);
  if (started) host.Box({.text = LoadLangString(text::kClickWhenProgramEnds), .icon = BoxIcon::Information});
  Await(&window_, [&](Progress&) {
    constexpr int kLastSecond = 1000;
    if (started && JobRunning(process) && Sleep(kLastSecond) && JobRunning(process))
      (void)MainSettings().Set("Configuration", "WipeDir", folder.Keep());
    folder = {};
  });
}

}  // namespace archives
