#include "mainwin/actions/open_item.h"

#include <sys/stat.h>
#include <unistd.h>

#include "commands/commands.h"
#include "foundation/settings.h"
#include "mainwin/timers.h"
#include "panels/load.h"
#include "panels/navigation.h"
#include "panels/place_provider.h"
#include "panels/tabs/folder_tabs.h"
#include "panels/test_support.h"
#include "platform/paths.h"

namespace {

void Set(int Settings::*option, int value) {
  Settings settings;
  settings.*option = value;
  SetSettingsForTests(settings);
}

tfileitem Plain(const char* name) {
  return tfileitem({.Name = name});
}
tfileitem Folder(const char* name) {
  return tfileitem({.Name = name, .Attr = attr::kFolder});
}

}  // namespace

TEST(DecideOpen, FindsTheWayForEveryFile) {
  PanelState panel;
  panel.location = {.path = "c:\\x\\"};
  const OpenFacts kUnknown, kArchive{.archiveType = 1};
  const OpenFacts kProgram{.program = true}, kDocument{.opener = true};
  const OpenFacts kText{.opener = true, .openerForText = true};
  const OpenFacts stored{.storedCommand = "joe"};
  const OpenOptions plain, shift{.modifiers = {.shift = true}}, forced{.asArchive = true};
  struct {
    const char* name;
    OpenFacts facts;
    OpenOptions options;
    OpenDo what;
    int command = 0;
  } cases[] = {
      {"run", kProgram, plain, OpenDo::Program},
      {"run", kProgram, shift, OpenDo::InTerminal},
      {"a.txt", kText, plain, OpenDo::Document},
      {"a.odt", kDocument, shift, OpenDo::Document},
      {"a.zip", kArchive, plain, OpenDo::Load},
      {"a.zip", {.archiveType = 1, .opener = true}, shift, OpenDo::Document},
      {"a.zip", kDocument, plain, OpenDo::BadArchive},
      {"a.odt", {.archiveType = 1, .opener = true}, forced, OpenDo::Load},
      {"a.what", kArchive, plain, OpenDo::Load},
      {"a.what", kUnknown, plain, OpenDo::OpenWith},
      {"a.what", stored, plain, OpenDo::StoredCommand},
      {"a.001", kUnknown, plain, OpenDo::Command, cm_CombineFiles},
      {"a.MD5", kText, plain, OpenDo::Command, cm_VerifyChecksums},
      {"a.b64", kText, plain, OpenDo::Command, cm_Decode},
      {"a.b64", kDocument, plain, OpenDo::Document},  // a program of its own takes them
  };
  for (const auto& c : cases) {
    const OpenAction action = DecideOpen(panel, Plain(c.name), c.facts, c.options);
    EXPECT_EQ(static_cast<int>(action.what), static_cast<int>(c.what)) << c.name;
    EXPECT_EQ(action.command, c.command) << c.name;
    if (action.what == OpenDo::Load) {
      EXPECT_EQ(action.place, InArchive("c:\\x\\" + std::string(c.name), "", 1));
    }
  }

  Set(&Settings::restrictInterface, kStartNoPrograms);
  for (const OpenFacts& facts : {kProgram, kDocument, stored, kUnknown})
    EXPECT_EQ(DecideOpen(panel, Plain("a.b"), facts).what, OpenDo::Beep);
  Settings settings;
  settings.zipLikeDirectory = false;
  SetSettingsForTests(settings);
  const OpenFacts both{.archiveType = 1, .opener = true};
  EXPECT_EQ(DecideOpen(panel, Plain("a.zip"), both).what, OpenDo::Document);
  EXPECT_EQ(DecideOpen(panel, Plain("a.zip"), both, shift).what, OpenDo::Load);
  SetSettingsForTests({});
}

