
#include <gtest/gtest.h>

#include "foundation/text/path_text.h"
#include "foundation/text/short_text.h"

TEST(PathText, Kinds) {
  struct {
    const char* path;
    bool absolute, connection, unc, server, plugin, root;
    const char* toRoot;
  } cases[] = {
      {"c:\\", true, false, false, false, false, true, "c:\\"},
      {"c:\\x", true, false, false, false, false, false, "c:\\"},
      {"0:/pub", false, true, false, false, false, false, "0:/"},
      {"\\\\srv", true, false, true, true, false, false, "\\\\srv"},
      {"\\\\srv\\", true, false, true, true, false, false, "\\\\srv\\"},
      {"\\\\srv\\share", true, false, true, false, false, true, "\\\\srv\\share"},
      {"\\\\srv\\share\\", true, false, true, false, false, true, "\\\\srv\\share\\"},
      {"\\\\srv\\share\\a", true, false, true, false, false, false, "\\\\srv\\share\\"},
      {"\\\\\\plugin\\a\\b", true, false, false, false, true, false, "\\\\\\plugin\\"},
      {"\\\\\\\\x", true, false, false, false, false, false, "\\\\\\\\x"},
      {"", false, false, false, false, false, false, ""},
  };
  for (auto& c : cases) {
    EXPECT_EQ(IsAbsolutePath(c.path), c.absolute) << c.path;
    EXPECT_EQ(IsFtpConnectionPath(c.path), c.connection) << c.path;
    EXPECT_EQ(IsUncPath(c.path), c.unc) << c.path;
    EXPECT_EQ(IsUncServer(c.path), c.server) << c.path;
    EXPECT_EQ(IsPluginFsPath(c.path), c.plugin) << c.path;
    EXPECT_EQ(IsRootPath(c.path), c.root) << c.path;
    EXPECT_EQ(CutToRoot(c.path), c.toRoot) << c.path;
  }
}

TEST(PathText, Ends) {
  EXPECT_EQ(AddBackslash(""), "");
  EXPECT_EQ(AddBackslash("c:"), "c:\\");
  EXPECT_EQ(AddBackslash("c:\\"), "c:\\");
  EXPECT_EQ(AddPathDelim("0:/pub"), "0:/pub/");
  EXPECT_EQ(AddPathDelim("c:\\x"), "c:\\x\\");
  EXPECT_EQ(AddPathDelim("\\\\\\plugin\\a/b"), "\\\\\\plugin\\a/b\\");
  EXPECT_EQ(DelBackslash("c:\\"), "c:");
  EXPECT_TRUE(HasExt("dir\\File.TXT", ".txt"));
  EXPECT_FALSE(HasExt("dir.x\\file", "x"));
  EXPECT_EQ(TrimRightSpaces(" "), " ");
  EXPECT_EQ(TrimRightSpaces("a  "), "a");
}

TEST(PathText, ShortensInTheMiddle) {
  const std::string long20(20, 'x'), path = "c:\\dir\\" + long20 + "\\" + long20 + "\\" + long20;
  EXPECT_EQ(ShortPath("c:\\dir\\file.txt"), "c:\\dir\\file.txt");
  EXPECT_EQ(ShortPath(path + "\\sub\\file.txt"), "c:\\dir\\...\\sub\\file.txt");
  EXPECT_EQ(ShortPath("c:\\" + long20 + long20 + "\\" + long20 + "\\file.txt"),
            "c:\\...\\" + long20 + "\\file.txt");
  EXPECT_EQ(ShortPath(long20 + long20 + long20 + "äöü.jpeg"),
            long20 + long20 + ".." + long20.substr(8) + "äöü.jpeg");
  std::string umlauts;
  for (int i = 0; i < 60; ++i) umlauts += "ä";
  EXPECT_EQ(ShortPath(umlauts), umlauts);
}

TEST(PathText, NamesWithoutBadCharacters) {
  EXPECT_EQ(ReplaceBadNameChars("a\"b\"?"), "a'b'_");
}
