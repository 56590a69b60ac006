#include "foundation/ui/dialogs/input_dialogs.h"

#include <QGridLayout>
#include <QKeyEvent>
#include <QLabel>
#include <QLineEdit>
#include <QMenu>
#include <QPushButton>
#include <QToolButton>
#include <algorithm>

#include "foundation/controls/combo_history.h"
#include "foundation/controls/input_rules.h"
#include "foundation/settings.h"
#include "foundation/text/name_order.h"
#include "foundation/text/short_text.h"
#include "foundation/text_ids.h"
#include "foundation/texts.h"
#include "foundation/ui/await.h"
#include "foundation/ui/controls/controls.h"
#include "foundation/ui/controls/list_control.h"
#include "foundation/ui/dialog.h"
#include "foundation/ui/dialogs/file_dialogs.h"
#include "foundation/ui/line_text.h"
#include "foundation/ui/message_box.h"
#include "foundation/ui/named_controls.h"
#include "foundation/ui/qt_text.h"
#include "foundation/ui/translate.h"
#include "platform/files/entry.h"
#include "platform/paths.h"

namespace {

constexpr int kInputForm = 5000, kTargetHelp = 440, kMasksHelp = 143;

InputHooks hooks;

std::vector<std::string> SavedSearchNames() {
  return hooks.savedSelections ? hooks.savedSelections() : std::vector<std::string>();
}

bool IsFolder(QWidget* window, const std::string& path) {
  auto found = AwaitOrLeave(window, [path](Progress&) {
    Entry entry;
    return Stat(path, entry) == 0 && entry.IsFolder();
  });
  return found.value_or(false);
}

// What the dialogs for a path share: the line, and the folder chooser.
class LineDialog : public Dialog {
 public:
  using Dialog::Dialog;
  std::string Line() const { return LineText(*line_); }

 protected:
  QLineEdit* AddLine(const char* name, std::string_view text, int maxCharacters) {
    line_ = MakeControl<QLineEdit>(name);
    SetLineText(*line_, text);
    SetWidth(64);
    if (maxCharacters > 0) line_->setMaxLength(maxCharacters);
    line_->selectAll();
    return line_;
  }

  void AddTreeButton(const char* name) {
    if (hooks.chooseFolder) OpensTree(AddButton(name, text::kTree, 0, true), [this] { ChooseFolder(); });
  }

  QLineEdit* line_ = nullptr;

 private:
  void ChooseFolder() {
    std::string typed = TypedPath(Line());
    TreeStart start = StartOfTree(typed, !typed.empty() && IsFolder(this, typed));
    if (auto folder = hooks.chooseFolder(this, start.folder))
      SetLineText(*line_, UnderFolder(*folder, start.carried));
    line_->setFocus();
  }
};

class InputLineDialog : public LineDialog {
 public:
  InputLineDialog(const TextQuestion& question, std::shared_ptr<std::string> typed)
      : LineDialog(question.caption, "STDTREEDLG"), typed_(std::move(typed)) {
    auto* prompt = Named(MakeText(question.prompt), "TextField");
    auto* row = new QHBoxLayout;
    row->addWidget(AddLine("InputLine", question.text, question.maxCharacters), 1);
    if (question.password) line_->setEchoMode(QLineEdit::Password);
    if (question.browse) {
      auto* browse = MakeControl<QToolButton>("BrowseButton");
      browse->setText(">>");
      connect(browse, &QToolButton::clicked, this, [this] { BrowseFileIntoEdit(*line_, "*.*"); });
      row->addWidget(browse);
    }
    Body()->addWidget(prompt);
    Body()->addLayout(row);
    Body()->addStretch(1);
    if (question.tree) AddTreeButton("id_calltree");
    AddOkCancel();
    Translate(this, kInputForm);
    setWindowTitle(ToQt(question.caption));
    line_->setFocus();
  }

