#include "remote/ui/connect_dialogs.h"

#include <QButtonGroup>
#include <QCheckBox>
#include <QComboBox>
#include <QFormLayout>
#include <QGroupBox>
#include <QLabel>
#include <QLineEdit>
#include <QPushButton>
#include <QRadioButton>
#include <algorithm>
#include <utility>

#include "foundation/controls/combo_history.h"
#include "foundation/settings.h"
#include "foundation/text/url_text.h"
#include "foundation/text_ids.h"
#include "foundation/texts.h"
#include "foundation/ui/controls/controls.h"
#include "foundation/ui/dialog.h"
#include "foundation/ui/dialogs/input_dialogs.h"
#include "foundation/ui/line_text.h"
#include "foundation/ui/message_box.h"
#include "foundation/ui/named_controls.h"
#include "foundation/ui/qt_text.h"
#include "foundation/ui/translate.h"
#include "panels/write_errors.h"
#include "platform/ascii.h"
#include "platform/paths.h"
#include "remote/ui/connection_tags.h"

namespace remote {
namespace {

constexpr int kFirewallTitleTag = 13, kFirewallHelp = 461;
constexpr char kHistory[] = "OldConnections";

class FirewallDialog : public Dialog {
 public:
  FirewallDialog(int number, FirewallFor use) : Dialog({}, "FireWallDlg"), number_(number), use_(use) {
    SetTag(this, kFirewallTitleTag);
    auto* methods = MakeControl<QGroupBox>("ProxyMethod", 19);
    auto* column = new QVBoxLayout(methods);
    for (int mode = 0; mode <= static_cast<int>(FirewallMode::Account); ++mode) {
      auto* button = new QRadioButton;  // the texts follow the title's
      method_.addButton(button, mode);
      column->addWidget(button);
    }
    methods->setEnabled(use == FirewallFor::Ftp);
    auto* logon = Tagged(20, new QGroupBox);
    auto* form = new QFormLayout(logon);
    form->addRow(TaggedLabel(text::kHostName, host_), host_);
    form->addRow(TaggedLabel(kUserTag, user_), user_);
    form->addRow(TaggedLabel(kPasswordTag, password_), password_);
    form->addRow(TaggedLabel(kInsecureTag));
    password_->setEchoMode(QLineEdit::Password);
    Body()->addWidget(methods);
    Body()->addWidget(logon);
    AddHelpButton(kFirewallHelp);
    AddOkCancel();
    Translate(this, kConnectionForms);

    const FirewallEntry entry = LoadFirewallSettings(number, use);
    method_.button(std::max(0, static_cast<int>(entry.mode)))->setChecked(true);
    host_->setText(ToQt(entry.host));
    user_->setText(ToQt(entry.user));
    password_->setText(ToQt(entry.password));
    host_->setFocus();
  }

  bool CanClose(int result) override {
    if (result != kOk) return true;
    const FirewallEntry entry{number_, static_cast<FirewallMode>(method_.checkedId()),
                              FromQt(host_->text().trimmed()), FromQt(user_->text()),
                              FromQt(password_->text())};
    const IoError error = SaveFirewallSettings(entry, use_);
    if (error == 0) return true;
    Box(this, UnwrittenText(error, FtpSettings().Path()), "ftp", BoxButtons::Ok, BoxIcon::Warning);
    return false;
  }

 private:
  int number_;
  FirewallFor use_;
  QButtonGroup method_;
  QLineEdit* host_ = Named(new QLineEdit, "id_Change_Host");
  QLineEdit* user_ = Named(new QLineEdit, "id_Change_User");
  QLineEdit* password_ = Named(new QLineEdit, "id_Change_Pass");
};

class QuickConnectDialog : public Dialog {
 public:
  QuickConnectDialog(const QuickConnect& question, const ComboHistory& history)
      : Dialog("ftp", "NewConnDlg") {
    Arrange();
    for (const std::string& entry : history.Entries()) AddLineItem(*address_, entry);
    SetLineText(*address_, question.address);
    address_->lineEdit()->selectAll();
    anonymous_->setChecked(question.anonymous);
    use_ = UseOfAddress();
    FillFirewalls(question.firewall - 1);
    connect(useFirewall_, &QCheckBox::toggled, firewalls_, &QWidget::setEnabled);
    connect(useFirewall_, &QCheckBox::toggled, change_, &QWidget::setEnabled);
    useFirewall_->setChecked(true);
    useFirewall_->setChecked(question.firewall > 0);

    connect(address_, &QComboBox::editTextChanged, this, [this] { AddressChanged(); });
    connect(anonymous_, &QCheckBox::clicked, this, [this] { anonymousByAddress_ = false; });
    connect(change_, &QPushButton::clicked, this, [this] { EditFirewall(); });
    connect(firewalls_, &QComboBox::activated, this, [this] {
      if (WantsNewFirewall()) EditFirewall();
    });
  }

