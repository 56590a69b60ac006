#include "fileops/shell/ui/type_dialogs.h"

#include <QEvent>
#include <QFormLayout>
#include <QLabel>
#include <QLineEdit>
#include <QPushButton>
#include <QStyle>
#include <QToolButton>
#include <QTreeWidget>

#include "fileops/job/ui/command_steps.h"
#include "foundation/text/short_text.h"
#include "foundation/text_ids.h"
#include "foundation/texts.h"
#include "foundation/ui/dialog.h"
#include "foundation/ui/dialogs/file_dialogs.h"
#include "foundation/ui/line_text.h"
#include "foundation/ui/message_box.h"
#include "foundation/ui/qt_text.h"
#include "foundation/ui/translate.h"
#include "panels/ui/panel_icons.h"
#include "panels/ui/type_icon.h"
#include "platform/ascii.h"
#include "platform/registry.h"

namespace shell {
namespace {

constexpr int kIconSize = 32;

std::string ValueOf(const std::string& key) {
  return FileTypes().Get(key).value_or("");
}

// Lines with labels, which write to the file types.
class KeyDialog : public Dialog {
 public:
  KeyDialog(std::string_view title, std::string_view name) : Dialog(title, name), form_(new QFormLayout) {
    Body()->addLayout(form_);
    SetWidth(64);
  }
  bool written = false;

 protected:
  QLineEdit* AddLine(int label, const std::string& value,
                     const std::function<void(QLineEdit&)>& browse = {}) {
    auto* line = new QLineEdit;
    SetLineText(*line, value);
    auto* row = new QHBoxLayout;
    row->addWidget(line);
    if (browse) {
      auto* button = new QToolButton;
      button->setText(">>");
      connect(button, &QToolButton::clicked, this, [=] { browse(*line); });
      row->addWidget(button);
    }
    form_->addRow(MakeLabel(LoadLangString(label), line), row);
    return line;
  }

  QPushButton* MakeButton(std::string_view caption, std::function<void()> clicked) {
    auto* button = new QPushButton(ToQt(caption));
    button->setAutoDefault(false);
    connect(button, &QPushButton::clicked, this, std::move(clicked));
    return button;
  }

  bool Told(IoError error) {
    if (error) Warn(this, FormatText(text::kChangeNotSaved, error));
    written |= !error;
    return !error;
  }
  bool Write(const std::string& key, const std::string& value) {
    return ValueOf(key) == value || Told(FileTypes().Set(key, {}, value));
  }

  QFormLayout* const form_;
};

void BrowseProgram(QLineEdit& line) {
  if (BrowseFileIntoEdit(line, "*")) SetLineText(line, AddQuotes(RemoveQuotes(LineText(line))) + " \"%1\"");
}

void ShowIcon(QLabel& label, const std::string& value) {
  const QIcon icon = IconOfValue(value);
  label.setPixmap(
      (icon.isNull() ? label.style()->standardIcon(QStyle::SP_FileIcon) : icon).pixmap(kIconSize));
}

// A file holds one picture here, so there is no list to choose from.
class TChooseIcon : public KeyDialog {
 public:
  explicit TChooseIcon(const std::string& value)
      : KeyDialog(LoadLangString(text::kChangeIconTitle), "ChooseIcon") {
    file = AddLine(text::kIconFileOrName, value,
                   [](QLineEdit& line) { BrowseFileIntoEdit(line, "!*.png;*.svg;*.xpm;*.ico"); });
    auto* picture = new QLabel;
    form_->addRow(QString(), picture);
    ShowIcon(*picture, value);
    connect(file, &QLineEdit::textChanged, this, [=, this] { ShowIcon(*picture, LineText(*file)); });
    AddOkCancel();
    Translate(this, 0);
  }
  QLineEdit* file;
};

class TEdActionForm : public KeyDialog {
 public:
  TEdActionForm(const std::string& type, const std::string& verb)
      : KeyDialog(LoadLangString(text::kEditActionTitle) + " - " + type, "EditAction"),
        shell_(type + "\\shell\\") {
    verb_ = AddLine(text::kActionLabel, verb);
    verb_->setEnabled(verb.empty());
    description_ = AddLine(text::kDescriptionLabel, verb.empty() ? "" : ValueOf(shell_ + verb));
    command_ =
        AddLine(text::kCommandLabel, verb.empty() ? "" : ValueOf(shell_ + verb + "\\command"), BrowseProgram);
    AddOkCancel();
    Translate(this, 0);
  }

  bool CanClose(int result) override {
    if (result != kOk) return true;
    const std::string verb = LineText(*verb_), command = LineText(*command_);
    if (verb.empty() || command.empty())
      return Warn(this, LoadLangString(text::kFillInActionAndCommand)), false;
    if (verb.find('\\') != verb.npos) return Warn(this, LoadLangString(text::kNoBackslashInAction)), false;
    return Write(shell_ + verb, LineText(*description_)) && Write(shell_ + verb + "\\command", command);
  }

