#include "platform/drives/volumes.h"

#include <sys/mount.h>
#include <sys/stat.h>
#include <unistd.h>

#include <atomic>

#include "platform/drives/drive_map.h"
#include "platform/drives/mount_table.h"
#include "platform/files/entry.h"
#include "platform/ini_file.h"
#include "platform/paths.h"
#include "platform/test_support.h"

class VolumesTest : public PrivateFolders {
 protected:
  ~VolumesTest() override {
    SetMountTableForTests({});
    ForgetVolumesForTests();
  }
  static void Mounts(const std::string& more) {
    SetMountTableForTests("1 0 8:1 / / rw - ext4 /dev/sda1 rw\n2 1 0:5 / /proc rw - proc proc rw\n" + more);
    RefreshDriveMap();
  }
  static std::string Letters() {
    std::string text;
    for (const Drive& drive : Drives()) {
      text += drive.letter + std::to_string(static_cast<int>(drive.kind)) + (drive.mounted ? "" : "-") + " ";
    }
    return text;
  }
};

// None of these folders exists: an answer at all shows that nobody looked there.
TEST_F(VolumesTest, DrivesKeepTheirLettersFromMountToMount) {
  const std::string stick = "3 1 8:17 / /media/me/My\\040stick rw shared:1 - vfat /dev/sdb1 rw\n";
  const std::string nas = "4 1 0:9 / /mnt/nas rw - cifs //nas/music/best rw\n";
  Mounts(stick);
  EXPECT_EQ(Letters(), "c3 d2 ");
  Mounts(nas + stick);
  EXPECT_EQ(Letters(), "c3 d2 e4 ");
  EXPECT_EQ(Drives()[2].share, "\\\\nas\\music");
  Mounts(nas);
  EXPECT_EQ(Letters(), "c3 e4 ");

  EXPECT_EQ(HostPath("e:\\x"), "/mnt/nas/x");
  EXPECT_EQ(HostPath("\\\\NAS\\Music\\x"), "/mnt/nas/x");
  EXPECT_EQ(HostPath("d:\\x"), "");
  EXPECT_EQ(ProgramPath("/mnt/nas/x"), "e:\\x");
  EXPECT_EQ(ProgramPath("/mnt/nasty"), "c:\\mnt\\nasty");
}

TEST_F(VolumesTest, UsersMapFoldersAndShares) {
  Make("data\\x", "1");
  IniFile map("drives.ini");
  ASSERT_EQ(map.Set("Drives", "D", HostAt("data")), 0);
  ASSERT_EQ(map.Set("Drives", "x", "\\\\server\\share"), 0);
  ASSERT_EQ(map.Set("Drives", "y", "\\\\server\\gone"), 0);
  ASSERT_EQ(map.Set("Shares", "\\\\server\\share", HostAt("data")), 0);
  Mounts("3 1 8:17 / /media/stick rw - vfat /dev/sdb1 rw\n");
  EXPECT_EQ(Letters(), "c3 d3 e2 x4 y4- ");
  EXPECT_TRUE(SameFile("d:\\x", At("data\\x")));
  EXPECT_TRUE(SameFile("\\\\Server\\share\\x", "x:\\x"));
}

TEST_F(VolumesTest, APathTellsItsVolume) {
  Volume volume;
  ASSERT_EQ(VolumeOf(At("not\\there\\yet"), volume), 0);
  struct stat status;
  ASSERT_EQ(stat(HostAt().c_str(), &status), 0);
  EXPECT_EQ(volume.id, status.st_dev);
  EXPECT_GT(volume.total, volume.free);
  const bool hidden =
      ReadMountTable()->Holding(HostAt()).id == 0;  // a plain chroot does not see its own mount
  EXPECT_EQ(volume.system.empty(), hidden);
  EXPECT_FALSE(volume.isVirtual);
  ASSERT_EQ(VolumeOf("c:\\proc\\self", volume), 0);
  EXPECT_TRUE(volume.isVirtual);
  EXPECT_EQ(volume.root, "c:\\proc");
  EXPECT_EQ(VolumeOf("q:\\", volume), io::kNoPath);

  Volume tiny;
  tiny.free = 10;
  SetVolumeForTests(At("small"), tiny);
  ASSERT_EQ(VolumeOf(At("small\\x"), volume), 0);
  EXPECT_EQ(volume.free, 10u);
}

TEST_F(VolumesTest, TheSystemTellsWhenSomethingIsMounted) {
  std::atomic<int> changes = 0;
  OnVolumesChanged([&] { ++changes; });
  usleep(100'000);
  const std::string folder = HostAt("disk");
  MakeFolder("disk");
  const bool mounted = mount("none", folder.c_str(), "tmpfs", 0, "size=16k") == 0;
  for (int i = 0; mounted && i < 100 && changes == 0; ++i) usleep(50'000);
  OnVolumesChanged({});
  if (!mounted) GTEST_SKIP() << "no right to mount";
  EXPECT_GT(changes, 0);
  Volume volume;
  EXPECT_EQ(VolumeOf(At("disk\\x"), volume), 0);
  EXPECT_EQ(volume.root, At("disk"));
  EXPECT_EQ(volume.kind, VolumeKind::Ram);
  umount(folder.c_str());
}
