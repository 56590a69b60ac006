#include "fileops/shell/ui/associate_dialog.h"

#include <QApplication>
#include <QComboBox>
#include <QLabel>
#include <QLineEdit>
#include <QPushButton>
#include <algorithm>

#include "fileops/job/ui/command_steps.h"
#include "fileops/shell/ui/type_dialogs.h"
#include "foundation/text_ids.h"
#include "foundation/texts.h"
#include "foundation/ui/await.h"
#include "foundation/ui/dialog.h"
#include "foundation/ui/dialogs/file_dialogs.h"
#include "foundation/ui/line_text.h"
#include "foundation/ui/message_box.h"
#include "foundation/ui/qt_text.h"
#include "foundation/ui/translate.h"
#include "platform/process/programs.h"

namespace shell {
namespace {

constexpr int kAssociateHelp = 142;

class TASSOCIATEDLG : public Dialog {
 public:
  TASSOCIATEDLG(const AssociateRequest& request, AssociationLists lists)
      : Dialog(LoadLangString(text::kAssociate), "Associate"),
        request_(request),
        choices_(std::move(lists.choices)) {
    extension_ = AddBox(text::kFilesWithExtension, "Extension");
    association_ = AddBox(text::kAssociateWith, "Association");
    for (const std::string& each : lists.extensions) AddLineItem(*extension_, each);
    AddLineItem(*association_, LoadLangString(text::kNone));
    for (const AssociationChoice& each : choices_) AddLineItem(*association_, each.line);
    connect(AddButton("NewType", LoadLangString(text::kNewFileType), 0, true), &QPushButton::clicked, this,
            [this] { Browse(); });
    if (request.kind == AssociationKind::FileTypes) {
      editType_ = AddButton("EditType", LoadLangString(text::kEditFileTypeButton), 0, true);
      connect(editType_, &QPushButton::clicked, this, [this] { EditType(); });
    }
    SetHelp(kAssociateHelp);
    AddOkCancel();
    SetWidth(64);
    Translate(this, 0);

    connect(association_, &QComboBox::editTextChanged, this, [this] { AssociationChange(); });
    SetLineText(*extension_, request.extension);
    ShowAssociation();
    connect(
        extension_, &QComboBox::editTextChanged, this, [this] { ExtensionChange(); }, Qt::QueuedConnection);
  }

  bool saved = false;
  bool CanClose(int result) override { return result != kOk || (!edited_ && !shown_.line.empty()) || Save(); }

 private:
  QComboBox* AddBox(int label, const char* name) {
    auto* box = new QComboBox;
    box->setObjectName(name);
    box->setEditable(true);
    box->setCompleter(nullptr);
    box->setInsertPolicy(QComboBox::NoInsert);
    box->setSizeAdjustPolicy(QComboBox::AdjustToMinimumContentsLengthWithIcon);
    Body()->addWidget(MakeLabel(LoadLangString(label), box));
    Body()->addWidget(box);
    return box;
  }

  AssociationChoice Chosen() const {
    const std::string line = LineText(*association_);
    if (line == shown_.line) return shown_;
    const auto known = std::ranges::find(choices_, line, &AssociationChoice::line);
    return known == choices_.end() ? AssociationChoice{line} : *known;
  }

  void ShowAssociation() {
    current_ = NormalExtension(LineText(*extension_));
    shown_ = AssociationOf(request_.kind, current_);
    SetLineText(*association_, shown_.line);
    association_->lineEdit()->setCursorPosition(0);
    AssociationChange();
  }

  void AssociationChange() {
    edited_ = LineText(*association_) != shown_.line;
    if (editType_) editType_->setEnabled(!Chosen().type.empty());
  }

  void ExtensionChange() {
    if (NormalExtension(LineText(*extension_)) == current_) return;
    if (std::exchange(edited_, false) && current_ != "." &&
        Box(this, FormatText(text::kSaveAssociation, current_), "Zarvane", BoxButtons::YesNo,
            BoxIcon::Question) == kYes)
      Save();
    ShowAssociation();
  }

  bool Save() {
    const AssociationOutcome outcome = Await(
        this, [this, choice = Chosen()](Progress&) { return SaveAssociation(request_, current_, choice); });
    saved |= outcome.saved;
    if (!outcome.saved) outcome.refusal.empty() ? QApplication::beep() : Warn(this, outcome.refusal);
    return outcome.saved;
  }

  void Browse() {
    const bool plugins = request_.kind == AssociationKind::PackerPlugins;
    std::string path;
    if (!ShowOpenDialog(this, path, plugins ? "!*.qvx;*.so" : "*", LoadLangString(text::kBrowse))) return;
    std::string fault;
    if (!Await(this, [&](Progress&) { return plugins ? request_.isPlugin(path, &fault) : IsProgram(path); }))
      return Warn(this, plugins ? LoadLangString(text::kNoValidPackerPlugin) + "\r\r" + fault
                                : LoadLangString(text::kNoProgramSelected));
    SetLineText(*association_, path);
  }

  void EditType() {
    saved |= EditFileTypeDlg(this, Chosen().type);
    if (!edited_) ShowAssociation();
  }

  const AssociateRequest request_;
  const std::vector<AssociationChoice> choices_;
  QComboBox *extension_, *association_;
  QPushButton* editType_ = nullptr;
  std::string current_;      // the extension
  AssociationChoice shown_;  // as it is stored for that
  bool edited_ = false;
};

}  // namespace

bool ShowAssociateDlg(QWidget* owner, const AssociateRequest& request) {
  TASSOCIATEDLG dialog(request, Await(owner, [&](Progress&) { return ListAssociations(request.kind); }));
  ShowFormModal(dialog, owner);
  return dialog.saved;
}

}  // namespace shell
