#include "foundation/text_ids.h"
#include "foundation/texts.h"
#include "platform/drives/volumes.h"
#include "tools/part_names.h"
#include "tools/split/combine_files.h"
#include "tools/split/split_file.h"
#include "tools/test_support.h"

namespace tools {

namespace {

class SplitAndCombine : public ToolTest {
 protected:
  ~SplitAndCombine() override { ForgetVolumesForTests(); }
  int Split(const std::string& input, std::uint64_t size, bool erase = false) {
    return SplitFile({input, MakeFolder("parts"), size, erase}, host, progress).code;
  }
  int Combine(std::string_view first) {
    return CombineFiles({At(first), MakeFolder("out")}, host, progress).code;
  }
  void MakeRemovable(std::string_view folder, std::uint64_t free) {
    SetVolumeForTests(
        MakeFolder(folder),
        {.id = 7, .total = 1 << 20, .free = free, .cluster = 512, .kind = VolumeKind::Removable});
  }
};

TEST(PartNames, CountUp) {
  using enum Counting;
  const struct {
    const char* name;
    Counting counting;
    const char* next;
  } cases[] = {{"part.099", AtEnd, "part.100"},
               {"page9.zip", AtEnd, "page9.ziq"},
               {"page9.zip", BeforeDot, "pagf0.zip"},
               {"page9.zip", Decimal, "page10.zip"},
               {"archive.zip", Decimal, "archive1.zip"},
               {"9", AtEnd, "none"},
               {"x.999", AtEnd, "none"},
               {"ä9", AtEnd, "å0"}};
  for (const auto& c : cases) EXPECT_EQ(NextPartName(c.name, c.counting).value_or("none"), c.next) << c.name;
}

TEST(PartSize, IsReadAsTyped) {
  const struct {
    const char* text;
    std::uint64_t bytes;
  } cases[] = {
      {"1,5M", 1572864}, {"1.5 m", 1572864},          {"2k", 2048}, {"77", 77}, {"700 MB (CD-R)", 734003200},
      {"", 1457664},     {"640 MB (CD-R)", 671088640}};
  for (const auto& c : cases) EXPECT_EQ(PartSizeOf(c.text, false), c.bytes) << c.text;
  for (const char* text : {"big", "2 GB", "1,000,000", "-1"}) EXPECT_FALSE(PartSizeOf(text, false)) << text;
  EXPECT_EQ(PartSizeOf("Automatic", true), kAsMuchAsFits);
}

TEST_F(SplitAndCombine, PartsAreTheFile) {
  const std::string bytes = RandomBytes(700'001);
  ASSERT_EQ(Split(Make("DATA", bytes), 300'000), kSucceeded);
  EXPECT_EQ(NamesIn("parts"), "DATA.001 DATA.002 DATA.003 DATA.CRC");
  EXPECT_TRUE(Shell("cat parts/DATA.0* | cmp - DATA"));
  EXPECT_EQ(Combine("parts\\DATA.CRC"), kSucceeded);
  EXPECT_TRUE(Contents("out\\DATA") == bytes);
}

TEST_F(SplitAndCombine, Limits) {
  EXPECT_EQ(Split(Make("many", std::string(9990, 'x')), 3), kTooManyParts);
  EXPECT_EQ(Split(Make(".empty"), 10), kSucceeded);
  EXPECT_EQ(NamesIn("parts"), ".empty.001 .empty.crc");
  EXPECT_EQ(Contents("parts\\.empty.crc"), "filename=.empty\r\nsize=0\r\ncrc32=00000000\r\n");
}

TEST_F(SplitAndCombine, CancelLeavesOnlyTheDescription) {
  progress.Cancel();
  EXPECT_EQ(Split(Make("a.bin", "0123456789abc"), 10), kStopped);
  EXPECT_EQ(NamesIn("parts"), "a.crc");
}

TEST_F(SplitAndCombine, InputsAreNeverOfferedForOverwriting) {
  host.Answer(kCancel).Answer(kCancel);
  EXPECT_EQ(Split(Make("parts\\a.001", "0123456789abc"), 10), kStopped);
  Make("parts\\a.002", "d");
  Make("parts\\a.crc", "filename=../a.002\r\nsize=14\r\n");
  EXPECT_EQ(CombineFiles({At("parts\\a.001"), At("parts")}, host, progress).code, kStopped);
  for (const auto& asked : host.Questions())
    EXPECT_EQ(asked.text, LoadLangString(text::kCannotCreateChangeName));
  EXPECT_EQ(Contents("parts\\a.001") + Contents("parts\\a.002"), "0123456789abcd");
}

TEST_F(SplitAndCombine, DamagedJoinKeepsTheOldFile) {
  ASSERT_EQ(Split(Make("a.bin", "0123456789abc"), 10), kSucceeded);
  Make("parts\\a.002", "abX");
  Make("out\\a.bin", "old");
  host.Answer(kOk, At("out\\a.bin"));
  EXPECT_EQ(Combine("parts\\a.001"), kWrongCrc);
  EXPECT_EQ(Contents("out\\a.bin"), "old");
  EXPECT_EQ(Contents("out\\a(2).bin"), "0123456789abX");
}

TEST_F(SplitAndCombine, AnOldFileThatIsSavedDuringAQuestionStays) {
  ASSERT_EQ(Split(Make("a.bin", "0123456789abc"), 10), kSucceeded);
  ASSERT_TRUE(Shell("mkdir first && mv parts/a.001 parts/a.crc first"));
  Make("out\\a.bin", "old");
  struct : ScriptedHost {
    std::function<void(int question)> meanwhile;
    int AskText(TextQuestion& question) override {
      meanwhile(static_cast<int>(Questions().size()));
      return ScriptedHost::AskText(question);
    }
  } user;
  // "Overwrite?" twice, then where the second part is.
  user.meanwhile = [&](int question) {
    if (question != 1) Make("out\\a.bin", "saved" + std::to_string(question));
  };
  user.Answer(kOk).Answer(kOk).Answer(kOk, At("parts"));
  EXPECT_EQ(CombineFiles({At("first\\a.001"), At("out")}, user, progress).code, kSucceeded);
  EXPECT_EQ(Contents("out\\a.bin") + Contents("out\\a(2).bin"), "saved20123456789abc");
}

TEST_F(SplitAndCombine, APartThatIsSavedDuringTheQuestionIsAskedAboutAgain) {
  Make("parts\\a.001", "old");
  host.meanwhile = [&] { Make("parts\\a.001", "saved"); };
  host.Answer(kYes).Answer(kNo);
  EXPECT_EQ(Split(Make("a.bin", "0123"), 2), kStopped);
  EXPECT_EQ(Contents("parts\\a.001"), "saved");
}

TEST_F(SplitAndCombine, StaysInItsSet) {
  for (const char* name : {"a1.001", "a1.002", "a2.002"}) Make(name, name);
  EXPECT_EQ(Combine("a1.001"), kJoinedUnchecked);
  EXPECT_EQ(Contents("out\\a1.out"), "a1.001a1.002");
}

TEST_F(SplitAndCombine, FindsPartAndNameOnTheNextDisk) {
  ASSERT_EQ(Split(Make("a.bin", "0123456789abc"), 10), kSucceeded);
  ASSERT_TRUE(Shell("mkdir first && mv parts/a.001 first"));
  host.Answer(kOk, At("parts"));
  EXPECT_EQ(Combine("first\\a.001"), kSucceeded);
  EXPECT_EQ(NamesIn("out"), "a.bin");
}

TEST_F(SplitAndCombine, ErasesNeitherInputNorPartsNorBehindLinks) {
  MakeRemovable("parts", 1024);
  EXPECT_EQ(Split(Make("parts\\sub\\own", "x"), 10, true), kNotErased);
  Make("kept\\file", "x");
  ASSERT_TRUE(Shell("ln -s ../kept parts/link"));
  host.Answer(kYes).Answer(kOk, At("parts\\a.002"));  // erase; the disk is not changed
  EXPECT_EQ(Split(Make("a.bin", RandomBytes(2100)), kAsMuchAsFits, true), kSucceeded);
  EXPECT_EQ(NamesIn("parts"), "a.001 a.002 a.003 a.crc");
  EXPECT_EQ(Contents("kept\\file"), "x");
  EXPECT_TRUE(Shell("cat parts/a.0* | cmp - a.bin"));
}

TEST_F(SplitAndCombine, ErasesOnlyTheDiskThatWasShown) {
  MakeRemovable("parts", 1 << 20);
  Make("parts\\photos\\old");
  host.meanwhile = [&] {
    ASSERT_TRUE(Shell("mv parts first && mkdir -p parts/photos && echo x > parts/photos/precious"));
  };
  host.Answer(kYes).Answer(kCancel);
  EXPECT_EQ(Split(Make("a.bin", "0123"), 10, true), kNotErased);
  EXPECT_EQ(NamesIn("parts\\photos"), "precious");
}

}  // namespace

}  // namespace tools
