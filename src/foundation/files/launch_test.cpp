#include "foundation/files/launch.h"

#include <sys/stat.h>
#include <unistd.h>

#include "foundation/settings.h"
#include "foundation/test_support.h"
#include "platform/desktop/terminal.h"
#include "platform/process/environment.h"
#include "platform/registry.h"
#include "platform/test_support.h"

TEST(StoredCommand, PutsThePathWhereItBelongs) {
  auto parsed = [](std::string_view stored) {
    Command command = ParseStoredCommand(stored, "c:\\a b\\\"x");
    std::string text = command.program;
    for (const Argument& argument : command.arguments) text += "|" + argument.ForHost();
    return text;
  };
  std::string path = Argument().Path("c:\\a b\\\"x").ForHost();
  EXPECT_EQ(parsed("kate"), "kate|" + path);
  EXPECT_EQ(parsed("\"c:\\my tools\\ed.sh\" -o%1 \"c:\\dir\\\" last"),
            "c:\\my tools\\ed.sh|-o" + path + "|c:\\dir\\|last");
  SetEnv("FS_TEST", "kate -n");
  EXPECT_EQ(parsed("%FS_TEST% %1"), "kate|-n|" + path);
}

namespace {
using Launch = PrivateFolders;
}

TEST_F(Launch, WhatIsMissingIsNamed) {
  const std::string path = GetEnv("PATH");
  SetEnv("PATH", At("nowhere"));
  SetEnv("TERMINAL", "");
  EXPECT_EQ(RunInterpreter("true", At(), true), io::kNoTerminal);
  SetEnv("VISUAL", "vim");
  EXPECT_EQ(RunStoredCommand(EditorCommand(), Make("a.txt")), io::kNoTerminal);
  SetEnv("VISUAL", "");
  EXPECT_EQ(RunProgram({Make("a.nothing", "x")}), io::kNoProgram);
  SetEnv("PATH", path);
}

TEST_F(Launch, StartsProgramsAndReportsFailures) {
  Make("my tool", "#!/bin/sh\ntest \"$1\" = 'a  b;$HOME' && exit 7\n");
  chmod(HostAt("my tool").c_str(), 0755);
  Process process;
  ASSERT_EQ(RunStoredCommand("\"" + At("my tool") + "\" \"a  b;$HOME\"", {}, &process), 0);
  ASSERT_TRUE(process.Wait(10'000));
  EXPECT_EQ(process.ExitCode(), 7);
  ASSERT_EQ(ShellExecuteFile(At("my tool"), "open", {}, {}, &process), 0);
  EXPECT_TRUE(process.Wait(10'000));

  Make("photo.jpg", "#!/bin/sh\n");
  chmod(HostAt("photo.jpg").c_str(), 0755);
  ASSERT_EQ(FileTypes().DeleteTree("image/jpeg"), 0);
  const std::string programs = GetEnv("PATH");
  SetEnv("PATH", At("nowhere"));  // no viewer that this machine may have
  EXPECT_EQ(ShellExecuteFile(At("photo.jpg"), "open"), io::kNoProgram) << "it wants a viewer of pictures";
  const struct {
    const char* name;
    bool runs;
  } cases[] = {
      // Invisible characters, and what a long gap hides.
      {"photo.jpg ", false},
      {"photo.jp\u200Bg", false},
      {"photo.\u200Epdf", false},
      {"photo.pdf          x", false},
      // Letters and dots that look like others.
      {"photo.\u0440df", false},
      {"page.htmI", false},
      {"letter.0dt", false},
      {"photo.j\u0440g (1)", false},
      {"photo\u2024pdf", false},
      {"photo\u06D4jpg", false},
      {"photo\uA4F8jpg", false},
      {"photo\uFF0Ejpg", false},
      // Documents, known or not.
      {"photo.jpg (1)", false},
      {"photo.jpg.1", false},
      {"photo.jfif", false},
      {"\uBB38\uC11C.hwpx", false},
      {"tool", true},
      {"tool8.6", true},
      {"configure-2.71", true},
      {"tool.sh.1", true},
      {"setup.run", true},
      {"\u0440\u0443\u0441", true},
  };
  for (const auto& [name, runs] : cases) {
    Make(name, "#!/bin/sh\n");
    EXPECT_FALSE(OpensAsProgram(At(name))) << name;
    chmod(HostAt(name).c_str(), 0755);
    EXPECT_EQ(OpensAsProgram(At(name)), runs) << name;
  }
  Make(".x.desktop", "[Desktop Entry]\nType=Application\nName=x\nExec=true\n");
  chmod(HostAt(".x.desktop").c_str(), 0755);
  for (const char* name : {"link.jpg", "link.jpg\u200B", "link.\u0440df", "link\u06D4jpg"}) {
    ASSERT_EQ(symlink(".x.desktop", HostAt(name).c_str()), 0);
    EXPECT_NE(ShellExecuteFile(At(name), "open"), 0) << "whatever it leads to";
  }
  SetEnv("PATH", programs);

  EXPECT_NE(RunStoredCommand("no-such-program-here"), 0);
  EXPECT_EQ(ShellExecuteFile(At("none.txt"), "open"), io::kNotFound);
  Make("what.unknowntype", std::string("\1\2\3", 3));
  EXPECT_EQ(ShellExecuteFile(At("what.unknowntype"), "nosuchverb"), io::kNoProgram);
}

TEST_F(Launch, NoFailureToStartGoesUntold) {
  ScriptedHost host;
  host.AnswerAlways(kOk);
  const IoError error = RunProgram({At(std::string(300, 'x'))});
  ASSERT_EQ(error, io::kNameTooLong);
  ShowExecError(host, error);
  EXPECT_EQ(host.Questions().size(), 1u);
}

TEST_F(Launch, TheDefaultVerbIsTheFirstThatHasAProgram) {
  const auto verbAfter = [](const std::string& key, const char* value) {
    EXPECT_EQ(FileTypes().Set(key, {}, value), 0);
    return GetExtDefaultVerb("sketch7");
  };
  EXPECT_EQ(verbAfter(".sketch7", "sketch"), "open");
  EXPECT_EQ(verbAfter("sketch\\shell\\edit\\command", "true %1"), "edit");
  EXPECT_EQ(verbAfter("sketch\\shell\\open\\command", "true %1"), "open");
  EXPECT_EQ(verbAfter("sketch\\shell", "gone"), "open");
  EXPECT_EQ(verbAfter("sketch\\shell", "edit,open"), "edit");
}

TEST_F(Launch, TheUsersOwnEditorStandsInForTheDefault) {
  std::string before = GetEnv("VISUAL");
  SetEnv("VISUAL", "kate -n");
  EXPECT_TRUE(EditorCommand().ends_with("kate -n")) << "perhaps in a terminal";
  SetEnv("VISUAL", before);
  Settings settings;
  settings.editor.clear();
  SetSettingsForTests(settings);
  EXPECT_EQ(EditorCommand(), "none");
  SetSettingsForTests({});
}
