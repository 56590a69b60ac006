#include "mainwin/actions/edit_file.h"

#include <string>

#include "fileops/guards/seen_folders.h"
#include "fileops/job/overwrite.h"
#include "foundation/files/launch.h"
#include "foundation/files/look_up.h"
#include "foundation/settings.h"
#include "foundation/text/path_text.h"
#include "foundation/text_ids.h"
#include "foundation/texts.h"
#include "mainwin/viewing/view_entries.h"
#include "panels/load.h"
#include "panels/local_folder_of.h"
#include "panels/model/panel_state.h"
#include "panels/write_errors.h"
#include "platform/files/file.h"
#include "platform/paths.h"

namespace {

bool MayUnpack() {
  const BoxText question{.text = LoadLangString(text::kReallyUnpackToTemporary),
                         .buttons = BoxButtons::YesNo,
                         .icon = BoxIcon::Question};
  return CurrentSettings()->expertMode || PanelHost().Box(question) == kYes;
}

}  // namespace

void EditFile(const std::string& path) {
  if (const std::string editor = EditorOrTell(PanelHost()); !editor.empty())
    StartOnFile(editor, {.files = {{path}}});
}

void EditCursorFile() {
  std::vector<FileData> entries = FilesToShow(false);
  const std::string editor = entries.empty() ? "" : EditorOrTell(PanelHost());
  if (editor.empty() || (Panel(ActivePanel()).location.IsArchive() && !MayUnpack())) return;
  if (auto contents = FetchEntries(std::move(entries))) StartOnFile(editor, std::move(*contents));
}

void EditNamedFile() {
  const Side side = ActivePanel();
  const PlaceKind kind = Panel(side).location.Kind();
  if (kind == PlaceKind::Connection || kind == PlaceKind::Plugin) return PanelHost().Beep(BeepKind::Error);
  const std::string folder =
      kind == PlaceKind::Shell ? ShownLocalFolder(Panel(side)) : LocalFolderOf(Panel(side));
  if (folder.empty()) return ShowExecError(PanelHost(), io::kNoPath);
  const auto seen = AwaitForPanel([=](Progress&, OperationHost&) {
    SeenFolders folders;
    folders.NoteIfNew(folder);
    return folders;
  });
  if (!seen) return;
  const tfileitem* item = Panel(side).CursorItem();
  TextQuestion question{
      .caption = "Zarvane",
      .prompt = LoadLangString(text::kFileNameToEdit),
      .text = item && !item->IsDir()
                  ? (kind == PlaceKind::Archive ? std::string(item->LastPart()) : item->Name)
                  : ""};
  if (PanelHost().AskText(question) != kOk || question.text.empty()) return;
  const std::string path = WithTypedName(folder, question.text);
  const auto error = AwaitForPanel([=](Progress&, OperationHost&) {
    File file;
    if (seen->Swapped(FolderOf(path))) return io::kNoPath;
    if (PathExists(path)) return io::kFileExists;
    const IoError error = file.Open(path, Access::Write, How::CreateNew);
    return error ? error : file.Close();
  });
  if (!error) return;
  if (*error == 0) {
    RereadPanel(side, path);
  } else if (*error != io::kFileExists) {
    return TellIfUnwritten(*error, path);
  }
  EditFile(path);
}
