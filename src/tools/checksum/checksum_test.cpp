#include "platform/paths.h"
#include "tools/checksum/create_checksums.h"
#include "tools/checksum/verify_checksums.h"
#include "tools/test_support.h"

namespace tools {

namespace {

class ChecksumFiles : public ToolTest {
 protected:
  void Create(const std::vector<std::string>& names, std::string_view target, SumKind kind,
              bool separate = false) {
    ChecksumRequest request{.folder = At() + "\\",
                            .target = At() + "\\" + std::string(target),
                            .kind = kind,
                            .separate = separate};
    for (const std::string& name : names) request.files.push_back({name});
    Operation operation(host, std::make_shared<Progress>());
    CreateChecksums(request, operation);
  }
  Verified Verify(std::string_view list) { return VerifyChecksums({At(list)}, log, host, progress); }

  ProgressLog log;
};

TEST(ChecksumLines, AreParsed) {
  const std::string md5(32, 'a');
  const struct {
    std::string line, digits, name;
  } cases[] = {{"my file 0000ABCD", "0000abcd", "my file"},
               {"ABCD name", "0000abcd", "name"},
               {md5 + " *a 12345678", md5, "a 12345678"},
               {"\\" + md5 + "  a\\nb\\\\", md5, "a\nb\\"},
               {" ; a 12345678", "", ""},
               {"some words", "", ""}};
  for (const auto& c : cases) {
    const ChecksumLine parsed = ParseChecksumLine(c.line).value_or(ChecksumLine());
    EXPECT_EQ(parsed.digits + "|" + parsed.name, c.digits + "|" + c.name) << c.line;
  }
}

TEST_F(ChecksumFiles, OthersAndWeReadEachOther) {
  std::vector<std::string> names = {"sub\\plain", ";first", " blank", NameFromHost("a:b\xFF"), "large"};
  for (const std::string& name : names) Make(name, name);
  Make("large", RandomBytes(1 << 20));
  ASSERT_TRUE(Shell("truncate -s 35M large"));
  Create(names, "our.sfv", SumKind::Crc);
  EXPECT_EQ(Verify("our.sfv").ok, 5);
  if (Installed("cksfv")) {
    EXPECT_TRUE(Shell("cksfv -q -f our.sfv && cksfv large sub/plain > their.sfv"));
    EXPECT_EQ(Verify("their.sfv").ok, 2);
  }
  Make(names.emplace_back(NameFromHost("two\nlines\\")), "x");
  Create(names, "our.md5", SumKind::Md5);
  EXPECT_TRUE(Shell("md5sum -c --strict our.md5 && md5sum two* a:* ' blank' > their.md5"));
  EXPECT_EQ(Verify("our.md5").ok, 6);
  EXPECT_EQ(Verify("their.md5").ok, 3);
}

TEST_F(ChecksumFiles, VerifyingCountsEachKindOfError) {
  Make("Sub\\Ä");
  Make("changed", "x");
  Make("list.sfv", "\xEF\xBB\xBFsub\\\xC4  00000000\r\nchanged 00000000\ngone 00000000\r");
  const Verified verified = Verify("list.sfv");
  EXPECT_EQ(verified.ok, 1);
  EXPECT_EQ(verified.notFound, 1);
  EXPECT_EQ(verified.wrong, std::vector{At("changed")});
  Make("useless.sfv", "; nothing\n");
  EXPECT_EQ(Verify("useless.sfv").readErrors, 1);
}

TEST_F(ChecksumFiles, ADamagedListDoesNotPass) {
  const std::string text = "; one\r\n# two\r\n\r\na 00000000\r\nx 0000x000\nd41d8cd98f00b2\r\x1A";
  EXPECT_EQ(ParseChecksumFile(text).damaged, (std::vector{5, 6}));
  Make("a");
  Make("list.sfv", text);
  const Verified verified = Verify("list.sfv");
  EXPECT_EQ(verified.ok, 1);
  EXPECT_EQ(verified.Errors(), 2);
}

TEST_F(ChecksumFiles, ANameThatSfvCannotHoldIsSkippedWithItsReason) {
  const std::vector<std::string> names = {NameFromHost("two\nlines"), "a"};
  for (const std::string& name : names) Make(name);
  host.Answer(kFirstAnswer);
  Create(names, "all.sfv", SumKind::Crc);
  EXPECT_NE(host.Questions().back().text.find("line break"), std::string::npos);
  EXPECT_TRUE(Contents("all.sfv").ends_with(")\r\na 00000000\r\n"));
}

TEST_F(ChecksumFiles, TheListLeavesItselfOutAndAbortKeepsTheOldOne) {
  Make("a");
  Make("all.sfv", "old");
  host.Answer(kFirstAnswer).Answer(kAbort).Answer(kFirstAnswer);
  Create({"a", "gone"}, "all.sfv", SumKind::Crc);
  EXPECT_EQ(Contents("all.sfv"), "old");
  Create({"a", "all.sfv"}, "all.sfv", SumKind::Crc);
  EXPECT_TRUE(Contents("all.sfv").ends_with(")\r\na 00000000\r\n"));
}

TEST_F(ChecksumFiles, AListThatIsSavedDuringTheQuestionIsAskedAboutAgain) {
  Make("a");
  Make("all.sfv", "old");
  host.meanwhile = [&] { Make("all.sfv", "saved"); };
  host.Answer(kFirstAnswer).Answer(kFirstAnswer + 3);  // overwrite, cancel
  Create({"a"}, "all.sfv", SumKind::Crc);
  EXPECT_EQ(Contents("all.sfv"), "saved");
}

TEST_F(ChecksumFiles, OverwriteAllDoesNotCoverAnInputAndKeepsTheMode) {
  for (const char* name : {"a.bin", "a.txt", "b.bin", "b.txt"}) Make(name, "mine");
  ASSERT_TRUE(Shell("chmod 600 a.txt"));
  host.Answer(kFirstAnswer + 1).Answer(kFirstAnswer + 3);  // overwrite all, cancel
  Create({"a.bin", "b.bin", "b.txt"}, "*.txt", SumKind::Md5, true);
  EXPECT_TRUE(Shell("md5sum -c a.txt && test $(stat -c %a a.txt) = 600"));
  EXPECT_EQ(Contents("b.txt"), "mine");
}

TEST_F(ChecksumFiles, OverwriteAllDoesNotCoverWhatThisRunWrote) {
  for (const char* name : {"a.txt", "a.bin", "a.md5"}) Make(name);
  host.Answer(kFirstAnswer + 1).Answer(kFirstAnswer + 2);  // overwrite all, skip
  Create({"a.txt", "a.bin"}, "*.md5", SumKind::Md5, true);
  EXPECT_EQ(Contents("a.md5"), "D41D8CD98F00B204E9800998ECF8427E  a.txt\r\n");
}

}  // namespace

}  // namespace tools
