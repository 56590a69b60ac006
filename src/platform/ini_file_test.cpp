#include "platform/ini_file.h"

#include <sys/mount.h>
#include <unistd.h>

#include <thread>

#include "platform/files/changing.h"
#include "platform/process/environment.h"
#include "platform/test_support.h"

class IniFileTest : public PrivateFolders {};

TEST_F(IniFileTest, ReadsWhatUsersAndOldProgramsWrite) {
  const IniFile file(Make("a.ini",
                          "\xEF\xBB\xBF"
                          "[One]\r\n"
                          "Plain = some text \r\n"
                          "quoted=\"  kept  \"\r\n"
                          "inner=say \"x\"\r\n"
                          "plain=second\r\n"
                          "; off=1\r\n"
                          "number=-12 pixels\r\ncolour=4294967295\r\nempty=\r\n"
                          "[a[1]]\r\nkey=x\r\n"
                          "[ONE]\r\nlate=yes"));
  struct {
    const char *section, *key, *value;
  } cases[] = {
      {"one", "PLAIN", "some text"}, {"One", "quoted", "  kept  "}, {"One", "inner", "say \"x\""},
      {"One", "off", "fallback"},    {"One", "empty", ""},          {"One", "late", "yes"},
      {"a[1]", "key", "x"},          {"Two", "plain", "fallback"},  {"One", "", "fallback"},
  };
  for (auto& c : cases) EXPECT_EQ(file.Get(c.section, c.key, "fallback"), c.value) << c.key;
  EXPECT_EQ(file.GetInt("One", "number", 7), -12);
  EXPECT_EQ(file.GetInt("One", "colour", 7), -1);
  EXPECT_EQ(file.GetInt("One", "plain", 7), 0);
  EXPECT_EQ(file.GetInt("One", "missing", 7), 7);
  EXPECT_EQ(file.Sections(), (std::vector<std::string>{"One", "a[1]"}));
  EXPECT_EQ(file.Section("one")[3], (std::pair<std::string, std::string>{"plain", "second"}));

  EXPECT_EQ(IniFile(Make("old.ini", "[a]\nname=M\xFCller\n")).Get("a", "name"), "Müller");
}

TEST_F(IniFileTest, ChangesLeaveAllElseAsItWas) {
  IniFile file(Make("a.ini", "; mine\n[One]\n  a = 1\n; about b\nb=2\njunk\n\n[Two]\nc=3\n"));
  EXPECT_EQ(file.Set("one", "B", " x "), 0);
  EXPECT_EQ(file.Set("One", "new", "\"q\" r"), 0);
  EXPECT_EQ(Contents("a.ini"),
            "; mine\n[One]\n  a = 1\n; about b\nb=\" x \"\njunk\nnew=\"\"q\" r\"\n\n[Two]\nc=3\n");
  EXPECT_EQ(file.Get("One", "new"), "\"q\" r");

  EXPECT_EQ(file.Set("One", "new", ""), 0);
  EXPECT_EQ(file.ReplaceSection("One", {{"z", "9"}}), 0);
  EXPECT_EQ(file.ReplaceSection("Two", {}), 0);
  EXPECT_EQ(file.ReplaceSection("Three", {{"d", "4"}, {"e", ""}}), 0);
  EXPECT_EQ(Contents("a.ini"), "; mine\n[One]\nz=9\n; about b\njunk\n\n[Three]\nd=4\ne=\n");

  EXPECT_EQ(file.Set("One", "z", "1\n[Evil]\nx=1"), io::kBadName);
  EXPECT_EQ(file.Set("One", "a=b", "1"), io::kBadName);
}

TEST_F(IniFileTest, EditsFromOutsideCountAtTheNextRead) {
  const IniFile file(Make("a.ini", "[a]\nk=1\n"));
  for (const char digit : std::string("23456789")) {  // same size, and at once
    Make("a.ini", std::string("[a]\nk=") + digit + "\n");
    EXPECT_EQ(file.Get("a", "k"), std::string(1, digit));
  }
  ASSERT_EQ(Remove(At("a.ini")), 0);
  EXPECT_EQ(file.Get("a", "k", "gone"), "gone");
}

