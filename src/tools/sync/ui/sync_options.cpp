#include "tools/sync/ui/sync_options.h"

#include <QApplication>
#include <QCheckBox>
#include <QComboBox>
#include <QLineEdit>
#include <QToolButton>
#include <algorithm>

#include "archives/pack/pack_target.h"
#include "foundation/settings.h"
#include "foundation/text/number_text.h"
#include "foundation/text_ids.h"
#include "foundation/texts.h"
#include "foundation/ui/dialogs/input_dialogs.h"
#include "foundation/ui/line_text.h"
#include "foundation/ui/qt_text.h"
#include "platform/paths.h"
#include "tools/job/ui/form_parts.h"

namespace tools {

namespace {

constexpr std::string_view kModeLetters = "XIA";  // in the order of their texts

struct Sum {
  int files = 0;
  std::int64_t bytes = 0;
};

Sum SumOf(const TreeComparison& comparison, std::span<const int> rows, Direction direction) {
  Sum sum;
  for (const int index : rows) {
    const SyncRow& row = comparison.rows[index];
    if (row.direction != direction) continue;
    ++sum.files;
    sum.bytes += std::max<std::int64_t>(0, row.files[direction == Direction::ToRight ? kLeft : kRight].size);
  }
  return sum;
}

std::string TargetText(const Location& base) {
  return (base.IsArchive() ? archives::GetPackerPrefix(base.archiveType) + ':' : "") + base.FullPath();
}

}  // namespace

QWidget* MakeBrowseButton(const char* name, QLineEdit* line) {
  auto* button = MakeControl<QToolButton>(name);
  button->setText(">>");
  QObject::connect(button, &QToolButton::clicked, line, [line] {
    if (const auto chosen = Inputs().chooseFolder(line->window(), TypedPath(LineText(*line))))
      SetLineText(*line, *chosen);
    line->setFocus();
  });
  return button;
}

bool ShowSyncOptions(QWidget* owner, const TreeComparison& comparison, std::span<const int> rows,
                     SyncChoices& choices) {
  Dialog dialog(LoadLangString(text::kSynchronize), "TSyncStartForm");
  const auto addBox = [&](const char* name, const std::string& text, bool on, bool enabled) {
    auto* box = MakeControl<QCheckBox>(name);
    box->setText(ToQt(text));
    box->setChecked(on);
    box->setEnabled(enabled);
    dialog.Body()->addWidget(box);
    return box;
  };
  std::array<QCheckBox*, 2> copies;
  std::array<QLineEdit*, 2> targets;
  for (const Side from : kSides) {
    const bool left = from == kLeft;
    const Sum sum = SumOf(comparison, rows, AwayFrom(from));
    const std::string text = FormatText(left ? text::kCopyCountToRight : text::kCopyCountToLeft, sum.files) +
                             Int64ToStrSep(sum.bytes) + LoadLangString(text::kBytesUnit);
    copies[from] = addBox(left ? "LeftCheck" : "RightCheck", text, sum.files > 0, sum.files > 0);
    QLineEdit* line = targets[Other(from)] = MakeControl<QLineEdit>(left ? "LeftEdit" : "RightEdit");
    SetLineText(*line, TargetText(comparison.sides[Other(from)]->base));
    QWidget* browse = MakeBrowseButton(left ? "BrowseBtn1" : "BrowseBtn2", line);
    EnableAll({line, browse}, sum.files > 0);
    dialog.Body()->addLayout(RowOf({line, browse}));
  }
  const int doomed = SumOf(comparison, rows, Direction::DeleteRight).files;
  if (doomed == 0 && !copies[kLeft]->isChecked() && !copies[kRight]->isChecked())
    return QApplication::beep(), false;
  const SyncRequest& request = comparison.request;
  QCheckBox* deletes =
      addBox("DeleteCheck", FormatText(text::kRightDeleteCount, doomed), doomed > 0, doomed > 0);
  QCheckBox* empty =
      addBox("DeleteDirsCheck", LoadLangString(text::kRightDeleteEmptyFolders), false,
             request.rules.asymmetric && request.subfolders && comparison.sides[kRight]->IsFolder());
  QCheckBox* confirm =
      addBox("ConfirmCheck", LoadLangString(text::kConfirmOverwrites), choices.confirm, true);
  QCheckBox *access = nullptr, *lowerCase = nullptr;
  QComboBox* mode = nullptr;
  if (std::ranges::any_of(comparison.sides,
                          [](const auto& side) { return side->base.Kind() == PlaceKind::Connection; })) {
    mode = MakeControl<QComboBox>("FtpTransferModeBox");
    mode->addItems(ShownText(LoadLangString(text::kTransferModes)).split('\n'));
    const std::size_t chosen = kModeLetters.find(CurrentSettings()->transferMode.substr(0, 1));
    mode->setCurrentIndex(chosen == kModeLetters.npos ? 0 : static_cast<int>(chosen));
    dialog.Body()->addLayout(RowOf({MakeLabel(LoadLangString(text::kTransferMode), mode), mode, nullptr}));
    lowerCase = addBox("LowerCase", LoadLangString(text::kNamesToLowerCase),
                       FtpSettings().GetInt("default", "LowercaseUpload", 0), true);
  } else if (comparison.sides[kLeft]->IsFolder() && comparison.sides[kRight]->IsFolder()) {
    access = addBox("Permissionsbox", LoadLangString(text::kCopyOwnerAndPermissions), false, true);
  }
  dialog.AddOkCancel();
  dialog.SetWidth(70);
  Translate(&dialog, 0);
  if (ShowFormModal(dialog, owner) != kOk) return false;

  choices = {.deletes = deletes->isChecked(),
             .deletesEmptyFolders = empty->isChecked(),
             .confirm = confirm->isChecked(),
             .copyAccess = access && access->isChecked(),
             .invertsTrash = QApplication::keyboardModifiers().testFlag(Qt::ShiftModifier),
             .transferMode = mode ? kModeLetters[std::clamp(mode->currentIndex(), 0, 2)] : 'I',
             .lowerCase = lowerCase && lowerCase->isChecked()};
  for (const Side side : kSides) {
    choices.copyFrom[side] = copies[side]->isChecked();
    if (const std::string typed = LineText(*targets[side]); typed != TargetText(comparison.sides[side]->base))
      choices.targets[side] = typed;
  }
  return true;
}

}  // namespace tools
