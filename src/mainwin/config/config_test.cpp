#include <gtest/gtest.h>

#include "foundation/text/path_text.h"
#include "foundation/text/short_text.h"
#include "mainwin/config/color_rules.h"
#include "mainwin/config/hotkeys.h"
#include "mainwin/config/languages.h"
#include "mainwin/config/special_options.h"
#include "mainwin/config/zip_nt.h"
#include "platform/files/changing.h"
#include "platform/test_support.h"

namespace config {
namespace {

class Configuration : public PrivateFolders {
 protected:
  Configuration() { Start(""); }
  ~Configuration() override {
    SetSettingsFiles("QUIVAN.INI", "qvx_ftp.ini");
    SetSettingsForTests({});
  }

  void Start(std::string_view file) {
    name_ = "main" + std::to_string(++starts_) + ".ini";
    SetSettingsFiles(Make(name_, file), At("ftp.ini"));
    LoadSettings();
  }
  // What the option is after saving it and starting again.
  template <class T>
  T Saved(const Option<T>& option, const T& value) {
    Changes changes;
    option.set(changes, value);
    EXPECT_EQ(changes.Write().error, 0);
    LoadSettings();
    return option.get();
  }
  static std::string Stored(const char* key) { return MainSettings().Get(kConfiguration, key, "-"); }

