#include "foundation/files/look_up.h"

#include <unistd.h>

#include "platform/test_support.h"

namespace {
class Searches : public PrivateFolders {
 protected:
  std::string Names(std::string_view below) {
    std::string pattern = At() + "\\" + std::string(below);  // At would take a wildcard for a letter
    std::string names;
    for (const std::string& name : FindNames(pattern)) names += name + " ";
    return names;
  }
};
}  // namespace

TEST_F(Searches, ThePatternChooses) {
  Make("d\\a.txt", "123");
  Make("d\\b.doc");
  MakeFolder("d\\sub.txt");
  ASSERT_EQ(symlink("sub.txt", HostAt("d\\way").c_str()), 0);
  EXPECT_EQ(Names("d\\*.*"), "a.txt b.doc sub.txt way ");
  EXPECT_EQ(Names("d\\*.TXT"), "a.txt sub.txt ");
  EXPECT_EQ(Names("d\\*.zip"), "");
  EXPECT_EQ(Names("none\\*.*"), "");
  EXPECT_EQ(Names("d\\none"), "");
  EXPECT_EQ(Names("d\\a.txt"), "a.txt ");
  EXPECT_EQ(Names("d\\way"), "way ");
}

TEST_F(Searches, KindsOfPaths) {
  Make("d\\file");
  EXPECT_EQ(GetPathKind("c:\\"), PathKind::Folder);
  EXPECT_EQ(GetPathKind(At("d\\")), PathKind::Folder);
  EXPECT_EQ(GetPathKind(At("d\\file")), PathKind::File);
  EXPECT_EQ(GetPathKind(At("d\\none")), PathKind::Missing);
  EXPECT_EQ(GetPathKind("0:/pub"), PathKind::Missing);
}
