#include "panels/model/file_comments.h"

#include <unistd.h>

#include <thread>

#include "foundation/settings.h"
#include "platform/files/changing.h"
#include "platform/paths.h"
#include "platform/test_support.h"

namespace {

using Kind = FileComments::Kind;
constexpr int kBbs = 1, kIon = 2, kBoth = 4, kTravels = 8, kDos = 16;

class CommentFiles : public PrivateFolders {
 protected:
  CommentFiles() { Use(kIon | kBoth | kTravels); }
  ~CommentFiles() override { SetSettingsForTests({}); }
  void Use(int copyComments) {
    Settings settings;
    settings.copyComments = copyComments;
    SetSettingsForTests(settings);
  }
  void Set(const std::string& name, const std::string& text) {
    FileComments comments(At());
    comments.Set(name, text);
    EXPECT_EQ(comments.Save(), 0);
  }
  std::string Get(const std::string& name) { return FileComments(At()).Get(name); }
};

TEST_F(CommentFiles, AHugeFileIsNotUnderstoodAndStaysAsItIs) {
  Make("descript.ion", "a text\r\n");
  constexpr std::int64_t kSize = std::int64_t{1} << 40;
  ASSERT_EQ(truncate(HostAt("descript.ion").c_str(), kSize), 0);
  FileComments comments(At());
  EXPECT_FALSE(comments.Understood());
  comments.Set("a", "other");
  EXPECT_NE(comments.Save(), 0);
  Entry entry;
  EXPECT_EQ(Stat(At("descript.ion"), entry), 0);
  EXPECT_EQ(entry.size, kSize);
}

// Whoever has planted it could otherwise put a line of his choice into any file of the user.
TEST_F(CommentFiles, LeavesTheFileAloneToWhichALinkLeads) {
  Make("aliases", "alias l=ls\n");
  ASSERT_EQ(symlink("aliases", HostAt("descript.ion").c_str()), 0);
  FileComments comments(At());
  comments.Set("touch${IFS}pwn;echo", "a comment");
  EXPECT_NE(comments.Save(), 0);
  EXPECT_EQ(Contents("aliases"), "alias l=ls\n");
}

TEST_F(CommentFiles, FindsOnlyEntriesOfThatFile) {
  Make("descript.ion",
       "a.txt about b.txt\r\n\"my file.txt\" two words\nC.TXT\ttab\r\nbare\r\n\"quoted\" one\r\n"
       "same upper\r\nSAME other\r\ntail seen\4\xC2"
       "data\r\nlast end");
  Make("SAME");
  struct {
    const char *name, *comment;
  } cases[] = {
      {"a.txt", "about b.txt"},
      {"b.txt", ""},
      {"my file.txt", "two words"},
      {"my", ""},
      {"c.txt", "tab"},
      {"bare", ""},
      {"quoted", "one"},
      {"same", "upper"},
      {"SAME", "other"},
      {"Same", "upper"},
      {"last", "end"},
      {"about", ""},
      {"as", ""},
      {"tail",
       "seen\4\xC3\x82"
       "data"},
  };
  for (const auto& c : cases) EXPECT_EQ(Get(c.name), c.comment) << c.name;
  EXPECT_EQ(FileComments(At()).Shown("tail"), "seen");
}

TEST_F(CommentFiles, LeavesTheCommentOfAnotherFileThatDiffersInCase) {
  Make("descript.ion", "Read.me mine\r\n");
  Make("Read.me");
  Set("read.me", "");
  EXPECT_EQ(Get("Read.me"), "mine");
  EXPECT_EQ(Get("read.me"), "");
}

TEST_F(CommentFiles, ChangesOneEntryAndKeepsTheBytesOfTheOthers) {
  Make("descript.ion", "a \xE4\nb two\r\n\"c d\" three");
  Set("b", "zwei\n  | Zeilen");
  EXPECT_EQ(Contents("descript.ion"), "a \xE4\nb zwei Zeilen\r\n\"c d\" three");
  Set("new one", "\xC3\xB6");
  EXPECT_EQ(Contents("descript.ion"), "a \xE4\nb zwei Zeilen\r\n\"c d\" three\r\n\"new one\" \xF6\r\n");
  Set("a", "\xCE\xB1");  // Greek
  EXPECT_EQ(Contents("descript.ion"), "a \xCE\xB1\r\nb zwei Zeilen\r\n\"c d\" three\r\n\"new one\" \xF6\r\n");
  for (const char* name : {"a", "b", "c d"}) Set(name, "");
  EXPECT_EQ(Contents("descript.ion"), "\"new one\" \xF6\r\n");
  Set("nobody", "");
  Set("new one", "");
  EXPECT_EQ(Contents("descript.ion"), "<missing>");
}

TEST_F(CommentFiles, EachLineHasItsOwnEncoding) {
  const std::string old =
      "old \xE4\r\nmarked \xC3\xA4 \4\xC2\r\n\xC3\xA4 B\xC3\xBC"
      "cher\r\n";
  Make("descript.ion", old);
  Set("new", "\xC5\x81");
  EXPECT_EQ(Contents("descript.ion"), old + "new \xC5\x81\r\n");
  EXPECT_EQ(Get("old"), "\xC3\xA4");
  EXPECT_EQ(Get("\xC3\xA4"),
            "B\xC3\xBC"
            "cher");
  EXPECT_EQ(FileComments(At()).Shown("marked"), "\xC3\xA4 ");

  FileComments copy(MakeFolder("copy"));
  for (const char* name : {"old", "marked", "\xC3\xA4"}) copy.Copy(FileComments(At()), name, name);
  ASSERT_EQ(copy.Save(), 0);
  EXPECT_TRUE(Contents("copy\\descript.ion").find("\4\xC2\r\n") != std::string::npos);
  EXPECT_EQ(FileComments(At("copy")).Get("\xC3\xA4"),
            "B\xC3\xBC"
            "cher");
}

TEST_F(CommentFiles, WritesLegacyTextThatLooksLikeUtf8AsUtf8) {
  Set("a", "\xC3\x83\xC2\xA4");  // would be C3 A4 in the old code page
  EXPECT_EQ(Get("a"), "\xC3\x83\xC2\xA4");
}

TEST_F(CommentFiles, CutsOnlyWhatIsSeen) {
  Set("a", std::string(600, 'x') + "\4" + std::string(600, 'y'));
  EXPECT_EQ(Get("a"), std::string(510, 'x') + "\4" + std::string(600, 'y'));
}

TEST_F(CommentFiles, WrapsTheLinesOfFilesBbs) {
  Use(kBbs | kBoth);
  const std::string words =
      "A comment of more than sixty-five characters is written over several lines, each with an indent.";
  Make("my file.txt");
  Set("my file.txt", words);
  Set("long-name-of-a-file.txt", "x");
  Set("\xC3\xA4", "first\nsecond");
  const std::string indent = "\r\n" + std::string(31, ' ') + "| ";
  EXPECT_EQ(Contents("files.bbs"),
            "\"MY FILE.TXT\" A comment of more than sixty-five characters is written over" + indent +
                "several lines, each with an indent.\r\n" +
                "LONG-NAME-OF-A-FILE.TXT x\r\n\x8E            first" + indent + "second\r\n");
  EXPECT_EQ(
      Get("my file.txt"),
      "A comment of more than sixty-five characters is written over\nseveral lines, each with an indent.");
  EXPECT_EQ(FileComments(At()).Shown("my file.txt"), words);
  EXPECT_EQ(Get("\xC3\xA4"), "first\nsecond");
  EXPECT_EQ(Get("my"), "");
  Set("my file.txt", "");
  EXPECT_TRUE(Contents("files.bbs").starts_with("LONG-NAME"));
}

TEST_F(CommentFiles, CopiesBetweenBothKinds) {
  Make("old\\FILES.BBS", "ONE          first\r\n      | second\r\nTWO          2\r\nTHREE        3\r\n");
  FileComments from(At("old")), to(At());
  EXPECT_EQ(from.FileKind(), Kind::FilesBbs);
  for (const char* name : {"two", "three", "none", "one"}) to.Copy(from, name, name);
  ASSERT_EQ(to.Save(), 0);
  EXPECT_EQ(Contents("descript.ion"), "one first second\r\ntwo 2\r\nthree 3\r\n");

  Make("bbs\\files.bbs", "X            x\r\n");
  FileComments same(At("bbs"));
  same.Copy(from, "one", "one");
  ASSERT_EQ(same.Save(), 0);
  EXPECT_EQ(Contents("bbs\\files.bbs"), "X            x\r\nONE          first\r\n      | second\r\n");

  Use(kIon | kTravels);  // the other kind does not travel
  FileComments alone(MakeFolder("alone"));
  alone.Copy(from, "two", "two");
  ASSERT_EQ(alone.Save(), 0);
  EXPECT_EQ(Contents("alone\\descript.ion"), "<missing>");
}

TEST_F(CommentFiles, RenamesAlsoInCaseOnly) {
  Make("descript.ion", "a one\r\nb two\r\n");
  FileComments comments(At());
  comments.Copy(comments, "a", "A");
  comments.Set("a", "");
  comments.Copy(comments, "b", "c d");
  comments.Set("b", "");
  EXPECT_EQ(comments.Get("c d"), "two");
  ASSERT_EQ(comments.Save(), 0);
  EXPECT_EQ(Contents("descript.ion"), "A one\r\n\"c d\" two\r\n");
}

TEST_F(CommentFiles, KeepsWhatOthersWriteAtTheSameTime) {
  auto write = [&](char first) {
    for (int i = 0; i < 20; ++i) Set(first + std::to_string(i), "text");
  };
  std::thread other(write, 'a');
  write('b');
  other.join();
  const FileComments comments(At());
  for (int i = 0; i < 20; ++i)
    for (char first : {'a', 'b'}) EXPECT_EQ(comments.Get(first + std::to_string(i)), "text");
}

TEST_F(CommentFiles, ReportsAFileThatCannotBeWritten) {
  Make("descript.ion", "a one\r\n");
  ASSERT_EQ(SetAttributes(At("descript.ion"), attr::kReadOnly), 0);
  FileComments comments(At());
  comments.Set("a", "two");
  EXPECT_EQ(comments.Save(), io::kDenied);
  comments.Set("a", "");
  EXPECT_EQ(comments.Save(), io::kDenied);
  EXPECT_EQ(Contents("descript.ion"), "a one\r\n");
}

TEST_F(CommentFiles, KnowsStrangeNames) {
  for (const std::string& host : {std::string("a\"b c"), std::string("bad\xFF"), std::string("what?")}) {
    const std::string name = NameFromHost(host);
    Set(name, "x");
    EXPECT_EQ(Get(name), "x") << host;
  }
  EXPECT_NE(Contents("descript.ion").find("what? x\r\n"), std::string::npos);
  const std::string before = Contents("descript.ion");
  Set(NameFromHost("two\nlines"), "x");
  EXPECT_EQ(Contents("descript.ion"), before);
}

TEST_F(CommentFiles, TellsTheDescriptionFile) {
  EXPECT_TRUE(IsCommentFile("c:\\x\\DESCRIPT.ION"));
  EXPECT_FALSE(IsCommentFile("c:\\x\\files.bbs"));
  Use(kIon | kBoth);
  EXPECT_FALSE(IsCommentFile("descript.ion"));
  Use(kBbs | kTravels | kDos);
  EXPECT_TRUE(IsCommentFile("files.bbs"));
}

}  // namespace
