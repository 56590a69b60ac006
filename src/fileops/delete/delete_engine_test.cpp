#include "fileops/delete/delete_engine.h"

#include <sys/mount.h>
#include <sys/stat.h>
#include <unistd.h>

#include <set>

#include "fileops/delete/delete_plan.h"
#include "fileops/delete/delete_worker.h"
#include "fileops/test_support.h"
#include "foundation/files/look_up.h"
#include "foundation/settings.h"
#include "platform/desktop/trash.h"
#include "platform/files/changing.h"
#include "platform/files/folders.h"

namespace {

class DeleteEngine : public OperationTest {
 protected:
  bool Exists(std::string_view name) const {
    struct stat status;
    return lstat(HostAt(name).c_str(), &status) == 0;
  }
  void Link(std::string_view text, std::string_view name) const {
    ASSERT_EQ(symlink(std::string(text).c_str(), HostAt(name).c_str()), 0);
  }
  CopyResult Tree(std::string_view name, bool recycle = false) {
    rules = {.recycle = recycle};
    return DeleteTree(*operation, At(name), rules);
  }
  std::shared_ptr<tDeleteThread> Work(DeleteJob job) {
    progress = std::make_shared<Progress>();
    auto worker = std::make_shared<tDeleteThread>(std::move(job), host, progress);
    worker->Resume();
    worker->WaitFor();
    return worker;
  }
  DeleteRules rules;
};

}  // namespace

TEST_F(DeleteEngine, ProtectedFilesAreAskedAbout) {
  struct {
    int answer;
    CopyResult result;
    std::uint32_t flags;
  } cases[] = {{101, kDone, 0},
               {102, kDone, overwrite::kDeleteReadOnly},
               {103, kSkipped, 0},
               {104, kStopped, 0},
               {2, kStopped, 0}};
  for (const auto& each : cases) {
    Make("a", "x");
    ASSERT_EQ(SetAttributes(At("a"), attr::kReadOnly), 0);
    ASSERT_EQ(link(HostAt("a").c_str(), HostAt("second").c_str()), 0);
    Begin();
    host.Answer(each.answer);
    EXPECT_EQ(DeleteOneFile(*operation, At("a"), false), each.result);
    EXPECT_EQ(operation->flags, each.flags);
    EXPECT_EQ(Exists("a"), each.result != kDone);
    Entry other;  // its other name stays protected
    ASSERT_EQ(Stat(At("second"), other), 0);
    EXPECT_TRUE(other.attr & attr::kReadOnly);
    unlink(HostAt("second").c_str());
    unlink(HostAt("a").c_str());
  }
  EXPECT_EQ(DeleteOneFile(*operation, At("gone"), false, true), kSkipped);
  host.Answer(103);
  EXPECT_EQ(DeleteOneFile(*operation, At("gone"), false), kStopped);
}

TEST_F(DeleteEngine, ATreeGoesWithAllItsLinksAndNothingBehindThem) {
  for (bool recycle : {false, true}) {
    Make("outside\\f", "f");
    for (int i = 0; i < 300; ++i) Make("tree\\d" + std::to_string(i % 20) + "\\f" + std::to_string(i));
    Make("tree\\.hidden");
    Link("../outside", "tree\\link");
    Link("nowhere", "tree\\dangling");
    Begin();
    EXPECT_EQ(Tree("tree", recycle), kDone);
    EXPECT_FALSE(Exists("tree"));
    EXPECT_EQ(Contents("outside\\f"), "f");
    EXPECT_EQ(rules.done, 303);
    // A link to a folder is removed itself.
    Link("outside", "way");
    EXPECT_EQ(DeleteFolder(*operation, At("way"), rules), kDone);
    EXPECT_EQ(Contents("outside\\f"), "f");
  }
}

TEST_F(DeleteEngine, WithProtectedFilesEverythingIsAskedInOrder) {
  for (const char* name : {"tree\\1", "tree\\2", "tree\\3", "tree\\sub\\4"}) Make(name, "x");
  ASSERT_EQ(SetAttributes(At("tree\\2"), attr::kReadOnly), 0);
  Begin();
  host.Answer(104);
  EXPECT_EQ(Tree("tree"), kStopped);
  EXPECT_FALSE(Exists("tree\\1"));
  EXPECT_TRUE(Exists("tree\\3") && Exists("tree\\sub\\4"));
  host.Answer(103).Answer(101);  // skip the file, then its folder stays
  EXPECT_EQ(Tree("tree"), kSkipped);
  EXPECT_TRUE(Exists("tree\\2"));
  EXPECT_FALSE(Exists("tree\\3") || Exists("tree\\sub"));
}

// It is hidden, but nobody is asked about it, and it goes last.
TEST_F(DeleteEngine, ATreeKeepsTheCommentsOfWhatStays) {
  Settings settings = *CurrentSettings();
  settings.copyComments = 2 | 8;
  SetSettingsForTests(settings);
  for (bool stays : {false, true}) {
    for (const char* name : {"tree\\a", "tree\\z"}) Make(name, "x");
    Make("tree\\descript.ion", "a about a\r\nz about z\r\n");
    ASSERT_EQ(SetAttributes(At("tree\\descript.ion"), attr::kHidden), 0);
    if (stays) ASSERT_EQ(SetAttributes(At("tree\\z"), attr::kReadOnly), 0);
    if (stays) host.Answer(103);  // the folder needs no question of its own
    Begin();
    EXPECT_EQ(Tree("tree"), stays ? kSkipped : kDone);
    operation->Finish();
    EXPECT_EQ(Contents("tree\\descript.ion"), stays ? "z about z\r\n" : "<missing>");
    EXPECT_EQ(host.AnswersLeft(), 0);
  }
  SetSettingsForTests({});
}

