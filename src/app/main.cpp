// The whole start of the program, in its order.
#include <malloc.h>

#include <QTimer>
#include <chrono>
#include <cstdio>
#include <string>
#include <thread>
#include <vector>

#include "archives/packers/plugin_registry.h"
#include "archives/ui/archive_commands.h"
#include "commands/subsystem.h"
#include "fileops/shell/ui/open_with_dialog.h"
#include "fileops/ui/copy_command.h"
#include "fileops/ui/file_commands.h"
#include "foundation/files/edited_copies.h"
#include "foundation/files/make_and_erase.h"
#include "foundation/files/work_folder.h"
#include "foundation/settings.h"
#include "foundation/start_options.h"
#include "foundation/text/program_variables.h"
#include "foundation/ui/application.h"
#include "foundation/ui/await.h"
#include "foundation/ui/desktop.h"
#include "foundation/ui/dialog.h"
#include "foundation/ui/dialogs/input_dialogs.h"
#include "foundation/ui/dialogs/progress_window.h"
#include "foundation/ui/gui_host.h"
#include "mainwin/actions/open_item.h"
#include "mainwin/actions/panel_commands.h"
#include "mainwin/actions/ui/tab_commands.h"
#include "mainwin/actions/ui/window_commands.h"
#include "mainwin/config/hotkeys.h"
#include "mainwin/config/ui/config_dialog.h"
#include "mainwin/dragging/ui/desktop_input.h"
#include "mainwin/driver_switch.h"
#include "mainwin/info/ui/info_commands.h"
#include "mainwin/input/ui/user_input.h"
#include "mainwin/stale_work_folder.h"
#include "mainwin/ui/bars/connection_controls.h"
#include "mainwin/ui/end_program.h"
#include "mainwin/ui/fonts.h"
#include "mainwin/ui/help_window.h"
#include "mainwin/ui/main_window.h"
#include "mainwin/ui/message_handlers.h"
#include "mainwin/ui/timed_tasks.h"
#include "mainwin/ui/tray_icon.h"
#include "mainwin/viewing/ui/quick_view.h"
#include "mainwin/viewing/ui/view_commands.h"
#include "panels/drawing/color_filters.h"
#include "panels/model/archive_ext.h"
#include "panels/model/search_options.h"
#include "panels/read_folder.h"
#include "panels/tree/tree_cache.h"
#include "panels/ui/tree_chooser.h"
#include "platform/ascii.h"
#include "platform/drives/volumes.h"
#include "platform/paths.h"
#include "platform/process/environment.h"
#include "platform/process/instances.h"
#include "platform/process/termination.h"
#include "remote/cable/ui/cable_commands.h"
#include "remote/connections/ui/remote_commands.h"
#include "remote/plugins/ui/plugin_commands.h"
#include "remote/queue/ui/queue_commands.h"
#include "tools/find/ui/find_window.h"
#include "tools/print/ui/print_command.h"
#include "tools/ui/tool_commands.h"

