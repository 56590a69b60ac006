#include "mainwin/actions/run_command_line.h"

#include <fcntl.h>
#include <sys/stat.h>
#include <unistd.h>

#include "commands/subsystem.h"
#include "fileops/copy/copy_plan.h"
#include "fileops/copy/copy_worker.h"
#include "fileops/delete/delete_worker.h"
#include "fileops/job/overwrite.h"
#include "fileops/question_buttons.h"
#include "fileops/shell/shell_folders.h"
#include "foundation/settings.h"
#include "foundation/work/messages.h"
#include "mainwin/actions/open_item.h"
#include "mainwin/timers.h"
#include "panels/load.h"
#include "panels/model/panel_state.h"
#include "panels/model/shell_place.h"
#include "panels/test_support.h"
#include "platform/clock.h"
#include "platform/paths.h"
#include "platform/process/environment.h"

namespace {

TypedCommand Read(std::string_view line, const char* place = "c:\\x\\", const char* other = "c:\\y\\") {
  PanelState panel, second;
  panel.location = {.path = place};
  second.location = {.path = other};
  return ReadTypedCommand(line, panel, second);
}

}  // namespace

TEST(TypedCommand, TellsWhoDoesIt) {
  SetEnv("TYPED_TEST", "c:\\my dir");
  const std::string home = Read("cd ~").text;
  struct {
    const char* line;
    TypedDo what;
    const char *text, *arguments = "";
  } cases[] = {
      {"", TypedDo::Nothing, ""},
      {"  cd  sub dir ", TypedDo::ToPlace, "sub dir"},
      {"cd..", TypedDo::ToPlace, ".."},
      {"CD\\", TypedDo::ToPlace, "\\"},
      {"cd \"a b\"", TypedDo::ToPlace, "a b"},
      {"cd %TYPED_TEST%", TypedDo::ToPlace, "c:\\my dir"},
      {"cd '%TYPED_TEST%'", TypedDo::ToPlace, "%TYPED_TEST%"},
      {"cd", TypedDo::ToPlace, home.c_str()},
      {"md", TypedDo::Beep, ""},
      {"md\\new", TypedDo::MakeFolder, "\\new"},
      {"rd old", TypedDo::RemoveFolder, "old"},
      {"D:", TypedDo::ToDrive, "d:"},
      {"\\\\", TypedDo::RunCommand, ""},
      {"Del *.tmp /q", TypedDo::WorkOnFiles, "del", "*.tmp /q"},
      {"del a && ls", TypedDo::Interpreter, "del a && ls"},
      {"Dir", TypedDo::Interpreter, "Dir"},
      {"directory x", TypedDo::Program, "directory", "x"},
      {"ls | wc", TypedDo::Interpreter, "ls | wc"},
      {"edit \"a;b>c.txt\" d", TypedDo::Program, "edit", "\"a;b>c.txt\" d"},
      {"\"a;b.txt\"", TypedDo::Program, "a;b.txt"},
      {"\"c:\\my tools\\run\"  -x", TypedDo::Program, "c:\\my tools\\run", "-x"},
      {"it's", TypedDo::Program, "it's"},
      {"xy z", TypedDo::Program, "xy", "z"},
      {"LANG=C sort a", TypedDo::Interpreter, "LANG=C sort a"},
      {"cd $TYPED_TEST/sub", TypedDo::ToPlace, "c:\\my dir\\sub"},
      {"cd \"${TYPED_TEST}x\"", TypedDo::ToPlace, "c:\\my dirx"},
      {"cd '$TYPED_TEST'", TypedDo::ToPlace, "$TYPED_TEST"},
      {"cd $NOT_SET.bin", TypedDo::ToPlace, "$NOT_SET.bin"},
      {"https://a.example/?b=1&c", TypedDo::OpenAddress, "https://a.example/?b=1&c"},
      {"mailto:me@a.example", TypedDo::OpenAddress, "mailto:me@a.example"},
      {"ftp://a.example/%41", TypedDo::ToServer, "ftp://a.example/%41"},
      {"0:", TypedDo::ToPlace, "0:"},
      {"0:/pub", TypedDo::ToPlace, "0:/pub"},
      {"9:30 x", TypedDo::Program, "9:30", "x"},
  };
  for (const auto& c : cases) {
    const TypedCommand command = Read(c.line);
    EXPECT_EQ(static_cast<int>(command.what), static_cast<int>(c.what)) << c.line;
    EXPECT_EQ(command.text, c.text);
    EXPECT_EQ(command.arguments, c.arguments);
  }
  SetEnv("TYPED_TEST", "");

  EXPECT_EQ(Read("cd 0:/pub", "0:/").text, "cd /pub");
  EXPECT_EQ(Read("mkd x", "0:/").what, TypedDo::ToConnection);
  EXPECT_EQ(Read("cd \"c:\\x\"", "0:/").what, TypedDo::ToPlace);
  EXPECT_EQ(Read("put a", "c:\\x\\", "0:/").what, TypedDo::ToOtherConnection);
  for (const char* line : {"go", "cd sub", "cd \\top", "cd a/b"})
    EXPECT_EQ(Read(line, "\\\\\\plugin\\").what, TypedDo::ToPlugin) << line;
  for (const char* line : {"cd /tmp", "cd ~", "cd c:\\tmp", "cd \"/my dir\"", "cd \\\\\\other", "0:"})
    EXPECT_EQ(Read(line, "\\\\\\plugin\\").what, TypedDo::ToPlace) << line;
}

