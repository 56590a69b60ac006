#include "tools/job/ui/folder_dialog.h"

#include <QLabel>
#include <QLineEdit>
#include <QPushButton>

#include "fileops/job/overwrite.h"
#include "foundation/text/path_text.h"
#include "foundation/text_ids.h"
#include "foundation/ui/dialogs/input_dialogs.h"
#include "foundation/ui/line_text.h"
#include "panels/local_folder_of.h"
#include "panels/model/panel_state.h"
#include "platform/paths.h"

namespace tools {

FolderDialog::FolderDialog(const FolderQuestion& question, std::string_view name, int help)
    : Dialog(question.caption, name), line_(new QLineEdit) {
  line_->setObjectName("Edit1");
  SetLineText(*line_, question.folder);
  line_->selectAll();
  Body()->addWidget(MakeText(question.prompt));
  Body()->addWidget(line_);
  AddHelpButton(help);
  if (Inputs().chooseFolder)
    OpensTree(AddButton("BtnTree", text::kTree, 0, true), [this] { ChooseFolder(); });
  AddOkCancel();
  SetWidth(64);
  line_->setFocus();
}

std::string FolderDialog::Folder() const {
  return LineText(*line_);
}

void FolderDialog::ChooseFolder() {
  if (const auto folder = Inputs().chooseFolder(this, TypedTarget(Folder())))
    SetLineText(*line_, AddBackslash(*folder));
  line_->setFocus();
}

std::string TypedTarget(std::string_view typed) {
  return FullPath(WithTypedName(LocalFolderOf(Panel(ActivePanel())), typed));
}

}  // namespace tools
