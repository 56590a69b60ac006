#include "foundation/text_ids.h"

#include "foundation/text/program_variables.h"

#include "foundation/ui/dialogs/file_dialogs.h"
#include "foundation/ui/line_text.h"
#include "foundation/ui/named_controls.h"
#include "mainwin/config/ui/pages.h"
#include "mainwin/ui/bars/connection_controls.h"
#include "platform/paths.h"
#include "remote/connections/addresses.h"

namespace config {
namespace {

Key General(const char* name) {
  return {"General", name, FtpSettings};
}

void AddLog(Page& page, QBoxLayout* in) {
  QCheckBox* on = CheckBox("FtpCreateLogFile", text::kCreateLogFile);
  auto* name = MakeControl<QLineEdit>("FtpLogFileName");
  QPushButton* browse = MoreButton("FtpLogFileButton", [=] {
    std::string path = TypedPath(ExpandPercentVars(LineText(*name)));
    if (ShowOpenDialog(name->window(), path, "*.*", {}, NewName::Allowed)) SetLineText(*name, path);
  });
  Line(in, {on, name, browse});
  page.EnableWhile({name, browse}, [=] { return on->isChecked(); });
  page.Bind<std::string>({[=] { return on->isChecked() ? LineText(*name) : std::string(); },
                          [=](const std::string& file) {
                            on->setChecked(!file.empty());
                            SetLineText(*name, file.empty() ? "%TEMP%\\zvftp.log" : file);
                          }},
                         TextKey(General("LogFile")));
}

}  // namespace

void FtpPage(Page& page) {
  constexpr int kAutomatic = 0, kLeftPanel = 1, kRightPanel = 2;
  QBoxLayout* all = Group(page.Body, text::kFtp);
  QFormLayout* form = Form(all);
  AddRow(form, text::kFtpRetries, {page.Number("FTP_Retry", 999, NumberKey(General("ConnectRetries"), 10))});
  AddRow(form, text::kFtpRetryDelay,
         {page.Number("FTP_retry_delay", 999, NumberKey(General("WaitDelay"), 5))});
  QComboBox* mode = page.List("FtpTransferModeBox", text::kTransferModes, TransferModeOption());
  AddRow(form, text::kDefaultTransferMode, {mode});
  QObject::connect(mode, &QComboBox::activated, mode, [](int item) {
    if (item == kAutomatic) EditFtpAsciiMasks();
  });
  const Key openIn = General("FtpOpenIn");
  const Option<int> panel = AbsentAt(0, openIn, NumberKey(openIn, 0));
  const auto known = [=] {
    return panel.get() == kLeftPanel || panel.get() == kRightPanel ? panel.get() : 0;
  };
  AddRow(form, text::kOpenNewConnections,
         {page.List("FtpOpenInBox", text::kPanelsForConnection, {known, panel.set})});
  AddLog(page, all);
  page.Check(all, "FtpBackGnd", text::kAllTransfersInBackground, Member(&Settings::ftpInBackground));
  const auto passive = [] { return remote::DefaultChoice(remote::kPassiveKey); };
  page.Check(all, "FtpPassiveMode", text::kPassiveModeByDefault,
             {passive, FlagKey({"default", remote::kPassiveKey, FtpSettings}, true).set});
}

}  // namespace config
