#include "archives/ui/unpack_dialog.h"

#include <QLabel>
#include <QLineEdit>
#include <QPushButton>

#include "foundation/texts.h"
#include "foundation/ui/controls/controls.h"
#include "foundation/ui/dialog.h"
#include "foundation/ui/dialogs/input_dialogs.h"
#include "foundation/ui/line_text.h"
#include "foundation/ui/named_controls.h"
#include "foundation/ui/qt_text.h"
#include "foundation/ui/translate.h"
#include "foundation/work/operation_host.h"

namespace archives {
namespace {

constexpr int kUnpackHelp = 160;

// The two forms number their texts differently.
struct Form {
  const char* name;
  int base, pathsTag, overwriteTag, treeTag;
  bool wholeArchives;
};
constexpr Form kEntries{"TDLGUNZIP", 5440, 3, 4, 5, false}, kArchives{"TDLGUNZIPALL", 5460, 4, 5, 6, true};
constexpr int kMaskTag = 3, kSeparateTag = 7;

class TargetDialog : public Dialog {
 public:
  TargetDialog(const Form& form, const UnpackQuestion& question) : Dialog(question.caption, form.name) {
    QLabel* prompt = AddLine("Prompt", target_, "UnzipText", question.target);
    if (form.wholeArchives) SetTag(AddLine("Filestounpack", mask_, "FileList", question.mask), kMaskTag);
    paths_ = AddBox("PathExtract", form.pathsTag, question.withPaths);
    overwrite_ = AddBox("Overwrite", form.overwriteTag, question.overwrite);
    if (form.wholeArchives) separate_ = AddBox("SeparateSubdir", kSeparateTag, question.separateFolders);
    if (!question.note.empty()) Body()->addWidget(Named(MakeText(question.note), "Note"));
    AddOkCancel();
    if (Inputs().chooseFolder)
      OpensTree(AddButton("id_calltree", LoadLangString(form.base + form.treeTag), 0, true),
                [this] { ChooseFolder(); });
    AddHelpButton(kUnpackHelp);
    Translate(this, form.base);
    prompt->setText(ToQt(question.prompt));
    SetWidth(70);
    target_->selectAll();
    target_->setFocus();
  }

  void Read(UnpackQuestion& question) const {
    question.target = LineText(*target_);
    question.withPaths = paths_->isChecked();
    question.overwrite = overwrite_->isChecked();
    if (mask_) question.mask = LineText(*mask_);
    if (separate_) question.separateFolders = separate_->isChecked();
  }

 private:
  QLabel* AddLine(const char* labelName, QLineEdit*& line, const char* name, std::string_view text) {
    line = MakeControl<QLineEdit>(name);
    SetLineText(*line, text);
    QLabel* label = Named(MakeLabel({}, line), labelName);
    Body()->addWidget(label);
    Body()->addWidget(line);
    return label;
  }

  QCheckBox* AddBox(const char* name, int tag, bool checked) {
    auto* box = MakeControl<QCheckBox>(name, tag);
    box->setChecked(checked);
    Body()->addWidget(box);
    return box;
  }

  void ChooseFolder() {
    if (const auto folder = Inputs().chooseFolder(this, LineText(*target_))) SetLineText(*target_, *folder);
    target_->setFocus();
  }

  QLineEdit *target_ = nullptr, *mask_ = nullptr;
  QCheckBox *paths_, *overwrite_, *separate_ = nullptr;
};

bool Ask(QWidget* window, const Form& form, UnpackQuestion& question) {
  TargetDialog dialog(form, question);
  if (ShowFormModal(dialog, window) != kOk) return false;
  dialog.Read(question);
  return true;
}

}  // namespace

bool UnpackDialog(QWidget* window, UnpackQuestion& question) {
  return Ask(window, kEntries, question);
}

bool UnpackAllDialog(QWidget* window, UnpackQuestion& question) {
  return Ask(window, kArchives, question);
}

}  // namespace archives
