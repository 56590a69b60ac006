#include "panels/load.h"

#include <fcntl.h>
#include <gtest/gtest.h>
#include <sys/mount.h>
#include <sys/stat.h>
#include <unistd.h>

#include "foundation/settings.h"
#include "panels/place_provider.h"
#include "panels/test_support.h"

namespace {

class LoadPanel : public PanelFolders {
 protected:
  bool Load(const std::string& path, LoadOptions options = {}) {
    return LoadPanelPath(kLeft, {.path = path}, options);
  }
  std::string Names() {
    std::string names;
    for (const FileItemPtr& item : panel.List()) names += item->Name + " ";
    return names;
  }
  std::string Selected() {
    std::string names;
    for (const std::string& name : panel.SelectedNames()) names += name + " ";
    return names;
  }

  PanelState& panel = Panel(kLeft);
};

}  // namespace

TEST_F(LoadPanel, KeepsItsEntriesWhenTheFolderChanges) {
  for (int i = 10; i < 60; i++) Make("f\\" + std::to_string(i), "x");
  panel.rows.SetWindow(100, 16 * 10, 0);
  ASSERT_TRUE(Load(At("f")));
  panel.SelectNames({"30", "31", "40"});
  panel.rows.SetTop(panel.List().FindItemExact("30"));
  panel.rows.SetCursor(panel.List().FindItemExact("35"));
  std::uint32_t number = panel.listNumber;
  const tfileitem* item = panel.CursorItem();

  RereadPanel(kLeft);
  EXPECT_EQ(panel.listNumber, number);  // nothing has changed
  EXPECT_EQ(panel.CursorItem(), item);

  Make("f\\00", "new");
  Make("f\\31", "longer");
  unlink(HostAt("f\\40").c_str());
  RereadPanel(kLeft);
  EXPECT_NE(panel.listNumber, number);
  EXPECT_EQ(Selected(), "30 31 ");
  EXPECT_EQ(panel.Selected().size, 7);
  EXPECT_EQ(panel.CursorItem()->Name, "35");
  EXPECT_EQ(panel.List()[panel.rows.Top()].Name, "30");

  number = panel.listNumber;
  panel.sortDescending = true;
  panel.Resort();
  RereadPanel(kLeft);
  EXPECT_EQ(panel.listNumber, number);  // sorted anew is not changed
  panel.sortDescending = false;
}

TEST_F(LoadPanel, ShowsCommentsAsTheyAreNow) {
  Make("f\\a", "x");
  Make("f\\sub\\b", "x");
  Make("f\\descript.ion", "a one\r\n");
  Make("f\\sub\\descript.ion", "b two\r\n");
  ASSERT_TRUE(Load(At("f")));
  const tfileitem& item = panel.List()[panel.List().FindItemExact("a")];
  EXPECT_FALSE(item.Comment);
  panel.commentsView = true;
  for (const char* comment : {"one", "1"}) {
    Make("f\\descript.ion", std::string("a ") + comment + "\r\n");
    RereadPanel(kLeft);
    EXPECT_EQ(*panel.List()[panel.List().FindItemExact("a")].Comment, comment);
  }
  ASSERT_TRUE(Load(At("f"), {.branchView = true}));
  EXPECT_EQ(*panel.List()[panel.List().FindItemExact("sub\\b")].Comment, "two");
  panel.commentsView = false;
}

TEST_F(LoadPanel, DoesNotTakeACopyForTheSameFolder) {
  Make("a\\x", "1");
  Make("b\\x", "1");
  Load(At("a"));
  panel.SetAll(true);
  Load(At("b"), {.keepPosition = true});
  EXPECT_EQ(panel.SelectedCount(), 0);
  EXPECT_EQ(panel.GetPanelDir(), At("b") + "\\");
}

