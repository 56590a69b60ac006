#include "panels/model/location.h"

#include <gtest/gtest.h>

#include "panels/model/dir_history.h"

TEST(Location, GivesItsParts) {
  struct {
    Location place;
    PlaceKind kind;
    const char *full, *path, *dir, *written;
  } cases[] = {
      {{.path = "c:\\dir"}, PlaceKind::Folder, "c:\\dir\\", "c:\\dir\\", "c:\\dir\\", "c:\\dir\\"},
      {InArchive("c:\\dir\\arc.zip", "inner"), PlaceKind::Archive, "c:\\dir\\arc.zip\\inner\\",
       "c:\\dir\\arc.zip\\", "c:\\dir\\", "c:\\dir\\arc.zip/inner\\"},
      {InArchive("c:\\arc.zip", ""), PlaceKind::Archive, "c:\\arc.zip\\", "c:\\arc.zip\\", "c:\\",
       "c:\\arc.zip/"},
      {{.path = "0:/pub", .url = "ftp://me@host/pub", .firewall = 2},
       PlaceKind::Connection,
       "0:/pub/",
       "0:/pub/",
       "0:/pub/",
       " 2 ftp://me@host/pub/"},
      {{.path = "\\\\\\reg\\x", .plugin = 7},
       PlaceKind::Plugin,
       "\\\\\\reg\\x\\",
       "\\\\\\reg\\x\\",
       "\\\\\\reg\\x\\",
       "7\\\\\\reg\\x"},
      {{.path = "\\\\server"},
       PlaceKind::Shell,
       "\\\\server\\",
       "\\\\server\\",
       "\\\\server\\",
       "\\\\server\\"},
      {{.path = "\\\\server\\share"},
       PlaceKind::Folder,
       "\\\\server\\share\\",
       "\\\\server\\share\\",
       "\\\\server\\share\\",
       "\\\\server\\share\\"},
      {{}, PlaceKind::None, "", "", "", ""},
  };
  for (auto& c : cases) {
    EXPECT_EQ(c.place.Kind(), c.kind) << c.full;
    EXPECT_EQ(c.place.FullPath(), c.full);
    EXPECT_EQ(c.place.Path(), c.path);
    EXPECT_EQ(c.place.Dir(), c.dir);
    EXPECT_EQ(WriteLocation(c.place), c.written);
    EXPECT_EQ(WriteLocation(ReadLocation(c.written)), c.written);
    EXPECT_EQ(ReadLocation(c.written).Kind(), c.kind) << c.written;
  }
  EXPECT_EQ(ReadLocation("c:\\a\\b.zip/x\\").ArchiveFolder(), "x");
  EXPECT_EQ(ReadLocation("c:\\a\\b.zip/x\\").ArchiveFile(), "c:\\a\\b.zip");
}

class DirHistoryTest : public testing::Test {
 protected:
  void Visit(const std::string& path) { history.Add({.path = path}); }
  std::string Reach(std::optional<Location> place) {
    if (!place) return "";
    history.Add(*place);
    return place->path;
  }
  DirHistory history;
};

TEST_F(DirHistoryTest, GoesBackAndForward) {
  EXPECT_FALSE(history.Back());
  for (const char* path : {"a", "b", "b", "c"}) Visit(path);
  EXPECT_EQ(history.Count(), 3);
  EXPECT_FALSE(history.Forward());
  EXPECT_EQ(Reach(history.Back()), "b");
  EXPECT_EQ(Reach(history.Back()), "a");
  EXPECT_FALSE(history.Back());
  EXPECT_EQ(Reach(history.Forward()), "b");
  EXPECT_EQ(Reach(history.Forward()), "c");
  EXPECT_EQ(Reach(history.Go(0)), "a");
  EXPECT_EQ(history.Count(), 3);
  Visit("d");
  EXPECT_EQ(history.Count(), 2);
  EXPECT_EQ(Reach(history.Go(0, true)), "a");
  EXPECT_EQ(history.Count(), 3);
  EXPECT_EQ(history.Position(), 2);
}

TEST_F(DirHistoryTest, StaysWhenThePlaceIsNotReached) {
  for (const char* path : {"a", "b", "c"}) Visit(path);
  EXPECT_EQ(history.Back()->path, "b");
  history.Forget();
  EXPECT_EQ(history.Position(), 2);
  history.Back();
  Visit("parent of b");  // instead of b, which is gone
  EXPECT_EQ(history.Position(), 1);
  EXPECT_EQ(Reach(history.Back()), "a");
}

TEST_F(DirHistoryTest, KeepsTheLastFifty) {
  for (int i = 0; i < 60; i++) Visit(std::to_string(i));
  EXPECT_EQ(history.Count(), 50);
  EXPECT_EQ(history.Position(), 49);
  EXPECT_EQ(history[0].path, "10");
}

TEST(DirHistory, GoesBackPastAnArchiveThatIsGone) {
  const Location first{.path = "c:\\a"}, outer = InArchive("c:\\a\\b.tgz", "");
  DirHistory history;
  for (const Location& place : {first, outer, InArchive("c:\\work\\b.tar", "dir"), outer}) history.Add(place);
  history.RemoveArchive("c:\\work\\b.tar");
  EXPECT_EQ(history.Count(), 2);
  EXPECT_EQ(history.Back(), first);
}