TEST(DecideOpen, FindsTheWayForEveryFolder) {
  const Location connection{.path = "0:/pub/", .url = "ftp://me@host/pub/"};
  struct {
    Location at;
    tfileitem entry;
    OpenAction action;
  } cases[] = {
      {{.path = "c:\\x\\"}, Folder("y"), {.what = OpenDo::Load, .place = {.path = "c:\\x\\y"}}},
      {{.path = "c:\\x\\"}, Folder(".."), {.what = OpenDo::Parent}},
      {{.path = "c:\\"}, Folder(".."), {.what = OpenDo::Command, .command = cm_OpenComputer}},
      {InArchive("c:\\a.zip", "in", 3), Folder("in\\y"), {OpenDo::Load, InArchive("c:\\a.zip", "in\\y", 3)}},
      {InArchive("c:\\a.zip", "", 3), Folder("y"), {OpenDo::Load, InArchive("c:\\a.zip", "y", 3)}},
      {connection, Folder("y"), {OpenDo::Load, {.path = "0:/pub/y", .url = "ftp://me@host/pub/y/"}}},
      {connection, Plain("y"), {.what = OpenDo::Beep}},
      {InArchive("c:\\a.zip", "", 3), Plain("b.txt"), {.what = OpenDo::Packed}},
      {InArchive("c:\\a.zip", "", 3), Plain("b.zip"), {.what = OpenDo::PackedArchive}},
      {{.path = "\\\\\\plugin"}, Plain("y"), {.what = OpenDo::Packed}},
  };
  for (const auto& c : cases) {
    PanelState panel;
    panel.location = c.at;
    EXPECT_EQ(DecideOpen(panel, c.entry, {}), c.action) << c.at.path << " " << c.entry.Name;
  }
  PanelState tree;
  tree.view = PanelView::Tree;
  tree.location = {.path = "c:\\"};
  EXPECT_EQ(DecideOpen(tree, Folder("x\\y"), {}).place.path, "c:\\x\\y\\");
  EXPECT_EQ(DecideOpen(tree, Folder(".\\."), {}).place.path, "c:\\");
}

namespace {

class OpenItem : public PanelFolders {
 protected:
  ~OpenItem() override {
    Timers().StopAll();
    SetSyncDirChanges(false);
  }
  void Open(const char* name, const OpenOptions& options = {}) {
    ASSERT_TRUE(Panel(kLeft).SetCursorToName(name)) << name;
    OpenCursorItem(kLeft, options);
  }
  std::string Cursor(Side side = kLeft) {
    return Panel(side).CursorItem() ? Panel(side).CursorItem()->Name : "-";
  }
};

}  // namespace

TEST_F(OpenItem, WalksInBothPanels) {
  Make("left\\sub\\a.txt");
  Make("right\\SUB\\b.txt");
  ASSERT_TRUE(LoadPanelPath(kLeft, {.path = At("left")}));
  ASSERT_TRUE(LoadPanelPath(kRight, {.path = At("right")}));
  Open("sub");
  EXPECT_EQ(Panel(kLeft).GetPanelDir(), At("left\\sub") + "\\");
  EXPECT_EQ(Panel(kRight).GetPanelDir(), At("right") + "\\");
  Open("..");
  EXPECT_EQ(Cursor(), "sub");

  SetSyncDirChanges(true);
  Open("sub");
  EXPECT_EQ(Panel(kRight).GetPanelDir(), At("right\\SUB") + "\\");
  Open("..");
  EXPECT_EQ(Panel(kRight).GetPanelDir(), At("right") + "\\");

  Set(&Settings::tabEnterDirChange, 0);
  ToggleTabLock(kLeft, 0);
  Open("sub");
  EXPECT_EQ(Panel(kLeft).GetPanelDir(), At("left") + "\\");

  SetSettingsForTests({});
  const std::string gone = HostAt("left\\sub");
  ASSERT_EQ(rename(gone.c_str(), (gone + "2").c_str()), 0);
  host->Answer(kOk);  // "Not found"
  Open("sub");
  EXPECT_EQ(Panel(kLeft).GetPanelDir(), At("left") + "\\");
  EXPECT_EQ(host->Beeps(), 1);
}

TEST_F(OpenItem, RunsProgramsInTheirFolder) {
  Make("f\\run; touch evil", "#!/bin/sh\npwd > \"$0.out\"\n");
  chmod(HostAt("f\\run; touch evil").c_str(), 0755);
  ASSERT_TRUE(LoadPanelPath(kLeft, {.path = At("f")}));
  Open("run; touch evil");
  std::string told;
  for (int i = 0; i < 500 && told.size() < 2; ++i) {
    usleep(10'000);
    told = Contents("f\\run; touch evil.out");
    if (told == "<missing>") told.clear();
  }
  EXPECT_EQ(told, HostAt("f") + "\n");
  EXPECT_EQ(Contents("f\\evil"), "<missing>");
}

TEST_F(OpenItem, TellsThatALinkLeadsNowhere) {
  Make("f\\other");
  ASSERT_EQ(symlink("nowhere", HostAt("f\\dead.txt").c_str()), 0);
  ASSERT_TRUE(LoadPanelPath(kLeft, {.path = At("f")}));
  host->Answer(kOk);
  Open("dead.txt");
  EXPECT_EQ(host->Questions().at(0).text, "File not found!");
}