TEST_F(LoadPanel, GoesToWhatCanBeRead) {
  Make("a\\b\\file");
  EXPECT_FALSE(Load(At("a\\none"), {.quiet = true}));
  EXPECT_EQ(panel.location.path, "");
  EXPECT_TRUE(Load(At("a\\b\\none\\deeper")));
  EXPECT_EQ(panel.location.path, At("a\\b"));
  EXPECT_TRUE(Load(At("a\\b\\file")));
  EXPECT_EQ(panel.location.path, At("a\\b"));
  EXPECT_TRUE(Load(".."));
  EXPECT_EQ(panel.location.path, At("a"));
  EXPECT_TRUE(Load(HostAt("a\\b")));
  EXPECT_EQ(panel.location.path, At("a\\b"));
  EXPECT_TRUE(host->Questions().empty());
}

TEST_F(LoadPanel, ShowsWhatStandsBesideADeadMount) {
  Make("f\\a");
  MakeFolder("f\\dead");
  const int server = open("/dev/fuse", O_RDWR | O_CLOEXEC);  // nobody answers there
  const std::string folder = HostAt("f\\dead");
  const std::string options = "fd=" + std::to_string(server) + ",rootmode=40000,user_id=0,group_id=0";
  if (server < 0 || mount("dead", folder.c_str(), "fuse", 0, options.c_str()) != 0)
    GTEST_SKIP() << "may not mount";
  alarm(20);  // else the test would hang with the mount
  Load(At("f"));
  EXPECT_EQ(Names(), ".. dead a ");
  alarm(0);
  close(server);
  EXPECT_EQ(umount2(folder.c_str(), MNT_DETACH), 0);
}

TEST_F(LoadPanel, AsksForAnotherDrive) {
  for (const int answer :
       {int{kCancel}, int{kFirstAnswer}}) {  // with nowhere to go back to, Cancel takes the root
    panel.SetPath({});
    host->Answer(answer);
    EXPECT_TRUE(Load("q:\\x"));
    EXPECT_EQ(panel.location.path, "c:\\");
    EXPECT_GT(panel.List().Count(), 0);
  }

  panel.SetPath({.path = "0:/pub"});
  host->Answer(kCancel);
  Load("q:\\x");
  EXPECT_EQ(panel.location.path, "0:/pub") << "a server stays in its panel";

  panel.SetPath({});
  Settings onlyQ = *CurrentSettings();
  onlyQ.allowed = "q";
  SetSettingsForTests(onlyQ);
  EXPECT_TRUE(Load("q:\\x"));
  EXPECT_EQ(panel.List().Count(), 0);
  EXPECT_EQ(panel.location.path, "");
  EXPECT_FALSE(panel.infoText.empty());
}

TEST_F(LoadPanel, ListAndPathAgreeWhenAnotherDriveIsCancelled) {
  Make("f\\never-shown");
  Load("C:\\");
  EXPECT_EQ(panel.location.path, "c:\\") << "one spelling for one place";
  const std::string inRoot = Names();
  LoadPanelPath(kRight, {.path = At("f")});  // the drive's current folder from now on
  host->Answer(kCancel);
  Load("q:\\");
  EXPECT_EQ(panel.GetPanelPath(), "c:\\");
  EXPECT_EQ(Names(), inRoot);
}

TEST_F(LoadPanel, ShowsWhatMaskAndViewSay) {
  Make("f\\a.txt");
  Make("f\\b.doc");
  Make("f\\.hidden.txt");
  Make("f\\sub\\c.txt");
  Make("f\\sub\\deep\\d.txt");
  symlink("sub", HostAt("f\\link").c_str());
  symlink("nowhere", HostAt("f\\dangling").c_str());
  chmod(HostAt("f\\b.doc").c_str(), 0755);
  panel.mask = "*.txt";
  Load(At("f"));
  EXPECT_EQ(Names(), ".. link sub a.txt ");
  EXPECT_TRUE(panel.List()[1].Flags & flag::kLink);
  Load(At("f"), {.branchView = true});
  EXPECT_EQ(Names(), ".. a.txt sub\\c.txt sub\\deep\\d.txt ");
  RereadPanel(kLeft);
  EXPECT_TRUE(panel.branchView);
  panel.mask = "*.EXE";
  panel.filter = PanelFilter::Programs;
  Load(At("f"));
  EXPECT_EQ(Names(), ".. link sub b.doc ");
  panel.filter = PanelFilter::All;
}