TEST_F(IniFileTest, ABatchIsOneWriteThatReadersSeeAtOnce) {
  IniFile file(Make("a.ini", "[a]\nk=1\n"));
  {
    IniFile::Batch batch(file);
    EXPECT_EQ(file.Set("a", "k", "2"), 0);
    EXPECT_EQ(IniFile(At("a.ini")).Get("a", "k"), "2");
    EXPECT_EQ(Contents("a.ini"), "[a]\nk=1\n");
    std::thread([&] { EXPECT_EQ(file.Set("a", "other", "3"), 0); }).join();
    EXPECT_EQ(Contents("a.ini"), "[a]\nk=1\nother=3\n");
    EXPECT_EQ(file.Get("a", "k"), "2");
    IniFile::Batch inner(file);
  }
  EXPECT_EQ(Contents("a.ini"), "[a]\nk=2\nother=3\n");
}

constexpr int kKeys = 60;

TEST(IniFile, DISABLED_Writer) {
  IniFile file(GetEnv("ZV_FILE"));
  for (int i = 0; i < kKeys; ++i) ASSERT_EQ(file.Set("a", GetEnv("ZV_NAME") + std::to_string(i), "1"), 0);
}

TEST_F(IniFileTest, ProcessesAndThreadsThatWriteAtOnceLoseNoKey) {
  IniFile file(At("a.ini"));
  SetEnv("ZV_FILE", At("a.ini"));
  Process writers[2];
  for (int i = 0; i < 2; ++i) {
    SetEnv("ZV_NAME", "process" + std::to_string(i));
    ASSERT_EQ(Start(OwnProcess("IniFile.DISABLED_Writer"), &writers[i]), 0);
  }
  std::vector<std::thread> threads;
  for (int t = 0; t < 2; ++t) {
    threads.emplace_back([&, t] {
      for (int i = 0; i < kKeys; ++i)
        EXPECT_EQ(file.Set("a", "thread" + std::to_string(t * kKeys + i), "1"), 0);
    });
  }
  for (std::thread& thread : threads) thread.join();
  for (Process& writer : writers) {
    EXPECT_TRUE(writer.Wait(60000));
    EXPECT_EQ(writer.ExitCode(), 0);
  }
  EXPECT_EQ(file.Section("a").size(), 4u * kKeys);
}

TEST_F(IniFileTest, FailuresLeaveTheOldFileWhole) {
  IniFile readOnly(Make("a.ini", "[a]\nk=1\n"));
  ASSERT_EQ(SetAttributes(At("a.ini"), attr::kReadOnly | attr::kArchive), 0);
  EXPECT_EQ(readOnly.Set("a", "k", "2"), io::kDenied);
  EXPECT_EQ(readOnly.Get("a", "k"), "1");
  EXPECT_EQ(IniFile(At("missing\\a.ini")).Set("a", "k", "2"), io::kNoPath);

  MakeFolder("small");
  if (mount("none", HostAt("small").c_str(), "tmpfs", 0, "size=16k") != 0)
    GTEST_SKIP() << "no right to mount";
  IniFile file(Make("small\\a.ini", "[a]\nk=1\n"));
  EXPECT_EQ(file.Set("a", "k", std::string(100'000, 'x')), io::kDiskFull);
  EXPECT_EQ(Contents("small\\a.ini"), "[a]\nk=1\n");
  EXPECT_EQ(file.Get("a", "k"), "1");
  umount(HostAt("small").c_str());
}

TEST_F(IniFileTest, NewFilesBelongToTheUserAlone) {
  IniFile file("mine.ini");
  ASSERT_EQ(file.Set("a", "password", "x"), 0);
  Entry entry;
  ASSERT_EQ(Stat(file.Path(), entry), 0);
  EXPECT_EQ(entry.mode & 0777, 0600u);
}
