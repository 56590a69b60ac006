#include "foundation/files/find_rec.h"

#include <unistd.h>

#include "platform/files/files.h"
#include "platform/test_support.h"

namespace {
class Searches : public PrivateFolders {
 protected:
  std::string Names(std::string_view below, std::uint8_t mask) {
    std::string pattern = At() + "\\" + std::string(below);  // At would take a wildcard for a letter
    TFindRec record;
    std::string names;
    IoError error = SearchFirst(pattern, mask, record);
    for (; !error; error = SearchNext(record)) names += record.Name + " ";
    EXPECT_FALSE(record.Open);
    return names + std::to_string(error);
  }
};
}  // namespace

TEST_F(Searches, MaskAndPatternChoose) {
  Make("d\\a.txt", "123");
  Make("d\\b.doc");
  MakeFolder("d\\sub.txt");
  ASSERT_EQ(symlink("sub.txt", HostAt("d\\way").c_str()), 0);
  EXPECT_EQ(Names("d\\*.*", kAllEntries), ". .. a.txt b.doc sub.txt way 18");
  EXPECT_EQ(Names("d\\*.*", kFilesOnly), ".. a.txt b.doc 18") << "'..' always comes first";
  EXPECT_EQ(Names("d\\*.TXT", kAllEntries), "a.txt sub.txt 18");
  EXPECT_EQ(Names("d\\*.zip", kAllEntries), "2");
  EXPECT_EQ(Names("d\\s*.txt", kFilesOnly), "18") << "all matches refused";
  EXPECT_EQ(Names("none\\*.*", kAllEntries), "3");
  EXPECT_EQ(Names("d\\none", kAllEntries), "2");

  TFindRec record;
  ASSERT_EQ(SearchFirst(At("d\\a.txt"), kFilesOnly, record), 0);
  EXPECT_EQ(record.Name, "a.txt");
  EXPECT_EQ(record.Size, 3u);
  EXPECT_EQ(SearchNext(record), 18);
  ASSERT_EQ(SearchFirst(At("d\\way"), kAllEntries, record), 0);
  EXPECT_EQ(record.FullAttr & (kLinkAttr | attr::kFolder), kLinkAttr | attr::kFolder);
}

TEST_F(Searches, ParentEntryBearsTheListedFoldersDate) {
  MakeFolder("d\\e");
  FileTime then = 1'000'000'000'000'000'000;
  ASSERT_EQ(SetTime(At("d\\e"), then), 0);
  TFindRec record;
  ASSERT_EQ(SearchFirst(At("d\\e") + "\\*.*", kFilesOnly, record), 0);
  EXPECT_EQ(record.Name, "..");
  EXPECT_EQ(record.ExactTime, then);
}

TEST_F(Searches, KindsOfPaths) {
  Make("d\\file");
  EXPECT_EQ(GetPathKind("c:\\"), PathKind::Folder);
  EXPECT_EQ(GetPathKind(At("d\\")), PathKind::Folder);
  EXPECT_EQ(GetPathKind(At("d\\file")), PathKind::File);
  EXPECT_EQ(GetPathKind(At("d\\none")), PathKind::Missing);
  EXPECT_EQ(GetPathKind("0:/pub"), PathKind::Missing);
}
