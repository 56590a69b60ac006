#include "foundation/text/path_text.h"
#include "foundation/ui/dialogs/file_dialogs.h"
#include "foundation/ui/line_text.h"
#include "foundation/ui/named_controls.h"
#include "mainwin/config/ui/pages.h"
#include "mainwin/ui/bars/connection_controls.h"
#include "platform/paths.h"

namespace config {
namespace {

Key General(const char* name) {
  return {"General", name, FtpSettings};
}

void AddLog(Page& page, QBoxLayout* in) {
  QCheckBox* on = CheckBox("FtpCreateLogFile", 5242 /* Create a log file: */);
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
  constexpr int kModes = 1232, kPanels = 1518, kAutomatic = 0, kLeftPanel = 1, kRightPanel = 2;
  QBoxLayout* all = Group(page.Body, 5243 /* FTP */);
  QFormLayout* form = Form(all);
  AddRow(form, 5244 /* Number of times to retry if FTP ... */,
         {page.Number("FTP_Retry", 999, NumberKey(General("ConnectRetries"), 10))});
  AddRow(form, 5245 /* Delay between retries (seconds) */,
         {page.Number("FTP_retry_delay", 999, NumberKey(General("WaitDelay"), 5))});
  QComboBox* mode = page.List("FtpTransferModeBox", kModes, TransferModeOption());
  AddRow(form, 5246 /* Default transfer mode: */, {mode});
  QObject::connect(mode, &QComboBox::activated, mode, [](int item) {
    if (item == kAutomatic) EditFtpAsciiMasks();
  });
  const Key openIn = General("FtpOpenIn");
  const Option<int> panel = AbsentAt(0, openIn, NumberKey(openIn, 0));
  const auto known = [=] {
    return panel.get() == kLeftPanel || panel.get() == kRightPanel ? panel.get() : 0;
  };
  AddRow(form, 5247 /* Open new connections: */, {page.List("FtpOpenInBox", kPanels, {known, panel.set})});
  AddLog(page, all);
  page.Check(all, "FtpBackGnd", 5248 /* All uploads/downloads in background */,
             Member(&Settings::ftpInBackground));
  page.Check(all, "FtpPassiveMode", 5249 /* Use passive mode by default */,
             FlagKey({"default", "pasvmode", FtpSettings}, false));
}

}  // namespace config
