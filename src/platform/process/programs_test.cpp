#include "platform/process/programs.h"

#include <fcntl.h>
#include <signal.h>
#include <sys/stat.h>
#include <unistd.h>

#include <filesystem>
#include <fstream>

#include "platform/clock.h"
#include "platform/paths.h"
#include "platform/process/environment.h"
#include "platform/registry.h"
#include "platform/test_support.h"

class ProgramsTest : public PrivateFolders {
 protected:
  // A shell script that is a program; returns its program path.
  std::string Script(std::string_view name, const std::string& text) const {
    Make(name, "#!/bin/sh\n" + text + "\n");
    chmod(HostAt(name).c_str(), 0755);
    return At(name);
  }
  // Runs it to the end in the test's folder.
  int Run(Command command) const {
    Process process;
    if (command.folder.empty()) command.folder = At();
    if (const IoError error = Start(command, &process)) return -error;
    return process.Wait(20000) ? process.ExitCode() : -1000;
  }
};

TEST_F(ProgramsTest, ReadsAndWritesFilesAsItsStreams) {
  Make("out", "longer than what comes");
  EXPECT_EQ(Run({.program = "sort", .input = Make("in", "b\na\n"), .output = At("out")}), 0);
  EXPECT_EQ(Contents("out"), "a\nb\n");
}

TEST_F(ProgramsTest, ArgumentsArriveExactlyAndNothingElseDoes) {
  // Each argument in brackets, then the folder and the descriptors; `ls` itself opens one.
  const std::string program =
      Script("show.sh",
             "for a; do printf '[%s]' \"$a\"; done >out; pwd >>out; ls /proc/self/fd | tr '\\n' ' ' >fds");
  const int open = ::open("/dev/null", O_RDONLY);      // not marked to be closed
  const std::string odd = "a b;$(rm x)'\xEF\x80\xA2";  // ends in a mapped double quote
  EXPECT_EQ(Run({program,
                 {Argument().Text("-o").Path(At("x")), Argument().Path(odd), Argument().Path("-f"),
                  Argument().Path("+!x"), Argument().Path("sub\\-f"), Argument().Text("")},
                 {}}),
            0);
  EXPECT_EQ(Contents("out"),
            "[-o" + HostAt("x") + "][a b;$(rm x)'\"][./-f][./+!x][sub/-f][]" + HostAt() + "\n");
  EXPECT_EQ(Contents("fds"), "0 1 2 3 ");
  close(open);
  EXPECT_EQ(Run({program, {Argument().Text(std::string_view("a\0b", 3))}, {}}), -io::kBadName);
}

TEST_F(ProgramsTest, APasswordIsTypedWheneverItIsAskedForAndIsNoArgument) {
  const std::string program = Script("ask.sh",
                                     "tr '\\0' ' ' </proc/$$/cmdline >seen; exec </dev/tty; stty -echo; read "
                                     "a; read b; echo \"$a|$b\" >got");
  EXPECT_EQ(Run({.program = program, .password = "p w;"}), 0);
  EXPECT_EQ(Contents("got"), "p w;|p w;\n");
  EXPECT_EQ(Contents("seen").find("p w"), std::string::npos);
}

TEST_F(ProgramsTest, ANameThatSaysOtherwiseIsNoProgram) {
  const struct {
    const char* name;
    bool runs;
  } cases[] = {{"run", true},         {"run.sh", true},       {"tool.py", true},   {"a.AppImage", true},
               {"v1.unknown", false}, {"holiday.jpg", false}, {"bill.PDF", false}, {"notes.txt", false},
               {"data.json", false},  {"map.geojson", false}};
  for (const auto& c : cases) {
    EXPECT_EQ(OpensAsProgram(Script(c.name, "true")), c.runs) << c.name;
    EXPECT_TRUE(IsProgram(At(c.name))) << "when it is started by its path";
  }
  EXPECT_FALSE(OpensAsProgram(Make("plain", "#!/bin/sh\n")));
}

TEST_F(ProgramsTest, TellsWhyNothingStarted) {
  Script("data", "");
  std::ofstream(HostAt("data")) << "no program at all";
  Make("text", "#!/bin/sh\n");
  EXPECT_EQ(Run({At("missing"), {}, {}}), -io::kNotFound);
  EXPECT_EQ(Run({At("no\\missing"), {}, {}}), -io::kNoPath);
  EXPECT_EQ(Run({"no-such-program", {}, {}}), -io::kNotFound);
  EXPECT_EQ(Run({At("text"), {}, {}}), -io::kDenied);
  EXPECT_EQ(Run({At("data"), {}, {}}), -io::kBadFormat);
  EXPECT_EQ(Run({"true", {}, At("missing")}), -io::kNoPath);
  EXPECT_FALSE(IsProgram(At("data")) || IsProgram(At("text")));
  EXPECT_TRUE(IsProgram(FindProgram("SH.exe")));
}

