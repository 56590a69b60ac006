#include <QFormLayout>
#include <QLabel>
#include <QPushButton>
#include <algorithm>

#include "foundation/settings.h"
#include "foundation/text/short_text.h"
#include "foundation/text_ids.h"
#include "foundation/texts.h"
#include "foundation/ui/controls/controls.h"
#include "foundation/ui/dialog.h"
#include "foundation/ui/dialogs/input_dialogs.h"
#include "foundation/ui/gui_host.h"
#include "foundation/ui/line_text.h"
#include "foundation/ui/message_box.h"
#include "foundation/ui/named_controls.h"
#include "foundation/ui/qt_text.h"
#include "foundation/ui/translate.h"
#include "panels/model/panel_state.h"
#include "panels/write_errors.h"
#include "platform/ascii.h"
#include "platform/paths.h"
#include "platform/unicode.h"
#include "remote/connections/addresses.h"
#include "remote/connections/boxes.h"
#include "remote/connections/ui/session_dialogs.h"
#include "remote/http/http_get.h"
#include "remote/ui/connect_dialogs.h"
#include "remote/ui/connection_tags.h"
#include "remote/ui/server_type_dialog.h"

namespace remote {
namespace {

constexpr int kCaptionTag = 1, kHelp = 460;
enum TypeRow { kDetect, kDefine, kImport, kFirstType };

QHBoxLayout* Row(std::initializer_list<QWidget*> controls, QWidget* wide) {
  auto* row = new QHBoxLayout;
  for (QWidget* control : controls) row->addWidget(control, control == wide);
  return row;
}

class TDETAILS : public Dialog {
 public:
  explicit TDETAILS(StoredSession& session) : Dialog({}, "DETAILS"), session_(session) {
    SetTag(this, kCaptionTag);
    MakeForm();
    AddOkCancel();
    AddHelpButton(kHelp);
    SetWidth(72);
    Translate(this, kConnectionForms);
    LoadSession();
    MakeHandlers();
    name_->setFocus();
  }

  bool CanClose(int result) override {
    if (result != kOk) return true;
    if (WantsNewFirewall())
      EditFirewall();
    else if (types_->currentIndex() == kImport)
      ImportTypes();
    else
      return SaveSession();
    return false;
  }

 private:
  void MakeForm() {
    password_->setEchoMode(QLineEdit::Password);
    password_->setMaxLength(StoredSession::kLongestPassword);
    command_->setEditable(true);
    command_->addItems({"NOOP", "PWD", "SYST"});
    interval_->setFixedWidth(fontMetrics().averageCharWidth() * 8);
    browse_->setFixedWidth(fontMetrics().averageCharWidth() * 6);
    for (QPushButton* button : {anonymous_, browse_, editFirewall_}) button->setAutoDefault(false);
    keepAliveRow_->setLayout(
        Row({TaggedLabel(16, command_), command_, TaggedLabel(17, interval_), interval_, TaggedLabel(18)},
            command_));
    keepAliveRow_->layout()->setContentsMargins(0, 0, 0, 0);
    auto* form = new QFormLayout;
    form->addRow(TaggedLabel(2, name_), name_);
    form->addRow(TaggedLabel(3, host_), host_);
    form->addRow("", anonymous_);
    form->addRow(TaggedLabel(kUserTag, user_), user_);
    form->addRow(TaggedLabel(kPasswordTag, password_), password_);
    form->addRow("", TaggedLabel(kInsecureTag));
    form->addRow(TaggedLabel(8, directory_), directory_);
    form->addRow(TaggedLabel(9, localDir_), Row({localDir_, browse_}, localDir_));
    form->addRow(TaggedLabel(10, commands_), commands_);
    form->addRow(TaggedLabel(11, types_), types_);
    form->addRow(Row({useFirewall_, firewalls_, editFirewall_}, firewalls_));
    form->addRow(passive_);
    form->addRow(keepAlive_);
    form->addRow("", keepAliveRow_);
    Body()->addLayout(form);
  }