  bool CanClose(int result) override {
    if (result == kOk) *typed_ = Line();
    return true;
  }

  TextRange Selection() const {
    // Positions in the line count UTF-16 units; others count characters.
    auto characters = [&](int units) { return static_cast<int>(line_->text().left(units).toUcs4().size()); };
    if (!line_->hasSelectedText())
      return {characters(line_->cursorPosition()), characters(line_->cursorPosition()) - 1};
    return {characters(line_->selectionStart()), characters(line_->selectionEnd()) - 1};
  }
  void ReadOnly() { line_->setReadOnly(true); }

 private:
  std::shared_ptr<std::string> typed_;
};

void Remember(std::string_view text, const std::string& section) {
  if (text.empty() || text.starts_with('>')) return;
  ComboHistory history;
  history.Load(section, MainSettings());
  history.Add(text);
  (void)history.Save(section, MainSettings());  // a lost line of history is no reason to disturb anybody
}

void FillWithHistory(QComboBox& combo, const std::string& section) {
  ComboHistory history;
  history.Load(section, MainSettings());
  for (const auto& entry : history.Entries()) AddLineItem(combo, entry);
}

ComboBox* MakeTypeBox(std::string_view text, const std::string& section) {
  auto* combo = MakeControl<ComboBox>("ComboEdit");
  MakeEditable(*combo);
  combo->setMaxVisibleItems(10);
  FillWithHistory(*combo, section);
  SetLineText(*combo, text);
  return combo;
}

class TypeDialog : public Dialog {
 public:
  explicit TypeDialog(const TypeQuestion& question) : Dialog(question.caption, "COMBOINPUT") {
    combo_ = MakeTypeBox(question.text, question.historySection);
    SetHelp(kMasksHelp);
    SetWidth(50);
    combo_->lineEdit()->selectAll();
    list_ = MakeControl<TextListControl>("ListPredefined");
    list_->setMinimumHeight(fontMetrics().lineSpacing() * 8);
    Body()->addWidget(MakeLabel(question.prompt, combo_));
    Body()->addWidget(combo_);
    Body()->addSpacing(fontMetrics().height() / 2);
    Body()->addWidget(MakeLabel(question.listLabel, list_));
    Body()->addWidget(list_, 1);
    list_->OnChange = [this] { TakeChosen(); };
    list_->OnRelease = [this](QMouseEvent&) { TakeChosen(); };  // also when it was chosen before
    list_->OnDoubleClick = [this](int) { End(kOk); };
    if (hooks.defineSearch) {
      auto* define = AddButton("DefineButton", question.defineCaption, 0, true);
      connect(define, &QPushButton::clicked, this, [this] { Define(); });
    }
    AddOkCancel();
    Translate(this, 0);
    FillList();
    combo_->setFocus();
  }
  std::string Text() const { return LineText(*combo_); }

 private:
  void FillList() { list_->SetTexts(SavedSearchNames()); }
  std::string Chosen() const {
    const int row = list_->ChosenRow();
    return row < 0 ? std::string() : list_->Texts()[static_cast<std::size_t>(row)];
  }
  void TakeChosen() {
    if (const std::string name = Chosen(); !name.empty()) combo_->setEditText(ToQt(">" + name));
  }
  void Define() {
    std::string name = Chosen(), text = Text();
    if (name.empty() && text.starts_with('>')) name = text.substr(1);
    const std::optional<std::string> saved = hooks.defineSearch(this, name);
    if (!saved) return;
    FillList();
    const auto& names = list_->Texts();
    const auto at = std::ranges::find_if(names, [&](auto& each) { return SameFolded(each, *saved); });
    if (at == names.end()) return;
    list_->Choose(static_cast<int>(at - names.begin()));
    TakeChosen();
    combo_->setFocus();
  }