TEST_F(DeleteEngine, FoldersThatAreNotEmptyAreAskedAbout) {
  Make("a\\f", "x");
  Make("b\\f", "x");
  MakeFolder("empty");
  Begin();
  EXPECT_EQ(DeleteFolder(*operation, At("empty"), rules), kDone);
  host.Answer(103).Answer(102);
  EXPECT_EQ(DeleteFolder(*operation, At("a"), rules), kSkipped);
  EXPECT_EQ(DeleteFolder(*operation, At("a"), rules), kDone);
  EXPECT_TRUE(rules.foldersWithoutAsking);
  EXPECT_EQ(DeleteFolder(*operation, At("b"), rules), kDone);
}

TEST_F(DeleteEngine, WhatIsMountedInATreeIsNotEmptied) {
  for (bool recycle : {false, true}) {
    Make("elsewhere\\precious", "p");
    Make("tree\\a");
    MakeFolder("tree\\mounted");
    if (mount(HostAt("elsewhere").c_str(), HostAt("tree\\mounted").c_str(), nullptr, MS_BIND, nullptr) != 0)
      GTEST_SKIP() << "cannot mount here";
    Begin();
    host.Answer(101);  // not about the folder that holds it
    const CopyResult result = Tree("tree", recycle);
    umount2(HostAt("tree\\mounted").c_str(), MNT_DETACH);
    EXPECT_EQ(result, kSkipped);
    EXPECT_EQ(Contents("elsewhere\\precious"), "p");
    EXPECT_FALSE(Exists("tree\\a"));
    EXPECT_EQ(host.AnswersLeft(), 0);
  }
}

TEST_F(DeleteEngine, FoldersWithoutRightsAreOpenedByTheirOwner) {
  Make("tree\\locked\\f");
  ASSERT_EQ(chmod(HostAt("tree\\locked").c_str(), 0), 0);
  Begin();
  EXPECT_EQ(Tree("tree"), kDone);
  EXPECT_FALSE(Exists("tree"));
}

TEST_F(DeleteEngine, OnlyWhatLiesOnAStickIsNotTrashed) {
  const SmallVolume stick(MakeFolder("stick"), "size=1m");
  if (!stick.Mounted()) GTEST_SKIP() << "cannot mount here";
  SetVolumeForTests(At("stick"), {.kind = VolumeKind::Removable});
  Make("stick\\a");
  Make("b");
  Link("stick", "way");
  const auto worker = Work({.entries = {{.Name = "way", .Flags = flag::kLink, .Attr = attr::kFolder},
                                        {.Name = "stick\\a"},
                                        {.Name = "b"}},
                            .folder = At(),
                            .rules = {.recycle = true}});
  ForgetVolumesForTests();
  EXPECT_EQ(worker->Result(), kDone);
  std::set<std::string> trashed;
  for (const TrashEntry& each : ListTrash()) trashed.insert(OriginOfTrashed(each.path));
  EXPECT_TRUE(trashed.contains(At("b")) && trashed.contains(At("way")));
  EXPECT_FALSE(trashed.contains(At("stick\\a")) || Exists("stick\\a"));
}

TEST_F(DeleteEngine, TheWorkerNotesWhatIsDone) {
  Settings settings = *CurrentSettings();
  settings.copyComments = 2 | 8;
  SetSettingsForTests(settings);
  Make("a");
  Make("b");
  Make("sub\\c");
  Make("descript.ion", "a about a\r\nb about b\r\n");
  bool background = true;
  DeleteJob job{.entries = {{.Name = "..", .Attr = attr::kFolder},
                            {.Name = "a"},
                            {.Name = "b"},
                            {.Name = "descript.ion"},
                            {.Name = "sub", .Attr = attr::kFolder}},
                .folder = At(),
                .rules = {.files = 3},
                .ended = [&](bool inBackground) { background = inBackground; }};
  host.Answer(103);
  const auto worker = Work(std::move(job));
  EXPECT_EQ(worker->Result(), kDone);
  EXPECT_FALSE(background);
  using N = EntryStates;
  EXPECT_EQ(worker->Notes().States(), (std::vector{N::Skipped, N::Done, N::Done, N::Skipped, N::Skipped}));
  EXPECT_FALSE(Exists("descript.ion"));  // with its last entry
  EXPECT_TRUE(progress->State().finished);
  SetSettingsForTests({});
}

TEST_F(DeleteEngine, TheQuestionTellsWhatCannotBeRestored) {
  SetVolumeForTests(At("stick"), {.kind = VolumeKind::Removable});
  const PanelEntries local{.folder = At() + "\\", .entries = {{.Name = "a"}}, .rows = {}};
  const PanelEntries found{
      .folder = {}, .entries = {{.Name = At("a")}, {.Name = At("stick\\b")}}, .rows = {}};
  EXPECT_TRUE(GoToTrash(local, false));
  EXPECT_FALSE(GoToTrash(local, true)) << "Shift";
  EXPECT_FALSE(GoToTrash(found, false)) << "one of them lies on a stick";
  ForgetVolumesForTests();
  EXPECT_FALSE(DeleteQuestion(local.entries, true).ends_with("restored."));
  EXPECT_TRUE(DeleteQuestion(local.entries, false).ends_with("It cannot be restored."));
  EXPECT_TRUE(DeleteQuestion(found.entries, false).ends_with("They cannot be restored."));
}