  void MakeHandlers() {
    connect(anonymous_, &QPushButton::clicked, this, [this] { LogInAnonymously(); });
    connect(browse_, &QPushButton::clicked, this, [this] { BrowseForFolder(); });
    connect(editFirewall_, &QPushButton::clicked, this, [this] { EditFirewall(); });
    connect(firewalls_, &QComboBox::activated, this, [this] {
      if (WantsNewFirewall()) EditFirewall();
    });
    connect(types_, &QComboBox::activated, this, [this](int row) {
      if (row == kImport) ImportTypes();
    });
    for (QCheckBox* box : {useFirewall_, keepAlive_})
      connect(box, &QCheckBox::toggled, this, [this] { Enable(); });
    Enable();
  }

  void Enable() {
    firewalls_->setEnabled(useFirewall_->isChecked());
    editFirewall_->setEnabled(useFirewall_->isChecked());
    keepAliveRow_->setEnabled(keepAlive_->isChecked());
  }

  void LoadSession() {
    name_->setText(ToQt(session_.name));
    host_->setText(ToQt(session_.host));
    user_->setText(ToQt(session_.user));
    password_->setText(ToQt(session_.password));
    SetLineText(*directory_, session_.directory);
    SetLineText(*localDir_, session_.localDir);
    commands_->setText(ToQt(session_.initCommands));
    passive_->setChecked(session_.passive);
    useFirewall_->setChecked(session_.firewall > 0);
    FillFirewalls(std::max(session_.host.empty() ? DefaultFirewall() : session_.firewall, 1) - 1);
    FillServerTypes();
    const int type = session_.serverType.empty()
                         ? kDetect
                         : types_->findText(ToQt(session_.serverType), Qt::MatchFixedString);
    types_->setCurrentIndex(session_.serverType == kDefineNewType ? kDefine : std::max(type, 0));
    keepAlive_->setChecked(session_.keepAlive.seconds > 0);
    if (!keepAlive_->isChecked()) return;
    interval_->setText(QString::number(session_.keepAlive.seconds));
    command_->setEditText(ToQt(session_.keepAlive.command));
  }

  void FillFirewalls(int row) {
    FillFirewallCombo(*firewalls_, FirewallFor::Ftp);
    firewalls_->setCurrentIndex(std::min(row, firewalls_->count() - 1));
  }
  bool WantsNewFirewall() const {
    return useFirewall_->isChecked() && firewalls_->currentIndex() == firewalls_->count() - 1;
  }
  void EditFirewall() {
    const int row = firewalls_->currentIndex();
    if (ShowFirewallDialog(this, row + 1, FirewallFor::Ftp)) FillFirewalls(row);
  }

  void FillServerTypes() {
    std::vector<std::string> names = ServerTypeNames();
    std::ranges::sort(names, {}, [](const std::string& name) { return SortKey(name); });
    types_->clear();
    for (const int id : {text::kAutoDetect, text::kDefineServerType, text::kImportFromFile})
      types_->addItem(ToQt(LoadLangString(id)));
    for (const std::string& name : names) types_->addItem(ToQt(name));
  }

  void ImportTypes() {
    const std::vector<std::string> before = ServerTypeNames();
    const bool any = ImportServerTypes(this);
    FillServerTypes();
    types_->setCurrentIndex(kDefine);
    for (int row = types_->count() - 1; row >= kFirstType; --row)
      if (std::ranges::find(before, FromQt(types_->itemText(row))) == before.end())
        types_->setCurrentIndex(row);
    if (any) types_->showPopup();
  }

  void LogInAnonymously() {
    if (AskEmailAddress(this)) {
      user_->setText("anonymous");
      password_->clear();
      anonymousUsed_ = true;
    }
    user_->setFocus();
  }

  void BrowseForFolder() {
    const std::string typed = TypedPath(LineText(*localDir_));
    if (const auto folder =
            Inputs().chooseFolder(this, typed.empty() ? Panel(ActivePanel()).GetLocalDir() : typed))
      SetLineText(*localDir_, *folder);
    localDir_->setFocus();
  }

