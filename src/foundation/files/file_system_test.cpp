#include "foundation/files/file_system.h"

#include <unistd.h>

#include <limits>

#include "foundation/files/drives.h"
#include "foundation/files/find_rec.h"
#include "platform/files/folders.h"
#include "platform/paths.h"
#include "platform/test_support.h"

namespace {
using FileSystem = PrivateFolders;
}

TEST_F(FileSystem, ForcedFilesGetTheirFolders) {
  std::vector<std::string> told;
  OnFolderCreated([&](std::string_view path) { told.emplace_back(path); });
  File file;
  bool made = false;
  ASSERT_EQ(ForceCreateFile(At("a\\b\\file"), 100'000, file, &made), 0);
  EXPECT_TRUE(made);
  EXPECT_EQ(told, (std::vector<std::string>{At("a"), At("a\\b")}));
  EXPECT_EQ(file.Size(), 0u) << "an interrupted copy must not look complete";
  ASSERT_EQ(file.Write("old", 3), 0);
  ASSERT_EQ(file.Close(), 0);

  ASSERT_EQ(ForceCreateFile(At("a\\b\\file"), 0, file, &made), 0);
  EXPECT_FALSE(made);
  EXPECT_EQ(file.Size(), 0u);
  EXPECT_NE(ForceCreateFile(At("a\\b\\file\\x"), 0, file, &made), 0) << "a file stands in the way";
  EXPECT_FALSE(made);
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
  EXPECT_EQ(EraseFile(At("locked"), false), io::kDenied);
  EXPECT_TRUE(PathExists(At("locked")));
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
  ASSERT_EQ(RemoveDir(At("d")), 0);
  EXPECT_EQ(GetDriveDir('c', true), "C:\\");
  EXPECT_NE(ChangeDir(At("none")), 0);
  EXPECT_NE(ChangeDir("\\\\\\plugin\\x"), 0);
  std::string path = At("_zv12\\.\\");
  EXPECT_EQ(ChangeDirCheckReady(path), 0);
  EXPECT_EQ(path, At("_zv12"));
  EXPECT_EQ(SetCurrentDir(before), 0);
}