  std::string name_;
  int starts_ = 0;
};

TEST_F(Configuration, NothingReachesTheDiskBeforeTheOneWrite) {
  Changes changes;
  Member(&Settings::showHiddenSystem).set(changes, true);
  LayoutOption(&LayoutSwitches::statusBar).set(changes, false);
  EXPECT_EQ(Contents(name_), "");
  EXPECT_FALSE(LoadLayoutSettings().statusBar);
  EXPECT_EQ(changes.Write().error, 0);
  EXPECT_NE(Contents(name_).find("ShowHiddenSystem=1"), std::string::npos);
}

TEST_F(Configuration, FailuresNameTheirFile) {
  SetSettingsFiles(At(name_), At("gone\\ftp.ini"));
  {
    Changes changes;
    TransferModeOption().set(changes, 2);
    const WriteFailure failure = changes.Write();
    EXPECT_NE(failure.error, 0);
    EXPECT_EQ(NameOf(failure.file), "ftp.ini");
  }
  EXPECT_EQ(ProbeSettings().error, 0);
  ASSERT_EQ(SetAttributes(At(name_), attr::kReadOnly), 0);
  EXPECT_EQ(ProbeSettings().error, io::kDenied);
}

TEST_F(Configuration, WhatAFileRefusedIsWrittenByTheNextAttempt) {
  for (const std::string& refusing : {name_, std::string("ftp.ini")}) {
    const bool on = !CurrentSettings()->showHiddenSystem;
    const auto save = [=] {
      Changes changes;
      Member(&Settings::showHiddenSystem).set(changes, on);
      Member(&Settings::ftpInBackground).set(changes, on);
      return changes.Write().error;
    };
    ASSERT_EQ(SetAttributes(At(refusing), attr::kReadOnly), 0);
    EXPECT_NE(save(), 0);
    EXPECT_NE(save(), 0);
    EXPECT_EQ(CurrentSettings()->showHiddenSystem == on, refusing != name_);
    EXPECT_EQ(CurrentSettings()->ftpInBackground == on, refusing == name_);
    ASSERT_EQ(SetAttributes(At(refusing), 0), 0);
    EXPECT_EQ(save(), 0);
    LoadSettings();
    EXPECT_EQ(CurrentSettings()->showHiddenSystem, on);
    EXPECT_EQ(CurrentSettings()->ftpInBackground, on);
  }
}

TEST_F(Configuration, CopySizesComeBackAsTheyWereShown) {
  const struct {
    CopySizes typed, back;
    const char *same, *other;
  } cases[] = {{{1024, 32}, {1024, 32}, "1024", "32"},
               {{1024, 128}, {1024, 128}, "1024", "-"},
               {{16, 0}, {32, 32}, "-", "-"},
               {{999999, 999999}, {65536, 65536}, "65536", "65536"}};
  for (const auto& c : cases) {
    EXPECT_EQ(Saved(CopySizesOption(), c.typed), c.back) << c.typed.same;
    EXPECT_EQ(Stored("CopyBlockSize"), c.same);
    EXPECT_EQ(Stored("CopyBlockSizeOther"), c.other);
  }
}

TEST_F(Configuration, KeysThatFollowOthersKeepTheirValue) {
  EXPECT_TRUE(Saved(NameTipsOption(), true));
  EXPECT_FALSE(CurrentSettings()->win32TipWindows);
  EXPECT_FALSE(Saved(CountMarkedOption(), false));
  EXPECT_TRUE(CountSpaceOption().get());
}

TEST_F(Configuration, GroupsBecomeTheirKeys) {
  Saved(SymbolsOption(), {Symbols::AllAndOwn, true, true});
  EXPECT_EQ(CurrentSettings()->showExeAndLnkIcons, 2);
  EXPECT_EQ(Stored("IconsOnNet"), "0");
  EXPECT_EQ(Saved(SymbolsOption(), {Symbols::All, true, true}), (Symbols{Symbols::All, false, false}));
  Saved(TabRowsOption(), TabRows::Several);
  Saved(TabRowsOption(), TabRows::SameWidth);
  EXPECT_EQ(Stored("DirTabOptions"), "828");
  ASSERT_EQ(MainSettings().Set(kConfiguration, "DirTabOptions", "829"), 0);  // by another instance
  Saved(Bit(kTabOptions, 64), true);
  EXPECT_EQ(Stored("DirTabOptions"), "893");
  Saved(CommentTypeOption(), 1);
  EXPECT_EQ(Stored("CopyComments"), "5");

  Start("[Configuration]\nUseTrash=0\nWin95Delete=1\n[Command line history]\n0=ls\n");
  EXPECT_TRUE(TrashOption().get());
  EXPECT_FALSE(Saved(TrashOption(), false));
  Saved(SaveCommandsOption(), false);
  EXPECT_TRUE(MainSettings().Section("Command line history").empty());
  EXPECT_EQ(Saved<std::string>(Member(&Settings::viewer), "\"my viewer\" \"%1\""), "\"my viewer\" \"%1\"");
}

TEST(ConfigurationValues, IconSizesAreHeldWithinLimits) {
  EXPECT_EQ(ParseIconSize("24x24"), 24);
  EXPECT_EQ(ParseIconSize("2"), 8);
  EXPECT_EQ(ParseIconSize("9000X1"), 256);
  EXPECT_EQ(ParseIconSize("big"), std::nullopt);
}

TEST_F(Configuration, AHotkeyReplacesEveryLineOfItsKey) {
  Start("[Shortcuts]\n;CS+F5=old\nSC+F5=540\nF5=541\nsc+f5=542\n");
  const std::string key = HotkeyText({.shift = true, .ctrl = true}, "F5");
  EXPECT_EQ(AssignedCommand(key, {}), "540");
  ASSERT_EQ(AssignCommand(key, "543"), 0);
  EXPECT_EQ(ShortcutTable(MainSettings().Section("Shortcuts"), {}).Find(*ParseShortcutKey(key)), 543);
  ASSERT_EQ(AssignCommand(key, ""), 0);
  EXPECT_EQ(AssignedCommand(key, {}), "");
  EXPECT_EQ(AssignedCommand("F5", {}), "541");
  EXPECT_NE(Contents(name_).find(";CS+F5=old"), std::string::npos);
  for (const std::string& name : HotkeyNames())
    EXPECT_TRUE(ParseShortcutKey(HotkeyText({.alt = true}, name))) << name;
}

TEST_F(Configuration, LanguagesAreListedByTheirFirstLines) {
  Make("lng\\qvan_fra.lng",
       "Fran\xE7"
       "ais\r\n1=x\r\n");
  Make("lng\\QVAN_cze.LNG",
       "\xEF\xBB\xBF"
       "Česky\n1=x\n");
  Make("lng\\qvan_bad.lng", "no end of line");
  Make("lng\\other.lng", "Other\n");
  const std::vector<Language> languages = Languages(At("lng"), 1);
  ASSERT_EQ(languages.size(), 3u);
  EXPECT_EQ(languages[0].MenuFile(), "");
  EXPECT_EQ(languages[1].title, "Česky (QVAN_cze.LNG)");
  EXPECT_EQ(languages[2].title, "Français (qvan_fra.lng)");
  EXPECT_EQ(languages[2].MenuFile(), "qvan_fra.mnu");
  EXPECT_EQ(FindLanguage(languages, "c:\\x\\qvan_CZE.lng"), 1);
  EXPECT_EQ(FindLanguage(languages, "gone.lng"), 0);
}

TEST_F(Configuration, ZipNtIsRecognisedAndACopyOfItPatched) {
  std::string bytes(91136, '\0');
  bytes[7425] = ' ';
  std::uint32_t missing = 61811684 - 32 * (7425 % 1024 + 1);
  for (std::size_t block = 10; block < 89; ++block)
    for (std::uint32_t weight = 1024; weight > 0; --weight) {
      const std::uint32_t byte = std::min(missing / weight, 255u);
      bytes[block * 1024 + weight - 1] = static_cast<char>(byte);
      missing -= byte * weight;
    }
  const std::string program = Make("my packers\\zip.exe", bytes);
  ASSERT_EQ(SetMode(program, 0700), 0);
  EXPECT_EQ(InstalledProgram(AddQuotes(program) + " -9"), program);

  Fingerprint print;
  ASSERT_EQ(TakeFingerprint(program, print), 0);
  const ZipNtBuild* build = FindZipNtBuild(print);
  ASSERT_TRUE(build && build->patchAt);
  ASSERT_EQ(PatchZipNt(program, *build), 0);
  ASSERT_EQ(TakeFingerprint(At("my packers\\qvanzip#.exe"), print), 0);
  EXPECT_EQ(print, (Fingerprint{61806008, 91136}));
  EXPECT_EQ(Contents("my packers\\zip.exe"), bytes);
  Entry copy;
  ASSERT_EQ(Stat(PatchedCopyOf(program), copy), 0);
  EXPECT_EQ(copy.mode & 0777, 0700u);
}

TEST_F(Configuration, ColorRulesKeepTheirOrderAndTheOtherColors) {
  Start(
      "[Colors]\nBackColor=7\nColorFilter1=*.a\nColorFilter2=*.b\nColorFilter2Color=2\nColorFilter4=*."
      "lost\n");
  ColorRules rules = ReadColorRules();
  EXPECT_EQ(PutColorRule(rules, {"*.B", 5}, 0, Put::Add), 1);
  EXPECT_EQ(PutColorRule(rules, {"\"my *\"", 9}, 1, Put::Add), 2);
  MoveColorRule(rules, 2, 0);
  ASSERT_EQ(WriteColorRules(rules), 0);
  EXPECT_EQ(ReadColorRules(), (ColorRules{{"\"my *\"", 9}, {"*.a", -2}, {"*.B", 5}}));
  ASSERT_EQ(WriteColorRules({}), 0);
  EXPECT_EQ(MainSettings().Section(kColors), (Pairs{{"BackColor", "7"}}));
}

}  // namespace
}  // namespace config