  bool CanClose(int result) override {
    if (result != kOk || !WantsNewFirewall()) return true;
    EditFirewall();
    return false;
  }

  QuickConnect Answer() const {
    return {LineText(*address_), anonymous_->isChecked(),
            useFirewall_->isChecked() ? firewalls_->currentIndex() + 1 : 0};
  }

 private:
  void Arrange() {
    MakeEditable(*address_);
    address_->setSizeAdjustPolicy(QComboBox::AdjustToMinimumContentsLengthWithIcon);
    change_->setAutoDefault(false);
    Body()->addWidget(Named(MakeLabel(LoadLangString(text::kConnectTo), address_), "InfoText"));
    Body()->addWidget(address_);
    Body()->addWidget(anonymous_);
    auto* row = new QHBoxLayout;
    Body()->addLayout(row);
    row->addWidget(useFirewall_);
    row->addWidget(firewalls_, 1);
    row->addWidget(change_);
    AddHelpButton(kFirewallHelp);
    AddOkCancel();
    Translate(this, kConnectionForms);
    SetWidth(84);
    address_->setFocus();
  }

  FirewallFor UseOfAddress() const {
    return StartsWithNoCase(LineText(*address_), "http://") ? FirewallFor::Http : FirewallFor::Ftp;
  }
  bool WantsNewFirewall() const {
    return useFirewall_->isChecked() && firewalls_->currentIndex() == firewalls_->count() - 1;
  }

  void FillFirewalls(int selected) {
    FillFirewallCombo(*firewalls_, use_);
    if (selected >= 0 && selected < firewalls_->count()) firewalls_->setCurrentIndex(selected);
  }

  void AddressChanged() {
    if (anonymousByAddress_) anonymous_->setChecked(!address_->currentText().contains('@'));
    if (std::exchange(use_, UseOfAddress()) != UseOfAddress()) FillFirewalls(0);
  }

  void EditFirewall() {
    const int index = firewalls_->currentIndex();
    if (ShowFirewallDialog(this, index + 1, use_)) FillFirewalls(index);
  }

  QComboBox* address_ = Named(new QComboBox, "Edit1");
  QCheckBox* anonymous_ = Named(new QCheckBox(ToQt(LoadLangString(text::kAnonymousConnection))), "CheckBox1");
  QCheckBox* useFirewall_ = MakeControl<QCheckBox>("CheckUseFirewall", kUseFirewallTag);
  QComboBox* firewalls_ = Named(new QComboBox, "FireWallCombo");
  QPushButton* change_ = Named(new QPushButton(ToQt(LoadLangString(text::kChangeButton))), "EditFirewall");
  FirewallFor use_ = FirewallFor::Ftp;
  bool anonymousByAddress_ = true;  // until the user clicks the box
};

}  // namespace

bool ShowFirewallDialog(QWidget* window, int number, FirewallFor use) {
  FirewallDialog dialog(number, use);
  return ShowFormModal(dialog, window) == kOk;
}

void FillFirewallCombo(QComboBox& box, FirewallFor use) {
  box.clear();
  for (const std::string& line : FirewallList(use)) box.addItem(ToQt(line));
  box.addItem(ToQt(LoadLangString(text::kDefineNew)));
  box.setCurrentIndex(0);
}

int ShowQuickConnectDialog(QWidget* window, QuickConnect& question) {
  ComboHistory history;
  history.Load(kHistory, FtpSettings());
  QuickConnectDialog dialog(question, history);
  const bool ok = ShowFormModal(dialog, window) == kOk;
  QuickConnect answer = dialog.Answer();
  question = {ok ? answer.address : question.address, answer.anonymous, answer.firewall};
  if (!ok) return kCancel;
  StripUrlPassword(answer.address);
  if (!answer.address.empty()) history.Add(answer.address);
  (void)history.Save(kHistory, FtpSettings());  // no reason not to connect
  return kOk;
}

int ShowCheckMsgBox(QWidget* window, std::string text, std::string caption, std::string check, bool& checked,
                    int help) {
  ChecksQuestion question{.caption = std::move(caption),
                          .info = std::move(text),
                          .checks = {{std::move(check), checked}},
                          .help = help};
  const int answer = EditChecksDialog(window, question);
  checked = question.checks[0].on;
  return answer;
}

}  // namespace remote
