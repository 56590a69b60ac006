#include "foundation/ui/dialogs/drive_dialogs.h"

#include <QLabel>
#include <QPushButton>

#include "foundation/controls/key_state.h"
#include "foundation/files/drives.h"
#include "foundation/ui/controls/drive_box.h"
#include "foundation/ui/controls/list_control.h"
#include "foundation/ui/dialog.h"
#include "foundation/ui/line_text.h"
#include "foundation/ui/named_controls.h"
#include "foundation/ui/qt_text.h"
#include "foundation/ui/translate.h"
#include "foundation/work/operation_host.h"
#include "platform/ascii.h"

namespace {

constexpr int kDriveTexts = 5500, kSelectionTexts = 5520, kFindHelp = 100;

std::string RootOf(const Drive& drive) {
  return drive.letter + std::string(":\\");
}

class TDRIVEDLG : public Dialog {
 public:
  TDRIVEDLG(std::string_view letters, char proposed) : Dialog({}, "TDRIVEDLG") {
    SetTag(this, 1);
    Body()->addWidget(TaggedLabel(2 /* Drive not found! */));
    Body()->addWidget(TaggedLabel(3 /* Please choose another */));
    box_->setObjectName("id_drivedlgchoose");
    box_->SetLetters(letters);
    box_->SetLetter(proposed);
    Body()->addWidget(box_);
    AddOkCancel();
    Translate(this, kDriveTexts);
    connect(box_, &QComboBox::activated, this, [this] {
      if (!Keys().HoldsCursorKey()) done(kOk);
    });
  }

  void done(int result) override {
    Dialog::done(result == kOk && box_->currentIndex() >= 0 ? kFirstAnswer + box_->currentIndex() : kCancel);
  }

  // Brings a minimised main window back: a panel waits for this answer.
  void setVisible(bool visible) override {
    if (QWidget* window = MainWindow(); visible && window && window->isMinimized())
      window->setWindowState(window->windowState() & ~Qt::WindowMinimized);
    Dialog::setVisible(visible);
  }

 private:
  DriveBox* const box_ = new DriveBox;
};

}  // namespace

Dialog* MakeDriveDialog(std::string_view letters, char proposed) {
  return new TDRIVEDLG(letters, proposed);
}

void SelectSearchDrives(QWidget* window, QComboBox& box) {
  std::vector<Drive> drives = Drives();
  std::erase_if(drives, [](const Drive& drive) { return !drive.mounted || !IsDriveAllowed(drive.letter); });
  Dialog dialog({}, "TDriveSelBox");
  SetTag(&dialog, 1);
  auto* list = Named(new TextListControl(nullptr, SelectMode::Toggle), "DriveLbox");
  std::vector<std::string> entries;
  for (const Drive& drive : drives) entries.push_back(DriveEntry(drive.letter) + "  " + drive.label);
  list->SetTexts(entries);
  const auto select = [&](const auto& wanted) {
    for (int row = 0; row < std::ssize(drives); ++row) list->Selection().Set(row, row, wanted(drives[row]));
    list->List().AllChanged();
  };
  const std::string before = LowerAscii(LineText(box));
  select([&](const Drive& drive) { return before.find(RootOf(drive)) != before.npos; });
  list->OnDoubleClick = [&](int row) {
    list->Selection().Set(row, row, true);
    dialog.End(kOk);
  };
  dialog.Body()->addWidget(TaggedLabel(2, list));
  dialog.Body()->addWidget(list);
  dialog.AddOkCancel();
  QPushButton* disks = dialog.AddButton("id_AllHardisks", kSelectionTexts + 3, 0, true);
  QObject::connect(disks, &QPushButton::clicked, list,
                   [&] { select([](const Drive& drive) { return drive.kind == VolumeKind::Fixed; }); });
  dialog.SetHelp(kFindHelp);
  Translate(&dialog, kSelectionTexts);
  if (ShowFormModal(dialog, window) != kOk) return;
  std::string roots;
  for (int row = 0; row < std::ssize(drives); ++row)
    if (list->Selection().Has(row)) roots += (roots.empty() ? "" : ";") + RootOf(drives[row]);
  SetLineText(box, roots);
}
