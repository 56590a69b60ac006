#include <QPushButton>
#include <algorithm>

#include "foundation/text/url_text.h"
#include "foundation/text_ids.h"
#include "foundation/texts.h"
#include "foundation/ui/controls/list_control.h"
#include "foundation/ui/dialog.h"
#include "foundation/ui/gui_host.h"
#include "foundation/ui/named_controls.h"
#include "foundation/ui/translate.h"
#include "platform/ascii.h"
#include "platform/unicode.h"
#include "remote/connections/addresses.h"
#include "remote/connections/boxes.h"
#include "remote/connections/ui/session_dialogs.h"
#include "remote/http/http_get.h"
#include "remote/ui/connect_dialogs.h"

namespace remote {
namespace {

constexpr int kTexts = 6000, kCaptionTag = 1, kHelp = 450;

class TCONNECT : public Dialog {
 public:
  explicit TCONNECT(std::string_view start) : Dialog({}, "CONNECT") {
    SetTag(this, kCaptionTag);
    list_->setObjectName("id_Connect_List");
    list_->setMinimumSize(fontMetrics().averageCharWidth() * 44, fontMetrics().height() * 14);
    list_->OnDoubleClick = [this](int) { End(kOk); };
    auto* column = new QVBoxLayout;
    const auto add = [&](const char* name, int tag, void (TCONNECT::*click)()) {
      auto* button = MakeControl<QPushButton>(name, tag);
      button->setAutoDefault(false);
      connect(button, &QPushButton::clicked, this, click);
      column->addWidget(button);
    };
    add("New", 2, &TCONNECT::NewClick);
    add("NewUrl", 3, &TCONNECT::NewUrlClick);
    add("DuplicateEntry", 4, &TCONNECT::DuplicateEntryClick);
    add("Edit", 5, &TCONNECT::EditClick);
    add("Delete", 6, &TCONNECT::DeleteClick);
    column->addStretch();
    auto* row = new QHBoxLayout;
    row->addWidget(list_, 1);
    row->addLayout(column);
    Body()->addLayout(row, 1);
    AddButton("Connect", text::kConnect, kOk);
    AddButton("Cancel", text::kCancel, kCancel);
    AddHelpButton(kHelp);
    Translate(this, kTexts);
    FillSessionList(start);
  }

  std::string Chosen() const { return list_->ChosenRow() < 0 ? "" : list_->Texts()[list_->ChosenRow()]; }
  bool CanClose(int result) override { return result != kOk || HasChoice(); }

 private:
  // Without such a name the cursor stays in its row.
  void FillSessionList(std::string_view chosen) {
    std::vector<std::string> names = StoredSession::Names();
    std::ranges::sort(names, {}, [](const std::string& name) { return SortKey(name); });
    const auto found =
        std::ranges::find_if(names, [&](const std::string& name) { return SameNoCase(name, chosen); });
    const int row = found != names.end() ? static_cast<int>(found - names.begin())
                                         : std::min(list_->Cursor(), static_cast<int>(names.size()) - 1);
    list_->SetTexts(std::move(names));
    if (row >= 0) list_->Choose(row);
    list_->setFocus();
  }

  bool HasChoice() {
    if (Chosen().empty()) Warn(host_, text::kNoHostSelected, kFtpCaption);
    return !Chosen().empty();
  }

  void Edit(StoredSession session) {
    if (EditSessionDetails(this, session)) FillSessionList(session.name);
  }

  void NewClick() { Edit({.passive = DefaultChoice(kPassiveKey)}); }

  void EditClick() {
    if (HasChoice()) Edit(StoredSession::Read(Chosen()).value_or(StoredSession{.name = Chosen()}));
  }

  void DuplicateEntryClick() {
    if (!HasChoice()) return;
    std::optional<StoredSession> session = StoredSession::Read(Chosen());
    if (!session) return host_.Beep(BeepKind::Error);
    session->name.clear();
    Edit(*session);
  }

  void DeleteClick() {
    if (!HasChoice() || AskYesNo(host_, Chosen(), LoadLangString(text::kDeleteAction)) != kYes) return;
    TellIfSettingsUnwritten(this, StoredSession::Delete(Chosen()));
    FillSessionList({});
  }

  void NewUrlClick() {
    QuickConnect question{.firewall = DefaultFirewall()};
    if (ShowQuickConnectDialog(this, question) != kOk || question.address.empty()) return;
    const std::string url = WithForwardSlashes(question.address);
    if (NeedsTls(url)) return Warn(host_, text::kNoEncryptedServers, kFtpCaption);
    if (!ConfirmHost(host_, url)) return;
    const UrlParts parts = SplitUrl(url);
    const StoredSession session{.name = AskNewName(),
                                .host = parts.host,
                                .user = parts.user.empty() && question.anonymous ? "anonymous" : parts.user,
                                .password = parts.password,
                                .anonymous = question.anonymous && parts.user.empty(),
                                .directory = parts.path,
                                .passive = DefaultChoice(kPassiveKey),
                                .firewall = question.firewall};
    if (!session.name.empty() && SaveSessionOrTell(this, session)) FillSessionList(session.name);
  }

  std::string AskNewName() {
    for (TextQuestion question{.caption = kFtpCaption, .prompt = LoadLangString(text::kNewTitleForMenuEntry)};
         ;) {
      if (host_.AskText(question) != kOk) return "";
      std::string name = StoredSession::UsableName(question.text);
      if (name.empty() || !StoredSession::NameInUse(name)) return name;
      Warn(host_, text::kSessionNameInUse, kFtpCaption);
    }
  }

  TextListControl* const list_ = new TextListControl;
  GuiHost host_{this};
};

}  // namespace

bool ChooseSessionDialog(QWidget* window, std::string& name) {
  TCONNECT dialog(name.empty() ? StoredSession::LastChosen() : name);
  const int result = ShowFormModal(dialog, window);
  if (!dialog.Chosen().empty()) StoredSession::SetLastChosen(name = dialog.Chosen());
  return result == kOk;
}

}  // namespace remote
