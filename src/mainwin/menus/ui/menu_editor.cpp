#include "mainwin/menus/ui/menu_editor.h"

#include <QApplication>
#include <QFormLayout>
#include <QLabel>
#include <QPainter>
#include <QPushButton>

#include "foundation/settings.h"
#include "foundation/text_ids.h"
#include "foundation/texts.h"
#include "foundation/ui/controls/sortable_list.h"
#include "foundation/ui/desktop.h"
#include "foundation/ui/dialog.h"
#include "foundation/ui/dialogs/input_dialogs.h"
#include "foundation/ui/line_text.h"
#include "foundation/ui/named_controls.h"
#include "foundation/ui/qt_text.h"
#include "foundation/ui/shades.h"
#include "foundation/ui/translate.h"
#include "mainwin/actions/panel_commands.h"
#include "mainwin/menus/ui/command_box.h"
#include "mainwin/menus/user_menu.h"

namespace {

constexpr int kTextBase = 5780, kStartMenuHelp = 110, kHotlistHelp = 550;
constexpr char kPosition[] = "MenuChange";

class TUSERMENUCHANGE : public Dialog {
 public:
  TUSERMENUCHANGE(UserEntries entries, bool hotlist)
      : Dialog({}, "TUSERMENUCHANGE"), entries_(std::move(entries)) {
    SetTag(this, 1);
    QLabel* above = TaggedLabel(2, list_);
    Body()->addWidget(above);
    MakeList();
    QLabel* pathLabel = MakeFields(hotlist);
    AddOkCancel();
    AddHelpButton(hotlist ? kHotlistHelp : kStartMenuHelp);
    SetWidth(76);
    setWindowFlag(Qt::WindowMaximizeButtonHint);
    Translate(this, kTextBase);
    if (hotlist) {
      setWindowTitle(ToQt(LoadLangString(text::kChangeFolderMenu)));
      above->setText(ToQt(LoadLangString(text::kFolderMenu)));
      pathLabel->setText(ToQt(LoadLangString(text::kTargetPath)));
    }
    list_->List().SetRowHeight(list_->fontMetrics().height() + 4);
    Choose(0);
  }

  const UserEntries& Entries() const { return entries_; }

 private:
  void MakeList() {
    list_->setObjectName("id_menupoints");
    list_->setMinimumHeight(12 * fontMetrics().height());
    list_->PaintRow = [this](QPainter& painter, int row, const QRect& place, RowLook look) {
      list_->PaintRowBackground(painter, place, look);
      PaintEntry(painter, row, place.adjusted(4, 0, -4, 0));
    };
    list_->OnChange = [this] { ShowEntry(); };
    list_->OnDoubleClick = [this](int) { ChangeTitle(); };
    list_->OnMoveRow = [this](int from, int to) {
      MoveEntry(entries_, from, to);
      beforeKey_.clear();
    };
    auto* buttons = new QVBoxLayout;
    const auto add = [&](const char* name, int tag, std::function<void()> act) {
      QPushButton* button = MakeFormButton(name, tag);
      connect(button, &QPushButton::clicked, this, std::move(act));
      buttons->addWidget(button);
    };
    add("id_addmenu", 3, [this] { Add(false); });
    add("id_addsubmenu", 4, [this] { Add(true); });
    add("id_deletemenu", 5, [this] { Delete(); });
    add("id_changetitle", 6, [this] { ChangeTitle(); });
    buttons->addStretch();
    auto* row = new QHBoxLayout;
    row->addWidget(list_, 1);
    row->addLayout(buttons);
    Body()->addLayout(row, 1);
  }

  // Gives the label of the path.
  QLabel* MakeFields(bool hotlist) {
    auto* form = new QFormLayout(fields_);
    form->setContentsMargins(0, 0, 0, 0);
    Body()->addWidget(fields_);
    QPushButton* browse = MakeFormButton("id_find1");
    QLabel* hints = TaggedLabel(11 /* what %P and the like stand for */);
    QPalette faint;
    faint.setColor(QPalette::WindowText, Faint(faint.windowText().color(), 160));
    hints->setPalette(faint);
    AddFormRow(*form, 7, command_, {browse});
    QLabel* parametersLabel = AddFormRow(*form, 8, parameters_);
    QLabel* pathLabel = AddFormRow(*form, 9, path_);
    QLabel* keyLabel = AddFormRow(*form, 10, key_);
    form->addRow("", hints);
    if (hotlist) {
      browse->hide();
      for (QLabel* label : {parametersLabel, keyLabel, hints}) form->setRowVisible(label, false);
    }
    command_->setObjectName("id_cmdline");
    parameters_->setObjectName("id_params");
    path_->setObjectName("id_userpath");
    key_->setObjectName("id_ShortCutCombo");
    key_->addItem(ToQt(LoadLangString(text::kNone)));
    // The system's consoles take Ctrl+Alt+F1 to F12 on most computers: those come last.
    for (int i = 0; i < kEntryKeys; ++i) {
      const int key = (i + kEntryKeys / 2) % kEntryKeys + 1;
      key_->addItem(ToQt(EntryKeyText(key)), key);
    }

    connect(browse, &QPushButton::clicked, this, [this] { command_->Browse(); });
    connect(command_, &QComboBox::editTextChanged, this,
            [this] { Store(&UserEntry::cmd, command_->Value()); });
    connect(parameters_, &QLineEdit::textChanged, this,
            [this] { Store(&UserEntry::param, LineText(*parameters_)); });
    connect(path_, &QLineEdit::textChanged, this, [this] { Store(&UserEntry::path, LineText(*path_)); });
    connect(key_, &QComboBox::activated, this,
            [this](int index) { ChooseKey(key_->itemData(index).toInt()); });
    return pathLabel;
  }