  ComboBox* combo_;
  TextListControl* list_;
};

class ChecksDialog : public LineDialog {
 public:
  explicit ChecksDialog(const ChecksQuestion& question)
      : LineDialog(question.caption, "CheckEditBox"), name_(question.nameTemplate.value_or("")) {
    SetHelp(question.help);
    Body()->addWidget(MakeText(question.info));
    if (question.line) {
      Body()->addWidget(AddLine("Edit1", *question.line, question.maxCharacters));
      line_->setFocus();
    }
    for (int i = 0; i < 3; ++i) {
      const auto& check = question.checks[i];
      if (check.caption.empty()) continue;
      boxes_[i] = Named(new CheckBox(ToQt(check.caption)), "CheckBox" + QString::number(i + 1));
      boxes_[i]->setChecked(check.on);
      Body()->addWidget(boxes_[i]);
    }
    Body()->addStretch(1);
    if (question.nameTemplate && question.line) FollowBoxes();
    if (question.tree && question.line) AddTreeButton("BtnTree");
    AddOkCancel();
    Translate(this, 0);
  }

  void Read(ChecksQuestion& question, int result) const {
    for (int i = 0; i < 3; ++i)
      if (boxes_[i]) question.checks[i].on = boxes_[i]->isChecked();
    if (question.line && result == kOk) question.line = Line();
  }

 private:
  void FollowBoxes() {
    if (boxes_[0])
      connect(boxes_[0], &QCheckBox::toggled, this,
              [this](bool on) { SetLineText(*line_, OneForEach(Line(), on, name_)); });
    if (boxes_[1])
      connect(boxes_[1], &QCheckBox::toggled, this,
              [this](bool on) { SetLineText(*line_, ChecksumType(Line(), on)); });
  }

  std::string name_;
  CheckBox* boxes_[3] = {};
};

class TargetDialog : public LineDialog {
 public:
  explicit TargetDialog(const TargetQuestion& question)
      : LineDialog(question.caption, "InpComboDlg"),
        flags_(question.copyFlags.value_or(0) | kNoOptionChosen) {
    SetHelp(kTargetHelp);
    auto* prompt = Named(MakeText(question.prompt), "TextField");
    type_ = MakeTypeBox(question.fileType, "Selection");
    for (const auto& name : SavedSearchNames()) type_->addItem(">" + ToQt(name));
    SetLineText(*type_, question.fileType);
    Body()->addWidget(prompt);
    Body()->addWidget(AddLine("InputLine", question.target, 0));
    Body()->addSpacing(fontMetrics().height() / 2);
    auto* label = Named(MakeLabel(question.typeLabel, type_), "TypeField");
    Body()->addWidget(label);
    Body()->addWidget(type_);
    if (question.typeLabel.empty()) label->hide(), type_->hide();
    if (question.askPermissions) {
      permissions_ =
          Named(new CheckBox(ToQt(LoadLangStringQuiet(text::kCopyOwnerAndPermissions))), "PermissionsBox");
      Body()->addWidget(permissions_);
    }
    Body()->addStretch(1);
    AddButtons(question);
    Translate(this, kInputForm);
    setWindowTitle(ToQt(question.caption));
    line_->setFocus();
  }

  void Read(TargetQuestion& question) const {
    question.target = Line();
    question.fileType = LineText(*type_);
    question.permissions = permissions_ && permissions_->isChecked();
    if (question.copyFlags) question.copyFlags = flags_;
  }

  // The queue knows neither file types nor permissions.
  bool CanClose(int result) override {
    if (result != kQueue) return true;
    if (type_->currentText().isEmpty() && !(permissions_ && permissions_->isChecked())) return true;
    Box(this, LoadLangStringQuiet(text::kFunctionNotSupported), "Zarvane", BoxButtons::Ok, BoxIcon::Error);
    return false;
  }

 protected:
  void keyPressEvent(QKeyEvent* event) override {
    if (event->key() == Qt::Key_F2 && queue_) return End(kQueue);
    LineDialog::keyPressEvent(event);
  }

