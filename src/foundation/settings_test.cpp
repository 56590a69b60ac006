#include "foundation/settings.h"

#include "platform/files/contents.h"
#include "platform/test_support.h"

namespace {
class SettingsFile : public PrivateFolders {
 protected:
  SettingsFile() { SetSettingsFiles("QUIVAN.INI", "qvx_ftp.ini"); }
  ~SettingsFile() override { SetSettingsForTests({}); }
  std::shared_ptr<const Settings> Load(std::string_view main, std::string_view ftp = "[General]\n") {
    EXPECT_EQ(ReplaceContents(MainSettings().Path(), main), 0);
    EXPECT_EQ(ReplaceContents(FtpSettings().Path(), ftp), 0);
    LoadSettings();
    return CurrentSettings();
  }
};
}  // namespace

TEST_F(SettingsFile, ComputesWhatHangsOnOtherValues) {
  auto s = Load("");
  EXPECT_EQ(s->copyBlockBytes, 32768);
  EXPECT_EQ(s->copyBlockBytesOther, 32768);
  EXPECT_FALSE(s->showHiddenSystem);
  EXPECT_EQ(s->transferModeText, "I");
  EXPECT_TRUE(s->tabs.limitLength && s->tabs.confirmClose && s->tabs.closeOnDoubleClick &&
              s->tabs.activateTarget);

  s = Load(
      "[Configuration]\nCopyBlockSize=99999999\nCopyComments=7\nShowHiddenSystem=2\nUseRightButton=2\n"
      "FileTipWindows=1\nInplaceRename=0\nCountMarked=0\nSortUpper=9\nViewer=\nDirTabOptions=6\nnoreread=ab/"
      "\n",
      "[General]\ntransfermode=xyz\nASCII=*.txt\n");
  EXPECT_EQ(s->copyBlockBytes, 64 << 20) << "no block takes all memory";
  EXPECT_EQ(s->copyBlockBytesOther, 8 << 20);
  EXPECT_EQ(s->copyComments, 6);
  EXPECT_FALSE(s->showHiddenSystem) << "only 1 shows hidden files";
  EXPECT_FALSE(s->useRightButton);
  EXPECT_TRUE(s->win32TipWindows) << "follows FileTipWindows";
  EXPECT_FALSE(s->inplaceRenamePath) << "follows InplaceRename";
  EXPECT_FALSE(s->countOnSpace);
  EXPECT_EQ(s->sortUpper, 0) << "an unknown order";
  EXPECT_EQ(s->viewer, "none");
  EXPECT_TRUE(s->tabs.sameWidth);
  EXPECT_FALSE(s->tabs.multiLine) << "not with tabs of one width";
  EXPECT_EQ(s->noReread, "AB/");
  EXPECT_EQ(s->transferModeText, "X*.txt");
}

TEST_F(SettingsFile, ChangesReachReadersAndOnlyTheirKeys) {
  auto before = Load("; mine\n[Configuration]\nShowCentury=1\nXPMoveMethod=1\nTips=7\n");
  ASSERT_EQ(ChangeSettings([](Settings& s) {
              s.showCentury = false;
              s.ftpShowHidden = true;
            }),
            0);
  EXPECT_TRUE(before->showCentury) << "a snapshot never changes";
  EXPECT_FALSE(CurrentSettings()->showCentury);
  std::string text;
  ASSERT_EQ(ReadContents(MainSettings().Path(), text), 0);
  EXPECT_NE(text.find("; mine"), text.npos);
  EXPECT_NE(text.find("XPMoveMethod=1"), text.npos);
  EXPECT_NE(text.find("ShowCentury=0"), text.npos);
  EXPECT_EQ(text.find("SizeStyle"), text.npos);
  EXPECT_EQ(FtpSettings().Get("General", "FtpShowHidden"), "1");
}
