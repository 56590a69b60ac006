#include "foundation/start_options.h"

#include "foundation/settings.h"
#include "foundation/text/program_variables.h"
#include "platform/paths.h"
#include "platform/registry.h"
#include "platform/test_support.h"

TEST(StartOptions, NameFoldersThatDoNotExist) {
  EXPECT_EQ(MissingStartPaths({"/nowhere/at/all", "/usr"}), "/nowhere/at/all");
  EXPECT_EQ(MissingStartPaths({"/nowhere", "sub/nowhere"}), "/nowhere\rsub/nowhere");
  EXPECT_EQ(MissingStartPaths({"/l=/nowhere"}), "/nowhere");
  EXPECT_EQ(MissingStartPaths({"-style", "fusion", "/n", "/usr"}), "");
}

TEST(StartOptions, ReadsTheCommandLine) {
  struct {
    std::vector<std::string> words;
    std::string left, right;
  } cases[] = {
      {{}, "", ""},
      {{"c:\\a", "d:\\b", "e:\\c"}, "e:\\c", "d:\\b"},
      {{"R=d:\\x", "c:\\y"}, "c:\\y", "d:\\x"},
      {{"L=foo", "\\\\server\\share"}, "\\\\server\\share", ""},
      {{"/l=\"c:\\with blank\"", "-FTP://host/x"}, "c:\\with blank", "FTP://host/x"},
      {{"/usr", "/usr/../usr/lib"}, "c:\\usr", "c:\\usr\\lib"},
      {{"r=/usr", "/nowhere/at/all"}, "", "c:\\usr"},
      {{"/nowhere/at/all", "/usr"}, "", "c:\\usr"},  // its panel keeps its folder
      {{"word", "", "x"}, "", ""},
  };
  for (auto& c : cases) {
    StartOptions options = ParseCommandLine(c.words);
    EXPECT_EQ(options.left, c.left) << testing::PrintToString(c.words);
    EXPECT_EQ(options.right, c.right) << testing::PrintToString(c.words);
  }
  EXPECT_EQ(ParseCommandLine({"/n"}).instanceMode, InstanceMode::AlwaysNew);
  EXPECT_EQ(ParseCommandLine({"-O"}).instanceMode, InstanceMode::HandOver);
  EXPECT_EQ(ParseCommandLine({"/Nx", "o"}).instanceMode, InstanceMode::BySetting);
  EXPECT_EQ(ParseCommandLine({"D=5"}).delay, 5);
  EXPECT_EQ(ParseCommandLine({"D=5x"}).delay, 0);
}

namespace {
class SettingsNames : public PrivateFolders {
 protected:
  ~SettingsNames() override { SetSettingsFiles("QUIVAN.INI", "qvx_ftp.ini"); }
};
}  // namespace

TEST_F(SettingsNames, LaterSourcesWin) {
  ASSERT_EQ(UserKeys().Set("SOFTWARE\\Halvors\\Zarvane", "IniFileName", ".\\stored.ini"), 0);
  ASSERT_EQ(UserKeys().Set("SOFTWARE\\Halvors\\Zarvane", "FtpIniName", "stored-ftp.ini"), 0);
  SettleSettingsFiles(ParseCommandLine({"F=" + HostAt("own.ini")}));
  EXPECT_EQ(MainSettings().Path(), GetProgramDir() + "stored.ini");
  EXPECT_EQ(FtpSettings().Path(), At("own.ini"));
}

TEST_F(SettingsNames, PathsCountFromTheFolderOfTheStart) {
  MakeFolder("Music");
  ASSERT_EQ(SetCurrentDir(At()), 0);
  const StartOptions options = ParseCommandLine({"Music/", "R=Music", "I=conf/own.ini"});
  EXPECT_EQ(options.left, At("Music"));
  EXPECT_EQ(options.right, At("Music"));
  SettleSettingsFiles(options);
  ASSERT_EQ(SetCurrentDir(At("Music")), 0);
  EXPECT_EQ(MainSettings().Path(), At("conf\\own.ini"));
}
