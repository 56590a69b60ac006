#include "tools/split/ui/split_dialog.h"

#include <QCheckBox>
#include <QComboBox>
#include <QLabel>
#include <QLineEdit>

#include "foundation/ui/await.h"
#include "foundation/ui/background_job.h"
#include "foundation/ui/qt_text.h"
#include "foundation/ui/translate.h"
#include "tools/split/erase_disk.h"

namespace tools {

namespace {

constexpr int kSplitForm = 6030, kSplitHelp = 510;

class SplitDialog : public FolderDialog {
 public:
  explicit SplitDialog(const FolderQuestion& question) : FolderDialog(question, "SplitEditBox", kSplitHelp) {
    size_->setObjectName("BytesPerFile");
    size_->setEditable(true);
    size_->setCompleter(nullptr);
    size_->setMaxVisibleItems(11);
    for (const std::string& text : OfferedPartSizes()) size_->addItem(ToQt(text));
    size_->setCurrentIndex(1);
    QLabel* label = MakeLabel("&Bytes per file:", size_);
    SetTag(label, 1);
    erase_->setObjectName("EraseTargetDisk");
    erase_->setEnabled(false);
    SetTag(erase_, 2);
    auto* row = new QHBoxLayout;
    row->addWidget(label);
    row->addWidget(size_, 1);
    Body()->addLayout(row);
    Body()->addWidget(erase_);
    setTabOrder(line_, size_);
    setTabOrder(size_, erase_);
    Translate(this, kSplitForm);
    connect(line_, &QLineEdit::textChanged, this, [this] { LookAtTarget(false); });
    LookAtTarget(true);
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

  QComboBox* const size_ = new QComboBox;
  QCheckBox* const erase_ = new QCheckBox("&Delete files on target disk (removable disks only)");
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
  request.bytesPerFile = PartSizeOf(dialog.Size(), *removable);
  request.eraseTarget = *removable && dialog.Erases();
  return true;
}

}  // namespace tools
