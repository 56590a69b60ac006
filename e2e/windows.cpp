// The windows that commands open are without flaws on all their pages, have a help topic and close with Esc.
// They are shown in a language made from the translators' template, so that a text without a number is a
// flaw.
#include <QApplication>
#include <QComboBox>
#include <QMenuBar>
#include <QStackedWidget>
#include <fstream>
#include <regex>

#include "archives/ui/packed_file_dialog.h"
#include "commands/commands.h"
#include "driver.h"
#include "foundation/ui/dialog.h"
#include "foundation/ui/dialogs/drive_dialogs.h"
#include "mainwin/buttonbar/ui/bar_editor.h"
#include "mainwin/info/ui/info_dialogs.h"
#include "mainwin/menus/ui/menu_editor.h"
#include "mainwin/menus/user_entries.h"
#include "remote/connections/ui/chmod_dialog.h"
#include "remote/connections/ui/session_dialogs.h"
#include "remote/ui/connect_dialogs.h"
#include "remote/ui/server_type_dialog.h"
#include "viewer/plugins/ui/plugin_list_dialog.h"
#include "viewer/print/ui/print_dialog.h"
#include "viewer/ui/config_dialogs.h"
#include "viewer/ui/search_dialog.h"
#include "window_check.h"

namespace {

constexpr int kCommands[] = {cm_Copy,
                             cm_CopyInPanel,
                             cm_PackFiles,
                             cm_ChangeAttributes,
                             cm_FileComment,
                             cm_AssociateWith,
                             cm_Properties,
                             cm_ExpandSelection,
                             cm_FindFiles,
                             cm_MultiRename,
                             cm_PrintFileList,
                             cm_SplitFile,
                             cm_CombineFiles,
                             cm_Encode,
                             cm_Decode,
                             cm_CreateChecksums,
                             cm_SystemInformation,
                             cm_Connect,
                             cm_NewConnection,
                             cm_ParallelPort,
                             cm_ConfigLayout,
                             cm_ButtonBarEditor,
                             cm_ChangeStartMenu,
                             cm_SynchronizeDirectories,
                             cm_VolumeLabel,
                             cm_CompareContents,
                             cm_View};

struct Opener {
  std::string name;
  std::function<void()> open;
};

std::vector<Opener> Openers() {
  std::vector<Opener> openers = {
      {"drives to search",
       [] {
         QComboBox box;
         box.setEditable(true);
         SelectSearchDrives(&Window(), box);
       }},
      {"hotlist", [] { EditDirMenu(&Window()); }},
      {"one button",
       [] {
         UserEntry entry;
         ShowSingleButtonEditor(&Window(), {}, entry);
       }},
      {"version information", [] { ShowVersionInfo(&Window(), "c:\\a.exe"); }},
      {"viewer's options", [] { viewer::ShowZivuriConfig(&Window()); }},
      {"viewer's plug-ins", [] { viewer::ZivuriPluginListDialog(&Window()); }},
      {"search in the viewer",
       [] {
         viewer::SearchRequest request;
         viewer::SearchTextDlg(&Window(), "Zivuri", true, request);
       }},
      {"print configuration", [] { viewer::ShowPrintConfig(&Window()); }},
      {"print", [] { viewer::ShowPrintDialog(&Window(), {.path = "c:\\a.txt"}); }},
      {"firewall", [] { remote::ShowFirewallDialog(&Window(), 1, remote::FirewallFor::Ftp); }},
      {"connection details",
       [] {
         remote::StoredSession session;
         remote::EditSessionDetails(&Window(), session);
       }},
      {"rights on a server",
       [] {
         int mode = 0644, keep = 0;
         remote::RunChmodDialog(&Window(), mode, keep);
       }},
      {"packed file", [] { archives::ShowPackedFileInfo(&Window(), {}); }},
      {"server type",
       [] {
         remote::DefinedServerType type;
         remote::ShowServerTypeDialog(&Window(), type, {});
       }},
  };
  for (const int command : kCommands)
    openers.push_back({"command " + std::to_string(command),
                       [=] { PostToMainWindow({.id = UM_RUNCOMMAND, .a = command}); }});
  return openers;
}

int askedTopic = 0;

void WriteMarkedLanguage() {
  std::ifstream builtIn(fs::read_symlink("/proc/self/exe").parent_path() / "language/texts.lng");
  std::ofstream marked(Home() / "marked.lng");
  const std::regex beginOfText(R"(^\d+="?|\\n|\\t|;)");
  for (std::string line; std::getline(builtIn, line);)
    marked << std::regex_replace(line, beginOfText, std::string("$&") + kMarkOfTranslation) << "\r\n";
  fs::create_directories(Home() / ".config/zarvane");
  std::string path = "c:" + (Home() / "marked.lng").string();
  std::ranges::replace(path, '/', '\\');
  std::ofstream(Home() / ".config/zarvane/QUIVAN.INI") << "[Configuration]\nLanguageIni=" << path << "\n";
}

void Prepare() {
  WriteMarkedLanguage();
  for (const char* folder : {"left", "right"}) {
    fs::create_directory(Home() / folder);
    std::ofstream(Home() / folder / "a.txt") << folder;
  }
}

const QStackedWidget* Pages() {
  const QWidget* window = QApplication::activeWindow();
  return window ? window->findChild<QStackedWidget*>() : nullptr;
}

void TurnPages() {
  const int count = InWindow([] { return Pages() ? Pages()->count() : 0; });
  for (int page = 1; page < count; ++page) {
    Press("ctrl+Tab");
    WaitFor("page " + std::to_string(page), [=] { return Pages() && Pages()->currentIndex() == page; });
  }
}

void WaitForMirroredMenu() {
  WaitForWindow();
  WaitFor("a menu from right to left", [] { return Window().menuBar()->isRightToLeft(); });
}

void OpenEveryWindow() {
  WaitForWindow();
  WaitForFolder(kLeft, Home() / "left");
  Press("End");
  WaitForCursor(kLeft, "a.txt");
  for (const Opener& window : Openers()) {
    InWindow([] {
      askedTopic = 0;
      SetHelpHook([](int topic, QWidget*) { askedTopic = topic; });
      return true;
    });
    QMetaObject::invokeMethod(&Window(), window.open, Qt::QueuedConnection);
    WaitForDialog(true);
    TurnPages();
    Press("F1");
    WaitFor("F1 asks for a topic in " + window.name, [] { return askedTopic != 0; });
    Press("Escape");
    WaitForDialog(false);
  }
}

}  // namespace

int main(int argc, char** argv) {
  return RunSessions(argc, argv, Prepare,
                     {{"every window", "\"$HOME/left\" \"$HOME/right\"", {OpenEveryWindow, Quit}},
                      {"every window, mirrored and on a small screen",
                       "-reverse \"$HOME/left\" \"$HOME/right\"",
                       {WaitForMirroredMenu, OpenEveryWindow, Quit},
                       "QT_SCALE_FACTOR=2"}});
}
