#include "mainwin/buttonbar/ui/bar_editor.h"

#include <QApplication>
#include <QCheckBox>
#include <QFormLayout>
#include <QGroupBox>
#include <QLabel>
#include <QPushButton>

#include "foundation/files/make_and_erase.h"
#include "foundation/settings.h"
#include "foundation/text/path_text.h"
#include "foundation/text_ids.h"
#include "foundation/texts.h"
#include "foundation/ui/controls/sortable_list.h"
#include "foundation/ui/dialog.h"
#include "foundation/ui/dialogs/file_dialogs.h"
#include "foundation/ui/line_text.h"
#include "foundation/ui/message_box.h"
#include "foundation/ui/named_controls.h"
#include "foundation/ui/qt_text.h"
#include "foundation/ui/translate.h"
#include "mainwin/actions/panel_commands.h"
#include "mainwin/buttonbar/ui/button_fields.h"
#include "mainwin/buttonbar/ui/button_icons.h"
#include "mainwin/menus/ui/command_box.h"
#include "panels/write_errors.h"

namespace {

constexpr int kTextBase = 5060, kHelp = 270, kWidth = 112;

// Tells the user when it is.
bool IsOpenAlready(QWidget* dialog, const std::string& file, const std::string& open) {
  if (open.empty() || !SamePath(file, open)) return false;
  Box(dialog, FormatText(text::kButtonBarOpenTwice, ShortPath(file)), "Zarvane", BoxButtons::Ok,
      BoxIcon::Warning);
  return true;
}

class ButtonDialog : public Dialog {
 public:
  ButtonDialog(const char* name, int tag, std::string barFile, bool subBars)
      : Dialog({}, name), file(std::move(barFile)) {
    SetTag(this, tag);
    AddOkCancel();
    AddHelpButton(kHelp);
    SetWidth(kWidth);
    if (subBars)
      fields->SetSubBarEditor([this](std::string& subBar) {
        return !IsOpenAlready(this, subBar, file) && ShowButtonBarEditor(this, subBar, file);
      });
  }
  bool CanClose(int result) override { return result != kOk || !fields->LeaveIconFile(); }

  std::string file;
  ButtonFields* const fields = new ButtonFields;
};

class TBUTTONCHANGEDLG : public ButtonDialog {
 public:
  TBUTTONCHANGEDLG(const std::string& barFile, std::string parentBar)
      : ButtonDialog("TBUTTONCHANGEDLG", 1, barFile, parentBar.empty()), parent_(std::move(parentBar)) {
    MakeList();
    Body()->addWidget(fields);
    MakeAppearance();
    Translate(this, kTextBase);
    fields->OnChange = [this] {
      if (list_->ChosenRow() >= 0) entries_[list_->ChosenRow()] = fields->Value();
    };
    fields->OnIconChange = [this] { ShowList(list_->Cursor()); };
    Load();
  }

  void Save() {
    const bool asMain = switched_ && parent_.empty() &&
                        Box(MainWindow(), LoadLangString(text::kMakeMainButtonBar), "Zarvane",
                            BoxButtons::YesNo, BoxIcon::Question) == kYes;
    const IoError error = WriteChanged(IniFile(file), kButtonBar, saved_, entries_);
    TellIfUnwritten(error, file);
    if (error) return;
    saved_ = entries_;
    if (asMain) TellIfUnsaved(MainSettings().Set(kButtonBar, "Buttonbar", file));
    TellIfUnsaved(SaveBarStyle({CellSizeOf(FromQt(size_->text())), flat_->isChecked(), small_->isChecked()}));
  }

 private:
  void MakeList() {
    QPushButton *browse = MakeFormButton("id_btn_barfilesearch"), *append = MakeFormButton("id_btn_add", 4),
                *remove = MakeFormButton("id_btn_delete", 5);
    connect(browse, &QPushButton::clicked, this, [this] { SwitchFile(); });
    connect(append, &QPushButton::clicked, this, [this] { Append(); });
    connect(remove, &QPushButton::clicked, this, [this] { Delete(); });
    fileLine_->setReadOnly(true);
    fileLine_->setFocusPolicy(Qt::ClickFocus);
    ShowAsIconRow(*list_, [this](int row) { return row < std::ssize(icons_) ? icons_[row] : QIcon(); });
    list_->OnChange = [this] { ShowEntry(); };
    list_->OnMoveRow = [this](int from, int to) {
      MoveEntry(entries_, from, to);
      icons_.move(from, to);
    };
    auto* row = new QHBoxLayout;
    row->addWidget(TaggedLabel(3, list_));
    row->addWidget(fileLine_, 1);
    for (QWidget* button : {browse, append, remove}) row->addWidget(button);
    Body()->addLayout(row);
    Body()->addWidget(list_);
    list_->setFocus();
  }