  StoredSession Typed() const {
    const int type = types_->currentIndex(),
              seconds = keepAlive_->isChecked() ? interval_->text().toInt() : 0;
    const std::string host = FromQt(host_->text().trimmed()), user = FromQt(user_->text());
    return {.name = StoredSession::UsableName(FromQt(name_->text().trimmed())),
            .host = host.substr(StartsWithNoCase(host, "ftp://") ? 6 : 0),
            .user = user,
            .password = FromQt(password_->text()),
            .anonymous = SameNoCase(user, "anonymous") || (anonymousUsed_ && password_->text().isEmpty()),
            .directory = LineText(*directory_),
            .localDir = ReplaceChar(TypedPath(LineText(*localDir_)), '/', "\\"),
            .initCommands = FromQt(commands_->text()),
            .passive = passive_->isChecked(),
            .firewall = useFirewall_->isChecked() ? firewalls_->currentIndex() + 1 : 0,
            .serverType = type == kDetect   ? ""
                          : type == kDefine ? std::string(kDefineNewType)
                                            : FromQt(types_->currentText()),
            .keepAlive = seconds > 0 ? KeepAlive{seconds, FromQt(command_->currentText())} : KeepAlive{}};
  }

  bool SaveSession() {
    const StoredSession typed = Typed();
    const std::string refusal =
        typed.name.empty() || typed.host.empty()              ? LoadLangString(text::kNameAndHostNeeded)
        : NeedsTls(typed.host)                                ? LoadLangString(text::kNoEncryptedServers)
        : StoredSession::NameInUse(typed.name, session_.name) ? LoadLangString(text::kSessionNameInUse)
                                                              : "";
    if (!refusal.empty()) Box(this, refusal, kFtpCaption, BoxButtons::Ok, BoxIcon::Warning);
    if (!refusal.empty() || !SaveSessionOrTell(this, typed, session_.name)) return false;
    session_ = typed;
    return true;
  }

  StoredSession& session_;
  bool anonymousUsed_ = false;
  QLineEdit* const name_ = MakeControl<QLineEdit>("id_Change_Session");
  QLineEdit* const host_ = MakeControl<QLineEdit>("id_Change_Host");
  QPushButton* const anonymous_ = MakeControl<QPushButton>("id_change_anonymous", 4);
  QLineEdit* const user_ = MakeControl<QLineEdit>("id_Change_User");
  QLineEdit* const password_ = MakeControl<QLineEdit>("id_change_pass");
  QLineEdit* const directory_ = MakeControl<QLineEdit>("id_Change_Directory");
  QLineEdit* const localDir_ = MakeControl<QLineEdit>("id_LocalDirectory");
  QPushButton* const browse_ = Named(new QPushButton(">>"), "id_LocalDirBrowse");
  QLineEdit* const commands_ = MakeControl<QLineEdit>("id_InitCommands");
  QComboBox* const types_ = MakeControl<QComboBox>("id_HostTypes");
  QCheckBox* const useFirewall_ = MakeControl<QCheckBox>("id_Firewall", kUseFirewallTag);
  QComboBox* const firewalls_ = MakeControl<QComboBox>("FireWallCombo");
  QPushButton* const editFirewall_ =
      Named(new QPushButton(ToQt(LoadLangString(text::kChangeButton))), "EditFirewall");
  QCheckBox* const passive_ = MakeControl<QCheckBox>("id_Passive_Mode", 14);
  QCheckBox* const keepAlive_ = MakeControl<QCheckBox>("id_keepalive", 15);
  QWidget* const keepAliveRow_ = new QWidget;
  QComboBox* const command_ = MakeControl<QComboBox>("id_keepalive_command");
  QLineEdit* const interval_ = Named(new QLineEdit("90"), "id_keepalive_interval");
};

}  // namespace

bool EditSessionDetails(QWidget* window, StoredSession& session) {
  TDETAILS dialog(session);
  return ShowFormModal(dialog, window) == kOk;
}

bool SaveSessionOrTell(QWidget* window, const StoredSession& session, std::string_view former) {
  const IoError error = session.Save(former);
  TellIfSettingsUnwritten(window, error);
  return error == 0;
}

void TellIfSettingsUnwritten(QWidget* window, IoError error) {
  if (error == 0) return;
  Box(window, UnwrittenText(error, FtpSettings().Path()), LoadLangString(text::kErrorMark), BoxButtons::Ok,
      BoxIcon::Error);
}

std::optional<std::string> AskEmailAddress(QWidget* window) {
  TextQuestion question{
      .caption = kFtpCaption, .prompt = LoadLangString(text::kEmailAsPassword), .text = AnonymousPassword()};
  if (InputDialog(window, question) != kOk) return std::nullopt;
  SetAnonymousPassword(question.text);
  return question.text;
}

}  // namespace remote