namespace {

// The other instance stands in another folder.
std::string Absolute(const std::string& path) {
  return path.empty() || StartsWithNoCase(path, "ftp://") ? path : FullPath(path);
}

InstanceAnswer TakeInstance(const StartOptions& options) {
  InstanceMode mode = options.instanceMode;
  if (mode == InstanceMode::BySetting && CurrentSettings()->onlyOnce) mode = InstanceMode::HandOver;
  std::string token = GetEnv("XDG_ACTIVATION_TOKEN");
  if (token.empty()) token = GetEnv("DESKTOP_STARTUP_ID");
  return StartInstance({Absolute(options.left), Absolute(options.right), token},
                       mode != InstanceMode::HandOver);
}

// All that lower floors of the house need from upper ones.
void ConnectUpwards(Application& application, TZARVANE& window, TrayIcon& tray) {
  application.OnMessage = HandleMessage;
  const auto await = [&](std::function<void(Progress&)> job, bool mayLeave) {
    return RunAwaited(&window, std::move(job), {}, mayLeave);
  };
  SetPanelWaiting({.run = await, .host = std::make_shared<GuiHost>(&window)});
  SetProgressHooks({.title = [&](std::string_view text) { window.ShowInTitle(text); },
                    .trayPercent = [&](int percent) { tray.ShowTrayProgress(percent); },
                    .trayTip = [&](std::string_view text) { tray.SetTrayTip(text); },
                    .toBackground = [] { Panel(ActivePanel()).SetAll(false); }});
  SetHelpHook(ShowHelp);
  SetOpenWith([&](const std::string& path) { return ShowOpenWith(&window, path); });
  Inputs().chooseFolder = ChooseDirWithTree;
  Inputs().savedSelections = [] { return SavedSelections(MainSettings()); };
  SetQueueButton(remote::QueueCopies);
  Inputs().defineSearch = tools::DefineSearchTemplate;
  SetPackerAbilities(archives::PluginAbilityOf);
  SetTreePrinter(tools::PrintTree);
  OnFolderCreated(NoteCreatedDir);
  OnEditedCopy(CheckEditedCopiesSoon);
}

// Everything that other threads and programs send, from now on.
void ListenToOthers() {
  OnStartPaths([](const StartPaths& paths) {
    PostToMainWindow({.id = UM_ACTIVATEINSTANCE, .text = paths.activation});
    PostToMainWindow({.id = UM_OPENPATHS, .text = paths.left + '\r' + paths.right});
  });
  OnVolumesChanged([] { PostToMainWindow({.id = WM_DEVICECHANGE}); });
}

}  // namespace

int main(int argc, char** argv) {
  // By default glibc raises these limits with each large block that is freed. After some photos it would keep
  // 175 MB that nobody uses.
  constexpr int kLargeBlock = 4 << 20;
  for (const int limit : {M_MMAP_THRESHOLD, M_TRIM_THRESHOLD}) mallopt(limit, kLargeBlock);

  const std::vector<std::string> words(argv + 1, argv + argc);
  if (const auto exitCode = RunDriverSwitch(words)) return *exitCode;
  if (const std::string answer = PrintedAnswer(words); !answer.empty())
    return std::fputs(answer.c_str(), stdout) < 0;

  SetProgramPathVar();
  const StartOptions options = ParseCommandLine(words);
  SettleSettingsFiles(options);
  LoadSettings();
  const InstanceAnswer instance = TakeInstance(options);
  if (instance.handedOver) return 0;
  std::this_thread::sleep_for(std::chrono::seconds(options.delay));
  LoadColorFilters();
  WipeLeftoverDir().detach();

  Application application(argc, argv);
  WatchForTheEnd(application);
  ReadLanguage(GetResolutionKey());
  TZARVANE window(instance.number);
  UserInput input(window);
  TimedTasks timedTasks(window);
  TrayIcon tray(window);
  ConnectUpwards(application, window, tray);
  QuickView quickView(window);

  Install(FileOperations(window));
  Install(tools::Tools(window));
  Install(archives::Archives(window));
  Install(Viewing(quickView));
  Install(remote::Servers());
  Install(fsplugin::Plugins());
  Install(remote::cable::CableLink());
  Install(ConnectionControls(window));
  Install(PanelCommands());
  Install(WindowCommands(window, input));
  Install(FolderTabs(window, input.Events));
  Install(InfoCommands(window));
  Install(config::Configuration(window, input));
  Install(Desktop(window, input.Events));
  Install({.closing = [&] { tray.RemoveTrayIcon(); }});
  Install(WindowMessages(window));
  Install(timedTasks.Duties());

  window.Start(options);
  QTimer::singleShot(0, &window, [missing = MissingStartPaths(words)] {
    if (!missing.empty()) TellNotOpened(PanelHost(), missing, io::kNotFound);
    config::TellFaultyHotkeys();
  });
  ListenToOthers();
  KeepStaticsAtExit(WipeOwnedWorkFolders);
  const int exitCode = application.exec();
  WipeOwnedWorkFolders();
  KeepStaticsAtExit();
  return exitCode;
}