TEST(TypedCommand, NamesAreOneWord) {
  struct {
    const char *name, *word;
  } cases[] = {{"a.txt", "a.txt"},       {"a b", "\"a b\""},     {"a;rm x", "\"a;rm x\""},
               {"%PATH%", "'%PATH%'"},   {"it's", "\"it's\""},   {"-rf", "./-rf"},
               {"c:\\a\\b", "c:\\a\\b"}, {"-a b", "\"./-a b\""}, {"*", "\"*\""}};
  for (const auto& c : cases) EXPECT_EQ(WordForCommandLine(c.name), c.word);
}

namespace {

class CommandLine : public PanelFolders {
 protected:
  CommandLine() {
    Install({.fileCalls = {{FileCall::CopyFiles, [this](const FileOrder& order) { Copy(order); }},
                           {FileCall::Delete, [this](const FileOrder& order) { Delete(order); }}}});
    Make("f\\a.txt");
    Make("f\\b c.txt");
    Make("f\\d;e.txt");
    Make("f\\sub\\x");
    EXPECT_TRUE(LoadPanelPath(kLeft, {.path = At("f")}));
    EXPECT_TRUE(LoadPanelPath(kRight, {.path = At()}));
  }
  ~CommandLine() override {
    UninstallAll();
    Timers().StopAll();
  }
  void Copy(const FileOrder& order) {
    const PanelEntries taken = InCommonFolder(order.entries);
    const CopyDestination to = FindDestination(order.target, taken);
    EXPECT_EQ(to.refusal, "");
    Work<tCopyMoveThread>(CopyJob{.kind = order.operation,
                                  .entries = taken.entries,
                                  .sourceFolder = taken.folder,
                                  .targetFolder = to.folder,
                                  .mask = to.mask});
  }
  void Delete(const FileOrder& order) {
    const PanelEntries taken = InCommonFolder(order.entries);
    Work<tDeleteThread>(DeleteJob{.entries = taken.entries, .folder = taken.folder});
  }
  template <class Worker, class Job>
  void Work(Job job) {
    const auto worker = std::make_shared<Worker>(std::move(job), *host, std::make_shared<Progress>());
    worker->Resume();
    worker->WaitFor();
  }
  // Runs a line to its end.
  bool Run(const std::string& line) {
    if (!ExecuteCommandLine(line)) return false;
    for (int i = 0; i < 200 && Timers().Pending(WindowTimer::StartedPrograms); ++i) {
      usleep(50'000);
      Timers().Run();
    }
    return true;
  }
  bool Has(const char* name) { return Contents(name) != "<missing>"; }
  std::string Place() { return Panel(kLeft).GetPanelDir(); }
};

}  // namespace

TEST_F(CommandLine, ChangesFoldersAndDrives) {
  EXPECT_TRUE(Run("cd sub"));
  EXPECT_EQ(Place(), At("f\\sub") + "\\");
  EXPECT_TRUE(Run("cd ..\\.."));
  EXPECT_EQ(Place(), At() + "\\");
  EXPECT_EQ(Panel(kLeft).CursorItem()->Name, "f");
  EXPECT_TRUE(Run("cd \"" + HostAt("f") + "\""));
  EXPECT_EQ(Place(), At("f") + "\\");
  host->Answer(kOk).Answer(kOk);
  EXPECT_FALSE(Run("cd nowhere"));
  EXPECT_EQ(host->Questions().back().text, "Not found:\n" + At("f\\nowhere"));
  EXPECT_FALSE(Run("cd a.txt"));
  EXPECT_EQ(Place(), At("f") + "\\");
  EXPECT_EQ(host->Beeps(), 2);
  EXPECT_TRUE(Run("sub"));  // a folder is entered
  EXPECT_EQ(Place(), At("f\\sub") + "\\");
  Settings settings;
  settings.allowed = "D";
  SetSettingsForTests(settings);
  EXPECT_FALSE(Run("cd \\"));
  EXPECT_EQ(Place(), At("f\\sub") + "\\");
  SetSettingsForTests({});
}

TEST_F(CommandLine, FindsTheTrashByThePathThatPanelsShow) {
  Install({.places = {std::make_shared<shell::ShellFolders>()}});
  ASSERT_TRUE(ExecuteCommandLine("cd \\\\Trash"));
  EXPECT_EQ(ShellNameOf(Panel(kLeft).location), shell_folder::kTrash);
  host->Answer(kOk);
  EXPECT_FALSE(ExecuteCommandLine("cd \\\\no.such.server.invalid"));
  EXPECT_EQ(host->Questions().size(), 1u) << "it says why";
  EXPECT_EQ(ShellNameOf(Panel(kLeft).location), shell_folder::kTrash);
}

TEST_F(CommandLine, TakesEntriesOfBranchViewsAndTrees) {
  for (const std::string name : {"plain", "with blank", "why? not"}) {
    const std::string file = "sub\\" + NameFromHost(name);
    Make("f\\" + file);
    EXPECT_TRUE(Run("del " + EntryForCommandLine(kLeft, file, false))) << name;
    EXPECT_EQ(Contents("f\\" + file), "<missing>") << name;
  }
  Panel(kLeft).view = PanelView::Tree;
  EXPECT_TRUE(Run("cd " + WordForCommandLine(At("f"))));
  EXPECT_EQ(EntryForCommandLine(kLeft, Panel(kLeft).CursorItem()->Name, false), At("f"));
}

TEST_F(CommandLine, ChangesTheFolderUnderTheCursorOfATree) {
  PanelState& panel = Panel(kLeft);
  const auto folder = [&] { return panel.AppendTreeCursorDir(panel.GetPanelDir()); };
  panel.view = PanelView::Tree;
  EXPECT_TRUE(Run("cd \"C" + At("f").substr(1) + "\""));
  EXPECT_EQ(folder(), At("f") + "\\");
  EXPECT_TRUE(Run("cd sub"));
  EXPECT_EQ(folder(), At("f\\sub") + "\\");
  EXPECT_TRUE(Run("cd .."));
  EXPECT_EQ(folder(), At("f") + "\\");
}

TEST_F(CommandLine, WorksOnFilesWhateverTheirNames) {
  bool refreshed = false;
  SetMessageReceiver([&](const Message& message) { refreshed |= message.id == UM_REREADPANELS; }, [] {});
  EXPECT_TRUE(Run("md new\\deep"));
  for (int i = 0; i < 500 && !refreshed; ++i) DeliverMessages(), Sleep(10);
  SetMessageReceiver({}, {});
  EXPECT_TRUE(refreshed);
  EXPECT_EQ(Panel(kLeft).cursorNameAfterReread, "new");
  host->Answer(kOk).Answer(kOk);
  EXPECT_FALSE(Run("md new"));
  EXPECT_TRUE(Run("rd new\\deep"));
  EXPECT_FALSE(Run("rd sub"));  // not empty
  EXPECT_EQ(host->Beeps(), 2);

  EXPECT_TRUE(Run("copy a.txt \"g h.txt\""));
  EXPECT_TRUE(Has("f\\g h.txt"));
  EXPECT_TRUE(Run("del a.txt " + WordForCommandLine("d;e.txt") + " g*.txt"));
  EXPECT_FALSE(Has("f\\a.txt") || Has("f\\d;e.txt") || Has("f\\g h.txt"));
  EXPECT_TRUE(Has("f\\b c.txt"));
  EXPECT_TRUE(Run("echo one two | wc -w > count"));
  EXPECT_EQ(Contents("f\\count"), "2\n");
  EXPECT_EQ(host->Beeps(), 2);
  host->Answer(kOk).Answer(kOk);
  EXPECT_FALSE(Run("del missing"));
  EXPECT_EQ(host->Questions().back().text, "Not found:\n" + At("f\\missing"));
  EXPECT_TRUE(Run("printf '10%%\\r\\ta  b\\n\\n' && echo last >&2; exit 3"));
  EXPECT_EQ(host->Questions().back().text, " a  b\nlast");
}

TEST_F(CommandLine, MasksMakeNewNamesAndNothingIsLostWithoutAQuestion) {
  Make("f\\.x.txt");
  EXPECT_TRUE(Run("ren *.txt *.bak"));
  for (const char* name : {"f\\a.bak", "f\\b c.bak", "f\\d;e.bak", "f\\.x.txt"})
    EXPECT_TRUE(Has(name)) << name;
  EXPECT_TRUE(Run("copy a.bak sub/*.new"));
  EXPECT_EQ(Contents("f\\sub\\a.new"), Contents("f\\a.bak"));
  EXPECT_FALSE(Run("ren sub/a.new"));
  EXPECT_TRUE(Has("f\\sub\\a.new"));
  Make("f\\other", "other");
  ASSERT_EQ(chmod(HostAt("f\\other").c_str(), 0444), 0);
  host->Answer(kSkip).Answer(buttons::OneAllSkip::kSkip);
  EXPECT_TRUE(Run("copy a.bak other"));
  EXPECT_TRUE(Run("del other"));
  EXPECT_EQ(Contents("f\\other"), "other");
  EXPECT_EQ(host->AnswersLeft(), 0);
}

TEST_F(CommandLine, ANameTypedAsThePanelShowsItReachesThatEntry) {
  const auto exists = [&](const std::string& name) {
    return access((HostAt("f") + "/" + name).c_str(), F_OK) == 0;
  };
  EXPECT_TRUE(Run("md end"));
  host->Answer(kOk);
  EXPECT_FALSE(Run("rd end."));
  EXPECT_TRUE(exists("end"));
  for (const std::string name : {"end.", "why?", "12:30", "9:30", "a:b"}) {
    EXPECT_TRUE(Run(name == "a:b" ? "md .\\a:b" : "md " + name));
    EXPECT_TRUE(exists(name)) << name;
    RereadPanel(kLeft);
    EXPECT_TRUE(Run("cd " + name));
    EXPECT_EQ(HostPath(Place()), HostAt("f") + "/" + name);
    EXPECT_TRUE(Run("cd .."));
    EXPECT_TRUE(Run("rd " + name));
    EXPECT_FALSE(exists(name)) << name;
  }
  EXPECT_TRUE(Run("md sub/why?/end."));
  EXPECT_TRUE(Run("rd sub/why?/end."));
  const std::string inserted = NameFromHost("why?");  // by Ctrl+Enter
  EXPECT_TRUE(Run("touch sub/" + inserted + "/x " + HostAt("f\\sub") + "/" + inserted + "/y"));
  EXPECT_TRUE(exists("sub/why?/x") && exists("sub/why?/y"));
  EXPECT_TRUE(exists("end") && exists("sub/why?") && !exists("sub/why?/end."));
}

TEST_F(CommandLine, LeavesTheHostsOfOtherProgramsAlone) {
  EXPECT_TRUE(Run("echo h: c: > out"));
  EXPECT_EQ(Contents("f\\out"), "h: c:\n");
}

TEST_F(CommandLine, NamesMissingRights) {
  ASSERT_EQ(chmod(HostAt().c_str(), 0755), 0);
  ASSERT_EQ(chmod(HostAt("f\\sub").c_str(), 0), 0);
  ASSERT_EQ(chmod(HostAt("f").c_str(), 0555), 0);
  const bool root = geteuid() == 0 && seteuid(65534) == 0;
  host->AnswerAlways(kOk);
  for (const char* line : {"cd sub", "md new", "rd sub"}) EXPECT_FALSE(Run(line)) << line;
  ASSERT_TRUE(!root || seteuid(0) == 0);
  for (const char* folder : {"f", "f\\sub"}) chmod(HostAt(folder).c_str(), 0755);
  EXPECT_EQ(host->Questions().size(), 3u);
  const char* const told[] = {"Access denied on directory", "Cannot create directory",
                              "Access denied on directory"};
  for (int i = 0; i < 3; ++i) EXPECT_TRUE(host->Questions().at(i).text.starts_with(told[i]));
}

TEST_F(CommandLine, TakesEveryNameThatAFileMayHave) {
  SetEnv("TYPED_TEST", "a.txt");
  const char* names[] = {"a\"b",
                         "it's;x",
                         "$(touch evil)",
                         "`touch evil`",
                         "%TYPED_TEST%",
                         "-rf",
                         " before",
                         "behind ",
                         "new\nline",
                         "back\\slash",
                         "*",
                         "~",
                         "#x",
                         "!x",
                         "a&b",
                         "{a,b}",
                         "x=1"};
  for (const std::string name : names) {
    const std::string host = HostAt("f") + "/" + name;
    ASSERT_GE(close(creat(host.c_str(), 0644)), 0);
    EXPECT_TRUE(Run("del " + WordForCommandLine(NameFromHost(name))));
    EXPECT_NE(access(host.c_str(), F_OK), 0) << name;
    EXPECT_TRUE(Has("f\\a.txt") && Has("f\\b c.txt") && Has("f\\sub\\x")) << name;
  }
  EXPECT_FALSE(Has("f\\evil"));
  EXPECT_EQ(host->Beeps(), 0);
  SetEnv("TYPED_TEST", "");
}

TEST_F(CommandLine, StartsProgramsOfTheSystemAndOfTheFolder) {
  Make("f\\my run", "#!/bin/sh\necho \"$#$1\" > out\n");
  chmod(HostAt("f\\my run").c_str(), 0755);
  host->Answer(kOk);
  EXPECT_FALSE(Run("\"my run\" \"b c.txt\"")) << "anybody may have put it there";
  EXPECT_EQ(host->AnswersLeft(), 0);
  EXPECT_EQ(EntryForCommandLine(kLeft, "my run", false, "echo "), "\"my run\"");
  EXPECT_TRUE(Run(EntryForCommandLine(kLeft, "my run", false) + " \"b c.txt\""));
  EXPECT_EQ(Contents("f\\out"), "1b c.txt\n");
  EXPECT_TRUE(Run("touch new"));
  EXPECT_TRUE(Has("f\\new"));
  host->Answer(kOk);
  EXPECT_FALSE(Run("no-such-program a"));
  Settings settings;
  settings.restrictInterface = kStartNoPrograms;
  SetSettingsForTests(settings);
  EXPECT_FALSE(Run("touch other"));
  EXPECT_FALSE(Run("del new"));
  SetSettingsForTests({});
  EXPECT_TRUE(Has("f\\new"));
}