TEST_F(LoadPanel, LoadsAgainAfterAJobThatThrew) {
  MakeFolder("f");
  EXPECT_THROW(RunForPanel([](Progress&, OperationHost&) { throw 1; }), int);
  ASSERT_TRUE(Load(At("f")));
  EXPECT_EQ(panel.GetPanelDir(), At("f") + "\\");
}

TEST_F(LoadPanel, LeavesOtherPlacesToTheirLoaders) {
  Make("a.zip", "PK");
  std::string log;
  struct Archives : PlaceProvider {
    explicit Archives(std::string& log) : log(log) {}
    PlaceKind Kind() const override { return PlaceKind::Archive; }
    std::optional<Location> Recognise(std::string_view file) override {
      return file.ends_with(".zip") ? std::optional(InArchive(file, {}, 1)) : std::nullopt;
    }
    bool Load(Side, const Location& place, const LoadOptions&) override {
      log += std::string(place.ArchiveFile()) + " " + std::string(place.ArchiveFolder());
      return true;
    }
    std::string& log;
  };
  AddPlaceProvider(std::make_shared<Archives>(log));
  EXPECT_TRUE(Load(At("a.zip")));
  EXPECT_EQ(log, At("a.zip") + " ");
  EXPECT_TRUE(Load(At("a.zip\\x")));  // not the archive that is shown, so no folder in it
  EXPECT_EQ(panel.location.path, At());

  panel.localDir = At();
  EXPECT_FALSE(Load("0:/pub", {.quiet = true}));
  EXPECT_TRUE(Load("0:/pub"));
  EXPECT_EQ(panel.location.path, At());
}

TEST_F(LoadPanel, GoesBackOnlyWhenThePlaceIsReached) {
  MakeFolder("a");
  MakeFolder("b");
  Load(At("a"));
  Load(At("b"));
  SetActivePanel(kLeft);
  GoInDirHistory(-1);
  EXPECT_EQ(panel.location.path, At("a"));
  EXPECT_EQ(panel.history.Position(), 0);
  GoInDirHistory(1);
  EXPECT_EQ(panel.location.path, At("b"));
  GoInDirHistory(1);
  EXPECT_EQ(panel.history.Position(), 1);
}

TEST(ExpandPanelPath, TakesWhatUsersType) {
  struct {
    const char *typed, *current, *other, *full;
  } cases[] = {
      {"c:\\a\\b\\..\\..", "", "", "c:\\"},
      {"c:\\a\\b\\c\\...\\d", "", "", "c:\\a\\d"},
      {"..\\..\\..", "c:\\a\\b", "", "c:\\"},
      {".\\x", "c:\\cur", "", "c:\\cur\\x"},
      {"\\x", "c:\\cur\\y", "", "c:\\x"},
      {"\\x", "\\\\server\\share\\y", "", "\\\\server\\share\\x"},
      {"..", "\\\\server\\share\\y", "", "\\\\server\\share\\"},
      {"d:", "c:\\cur", "d:\\other", "d:\\other"},
      {"d:", "d:\\cur", "c:\\other", "d:\\cur"},
      {"d:x", "c:\\cur", "", "d:\\x"},
      {"c:/a/.hidden/", "", "", "c:\\a\\.hidden"},
      {"sub", "c:\\", "", "c:\\sub"},
  };
  for (auto& c : cases) EXPECT_EQ(ExpandPanelPath(c.typed, c.current, c.other), c.full) << c.typed;
  EXPECT_EQ(ExpandPanelPath("d:", "c:\\x", "d:"), "d:\\");  // the other panel is in its root
}

TEST(RemoveLastPathPart, StopsAtRoots) {
  struct {
    const char *path, *parent;
  } cases[] = {{"c:\\a\\b\\", "c:\\a"}, {"c:\\a", "c:\\"}, {"c:\\", "c:\\"}, {"0:/pub/x", "0:/pub"}};
  for (auto& c : cases) EXPECT_EQ(RemoveLastPathPart(c.path), c.parent);
}