 private:
  const std::string shell_;
  QLineEdit *verb_, *description_, *command_;
};

class TEditTypeForm : public KeyDialog {
 public:
  explicit TEditTypeForm(const std::string& type)
      : KeyDialog(LoadLangString(text::kEditFileType), "EditType"),
        type_(type),
        shell_(type + "\\shell"),
        icon_(ValueOf(type + "\\DefaultIcon")) {
    AddLine(text::kTypeLabel, type)->setEnabled(false);
    description_ = AddLine(text::kDescriptionLabel, ValueOf(type));
    auto* iconRow = new QHBoxLayout;
    iconRow->addWidget(MakeButton(LoadLangString(text::kChangeIcon), [this] { ChangeIcon(); }));
    iconRow->addStretch();
    form_->addRow(picture_, iconRow);
    ShowIcon(*picture_, icon_);
    open_ = AddLine(text::kOpenCommandLabel, ValueOf(OpenKey()), BrowseProgram);
    open_->installEventFilter(this);
    openLabel_ = form_->itemAt(form_->rowCount() - 1, QFormLayout::LabelRole)->widget();

    actions_->setColumnCount(2);
    actions_->setHeaderHidden(true);
    actions_->setRootIsDecorated(false);
    Body()->addWidget(MakeLabel(LoadLangString(text::kOtherActions), actions_));
    Body()->addWidget(actions_);
    auto* buttons = new QHBoxLayout;
    buttons->addWidget(MakeButton(LoadLangString(text::kNewAction), [this] { EditAction({}); }));
    buttons->addWidget(MakeButton(LoadLangString(text::kEditAction),
                                  [this] { EditAction(ChosenVerb().empty() ? "open" : ChosenVerb()); }));
    buttons->addWidget(MakeButton(LoadLangString(text::kRemove), [this] { RemoveAction(); }));
    buttons->addWidget(MakeButton(LoadLangString(text::kSetAsDefault), [this] {
      if (Write(shell_, ChosenVerb())) ShowActions();
    }));
    Body()->addLayout(buttons);
    AddOkCancel();
    Translate(this, 0);
    ShowActions();
  }

  bool CanClose(int result) override {
    return result != kOk || (Write(OpenKey(), LineText(*open_)) && Write(type_, LineText(*description_)) &&
                             Write(type_ + "\\DefaultIcon", icon_));
  }

 protected:
  bool eventFilter(QObject* object, QEvent* event) override {
    if (object == open_ && event->type() == QEvent::FocusIn) actions_->clearSelection();
    return KeyDialog::eventFilter(object, event);
  }

 private:
  std::string OpenKey() const { return shell_ + "\\open\\command"; }
  std::string ChosenVerb() const {
    const auto chosen = actions_->selectedItems();
    return chosen.empty() ? "" : FromQt(chosen[0]->data(0, Qt::UserRole).toString());
  }

  void ShowActions() {
    const std::string preferred = ValueOf(shell_);
    const auto fontFor = [this](bool bold) {
      QFont shown = font();
      shown.setBold(bold);
      return shown;
    };
    openLabel_->setFont(fontFor(preferred.empty() || SameNoCase(preferred, "open")));
    actions_->clear();
    for (const std::string& verb : FileTypes().SubKeys(shell_)) {
      if (SameNoCase(verb, "open")) continue;
      const std::string key = shell_ + "\\" + verb, description = ValueOf(key);
      auto* item = new QTreeWidgetItem(
          actions_, {ToQt(description.empty() ? verb : description), ToQt(ValueOf(key + "\\command"))});
      item->setData(0, Qt::UserRole, ToQt(verb));
      item->setFont(0, fontFor(SameNoCase(verb, preferred)));
    }
  }

  void EditAction(const std::string& verb) {
    if (verb == "open" && !Write(OpenKey(), LineText(*open_))) return;
    const std::string before = ValueOf(OpenKey());
    TEdActionForm dialog(type_, verb);
    ShowFormModal(dialog, this);
    written |= dialog.written;
    if (ValueOf(OpenKey()) != before) SetLineText(*open_, ValueOf(OpenKey()));
    ShowActions();
  }

  void RemoveAction() {
    const std::string verb = ChosenVerb();
    if (verb.empty() || Box(this, LoadLangString(text::kReallyDeleteAction), verb, BoxButtons::YesNo,
                            BoxIcon::Question) != kYes)
      return;
    if (Told(FileTypes().DeleteTree(shell_ + "\\" + verb)) && SameNoCase(ValueOf(shell_), verb))
      Write(shell_, {});
    ShowActions();
  }

  void ChangeIcon() {
    TChooseIcon dialog(icon_);
    if (ShowFormModal(dialog, this) == kOk) ShowIcon(*picture_, icon_ = LineText(*dialog.file));
  }

  const std::string type_, shell_;
  std::string icon_;
  QLineEdit *description_, *open_;
  QWidget* openLabel_;
  QLabel* const picture_ = new QLabel;
  QTreeWidget* const actions_ = new QTreeWidget;
};

}  // namespace

bool EditFileTypeDlg(QWidget* owner, const std::string& type) {
  TEditTypeForm dialog(type);
  ShowFormModal(dialog, owner);
  if (dialog.written) PanelIcons::Instance().Forget();
  return dialog.written;
}

}  // namespace shell
