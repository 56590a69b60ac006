#include "remote/cable/ui/cable_commands.h"

#include <algorithm>

#include "commands/command_ids.h"
#include "foundation/text_ids.h"
#include "foundation/texts.h"
#include "foundation/ui/dialogs/progress_log_window.h"
#include "foundation/ui/gui_host.h"
#include "foundation/ui/message_box.h"
#include "foundation/work/worker_thread.h"
#include "panels/load.h"
#include "panels/tabs/folder_tabs.h"
#include "remote/cable/client.h"
#include "remote/cable/server.h"
#include "remote/cable/ui/screen_awake.h"
#include "remote/cable/wire_check.h"
#include "remote/connections/ui/opening.h"

namespace remote::cable {
namespace {

constexpr int kHelpTopic = 630;
enum Role { kClient, kServer, kTest, kRoles };

void WarnOfDriver(OperationHost& host, const std::string& reason) {
  const std::string text = LoadLangString(text::kNoPortDriver);
  host.Box({.text = reason.starts_with(text) ? reason : text + "\n" + reason, .icon = BoxIcon::Warning});
}

// The number of the button, from 0; nothing for the one behind `choices`, which is Cancel.
std::optional<std::size_t> Choose(int text, std::string buttons, std::size_t choices) {
  const std::unique_ptr<Dialog> dialog(
      MakeExtMsgBox({LoadLangString(text), LoadLangString(text::kPort), std::move(buttons)}));
  dialog->SetHelp(kHelpTopic);
  const int chosen = ShowFormModal(*dialog, MainWindow()) - kFirstAnswer;
  return chosen >= 0 && chosen < static_cast<int>(choices) ? std::optional<std::size_t>(chosen)
                                                           : std::nullopt;
}

std::optional<std::size_t> ChoosePort(const std::vector<std::string>& names) {
  if (names.size() == 1) return 0;
  std::string buttons;
  for (const std::string& name : names) buttons += name + ";";
  return Choose(text::kSelectCablePort, buttons + LoadLangString(text::kCancel), names.size());
}

// Server or test, from the opening of the port to the cancel in its window.
class PortWorker : public TMiniThread {
 public:
  PortWorker(std::string port, Role role) : port_(std::move(port)), role_(role) {}

  const std::shared_ptr<Progress> progress = std::make_shared<Progress>();
  const std::shared_ptr<ProgressLog> log = std::make_shared<ProgressLog>();

 protected:
  void Execute() override {
    Work();
    progress->Finish();
    running_.reset();
    if (role_ == kServer) host_.Tell({.id = UM_REREADPANELS, .a = kRereadLeft | kRereadRight});
  }

 private:
  void Work() {
    JobEvents events(*progress, host_, log.get());
    const auto report = [&](const std::string& line, StatusKind kind) { events.Status(line, kind); };
    std::string refusal;
    if (const std::unique_ptr<LptPort> port = OpenPort(port_, progress->StopToken(), report, refusal))
      (role_ == kServer ? RunServer : RunCableTest)(*port, events.Job());
    else if (progress->GoOn())
      WarnOfDriver(host_, refusal);
  }

  const std::string port_;
  const Role role_;
  GuiHost host_{MainWindow(), progress};
  std::optional<RunningOperation> running_{progress};
};

void StartBehindWindow(const std::string& port, Role role) {
  const auto worker = std::make_shared<PortWorker>(port, role);
  const QPointer<Dialog> window = OpenProgressLog(MainWindow(), worker->progress, worker->log,
                                                  {.title = port, .help = kHelpTopic, .closesItself = true});
  if (!window) return;
  if (role == kServer)
    QObject::connect(window, &QObject::destroyed, [awake = std::make_shared<ScreenAwake>()] {});
  worker->Resume();
}

void ParallelPortConnectCommand(Side side) {
  if (ClientIsOpen()) return PanelHost().Beep(BeepKind::Error);
  const LptPorts ports = ListLptPorts();
  if (ports.names.empty()) return WarnOfDriver(PanelHost(), ports.reason);
  const std::optional<std::size_t> role =
      Choose(text::kCableClientOrServer, LoadLangString(text::kCableRoleButtons), kRoles);
  const std::optional<std::size_t> port = role ? ChoosePort(ports.names) : std::nullopt;
  if (!port) return;
  if (*role != kClient) return StartBehindWindow(ports.names[*port], static_cast<Role>(*role));
  if (MayLeavePlace(side)) OpenFtpUrl(std::string(kScheme) + ports.names[*port], side);
}

// The driver is the kernel's, and the system loads it.
void InstallLptDriver() {
  if (!LptDriverWorks()) return WarnOfDriver(PanelHost(), ListLptPorts().reason);
  PanelHost().Box({.text = LoadLangString(text::kPortDriverWorks), .icon = BoxIcon::Information});
}

void RemoveLptDriver() {
  PanelHost().Box({.text = LoadLangString(text::kPortDriverStays), .icon = BoxIcon::Warning});
}

}  // namespace

bool ClientIsOpen() {
  return std::ranges::any_of(OpenConnections(),
                             [](const ConnectionPtr& each) { return IsCable(each->Abilities()); });
}

Subsystem CableLink() {
  return {
      .commands = {{cm_ParallelPort, [](const UserCommand&) { ParallelPortConnectCommand(ActivePanel()); }},
                   {cm_InstallParallelPortDriver, [](const UserCommand&) { InstallLptDriver(); }},
                   {cm_RemoveParallelPortDriver, [](const UserCommand&) { RemoveLptDriver(); }}}};
}

}  // namespace remote::cable
