#include "foundation/files/make_and_erase.h"

#include <unistd.h>

#include <limits>

#include "foundation/files/drives.h"
#include "foundation/files/look_up.h"
#include "platform/files/changing.h"
#include "platform/files/folders.h"
#include "platform/paths.h"
#include "platform/test_support.h"

namespace {
using FileSystem = PrivateFolders;
}

TEST_F(FileSystem, MissingFoldersAreMadeAndTold) {
  std::vector<std::string> told;
  OnFolderCreated([&](std::string_view path) { told.emplace_back(path); });
  ASSERT_EQ(ForceCreateDir(At("a\\b")), 0);
  EXPECT_EQ(told, (std::vector<std::string>{At("a"), At("a\\b")}));
  Make("a\\b\\file");
  EXPECT_NE(ForceCreateDir(At("a\\b\\file\\x")), 0) << "a file stands in the way";
  EXPECT_EQ(ForceCreateDir(At("a\\c\\d\\")), 0);
  EXPECT_TRUE(IsDirectory(At("a\\c\\d")));
  EXPECT_EQ(told.size(), 4u);
  OnFolderCreated({});
}

TEST_F(FileSystem, OneFileHasManyPaths) {
  Make("d\\file", "precious");
  ASSERT_EQ(symlink("d", HostAt("way").c_str()), 0);
  EXPECT_TRUE(SamePath(At("d\\file"), At("way\\file")));
  EXPECT_TRUE(SamePath(At("none"), At("d\\..\\none")));
  EXPECT_FALSE(SamePath(At("d\\none"), At("way\\None")));
}

TEST_F(FileSystem, ErasingReportsWhatHappened) {
  Make("gone");
  Make("locked");
  EXPECT_EQ(EraseFile(At("gone"), false), 0);
  EXPECT_EQ(EraseFile(At("gone"), false), io::kNotFound);
  EXPECT_NE(EraseFile(At("gone"), true), 0);
  ASSERT_EQ(SetAttributes(At("locked"), attr::kReadOnly), 0);
  EXPECT_EQ(EraseFile(At("locked"), false), 0);
  EXPECT_FALSE(PathExists(At("locked")));
}

TEST_F(FileSystem, UnknownSpaceCountsAsUnlimited) {
  constexpr auto kUnlimited = std::numeric_limits<std::uint64_t>::max();
  EXPECT_EQ(GetDiskFree("q:\\"), kUnlimited);
  EXPECT_EQ(GetDiskFree("c:\\proc\\self"), kUnlimited) << "a volume without a size";
  EXPECT_LT(GetDiskFree(At()), kUnlimited);
}

TEST_F(FileSystem, DrivesRememberTheirFolder) {
  std::string before = CurrentDir();
  MakeFolder("d");
  MakeFolder("_zv12");
  EXPECT_EQ(GetDriveDir('q'), "Q:\\");
  EXPECT_EQ(GetDriveDir('5'), "");
  ASSERT_EQ(ChangeDir(At("d") + "\\"), 0);
  ASSERT_EQ(SetCurrentDir("c:\\"), 0);
  ASSERT_EQ(ChangeDir("c:"), 0);
  EXPECT_EQ(CurrentDir(), At("d"));
  ASSERT_EQ(ChangeDir(At("_zv12")), 0);
  EXPECT_EQ(GetDriveDir('C'), At("d")) << "work folders are not remembered";
  EXPECT_NE(ChangeDir("\\\\\\plugin\\x"), 0);
  std::string missing = At("none");
  EXPECT_EQ(ChangeDirCheckReady(missing), io::kNoPath);
  std::string path = At("_zv12\\.\\");
  EXPECT_EQ(ChangeDirCheckReady(path), 0);
  EXPECT_EQ(path, At("_zv12"));
  EXPECT_EQ(SetCurrentDir(before), 0);
}
