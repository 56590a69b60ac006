#include "fileops/copy/copy_plan.h"

#include <gtest/gtest.h>

#include "foundation/files/look_up.h"
#include "foundation/settings.h"
#include "foundation/texts.h"
#include "platform/drives/volumes.h"
#include "platform/paths.h"
#include "platform/process/environment.h"
#include "platform/test_support.h"

namespace {

FileData File(std::string name) {
  return {.Name = std::move(name), .Size = 1};
}
FileData Folder(std::string name) {
  return {.Name = std::move(name), .Attr = attr::kFolder};
}

class CopyPlan : public PrivateFolders {
 protected:
  PanelEntries Taken(std::vector<FileData> entries) const {
    return {.folder = At("source") + "\\", .entries = std::move(entries), .rows = {}};
  }
};

TEST_F(CopyPlan, ProposesWhatTheOtherPanelShows) {
  const std::string other = "d:\\other\\";
  const FileData text = File("read me.txt"), folder = Folder("dir"), deep = File("sub\\a.txt");
  struct {
    OperationKind kind;
    std::vector<FileData> entries;
    std::string folder, prompt, target;
  } cases[] = {
      {OperationKind::Copy, {text}, other, "Copy \"read me.txt\" to", other + "read me.txt"},
      {OperationKind::Copy, {deep}, other, "Copy \"a.txt\" to", other + "a.txt"},
      {OperationKind::Move, {folder}, other, "Rename/Move 1 file(s) to ", other + "*.*"},
      {OperationKind::Move, {text, folder}, other, "Rename/Move 2 file(s) to ", other + "*.*"},
      {OperationKind::Copy, {text}, "", "Copy \"read me.txt\" to", "read me.txt"},
      {OperationKind::Move, {folder}, "", "Rename/Move \"dir\" to", "dir"},
      {OperationKind::Move, {text, folder}, "", "Rename/Move 2 file(s) to ", "*.*"},
      {OperationKind::Link, {text}, other, "Create shortcut of \"read me.txt\" as", other + "read me.txt"},
      {OperationKind::Link, {File("README")}, "", "Create shortcut of \"README\" as", "README"},
      {OperationKind::Copy,
       {File("über dreißig Zeichen langer Name.txt")},
       "",
       "Copy \"über dreißig Zeichen lang...\" to",
       "über dreißig Zeichen langer Name.txt"},
  };
  for (const auto& c : cases) {
    const TargetProposal proposal = ProposeTarget(c.kind, c.entries, c.folder);
    EXPECT_EQ(proposal.prompt, c.prompt);
    EXPECT_EQ(proposal.target, c.target);
  }
}

TEST_F(CopyPlan, UnderstandsWhatWasTyped) {
  Make("source\\a.txt");
  Make("source\\b.txt");
  MakeFolder("source\\sub");
  MakeFolder("source\\dir");
  MakeFolder("target");
  const std::string source = At("source"), target = At("target");
  const std::vector<FileData> one = {File("a.txt")}, two = {File("a.txt"), File("b.txt")},
                              dir = {Folder("dir")}, deep = {File("sub\\c.txt"), File("a.txt")};
  struct {
    std::string typed;
    std::vector<FileData> entries;
    std::string folder, mask;
    int refusal = 0;
  } cases[] = {
      {target + "\\*.*", two, target, "*.*"},
      {target, two, target, "*.*"},
      {target + "\\", one, target, "*.*"},
      {target + "\\new.txt", one, target, "new.txt"},
      {HostAt("target"), two, target, "*.*"},
      {HostAt("target") + "/*.bak", two, target, "*.bak"},
      {"  new.txt", one, source, "new.txt"},
      {"sub", two, source + "\\sub", "*.*"},
      {"sub/x", one, source + "\\sub", "x"},
      {"..", one, At(), "*.*"},
      {"..\\target", dir, target, "*.*"},
      {"dir", dir, source, "dir"},  // the entry itself: a new name
      {"say \"no\"", one, source, "say " + NameFromHost("\"") + "no" + NameFromHost("\"")},
      {"12:30.txt", one, source, "12" + NameFromHost(":") + "30.txt"},
      {target + "\\9:30", one, target, "9" + NameFromHost(":") + "30"},
      {"*.bak", deep, "", "*.bak"},  // each where it is
      {"end. ", one, source, NameFromHost("end. ")},
      {"1:1", {deep[0]}, "", "1" + NameFromHost(":") + "1"},
      {"NUL", two, "c:\\", "nul"},
      {target + "\\nul", one, target, "nul"},
      {target + "\\new.txt", two, "", "", 68},
      {At("missing") + "\\*.*", two, "", "", 69},
      {At("missing") + "\\new.txt", one, "", "", 69},
      {"a:b:c", one, "", "", 69},
  };
  for (const auto& c : cases) {
    const CopyDestination destination = FindDestination(c.typed, Taken(c.entries));
    EXPECT_EQ(destination.refusal.empty(), c.refusal == 0) << c.typed;
    if (c.refusal == 0) {
      EXPECT_EQ(destination.folder, c.folder) << c.typed;
      EXPECT_EQ(destination.mask, c.mask) << c.typed;
    } else {
      EXPECT_TRUE(destination.refusal.starts_with(LoadLangString(c.refusal).substr(0, 20))) << c.typed;
    }
  }
}

TEST_F(CopyPlan, ARootedTargetBelongsToTheDriveOrShareOfTheSource) {
  PanelEntries taken{.folder = "\\\\server\\share\\dir\\", .entries = {File("a")}, .rows = {}};
  EXPECT_EQ(ExpandTargetPath("\\new", taken), "\\\\server\\share\\new");
  taken.folder = "d:\\dir\\";
  EXPECT_EQ(ExpandTargetPath("\\new", taken), "d:\\new");
  EXPECT_EQ(ExpandTargetPath("e:new", taken), "e:\\new");
  taken.folder.clear();  // search results
  taken.entries[0].Name = "d:\\found\\a";
  EXPECT_EQ(ExpandTargetPath("b", taken), "d:\\found\\b");
}

TEST_F(CopyPlan, SumsWhatNeedsSpaceOnly) {
  Make("source\\a.txt", "12345");
  Make("source\\dir\\b.txt", "123");
  Make("source\\dir\\c.doc", "1234567");
  MakeFolder("target");
  const FileData text{.Name = "a.txt", .Size = 5};
  const PanelEntries taken = Taken({text, Folder("dir")});
  const CopySum all = SumBeforeCopy(OperationKind::Copy, taken, At("target"), "", {});
  EXPECT_EQ(all.bytes, 15);
  EXPECT_TRUE(all.severalFiles);
  EXPECT_TRUE(all.fits);
  EXPECT_EQ(all.folderSizes, (std::vector<std::int64_t>{-1, 10}));

  const CopySum some = SumBeforeCopy(OperationKind::Copy, taken, At("target"), "*.doc", {});
  EXPECT_EQ(some.bytes, 7);
  EXPECT_FALSE(some.severalFiles);
  EXPECT_EQ(some.folderSizes[1], -1) << "the size of some files is not that of the folder";

  EXPECT_EQ(SumBeforeCopy(OperationKind::Move, taken, At("target"), "", {}).bytes, 0) << "a rename";
  Volume small;
  ASSERT_EQ(VolumeOf(At(), small), 0);
  small.id += 1000;
  small.free = 14;
  SetVolumeForTests(At("target"), small);
  const CopySum tight = SumBeforeCopy(OperationKind::Move, taken, At("target"), "", {});
  ForgetVolumesForTests();
  EXPECT_EQ(tight.bytes, 15);
  EXPECT_FALSE(tight.fits);
}

}  // namespace