TEST_F(ProgramsTest, EndsAProgramWithAllThatItStarted) {
  // The inner one leaves its parent behind; both write their numbers.
  const std::string program = Script("job.sh", "(sleep 100 & echo $! >inner); echo $$ >outer; exit 3");
  Process process;
  ASSERT_EQ(Start({program, {}, At()}, &process), 0);
  ASSERT_TRUE(process.Wait(20000));
  EXPECT_EQ(process.ExitCode(), 3);
  EXPECT_EQ(kill(std::stoi(Contents("outer")), 0), -1) << "a zombie stayed";
  EXPECT_TRUE(JobRunning(process));
  Terminate(process);
  for (int i = 0; i < 100 && JobRunning(process); ++i) usleep(50'000);
  EXPECT_FALSE(JobRunning(process));

  ASSERT_EQ(Start({"sleep", {Argument().Text("100")}, {}}, &process), 0);
  EXPECT_FALSE(process.Wait(10));
  Terminate(process);
  EXPECT_TRUE(process.Wait(20000));
  EXPECT_EQ(process.ExitCode(), 128 + SIGTERM);
}

TEST_F(ProgramsTest, DocumentsOpenWithTheDesktopsAndTheUsersChoice) {
  const std::string data = HostEnv("XDG_DATA_HOME"), config = HostEnv("XDG_CONFIG_HOME");
  const auto write = [](const std::string& file, const std::string& text) {
    std::filesystem::create_directories(std::filesystem::path(file).parent_path());
    std::ofstream(file) << text;
  };
  SetEnv("XDG_DATA_DIRS", "/nowhere");
  write(data + "/mime/globs2",
        "50:text/plain:*.txt\n50:text/x-c:*.c\n50:text/x-c++:*.C:cs\n50:application/gzip:*.gz\n"
        "50:application/x-tgz:*.tar.gz\n50:text/x-s:*.s\n");
  write(data + "/mime/subclasses", "application/x-tgz application/gzip\n");
  const std::string entry = "[Desktop Entry]\nType=Application\nName=Ed\nExec=";
  write(data + "/applications/cat.desktop",
        entry + "cat \"--a-b=%f\" %i -n\nMimeType=text/plain;\nIcon=pic\n");
  write(data + "/applications/head.desktop", entry + "head\nMimeType=text/plain;application/gzip;\n");
  write(data + "/applications/gone.desktop", entry + "gone-program %U\nMimeType=text/plain;\n");
  write(data + "/applications/script.desktop", entry + R"(env sh -ec "a %f '%f' \\"%f\\"")" + "\n");
  std::string injectable;
  for (const char* command : {R"-(env python3 -c "open('%f')")-", R"(env su -c "show %f")",
                              "env su -c 'show %u'", R"(sh -c "su -c 'show %f'")", R"(sh -c "eval show %f")",
                              R"(sh -c "eval show \$1" sh %f)", R"-(env perl -e show("%f"))-"}) {
    const std::string id = std::to_string(injectable.size()) + ".desktop";
    write(data + "/applications/" + id, entry + command + "\n");
    injectable += id + ";";
  }
  write(config + "/mimeapps.list", "[Default Applications]\ntext/x-c=" + injectable +
                                       "gone.desktop;head.desktop;\ntext/x-s=script.desktop\n");

  const auto line = [&](const std::string& name) {
    Make(name, "x");
    const std::optional<Command> command = ProgramFor(At(name));
    std::string text = command ? command->program : "none";
    for (const Argument& each : command ? command->arguments : std::vector<Argument>())
      text += "|" + each.ForHost();
    return text;
  };
  write(data + "/applications/folders.desktop", entry + "ls %f\nMimeType=inode/directory;\n");
  EXPECT_EQ(ProgramsToOpen(Make("x.7z", "x")).size() + 1, ProgramsToOpen(At()).size());

  EXPECT_EQ(line("a.TXT"), "cat|--a-b=" + HostAt("a.TXT") + "|--icon|pic|-n");
  EXPECT_EQ(line("README"), "cat|--a-b=" + HostAt("README") + "|--icon|pic|-n");
  EXPECT_EQ(line("a.c"), "head|" + HostAt("a.c"));
  EXPECT_EQ(ProgramFor(At("a.c"))->arguments, std::vector{Argument().Path(At("a.c"))});
  EXPECT_EQ(line("a.C"), "cat|--a-b=" + HostAt("a.C") + "|--icon|pic|-n");
  EXPECT_EQ(line("a.tar.gz"), "head|" + HostAt("a.tar.gz"));
  EXPECT_EQ(line("a;b.s"), R"(env|sh|-ec|a "${1}" ''"${1}"'' "${1}"|sh|)" + HostAt("a;b.s"));
  EXPECT_EQ(line("bad.desktop"), "cat|--a-b=" + HostAt("bad.desktop") + "|--icon|pic|-n");

  KeyStore& types = FileTypes();
  EXPECT_EQ(types.Get(".c"), "text/x-c");
  EXPECT_EQ(types.Get("text/x-c\\shell\\open\\command"), "head \"%1\"");
  EXPECT_EQ(types.SubKeys("text/x-c\\shell"), std::vector<std::string>{"open"});
  ASSERT_EQ(types.Set(".txt", "", "my_file"), 0);
  ASSERT_EQ(types.Set("my_file\\shell\\open\\command", "", "\"c:\\my tools\\ed\" -f%1 x"), 0);
  EXPECT_EQ(line("a.txt"), "c:\\my tools\\ed|-f" + HostAt("a.txt") + "|x");
  ASSERT_EQ(types.DeleteTree("text/x-c"), 0);
  EXPECT_EQ(types.Get("text/x-c\\shell\\open\\command"), std::nullopt);
  EXPECT_EQ(line("a.c"), "none");
  SetEnv("XDG_DATA_DIRS", "");
}

TEST_F(ProgramsTest, TypedLinesGoToTheShellWithHostPaths) {
  struct {
    const char *line, *shell;
  } cases[] = {
      {"ls *.txt | wc -l", "ls *.txt | wc -l"},
      {"type c:\\tmp\\*.t?t", "type '/tmp/'*'.t'?'t'"},
      {"type sub\\a.txt>out", "type 'sub/a.txt'>out"},
      {"echo \"$HOME 'x'\" a\\ b", "echo '$HOME '\\''x'\\''' a\\ b"},
      {"cat \"c:\\my files\\a\"", "cat '/my files/a'"},
      {"del a\xEF\x80\xAA", "del 'a*'"},  // a file's own star is no wildcard
  };
  for (auto& c : cases) EXPECT_EQ(LineForShell(c.line), c.shell);

  Make("one.txt", "1");
  Make("a b.txt", "2");
  Make("sub\\x", "3");
  const auto run = [&](std::string_view line) {
    Process process;
    EXPECT_EQ(RunInterpreter(line, At(), false, &process), 0);
    EXPECT_TRUE(process.Wait(20000));
    return process.ExitCode();
  };
  EXPECT_EQ(run("ren sub\\x y"), 0);
  EXPECT_EQ(run("copy \"a b.txt\" one.txt sub"), 0);
  EXPECT_NE(run("ren one.txt \"a b.txt\""), 0);
  EXPECT_NE(run("copy one.txt \"a b.txt\""), 0);
  ASSERT_EQ(chmod(HostAt("one.txt").c_str(), 0444), 0);
  EXPECT_NE(run("del one.txt"), 0);
  EXPECT_EQ(Contents("one.txt") + Contents("a b.txt"), "12");
  ASSERT_EQ(chmod(HostAt("one.txt").c_str(), 0644), 0);
  EXPECT_EQ(run("type sub\\y *.txt > all"), 0);
  EXPECT_EQ(Contents("all"), "321");
  EXPECT_EQ(run("del /q *.txt " + At("all")), 0);
  EXPECT_EQ(Contents("one.txt") + Contents("a b.txt") + Contents("all"), "<missing><missing><missing>");
  EXPECT_EQ(Contents("sub\\one.txt"), "1");
}

TEST_F(ProgramsTest, OnlyAddressesOfTheNetAreOpened) {
  for (const char* url : {"file:///etc/passwd", "javascript:1", "http:", "http://a b", "-x", "https://a\n"}) {
    EXPECT_EQ(OpenUrl(url), io::kDenied) << url;
  }
}
