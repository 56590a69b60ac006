#include "fileops/ui/launch_copy.h"

#include <algorithm>

#include "foundation/files/edited_copies.h"
#include "foundation/files/launch.h"
#include "foundation/text/path_text.h"
#include "foundation/text/short_text.h"
#include "foundation/text_ids.h"
#include "foundation/texts.h"
#include "foundation/ui/await.h"
#include "platform/paths.h"

namespace {

IoError Start(const std::string& path, bool inTerminal, Process& process) {
  const std::string folder(FolderOf(path));
  if (OpensAsProgram(path))
    return inTerminal ? RunInterpreter(AddQuotes(path), folder, true, &process)
                      : RunProgram({path, {}, folder}, &process);
  if (ProgramFor(path)) return ShellExecuteFile(path, "open", folder, {}, &process);
  const std::string stored = StoredCommandFor(FileData{.Name = path}.GetExt());
  return stored.empty() ? io::kNoProgram : RunStoredCommand(stored, path, &process);
}

}  // namespace

bool LaunchLocalCopy(QWidget* window, const std::string& path, bool inTerminal, Process& process) {
  const IoError error = Await(window, [&](Progress&) { return Start(path, inTerminal, process); });
  if (error == io::kNoProgram) {
    PanelHost().Beep(BeepKind::Default);
    PanelHost().Box({.text = FormatText(text::kNoProgramAssociated, DisplayName(NameOf(path))),
                     .icon = BoxIcon::Information});
  } else {
    ShowExecError(PanelHost(), error);
  }
  return error == 0;
}

void OpenCopy(QWidget* window, LocalContents copy, bool inTerminal) {
  if (copy.files.empty()) return;
  const LocalFile& file = copy.files[0];
  EditedCopy edited{.path = file.path, .question = file.question, .writeBack = file.writeBack};
  if (!LaunchLocalCopy(window, file.path, inTerminal, edited.program)) return;
  copy.copies.Keep();
  WatchEditedCopy(std::move(edited));
}
