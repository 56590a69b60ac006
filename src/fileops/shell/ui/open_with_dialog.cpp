#include "fileops/shell/ui/open_with_dialog.h"

#include <QLabel>
#include <vector>

#include "foundation/files/launch.h"
#include "foundation/text/path_text.h"
#include "foundation/text/short_text.h"
#include "foundation/text_ids.h"
#include "foundation/texts.h"
#include "foundation/ui/await.h"
#include "foundation/ui/controls/list_control.h"
#include "foundation/ui/dialog.h"
#include "foundation/ui/translate.h"
#include "panels/load.h"
#include "platform/paths.h"
#include "platform/process/programs.h"

bool ShowOpenWith(QWidget* window, const std::string& path) {
  constexpr int kAssociateHelp = 142;
  std::vector<OpensWith> programs = Await(window, [&](Progress&) { return ProgramsToOpen(path); });
  if (programs.empty()) return false;
  Dialog dialog(RemoveAmpersand(LoadLangString(text::kShellOpenWith)), "OpenWith");
  dialog.Body()->addWidget(MakeText(DisplayName(NameOf(path))));
  auto* list = new TextListControl;
  std::vector<std::string> names;
  for (const OpensWith& program : programs) names.push_back(program.name);
  list->SetTexts(std::move(names));
  list->Choose(0);
  list->OnDoubleClick = [&](int) { dialog.End(kOk); };
  dialog.Body()->addWidget(list);
  dialog.SetHelp(kAssociateHelp);
  dialog.AddOkCancel();
  dialog.SetWidth(50);
  Translate(&dialog, 0);
  list->setFocus();
  const int chosen = ShowFormModal(dialog, window) == kOk ? list->ChosenRow() : -1;
  if (chosen < 0) return true;
  Command& command = programs[static_cast<std::size_t>(chosen)].command;
  if (command.folder.empty()) command.folder = FolderOf(path);
  ShowExecError(PanelHost(), Start(command));
  return true;
}