  void PaintEntry(QPainter& painter, int row, QRect place) const {
    const UserEntry& entry = entries_[row];
    place.setLeft(place.left() + MenuDepth(entries_, row) * painter.fontMetrics().horizontalAdvance("AB"));
    painter.drawText(place, Qt::AlignVCenter | Qt::TextSingleLine, ToQt(entry.title));
    painter.drawText(place, Qt::AlignVCenter | Qt::AlignRight, ToQt(EntryKeyText(entry.key)));
  }

  void Choose(int row) {
    list_->SetCount(std::ssize(entries_));
    row = std::min<int>(row, std::ssize(entries_) - 1);
    if (row >= 0) list_->Selection().Set(row, row, true);
    ShowEntry();
  }

  void ShowEntry() {
    const int row = list_->ChosenRow();
    const UserEntry entry = row < 0 ? UserEntry() : entries_[row];
    showing_ = true;
    SetLineText(*command_, entry.cmd);
    SetLineText(*parameters_, entry.param);
    SetLineText(*path_, entry.path);
    key_->setCurrentIndex(std::max(key_->findData(entry.key), 0));
    showing_ = false;
    fields_->setEnabled(row >= 0 && entry.IsItem());
    beforeKey_.clear();
  }

  void Store(std::string UserEntry::*field, std::string value) {
    if (!showing_ && list_->ChosenRow() >= 0) entries_[list_->ChosenRow()].*field = std::move(value);
  }

  // Keys that were only passed on the way through the list go back to their owners.
  void ChooseKey(int key) {
    if (beforeKey_.size() != entries_.size()) beforeKey_ = entries_;
    for (std::size_t i = 0; i < entries_.size(); ++i) entries_[i].key = beforeKey_[i].key;
    GiveKey(entries_, list_->ChosenRow(), key);
    list_->List().AllChanged();
  }

  // "": the user gave up.
  std::string AskTitle(std::string title) {
    TextQuestion question{.caption = "Zarvane",
                          .prompt = LoadLangString(text::kNewTitleForMenuEntry),
                          .text = std::move(title)};
    return InputDialog(this, question) == kOk ? question.text : std::string();
  }

  void Add(bool submenu) {
    if (entries_.size() >= kMostMenuEntries) return QApplication::beep();
    std::string title = AskTitle({});
    if (title.empty()) return;
    if (submenu && !title.starts_with('-')) title.insert(title.begin(), '-');
    const int row = list_->ChosenRow() < 0 ? std::ssize(entries_) : list_->ChosenRow() + 1;
    entries_.insert(entries_.begin() + row, {.title = title});
    if (submenu && entries_[row].BeginsSubmenu() && entries_.size() < kMostMenuEntries)
      entries_.insert(entries_.begin() + row + 1, {.title = "--"});
    Choose(row);
    (entries_[row].IsItem() ? static_cast<QWidget*>(command_) : list_)->setFocus();
  }

  void Delete() {
    const int row = list_->ChosenRow();
    if (row < 0) return QApplication::beep();
    RemoveMenuEntry(entries_, row);
    Choose(row);
  }

  void ChangeTitle() {
    const int row = list_->ChosenRow();
    if (row < 0) return QApplication::beep();
    UserEntry& entry = entries_[row];
    if (entry.EndsSubmenu()) return;
    const std::string title = WithoutLeadingDashes(AskTitle(entry.title.substr(entry.BeginsSubmenu())));
    if (!title.empty()) entry.title = entry.BeginsSubmenu() ? "-" + title : title;
    Choose(row);
  }

  UserEntries entries_, beforeKey_;
  SortableList* const list_ = new SortableList;
  QWidget* const fields_ = new QWidget;
  CommandBox* const command_ = new CommandBox;
  QLineEdit *const parameters_ = new QLineEdit, *const path_ = new QLineEdit;
  ComboBox* const key_ = new ComboBox;
  bool showing_ = false;
};

bool EditMenu(QWidget* window, std::string_view section) {
  const UserEntries before = ReadEntries(MainSettings(), section);
  TUSERMENUCHANGE dialog(before, section == kHotlist);
  LoadWindowPos(dialog, kPosition);
  const bool accepted = ShowFormModal(dialog, window) == kOk;
  if (accepted) TellIfUnsaved(WriteChanged(MainSettings(), section, before, dialog.Entries()));
  SaveWindowPos(dialog, kPosition);
  return accepted;
}

}  // namespace

bool EditStartMenu(QWidget* window) {
  return EditMenu(window, kStartMenu);
}

bool EditDirMenu(QWidget* window) {
  return EditMenu(window, kHotlist);
}
