#include "mainwin/stale_work_folder.h"

#include <unistd.h>

#include <cstdlib>

#include "foundation/files/edited_copies.h"
#include "foundation/files/look_up.h"
#include "foundation/settings.h"
#include "platform/files/contents.h"
#include "platform/files/folders.h"
#include "platform/paths.h"
#include "platform/process/environment.h"
#include "platform/test_support.h"

namespace {

struct Leftovers : PrivateFolders {};

TEST_F(Leftovers, OnlyOwnWorkFoldersAreRemoved) {
  const std::string work = KnownDir(Known::Temporary) + "\\";
  const std::string victim = Make("victim\\file", "precious");
  const struct {
    std::string folder;
    bool removed, forgotten;
  } cases[] = {
      {work + "_zv1", true, true},    {work + "$qv3a", true, true}, {work + "_zv", false, false},
      {work + "other", false, false}, {At("_zv7"), false, true},    {work + "other\\_zv2", false, true},
      {work + "$QV3", false, false},
  };
  for (const auto& each : cases) {
    ASSERT_EQ(std::system(("umask 077; mkdir -p '" + HostPath(each.folder) + "/sub' && ln -sf '" +
                           HostAt("victim") + "' '" + HostPath(each.folder) + "/link'")
                              .c_str()),
              0);
    ASSERT_EQ(MainSettings().Set("Configuration", "WipeDir", each.folder), 0);
    WipeLeftoverDir().join();
    EXPECT_EQ(access(HostPath(each.folder).c_str(), F_OK) != 0, each.removed) << each.folder;
    EXPECT_EQ(MainSettings().Get("Configuration", "WipeDir").empty(), each.forgotten) << each.folder;
    EXPECT_EQ(Contents("victim\\file"), "precious");
  }
}

TEST_F(Leftovers, OfKilledRunsGoButForEditedCopies) {
  const std::string viewed = NewCopyFolder(), edited = NewCopyFolder();
  for (const std::string& folder : {viewed, edited})
    ASSERT_EQ(ReplaceContents(folder + "\\secret.txt", "taken out"), 0);
  const std::string ofOlderVersion = KnownDir(Known::Temporary) + "\\_zv99999";
  ASSERT_EQ(rename(HostPath(viewed).c_str(), HostPath(ofOlderVersion).c_str()), 0);
  WipeLeftoverDir().join();
  EXPECT_TRUE(PathExists(ofOlderVersion));
  ASSERT_EQ(rename(HostPath(ofOlderVersion).c_str(), HostPath(viewed).c_str()), 0);
  WatchEditedCopy({.path = edited + "\\secret.txt"});
  ASSERT_EQ(MainSettings().Set("Configuration", "WipeDir", edited), 0);  // it was another run's once
  WipeLeftoverDir().join();
  EXPECT_FALSE(PathExists(viewed));
  EXPECT_TRUE(PathExists(edited + "\\secret.txt"));

  const std::string link = HostAt("link"), cache = HostPath(KnownDir(Known::Temporary));
  ASSERT_EQ(symlink(cache.c_str(), link.c_str()), 0);
  const std::string madeByEditor = KnownDir(Known::Temporary) + "\\_zv7";
  ASSERT_EQ(MakeDir(madeByEditor, 0755), 0);
  SetEnv("temp", At("link"));
  ASSERT_EQ(KnownDir(Known::Temporary), At("link"));
  WipeLeftoverDir().join();
  EXPECT_TRUE(PathExists(edited + "\\secret.txt"));
  EXPECT_TRUE(PathExists(madeByEditor));
  EndEditedCopies();
}

TEST_F(Leftovers, WhatAnEditorSavesAfterSeveralStartsIsKept) {
  const std::string folder = NewCopyFolder(), path = folder + "\\letter.txt";
  ASSERT_EQ(ReplaceContents(path, "taken out"), 0);
  WatchEditedCopy({.path = path});
  EndEditedCopies();
  EXPECT_FALSE(PathExists(path));
  for (int start = 0; start < 3; ++start) WipeLeftoverDir().join();
  EXPECT_NE(NewCopyFolder(), folder) << "the text would go with another copy";
  (void)MakeDir(folder, 0700);  // as editors do with umask 077
  ASSERT_EQ(ReplaceContents(path, "the only copy"), 0);
  WipeLeftoverDir().join();
  EXPECT_TRUE(PathExists(path));
  EXPECT_TRUE(MayHoldEditedCopy(folder));
}

}  // namespace
