#include "mainwin/actions/edit_file.h"

#include <string>

#include "fileops/overwrite.h"
#include "fileops/typed_names.h"
#include "foundation/files/find_rec.h"
#include "foundation/files/launch.h"
#include "foundation/text/path_text.h"
#include "foundation/texts.h"
#include "panels/load.h"
#include "panels/model/panel_state.h"
#include "panels/result_list.h"
#include "platform/files.h"
#include "platform/paths.h"

void EditFile(const std::string& path) {
  constexpr int kNoProgram = 52;
  const std::string editor = EditorCommand();
  if (editor == "none") return ShowNotSupported(PanelHost());
  const IoError error = RunStoredCommand(editor, path);
  if (error == io::kNotFound)  // the editor, not the file
    PanelHost().Box({.text = FormatText(kNoProgram, DisplayName(path)), .icon = BoxIcon::Warning});
  else if (error)
    ShowExecError(PanelHost(), error);
}

void EditCursorFile() {
  const PanelState& panel = Panel(ActivePanel());
  const tfileitem* item = panel.CursorItem();
  if (!item || item->IsDir()) {
    PanelHost().Beep(BeepKind::Default);
    PanelHost().Box({.text = LoadLangString(51 /* No files selected */)});
    return;
  }
  if (!ListsLocalFiles(panel)) return ShowNotSupported(PanelHost());
  EditFile(PathOfEntry(panel, *item));
}

void EditNamedFile() {
  const Side side = ActivePanel();
  if (Panel(side).location.Kind() != PlaceKind::Folder) return ShowNotSupported(PanelHost());
  const tfileitem* item = Panel(side).CursorItem();
  TextQuestion question{.caption = "Zarvane",
                        .prompt = LoadLangString(20 /* Enter file name to edit */),
                        .text = item && !item->IsDir() ? std::string(item->LastPart()) : ""};
  if (PanelHost().AskText(question) != kOk || question.text.empty()) return;
  const std::string path = WithTypedName(Panel(side).GetPanelPath(), SpellTypedNames(question.text));
  if (!PathExists(path)) {
    File file;
    IoError error = file.Open(path, Access::Write, How::CreateNew);
    if (error == 0) error = file.Close();
    if (error != 0) {
      PanelHost().Box({.text = FormatText(65 /* Cannot write */, DisplayName(path)), .icon = BoxIcon::Error});
      return;
    }
    Panel(side).cursorNameAfterReread = std::string(NameOf(path));
    RereadPanel(side);
  }
  EditFile(path);
}
