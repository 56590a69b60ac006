#include "tools/split/ui/split_dialog.h"

#include <QCheckBox>
#include <QComboBox>
#include <QLabel>
#include <QLineEdit>

#include "foundation/text_ids.h"
#include "foundation/texts.h"
#include "foundation/ui/await.h"
#include "foundation/ui/background_job.h"
#include "foundation/ui/controls/controls.h"
#include "foundation/ui/message_box.h"
#include "foundation/ui/named_controls.h"
#include "foundation/ui/qt_text.h"
#include "foundation/ui/translate.h"
#include "tools/split/erase_disk.h"

namespace tools {

namespace {

constexpr int kSplitForm = 6030, kSplitHelp = 510;

class SplitDialog : public FolderDialog {
 public:
  explicit SplitDialog(const FolderQuestion& question) : FolderDialog(question, "SplitEditBox", kSplitHelp) {
    MakeEditable(*size_);
    size_->setMaxVisibleItems(11);
    for (const std::string& text : OfferedPartSizes()) size_->addItem(ToQt(text));
    size_->setCurrentIndex(1);
    erase_->setEnabled(false);
    auto* row = new QHBoxLayout;
    row->addWidget(TaggedLabel(1, size_));
    row->addWidget(size_, 1);
    Body()->addLayout(row);
    Body()->addWidget(erase_);
    setTabOrder(line_, size_);
    setTabOrder(size_, erase_);
    Translate(this, kSplitForm);
    connect(line_, &QLineEdit::textChanged, this, [this] { LookAtTarget(false); });
    LookAtTarget(true);
  }

  bool CanClose(int result) override {
    if (result != kOk || PartSizeOf(Size(), false)) return true;
    Box(this, FormatText(text::kNoValidSize, Size()), "Zarvane", BoxButtons::Ok, BoxIcon::Warning);
    size_->setFocus();
    return false;
  }

  std::string Size() const { return FromQt(size_->currentText()); }
  bool Erases() const { return erase_->isEnabled() && erase_->isChecked(); }

 private:
  void LookAtTarget(bool proposeSize) {
    worker_.Start([=, this, folder = TypedTarget(Folder()), before = Size()](std::stop_token) {
      return [=, this, removable = IsRemovable(folder)] {
        erase_->setEnabled(removable);
        if (removable && proposeSize && Size() == before) size_->setCurrentIndex(0);
      };
    });
  }

  QComboBox* const size_ = MakeControl<QComboBox>("BytesPerFile");
  QCheckBox* const erase_ = MakeControl<QCheckBox>("EraseTargetDisk", 2);
  BackgroundJob worker_;
};

}  // namespace

bool ShowSplitDialog(QWidget* window, const FolderQuestion& question, SplitRequest& request) {
  SplitDialog dialog(question);
  if (ShowFormModal(dialog, window) != kOk) return false;
  request.folder = TypedTarget(dialog.Folder());
  const auto removable =
      AwaitOrLeave(window, [folder = request.folder](Progress&) { return IsRemovable(folder); });
  if (!removable) return false;
  request.bytesPerFile = PartSizeOf(dialog.Size(), *removable).value_or(0);
  request.eraseTarget = *removable && dialog.Erases();
  return true;
}

}  // namespace tools
