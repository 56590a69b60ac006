#include "panels/tree/tree_cache.h"

#include <sys/stat.h>
#include <unistd.h>

#include <thread>

#include "panels/tree/folder_tree.h"
#include "platform/drives/drive_map.h"
#include "platform/files/contents.h"
#include "platform/files/folders.h"
#include "platform/ini_file.h"
#include "platform/paths.h"
#include "platform/test_support.h"

namespace {

class TreeCache : public PrivateFolders {
 protected:
  TreeCache() { UpdateTreeCaches(); }  // what other tests have left

  std::string Cached(const std::string& root = "c:\\") {
    std::string all;
    const auto folders = LoadTreeCache(root);
    if (!folders) return "<none>";
    for (const std::string& folder : *folders) all += folder + " ";
    return all;
  }
  std::string CacheFile() {
    const std::string folder = KnownDir(Known::Cache);
    DirReader reader;
    EXPECT_EQ(reader.Open(folder), 0);
    for (Entry entry; reader.Next(entry) == 0;)
      if (entry.name.ends_with(".qv")) return folder + "\\" + entry.name;
    return folder + "\\none";
  }
};

TEST_F(TreeCache, KeepsNamesAsTheyAre) {
  SaveTreeCache("c:\\some\\where", {"a [1]", "a [1]\\]b[", "Dir.x"});
  EXPECT_EQ(Cached(), "a [1] a [1]\\]b[ Dir.x ");
  SaveTreeCache("c:\\", {});
  EXPECT_EQ(Cached(), "<none>");
  for (const char* floppy : {"a:\\", "B:\\x", "0:/pub", "\\\\server"}) {
    SaveTreeCache(floppy, {"x"});
    EXPECT_EQ(Cached(floppy), "<none>");
    DeleteTreeCache(floppy);
  }
}

TEST_F(TreeCache, ReadsFilesOfAnyOriginSafely) {
  SaveTreeCache("c:\\", {"x"});
  ASSERT_EQ(ReplaceContents(CacheFile(), "noise\r\n[z]\r\n[a\\b\\c]\n[..\\up]\r\n[\\q]\r\n[a\\b]\r\n[]\r\n[" +
                                             std::string(100000, '\\') + "]\r\n[cut"),
            0);
  EXPECT_EQ(Cached(), "a a\\b a\\b\\c cut z ");
}

TEST_F(TreeCache, WritesThroughNoLinkOnADrive) {
  Make("stick\\x");
  Make("diary", "precious");
  ASSERT_EQ(IniFile("drives.ini").Set("Drives", "d", HostAt("stick")), 0);
  RefreshDriveMap();
  ASSERT_EQ(symlink(HostAt("diary").c_str(), HostAt("stick\\treeinfo.qv").c_str()), 0);
  SaveTreeCache("d:\\", {"x"});
  EXPECT_EQ(Contents("diary"), "precious");
  EXPECT_EQ(Cached("d:\\"), "x ");
}

TEST_F(TreeCache, OnADriveNobodyElseCanReadIt) {
  Make("stick\\treeinfo.qv", "[x]\r\n");
  ASSERT_EQ(IniFile("drives.ini").Set("Drives", "d", HostAt("stick")), 0);
  RefreshDriveMap();
  const auto mode = [&] {
    struct stat file;
    return lstat(HostAt("stick\\treeinfo.qv").c_str(), &file) ? 0 : file.st_mode & 0777;
  };
  SaveTreeCache("d:\\", {"mine"});
  EXPECT_EQ(mode(), 0600u);
  if (geteuid() != 0) return;
  // Another user's is neither read nor replaced.
  ASSERT_EQ(chown(HostAt("stick\\treeinfo.qv").c_str(), 1, 1), 0);
  EXPECT_EQ(Cached("d:\\"), "<none>");
  SaveTreeCache("d:\\", {"other"});
  EXPECT_EQ(Cached("d:\\"), "other ");
  EXPECT_EQ(Contents("stick\\treeinfo.qv"), "[mine]\r\n");
}

TEST_F(TreeCache, AHugeFileOnADriveIsNone) {
  Make("stick\\treeinfo.qv", "[x]\r\n");
  ASSERT_EQ(IniFile("drives.ini").Set("Drives", "d", HostAt("stick")), 0);
  RefreshDriveMap();
  EXPECT_EQ(Cached("d:\\"), "x ");
  ASSERT_EQ(truncate(HostAt("stick\\treeinfo.qv").c_str(), std::int64_t{1} << 40), 0);
  EXPECT_EQ(Cached("d:\\"), "<none>");
}

TEST_F(TreeCache, FollowsWhatAnOperationDid) {
  SaveTreeCache("c:\\", {"x", "x\\sub", "xy", "z"});
  NoteCreatedDir("c:\\new\\deep\\");
  NoteDeletedDir("c:\\z");
  NoteCreatedDir("c:\\z");  // made again
  NoteCreatedDir("0:/no/drive");
  NoteCreatedDir("\\\\server\\share\\x");  // has no cache, and gets none
  EXPECT_EQ(Cached(), "x x\\sub xy z ");
  const unsigned version = TreeCacheVersion();
  UpdateTreeCaches();
  EXPECT_EQ(Cached(), "new new\\deep x x\\sub xy z ");
  EXPECT_NE(TreeCacheVersion(), version);
  NoteRenamedDir("c:\\x", "c:\\y");
  UpdateTreeCaches();
  EXPECT_EQ(Cached(), "new new\\deep xy y y\\sub z ");
  NoteDeletedDir("c:\\new");
  UpdateTreeCaches();
  EXPECT_EQ(Cached(), "xy y y\\sub z ");
}

TEST_F(TreeCache, LosesNoChangeOfThreadsThatEndTogether) {
  SaveTreeCache("c:\\", {"x"});
  std::vector<std::thread> threads;
  for (char name : {'a', 'b', 'c', 'd'}) {
    threads.emplace_back([name] {
      for (int i = 0; i < 5; ++i) {
        NoteCreatedDir(std::string("c:\\") + name + std::to_string(i));
        UpdateTreeCaches();
      }
    });
  }
  for (std::thread& thread : threads) thread.join();
  EXPECT_EQ(LoadTreeCache("c:")->size(), 21u);
}

}  // namespace