 private:
  void AddButtons(const TargetQuestion& question) {
    if (question.tree) AddTreeButton("id_calltree");
    if (question.copyFlags) {
      auto* options = AddButton("CopyOptionsBtn", text::kOptionsButton, 0, true);
      connect(options, &QPushButton::clicked, this, [this, options] {
        flags_ = ShowCopyOptionsMenu(flags_, this, options->mapToGlobal(QPoint(0, options->height())), true);
      });
    }
    AddButton("OK", text::kOk, kOk);
    if (question.queue)
      queue_ = AddButton("id_Background", "F2 " + LoadLangStringQuiet(text::kQueue), kQueue);
    AddButton("Cancel", text::kCancel, kCancel);
  }

  int flags_;
  ComboBox* type_;
  CheckBox* permissions_ = nullptr;
  QPushButton* queue_ = nullptr;
};

}  // namespace

InputHooks& Inputs() {
  return hooks;
}

Dialog* MakeInputDialog(const TextQuestion& question, std::shared_ptr<std::string> typed) {
  return new InputLineDialog(question, std::move(typed));
}

int InputDialog(QWidget* window, TextQuestion& question, int help) {
  auto typed = std::make_shared<std::string>();
  InputLineDialog dialog(question, typed);
  dialog.SetHelp(help);
  int result = ShowFormModal(dialog, window);
  if (result == kOk) question.text = *typed;
  return result;
}

std::optional<TextRange> SelectTextRange(QWidget* window, std::string_view caption, std::string_view prompt,
                                         std::string_view text) {
  InputLineDialog dialog(
      {.caption = std::string(caption), .prompt = std::string(prompt), .text = std::string(text)},
      std::make_shared<std::string>());
  dialog.ReadOnly();
  if (ShowFormModal(dialog, window) != kOk) return std::nullopt;
  return dialog.Selection();
}

int RunComboInputDialog(QWidget* window, TypeQuestion& question) {
  TypeDialog dialog(question);
  int result = ShowFormModal(dialog, window);
  question.text = dialog.Text();
  Remember(question.text, question.historySection);  // after Cancel too
  return result;
}

int EditChecksDialog(QWidget* window, ChecksQuestion& question) {
  ChecksDialog dialog(question);
  int result = ShowFormModal(dialog, window);
  dialog.Read(question, result);
  return result;
}

int CopyTargetDialog(QWidget* window, TargetQuestion& question) {
  TargetDialog dialog(question);
  int result = ShowFormModal(dialog, window);
  if (result == kCancel) return result;
  dialog.Read(question);
  Remember(RemoveQuotes(question.fileType), "Selection");
  return result;
}

int ShowCopyOptionsMenu(int flags, QWidget* window, const QPoint& at, bool noDefaultMark) {
  constexpr struct {
    int text, entry;
  } kEntries[] = {
      {text::kAskUser, kModeAsk},
      {text::kOverwriteAll, kModeOverwrite},
      {text::kSkipAll, kModeSkip},
      {text::kOverwriteAllOlder, kModeOverwriteOlder},
      {text::kAutoRenameCopied, kModeRenameCopied},
      {text::kAutoRenameTarget, kModeRenameTarget},
      {text::kAlsoOverwriteProtected, kAlsoProtected},
  };
  QMenu menu(window);
  for (auto [text, entry] : kEntries) {
    if (entry == kAlsoProtected) menu.addSeparator();
    auto* action = menu.addAction(ToQt(LoadLangStringQuiet(text)));
    action->setData(entry);
    action->setCheckable(true);
    int mode = flags & kCopyModes;
    action->setChecked(entry == kAlsoProtected ? (flags & kProtectedFiles) == kProtectedFiles
                                               : mode == entry && (mode || !noDefaultMark));
  }
  QAction* chosen = menu.exec(at);
  return chosen ? ChooseCopyOption(flags, chosen->data().toInt()) : flags | kNoOptionChosen;
}