  void MakeAppearance() {
    auto* group = Tagged(6, new QGroupBox);
    QLabel* label = TaggedLabel(7, size_);
    auto* row = new QHBoxLayout(group);
    for (QWidget* part : std::initializer_list<QWidget*>{label, size_, flat_, small_}) row->addWidget(part);
    row->addStretch();
    const BarStyle style = LoadBarStyle();
    size_->setFixedWidth(6 * fontMetrics().averageCharWidth());
    size_->setText(QString::number(style.size - BarStyle::kMargin));
    size_->setEnabled(parent_.empty());
    flat_->setChecked(style.flat);
    small_->setChecked(style.smallIcons);
    Body()->addWidget(group);
  }

  void Load() {
    entries_ = ReadBar(file);
    if (entries_.empty() && !parent_.empty())
      entries_.push_back({.cmd = parent_, .icon = IconName{kIconLibrary, kParentBarIcon}.Text()});
    saved_ = entries_;
    SetLineText(*fileLine_, file);
    ShowList(0);
    ShowEntry();
  }

  void ShowList(int row) {
    const auto loaded = LoadButtonIcons(this, entries_);
    icons_.clear();
    for (std::size_t i = 0; i < entries_.size(); ++i)
      icons_.push_back(entries_[i].icon.empty() ? QIcon()
                       : loaded                 ? (*loaded)[i]
                                                : QuickButtonIcon(entries_[i]));
    list_->SetCount(std::ssize(entries_));
    row = std::min<int>(row, std::ssize(entries_) - 1);
    if (row >= 0) list_->Selection().Set(row, row, true);
  }

  void ShowEntry() {
    const int row = list_->ChosenRow();
    fields->setEnabled(row >= 0);
    fields->Show(row < 0 ? UserEntry() : entries_[row]);
  }

  void Append() {
    if (entries_.size() >= kMostButtons) return QApplication::beep();
    const int row = list_->ChosenRow() < 0 ? std::ssize(entries_) : list_->ChosenRow() + 1;
    entries_.emplace(entries_.begin() + row);
    ShowList(row);
    ShowEntry();
    fields->FocusCommand();
  }

  void Delete() {
    const int row = list_->ChosenRow();
    if (row < 0) return QApplication::beep();
    entries_.erase(entries_.begin() + row);
    ShowList(row);
    ShowEntry();
  }

  // False: the changes would be lost.
  bool OfferToSave() {
    if (entries_ == saved_) return true;
    const int answer = Box(this, FormatText(text::kSaveButtonBar, ShortPath(file)), "Zarvane",
                           BoxButtons::YesNoCancel, BoxIcon::Question);
    if (answer == kYes) Save();
    return answer == kNo || entries_ == saved_;
  }

  void SwitchFile() {
    std::string other = file;
    if (!OfferToSave() || !ShowOpenDialog(this, other, "*.bar", {}, NewName::Allowed)) return;
    if (SamePath(other, file) || IsOpenAlready(this, other, parent_)) return;
    file = other;
    switched_ = true;
    Load();
  }

  const std::string parent_;
  UserEntries entries_, saved_;
  QList<QIcon> icons_;
  bool switched_ = false;
  SortableList* const list_ = MakeControl<SortableList>("id_btn_bar");
  QLineEdit* const fileLine_ = MakeControl<QLineEdit>("id_btn_barfile");
  QLineEdit* const size_ = MakeControl<QLineEdit>("id_btn_barsize");
  QCheckBox* const flat_ = MakeControl<QCheckBox>("id_FlatIcons", 8);
  QCheckBox* const small_ = MakeControl<QCheckBox>("id_SmallIcons", 9);
};

}  // namespace

bool ShowButtonBarEditor(QWidget* window, std::string& file, const std::string& parentBar) {
  TBUTTONCHANGEDLG dialog(file, parentBar);
  if (ShowFormModal(dialog, window) != kOk) return false;
  dialog.Save();
  file = dialog.file;
  return true;
}

bool ShowSingleButtonEditor(QWidget* window, const std::string& file, UserEntry& entry) {
  ButtonDialog dialog("TONEBUTTONCHANGEDLG", 2, file, true);
  dialog.Body()->addWidget(dialog.fields);
  Translate(&dialog, kTextBase);
  dialog.fields->Show(entry);
  dialog.fields->FocusCommand();
  if (ShowFormModal(dialog, window) != kOk) return false;
  entry = dialog.fields->Value();
  return true;
}
