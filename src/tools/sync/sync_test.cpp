#include <unistd.h>

#include <atomic>
#include <future>
#include <thread>

#include "archives/pack/held_archive.h"
#include "fileops/job/overwrite.h"
#include "fileops/question_buttons.h"
#include "fileops/test_support.h"
#include "foundation/settings.h"
#include "foundation/text/test_support.h"
#include "foundation/text_ids.h"
#include "foundation/texts.h"
#include "platform/desktop/trash.h"
#include "platform/files/changing.h"
#include "platform/paths.h"
#include "platform/process/environment.h"
#include "platform/unicode.h"
#include "remote/connections/slots.h"
#include "remote/ftp_store_test_support.h"
#include "remote/plugins/test_support.h"
#include "tools/sync/sync_run.h"
#include "tools/test_support.h"

namespace tools {
namespace {

// One word for each row: its name and its symbol.
std::string Shown(const std::vector<SyncRow>& rows) {
  std::string text;
  for (const SyncRow& row : rows)
    if (!row.IsHeading())
      text += (text.empty() ? "" : " ") + row.files[row.has[kLeft] ? kLeft : kRight].name +
              "-><X_?#=T"[static_cast<int>(SymbolOf(row))];
  return text;
}

SyncFile At12(const char* name, std::uint16_t second = 0, std::int64_t size = 1) {
  return {.name = name, .size = size, .time = PackDosTime({2020, 3, 3, 12, 0, second})};
}

TEST(PairTrees, JudgesByDateThenSize) {
  SyncFile day = At12("e");
  day.time &= 0xFFFF0000;
  day.dateOnly = true;
  const ListedFolder left{
      .files = {At12("a"), At12("b"), At12("c", 4), At12("d", 0, 1ll << 32), At12("e"), At12("f", 0, -1)}};
  const ListedFolder right{
      .files = {At12("a", 2), At12("b", 4), At12("c"), At12("d", 0, 0), day, At12("f", 0, -1), At12("g")}};
  EXPECT_EQ(Shown(PairTrees(left, right, {})), "a= b< c> d# e= f# g<");
  EXPECT_EQ(Shown(PairTrees(left, right, {.asymmetric = true})), "a= b_ c> d# e= f# gX");
}

TEST(PairTrees, IgnoresCaseOnlyWhereOneNameIsLeftOnEachSide) {
  const auto rows = PairTrees({.files = {At12("a"), At12("Readme"), At12("xx")}},
                              {.files = {At12("A"), At12("a"), At12("README"), At12("Xx"), At12("xX")}}, {});
  EXPECT_EQ(rows.size(), 6u);
  for (const SyncRow& row : rows)
    EXPECT_EQ(row.IsPair(), row.files[kRight].name == "a" || row.files[kRight].name == "README");
}

TEST(PairTrees, TakesAccentsForTheSameHoweverTheyAreStored) {
  const std::string left = "f\u00FCr", right = Decomposed(left);
  EXPECT_EQ(PairTrees({.files = {At12(left.c_str())}}, {.files = {At12(right.c_str())}}, {}).size(), 1u);
}

TEST(SyncRow, SpaceChoosesADirectionForUnequalPairs) {
  SyncRow row{.has = {true, true}, .state = ContentState::ContentsDiffer};
  for (const Direction next : {Direction::ToRight, Direction::ToLeft, Direction::None}) {
    row.direction = DirectionAfter(RowAction::Toggle, row, false);
    EXPECT_EQ(row.direction, next);
  }
}

TEST(PairTrees, NeverDeletesWhatTheLeftSideHasNotSeen) {
  const auto holding = [](const char* name) { return ListedFolder{name, {At12("f")}}; };
  const ListedFolder left{.folders = {{.name = "unread", .complete = false}},
                          .links = {"link"},
                          .unlisted = {"pipe"},
                          .withDotNames = false};
  const ListedFolder right{
      .files = {At12(".dot"), At12("pipe")},
      .folders = {holding("gone"), holding("link"), {"unread", {At12("f")}, {holding("deep")}}}};
  const auto rows = PairTrees(left, right, {.asymmetric = true});
  EXPECT_EQ(Shown(rows), ".dot_ pipe_ gone\\fX link\\f_ unread\\f_ unread\\deep\\f_");
  SyncRow row = rows[0];
  for (int click = 0; click < 4; ++click)
    EXPECT_NE(row.direction = DirectionAfter(RowAction::Click, row, true), Direction::DeleteRight);
  EXPECT_TRUE(VisibleRows(rows, ~kSingles).empty());  // headings too
}

TEST(PairTrees, LeavesOutAFolderThatIsMountedOnceMoreOnTheRight) {
  const auto shared = [](const char* name) {
    return ListedFolder{.name = name, .files = {At12("f")}, .inode = 7};
  };
  EXPECT_EQ(Shown(PairTrees({.folders = {shared("a")}}, {.folders = {shared("b")}}, {.asymmetric = true})),
            "a\\f>");
  // Deleting b\f would delete the a\f that the list shows as equal.
  EXPECT_EQ(Shown(PairTrees({.folders = {{"a", {At12("f")}}}}, {.folders = {shared("a"), shared("b")}},
                            {.asymmetric = true})),
            "a\\f_");
}

class Synchronizing : public ToolTest {
 protected:
  Synchronizing() {
    MakeFolder("l");
    MakeFolder("r");
    Between(At("l"), At("r"));
    request.subfolders = request.rules.asymmetric = true;
  }
  void Between(std::string left, std::string right) {
    request.paths[kLeft] = std::move(left);
    request.paths[kRight] = std::move(right);
  }
  // The folder "l" on the left, the server's "/pub" on the right.
  remote::ConnectionPtr BesideServer(remote::FtpStore& store) {
    remote::ConnectionPtr connection = remote::FillSlot(remote::MakeTransport(store.Login()));
    EXPECT_TRUE(remote::ConnectionUse(connection, progress, host)->StayConnected());
    Between(At("l"), std::to_string(connection->slot) + ":/pub");
    return connection;
  }
  std::string Compare() {
    comparison = CompareDirectories(request, progress, host).value();
    CompareContents(comparison, progress);
    return Shown(comparison.rows);
  }
  bool Run() {
    Operation operation(host, running);
    const SyncChoices choices{.deletesEmptyFolders = true, .confirm = false, .invertsTrash = true};
    const bool done = Synchronize(comparison, VisibleRows(comparison.rows, ~0), choices, operation);
    operation.Finish();
    return done;
  }
  void MakeRandomTree(const std::string& top, unsigned seed) {
    std::mt19937 random(seed);
    for (int i = 0; i < 40; ++i) {
      const std::string name = top + "\\d" + std::to_string(random() % 3) + "\\e" +
                               std::to_string(random() % 3) + "\\f" + std::to_string(random() % 6);
      ASSERT_EQ(
          SetTime(Make(name, RandomBytes(random() % 3000)), (1'600'000'000ll + seed * 1000) * 1'000'000'000),
          0);
    }
  }
  SyncRequest request;
  TreeComparison comparison;
  std::shared_ptr<Progress> running = std::make_shared<Progress>();
};

TEST_F(Synchronizing, MirrorsARandomTree) {
  MakeRandomTree("l", 2);
  MakeRandomTree("r", 1);
  Make("r\\only\\here\\x");
  Make("l\\private\\x");
  ASSERT_TRUE(Shell("chmod 700 l/private && ln -s d0 l/link"));
  Compare();
  host.Answer(kYes);
  ASSERT_TRUE(Run());
  EXPECT_TRUE(Shell("diff -r --no-dereference l r && test $(stat -c %a r/private) = 700"));
  EXPECT_EQ(Compare().find_first_of("<>X_#"), std::string::npos);
}

TEST_F(Synchronizing, ANewFolderGetsItsEmptyOnesToo) {
  Make("l\\repo\\HEAD");
  Make("l\\repo\\objects\\x");
  ASSERT_TRUE(Shell("mkdir -p l/repo/refs/heads l/repo/refs/tags r/gone/for/good && chmod 700 l/repo/refs"));
  Compare();
  EXPECT_TRUE(Run());
  EXPECT_TRUE(Shell("diff -r l r && test -d r/repo/refs/tags && test $(stat -c %a r/repo/refs) = 700"));
}

TEST_F(Synchronizing, MirrorsRandomTreesIntoAPluginAndBack) {
  const fsplugin::SamplePlugin sample(At());
  host.AnswerAlways(kYes);
  for (unsigned round = 1; round <= 3; ++round) {
    MakeRandomTree("far", 10 - round);
    MakeRandomTree("l", 20 + round);
    MakeRandomTree("r", 5 - round);
    for (const auto& [from, to] :
         {std::pair<std::string, std::string>(At("l"), "\\\\\\far"), {"\\\\\\far\\", At("r")}}) {
      Between(from, to);
      Compare();
      ASSERT_TRUE(Run());
      EXPECT_EQ(Compare().find_first_of("<>X_#"), std::string::npos);
    }
    EXPECT_TRUE(Shell("find far -mindepth 1 -type d -empty -delete && diff -r l far && diff -r l r"));
  }
}

TEST_F(Synchronizing, TakesTheNewerFileInTheHourThatAutumnRepeats) {
  const TimeZone berlin("CET-1CEST,M3.5.0,M10.5.0/3");
  Make("l\\a"), Make("l\\b"), Make("r\\a"), Make("r\\b");
  // 2:50 before the clock is set back and 2:10 after it; 2:30 before and after.
  ASSERT_TRUE(
      Shell("touch -d '2026-10-25 0:50 UTC' l/a; touch -d '2026-10-25 1:10 UTC' r/a; "
            "touch -d '2026-10-25 0:30 UTC' l/b; touch -d '2026-10-25 1:30 UTC' r/b; "
            "tar cf l.tar -C l a b; cd l; zip -q ../l.zip a b; true"));
  request.rules.asymmetric = false;
  for (const std::string& left : {At("l"), At("l.tar"), At("l.zip")}) {
    if (left == At("l.zip") && !Installed("zip")) continue;
    Between(left, At("r"));
    EXPECT_EQ(Compare(), "a< b<") << left;
  }
}

TEST_F(Synchronizing, SeesASecondEditWithinTwoSecondsButNotOnFat) {
  request.rules.asymmetric = false;
  Make("l\\a", "one"), Make("r\\a", "two");
  ASSERT_TRUE(Shell("touch -d '2026-07-01 12:00:01.3 UTC' l/a && touch -d '2026-07-01 12:00:00 UTC' r/a"));
  EXPECT_EQ(Compare(), "a>");
  SetVolumeForTests(At("r"), {.kind = VolumeKind::Removable, .system = "vfat"});
  EXPECT_EQ(Compare(), "a=");
  ForgetVolumesForTests();
}

TEST_F(Synchronizing, MirrorsFilesAndFoldersOverEachOtherInOneRun) {
  Make("l\\file", "new");
  Make("l\\folder\\sub\\x");
  Make("l\\kept", "new");
  Make("r\\file\\sub\\old");
  MakeFolder("r\\file\\empty\\deep");
  Make("r\\folder");
  ASSERT_TRUE(Shell("mkdir -p r/kept/empty r/kept/held && mkfifo r/kept/held/pipe"));
  EXPECT_EQ(Compare(), "file> folderX kept> file\\sub\\oldX folder\\sub\\x>");
  host.Answer(kYes).AnswerAlways(buttons::SkipCancel::kSkip);
  Operation operation(host, running);
  EXPECT_TRUE(Synchronize(comparison, VisibleRows(comparison.rows, ~0),
                          {.confirm = false, .invertsTrash = true}, operation));
  EXPECT_TRUE(
      Shell("rm l/kept && test -d r/kept/empty -a -p r/kept/held/pipe && rm -r r/kept && diff -r l r"));
}

TEST_F(Synchronizing, MirrorsFilesAndFoldersOverEachOtherInAnArchive) {
  Make("l\\file", "new");
  Make("l\\folder\\x", "new");
  Make("r\\file\\sub\\old");
  Make("r\\folder");
  ASSERT_TRUE(Shell("tar cf r.tar -C r file folder"));
  Between(At("l"), At("r.tar"));
  EXPECT_EQ(Compare(), "file> folderX file\\sub\\oldX folder\\x>");
  host.Answer(kYes);
  EXPECT_TRUE(Run());
  EXPECT_TRUE(Shell("mkdir made && tar xf r.tar -C made && diff -r l made"));
}

TEST_F(Synchronizing, AFileInTheWayOfAFolderGoesFirstInAPluginToo) {
  const fsplugin::SamplePlugin sample(At());
  Make("l\\folder\\sub\\x", "new");
  Make("far\\folder");
  Make("far\\other");
  Between(At("l"), "\\\\\\far");
  EXPECT_EQ(Compare(), "folderX otherX folder\\sub\\x>");
  host.Answer(kYes).Answer(kYes);
  EXPECT_TRUE(Run());
  EXPECT_TRUE(Shell("diff -r l far"));
}

TEST_F(Synchronizing, FetchesFromAPluginWhatIsThereByNow) {
  const fsplugin::SamplePlugin sample(At());
  for (const std::string name : {"edited", "gone", "shrunk"}) {
    ASSERT_EQ(SetTime(Make("r\\" + name, "old"), 1'000'000'000'000'000'000), 0);
    Make("far\\" + name, "the new one");
  }
  Between("\\\\\\far", At("r"));
  EXPECT_EQ(Compare(), "edited> gone> shrunk>");
  Make("r\\edited", "mine");
  Make("far\\shrunk", "less");
  ASSERT_TRUE(Shell("rm far/gone"));
  host.Answer(kSkip).Answer(kYes).Answer(kOverwrite);
  EXPECT_TRUE(Run());
  EXPECT_EQ(Contents("r\\edited") + Contents("r\\gone") + Contents("r\\shrunk"), "mineoldless");
}

TEST_F(Synchronizing, SparesWhatHasChangedInAPluginOrCouldNotBeListed) {
  fsplugin::SamplePlugin sample(At());
  ASSERT_EQ(SetTime(Make("far\\both", "old"), 1'000'000'000'000'000'000), 0);
  Make("l\\both", "new");
  Make("far\\single", "old");
  Between(At("l"), "\\\\\\far");
  EXPECT_EQ(Compare(), "both> singleX");
  Make("far\\both", "edited");
  Make("far\\single", "edited");
  host.Answer(kSkip).Answer(kYes).Answer(buttons::SkipCancel::kSkip);
  EXPECT_TRUE(Run());
  EXPECT_EQ(Contents("far\\both") + Contents("far\\single"), "editededited");

  Make("far\\shut\\f");
  Make("r\\shut\\f");
  static decltype(&FsFindFirst) list;
  list = sample->FsFindFirst;
  sample->FsFindFirst = [](const char* path, FsFindData* entry) {
    return path[1] ? FS_INVALID_HANDLE : list(path, entry);
  };
  Between("\\\\\\far", At("r"));
  host.Answer(kOk);
  EXPECT_EQ(Compare(), "both> single> shut\\f_");
}

TEST_F(Synchronizing, DeletesNothingBesideWhatGotAnotherName) {
  fsplugin::SamplePlugin sample(At());
  sample->FsPutFile = [](const char*, char*, std::int32_t) -> std::int32_t {
    return FS_FILE_OK;
  };  // as a.txt, once more
  Make("l\\a", "same");
  Make("far\\a.txt", "same");
  Between(At("l"), "\\\\\\far");
  EXPECT_EQ(Compare(), "a> a.txtX");
  host.Answer(kYes).Answer(buttons::SkipCancel::kSkip);
  EXPECT_TRUE(Run());
  EXPECT_EQ(Contents("far\\a.txt"), "same");

  remote::FtpStore store;
  store.manners.dropsFinalDots = true;
  store.Write("/docs/x", "same", 1'000'000'000);
  store.before = [&](remote::ScriptedFtp::Turn& turn) {  // it keeps the dates of files
    if (turn.Is("LIST") && store.Exists("/docs/x")) store.Write("/docs/x", "same", 1'000'000'000);
    return false;
  };
  const remote::ConnectionPtr connection = remote::FillSlot(remote::MakeTransport(store.Login()));
  ASSERT_EQ(remote::ConnectionUse(connection, progress, host)->Connect(), remote::ConnectResult::Connected);
  ASSERT_TRUE(Shell("rm -r l/*; mkdir l/docs.; printf same > l/docs./x"));
  Between(At("l"), std::to_string(connection->slot) + ":/");
  Compare();
  host.Answer(kOverwrite).Answer(kYes).Answer(buttons::SkipCancel::kSkip);
  EXPECT_TRUE(Run());
  EXPECT_TRUE(store.Exists("/docs/x"));
  remote::FreeSlot(*connection);
}

TEST_F(Synchronizing, WritesEachSideInItsOwnSpelling) {
  Make("l\\Doc\\Readme", "new");
  Make("l\\Doc\\more", "m");
  ASSERT_EQ(SetTime(Make("r\\DOC\\README", "old"), 1'000'000'000'000'000'000), 0);
  ASSERT_TRUE(Shell("cd r && tar cf ../r.tar DOC"));
  for (const char* right : {"r", "r.tar"}) {
    Between(At("l"), At(right));
    EXPECT_EQ(Compare(), "Doc\\more> Doc\\Readme>");
    ASSERT_TRUE(Run());
  }
  EXPECT_EQ(NamesIn("r\\DOC"), "README more");
  EXPECT_EQ(Contents("r\\DOC\\README"), "new");
  EXPECT_TRUE(Shell("mkdir x && tar xf r.tar -C x && diff -r x r"));
}

TEST_F(Synchronizing, LeavesTheOtherSideAloneWhereItLiesInside) {
  Make("r\\new\\a");
  Between(At("r\\new"), At("r"));
  EXPECT_EQ(Compare(), "a>");
  ASSERT_TRUE(Shell("tar cf r/a.tar -C r new"));
  Between(At("r\\a.tar"), At("r"));
  EXPECT_EQ(Compare(), "a.tar- new\\a=");
  Between(At("r\\a.tar\\missing"), At("r\\new"));
  host.Answer(kOk);
  EXPECT_EQ(Compare(), "a_");
  Between(At("r\\a.tar\\new"), At("r\\a.tar"));
  EXPECT_EQ(Compare(), "a>");
}

TEST_F(Synchronizing, DeletesNothingThroughALink) {
  Make("r\\sub\\x");
  Make("out\\x", "precious");
  MakeFolder("out\\empty");
  EXPECT_EQ(Compare(), "sub\\xX");
  ASSERT_TRUE(Shell("rm -r r/sub && ln -s ../out r/sub"));
  host.Answer(kYes).AnswerAlways(kCancel);
  Run();
  EXPECT_EQ(NamesIn("out"), "empty x");
}

TEST_F(Synchronizing, OnlyWhatLiesOnAStickIsNotTrashed) {
  const SmallVolume stick(MakeFolder("r\\stick"), "size=1m");
  if (!stick.Mounted()) GTEST_SKIP() << "cannot mount here";
  SetVolumeForTests(At("r\\stick"), {.kind = VolumeKind::Removable});
  Make("r\\stick\\a");
  Make("r\\b");
  EXPECT_EQ(Compare(), "bX stick\\aX");
  host.Answer(kYes);
  Operation operation(host, running);
  EXPECT_TRUE(DeleteSideFiles(comparison, VisibleRows(comparison.rows, ~0), kRight, false, operation));
  ForgetVolumesForTests();
  std::set<std::string> trashed;
  for (const TrashEntry& each : ListTrash()) trashed.insert(OriginOfTrashed(each.path));
  EXPECT_TRUE(trashed.contains(At("r\\b")));
  EXPECT_FALSE(trashed.contains(At("r\\stick\\a")) || PathExists(At("r\\stick\\a")));
}

TEST_F(Synchronizing, AsksBeforeItReplacesWhatTheListDidNotShowAndACancelEndsAll) {
  request.rules.asymmetric = false;
  Make("l\\a", "left");
  Make("r\\b");
  EXPECT_EQ(Compare(), "a> b<");
  Make("r\\a", "came later");
  host.Answer(kCancel);
  EXPECT_FALSE(Run());
  EXPECT_EQ(Contents("r\\a"), "came later");
  EXPECT_EQ(NamesIn("l"), "a");
}

TEST_F(Synchronizing, AFolderThatCannotBeMadeIsSkippedWithAllThatBelongsThere) {
  for (const char* file : {"l\\a\\b\\x", "l\\a\\c\\x", "l\\d\\x"}) Make(file);
  EXPECT_EQ(Compare(), "a\\b\\x> a\\c\\x> d\\x>");
  Make("r\\a", "in the way");
  host.Answer(buttons::SkipCancel::kSkip);
  EXPECT_TRUE(Run());
  EXPECT_EQ(NamesIn("r") + NamesIn("r\\d") + Contents("r\\a"), "a dxin the way");
}

TEST_F(Synchronizing, KeepsWhatWasEditedAfterTheComparison) {
  Make("l\\a", "left");
  Make("r\\b", "old");
  ASSERT_TRUE(Shell("tar cf l.tar -C l a"));
  for (const char* left : {"l", "l.tar"}) {
    ASSERT_TRUE(Shell("echo old > r/a && touch -d 2001-01-01 r/a r/b"));
    Between(At(left), At("r"));
    EXPECT_EQ(Compare(), "a> bX");
    Make("r\\a", "edited");
    Make("r\\b", "edited");
    host.Answer(kYes).Answer(buttons::SkipCancel::kSkip).Answer(kCancel);
    EXPECT_FALSE(Run());
    EXPECT_EQ(Contents("r\\a") + Contents("r\\b"), "editededited");
  }
}

TEST_F(Synchronizing, AsksBeforeASourceThatBecameOlderOrEmptyReplacesAGoodFile) {
  const remote::TestServer server(remote::TestServer::Kind::Ftp, At("r"));
  const remote::ConnectionPtr connection = remote::FillSlot(remote::MakeTransport(server.Settings()));
  ASSERT_EQ(remote::ConnectionUse(connection, progress, host)->Connect(), remote::ConnectResult::Connected);
  const fsplugin::SamplePlugin sample(At(), "r");
  const std::string slot = std::to_string(connection->slot) + ":/";
  const struct {
    std::string from, to;
    int skip;
  } cases[] = {{At("l"), At("r"), kSkip},   {At("l"), At("r.tar"), buttons::SkipCancel::kSkip},
               {At("l"), slot, kSkip},      {slot, At("l"), kSkip},
               {At("l"), "\\\\\\r", kSkip}, {"\\\\\\r", At("l"), kSkip}};
  for (const auto& [from, to, skip] : cases) {
    SCOPED_TRACE(from + " to " + to);
    const std::string source = from == At("l") ? "l" : "r", target = source == "l" ? "r" : "l";
    ASSERT_TRUE(Shell("for f in empty newer older; do echo good > " + target + "/$f; echo newest > " +
                      source + "/$f; done; touch -d 2014-01-01 " + target + "/*; touch -d 2016-01-01 " +
                      source + "/*; tar cf r.tar -C r empty newer older"));
    Between(from, to);
    EXPECT_EQ(Compare(), "empty> newer> older>");
    ASSERT_TRUE(
        Shell("cd " + source + " && : > empty && echo the newest > newer && touch -d 2010-01-01 older"));
    host.Answer(skip).Answer(skip);
    running = std::make_shared<Progress>();
    EXPECT_TRUE(Run());
    EXPECT_EQ(host.AnswersLeft(), 0);
    if (to == At("r.tar")) ASSERT_TRUE(Shell("tar xf r.tar -C r"));
    EXPECT_EQ(Contents(target + "\\empty") + Contents(target + "\\newer") + Contents(target + "\\older"),
              "good\nthe newest\ngood\n");
  }
  remote::FreeSlot(*connection);
}

TEST_F(Synchronizing, WritesNothingWhereADriveWasRemovedAfterTheComparison) {
  Make("l\\a", "new");
  Make("l\\b\\c", "new");
  for (const char* drive : {"r", "r\\b"}) {
    const SmallVolume volume(MakeFolder(drive), "size=1m");
    if (!volume.Mounted()) GTEST_SKIP() << "cannot mount here";
    ASSERT_TRUE(Shell("mkdir -p r/b"));
    EXPECT_EQ(Compare(), "a> b\\c>");
    ASSERT_TRUE(Shell("umount -l " + HostAt(drive)));
    host.Answer(kOk);
    EXPECT_FALSE(Run());
    EXPECT_TRUE(Shell("test ! -e r/b/c")) << drive;
  }
}

TEST_F(Synchronizing, KeepsWhatChangedInAnArchiveAfterTheComparison) {
  for (const char* name : {"l\\came", "l\\edited", "l\\old"}) Make(name, "left");
  ASSERT_TRUE(Shell("cd r && touch -d 2001-01-01 edited old doomed gone spared && tar cf ../r.tar *"));
  Between(At("l"), At("r.tar"));
  EXPECT_EQ(Compare(), "came> doomedX edited> goneX old> sparedX");
  ASSERT_TRUE(Shell("cd r && mv gone GONE && echo new | tee came edited > spared && tar cf ../r.tar *"));
  host.Answer(kYes).AnswerAlways(buttons::SkipCancel::kSkip);
  EXPECT_TRUE(Run());
  EXPECT_TRUE(Shell("mkdir x && tar xf r.tar -C x && rm r/doomed && cp l/old r && diff -r r x"));
}

TEST_F(Synchronizing, AnArchiveIsComparedWhenNobodyElseChangesIt) {
  for (const bool deletes : {false, true}) {
    ASSERT_TRUE(Shell("echo old >r/a && touch -d 2001-01-01 r/a && tar cf r.tar -C r a"));
    if (deletes)
      ASSERT_TRUE(Shell("rm l/a"));
    else
      Make("l\\a", "left");
    Between(At("l"), At("r.tar"));
    EXPECT_EQ(Compare(), deletes ? "aX" : "a>");
    Operation moving(host, std::make_shared<Progress>());
    auto other = std::make_unique<archives::HeldArchive>(At("r.tar"), archives::kTar);
    ASSERT_EQ(other->Take(moving), archives::PackOutcome::Done);
    running = std::make_shared<Progress>();
    if (deletes) host.Answer(kYes);
    host.Answer(buttons::SkipCancel::kSkip);
    auto run = std::async(std::launch::async, [&] { return Run(); });
    while (!running->State().text.starts_with("Waiting")) std::this_thread::yield();
    ASSERT_TRUE(Shell("echo moved in >r/a && tar cf r.tar -C r a"));
    other.reset();
    EXPECT_TRUE(run.get());
    EXPECT_TRUE(Shell("tar xOf r.tar a | grep moved")) << deletes;
  }
}

TEST_F(Synchronizing, ANewFileDoesNotTakeThePlaceOfAPackedTar) {
  Make("l\\new");
  Make("r\\a");
  ASSERT_TRUE(Shell("tar czf r.tar.gz -C r a"));
  Between(At("l"), At("r.tar.gz"));
  request.rules.asymmetric = false;
  EXPECT_EQ(Compare(), "new> r.tar<");
  host.Answer(kOk);
  EXPECT_FALSE(Run());
  EXPECT_TRUE(Shell("tar tzf r.tar.gz a"));
}

TEST_F(Synchronizing, WritesNothingThroughALinkThatReplacedAFolder) {
  Make("l\\sub\\deep\\x", "left");
  MakeFolder("r\\sub\\deep");
  MakeFolder("out\\deep");
  EXPECT_EQ(Compare(), "sub\\deep\\x>");
  ASSERT_TRUE(Shell("rm -r r/sub && ln -s ../out r/sub"));
  host.AnswerAlways(kOk);
  EXPECT_FALSE(Run());
  EXPECT_EQ(NamesIn("out\\deep"), "");

  ASSERT_TRUE(Shell("rm r/sub"));
  EXPECT_EQ(Compare(), "sub\\deep\\x>");
  ASSERT_TRUE(Shell("ln -s ../out r/sub"));
  EXPECT_FALSE(Run()) << "nor through one that came where no folder was";
  EXPECT_EQ(NamesIn("out\\deep"), "");
}

TEST_F(Synchronizing, GivesNoForeignFolderTheModeOfAListedOne) {
  Make("l\\locked\\a");
  Make("l\\z", "new");
  MakeFolder("out");
  ASSERT_TRUE(Shell("chmod 555 l/locked && chmod 755 out"));
  (void)Compare();
  Make("r\\z", "came later");
  host.meanwhile = [&] { ASSERT_TRUE(Shell("mv r/locked aside && ln -s ../out r/locked")); };
  host.AnswerAlways(kFirstAnswer);
  (void)Run();
  EXPECT_FALSE(host.meanwhile);
  EXPECT_TRUE(Shell("test $(stat -c %a out) = 755"));
  ASSERT_TRUE(Shell("chmod -R u+w l aside"));
}

TEST_F(Synchronizing, DeletesJustTheListedNamesFromAnArchive) {
  for (const char* name : {"l\\a", "l\\doc\\x", "l\\keep"}) Make(name);
  ASSERT_TRUE(Shell("cp -a l/. r && cd r && mkdir Doc && touch A Doc/x '*' && tar cf ../r.tar *"));
  Between(At("l"), At("r.tar"));
  Compare();
  host.Answer(kYes);
  ASSERT_TRUE(Run());
  EXPECT_TRUE(Shell("mkdir x && tar xf r.tar -C x && rmdir x/Doc && diff -r l x"));
}

TEST_F(Synchronizing, AnArchiveThatBrokeOffMarksNothingForDeletion) {
  for (const char* name : {"r\\a", "r\\sub\\b", "r\\z"}) Make(name, RandomBytes(20000));
  ASSERT_TRUE(Shell("tar cf whole.tar -C r a sub z"));
  host.AnswerAlways(kOk);
  // Within a file, exactly between two, and within a header.
  for (const std::string cut :
       {"9000 whole.tar > 1.tar", "20992 whole.tar > 2.tar", "21100 whole.tar > 3.tar"}) {
    ASSERT_TRUE(Shell("head -c " + cut));
    Between(At(cut.substr(cut.size() - 5)), At("r"));
    EXPECT_EQ(Compare().find('X'), std::string::npos) << cut;
  }
}

// It lists UTC.
TEST_F(Synchronizing, AServerOfAnotherTimeZoneBringsNoOldVersionBack) {
  remote::FtpStore store;
  store.MakeFolder("/pub");
  const remote::ConnectionPtr connection = BesideServer(store);
  request.rules.asymmetric = false;
  const std::pair<const char*, double> zones[] = {
      {"EST5", -5}, {"CET-1", 1}, {"IST-5:30", 5.5}, {"NST3:30", -3.5}, {"NPT-5:45", 5.75}};
  for (const auto& [name, hours] : zones) {
    const TimeZone zone(name);
    const std::time_t now = std::time(nullptr);
    request.hourOffset = 0;
    store.Write("/pub/f", "edited there, an hour ago", now - 3600);
    ASSERT_EQ(SetTime(Make("l\\f", "edited here, half an hour ago"), (now - 1800) * 1'000'000'000 + 1), 0);
    Compare();
    host.Answer(kOk);
    EXPECT_FALSE(Run());
    EXPECT_EQ(comparison.request.hourOffset, hours) << name;
    request.hourOffset = hours;
    EXPECT_EQ(Compare(), "f>") << name;
    ASSERT_TRUE(Run());
    EXPECT_EQ(store.Contents("/pub/f"), Contents("l\\f"));
  }
  EXPECT_EQ(store.Names("/pub"), std::vector<std::string>{"f"});
  {
    store.manners.hoursEast = 5.75;
    request.hourOffset = 0;
    Compare();
    host.Answer(kOk);
    EXPECT_FALSE(Run());
    EXPECT_EQ(comparison.request.hourOffset, -5.75);
    store.manners.hoursEast = 0;
  }
  {
    const TimeZone tenMinutesSlow("XYZ0:10");  // like a clock of the server that is fast
    request.hourOffset = 0;
    Compare();
    EXPECT_TRUE(Run());
    EXPECT_EQ(comparison.request.hourOffset, 0);
  }

  store.before = [](remote::ScriptedFtp::Turn& turn) {
    return turn.Is("MKD") && (turn.control.Say("550 no"), true);
  };
  store.Write("/pub/f", "theirs");
  Compare();
  host.Answer(kNo);  // no other zone could be found out
  EXPECT_FALSE(Run());
  EXPECT_EQ(store.Contents("/pub/f"), "theirs");
  remote::FreeSlot(*connection);
}

// The difference of the zones is that of today.
TEST_F(Synchronizing, NorDoFilesOfSummerInWinterAndThoseThatAreListedWithoutATimeOfDay) {
  remote::FtpStore store;
  constexpr std::time_t kHour = 3600, kDay = 24 * kHour;
  const std::time_t now = std::time(nullptr), summer = now / 60 * 60 - 5 * kDay,
                    lastYear = (now / kDay - 400) * kDay;
  std::tm today;
  gmtime_r(&now, &today);
  const auto dayOfYear = [&](int ago) {
    return std::to_string((today.tm_yday - ago + 365) % 365 + 1) + "/0";
  };
  const std::string summerTimeHasJustEnded = "EST5EDT,J" + dayOfYear(60) + ",J" + dayOfYear(2);
  const TimeZone zone(summerTimeHasJustEnded.c_str());
  const auto write = [&](const std::string& name, std::time_t here, std::time_t there) {
    store.Write("/pub/" + name, name + (there > here ? " later" : ""), there);
    ASSERT_EQ(SetTime(Make("l\\" + name, name + (here > there ? " later" : "")), here * 1'000'000'000), 0);
  };
  struct {
    bool tellsUtc;
    int hoursEast;
    double hourOffset;
  } const servers[] = {{false, 0, -5}, {true, 0, -5}, {true, 9, 0}};
  for (const auto& server : servers) {
    store.manners.namesMlsd = server.tellsUtc;
    store.manners.hoursEast = server.hoursEast;
    write("same", summer, summer);
    write("there", summer, summer + kHour / 2);
    write("here", summer + kHour / 2 + 10, summer);
    write("old evening", lastYear - kHour, lastYear - kHour);
    write("old morning", lastYear + kHour, lastYear + kHour);
    write("old there", lastYear - kDay, lastYear + 2 * kHour);
    const remote::ConnectionPtr connection = remote::FillSlot(remote::MakeTransport(store.Login()));
    ASSERT_TRUE(remote::ConnectionUse(connection, progress, host)->StayConnected());
    Between(At("l"), std::to_string(connection->slot) + ":/pub");
    request.rules.asymmetric = false;
    request.hourOffset = server.hourOffset;
    EXPECT_EQ(Compare(), "here> old evening= old morning= old there< same= there<");
    EXPECT_TRUE(Run());
    EXPECT_EQ(store.Contents("/pub/here") + Contents("l\\there"), "here laterthere later");
    EXPECT_EQ(Compare(), "here= old evening= old morning= old there= same= there=");
    remote::FreeSlot(*connection);
  }
}

// They bear the times that the server lists, without seconds and, when they are old, without a time of day.
TEST_F(Synchronizing, CopiesThatF5HasBroughtAreEqualAndGoOverNothingNewer) {
  constexpr std::time_t kHour = 3600, kDay = 24 * kHour;
  const std::time_t now = std::time(nullptr), minute = (now - kDay) / 60 * 60,
                    old = (now / kDay - 400) * kDay;
  remote::FtpStore store;
  for (const bool tellsUtc : {true, false})
    for (const int hours : {0, 5, -5}) {  // between the server, in the east, and this computer
      store.manners.namesMlsd = tellsUtc;
      store.manners.hoursEast = hours;
      const auto fetched = [&](const std::string& name, std::time_t time) {
        store.Write("/pub/" + name, name, time);
        const std::time_t listed = time == old + 40'000 ? old : time / 60 * 60 + hours * kHour;
        ASSERT_EQ(SetTime(Make("l\\" + name, name), listed * 1'000'000'000), 0);
      };
      fetched("a", minute + 42);
      fetched("changed", minute + 42);
      store.Write("/pub/changed", "by a colleague", minute + 2 * kHour);
      fetched("old", old + 40'000);
      const remote::ConnectionPtr connection = remote::FillSlot(remote::MakeTransport(store.Login()));
      ASSERT_TRUE(remote::ConnectionUse(connection, progress, host)->StayConnected());
      Between(At("l"), std::to_string(connection->slot) + ":/pub");
      request.rules.asymmetric = false;
      request.hourOffset = -hours;
      EXPECT_EQ(Compare(), hours > 0 ? "a= changed# old=" : "a= changed< old=") << tellsUtc << hours;
      if (tellsUtc && hours == 0) {
        store.Write("/pub/odd", "x", minute + 43);
        Compare();
        EXPECT_TRUE(Run());
        Entry fetched;
        EXPECT_EQ(Stat(At("l\\odd"), fetched), 0);
        EXPECT_EQ(fetched.modified, (minute + 43) * 1'000'000'000);
        store.Remove("/pub/odd");
        EXPECT_TRUE(Shell("rm l/odd"));
      }
      remote::FreeSlot(*connection);
    }
}

TEST_F(Synchronizing, ALinkAtTheTargetHoldsUpOnlyWhatWouldGoBehindIt) {
  for (const char* name : {"a", "docs\\x", "docs\\sub\\y", "zoo\\z"}) Make("l\\" + std::string(name));
  ASSERT_TRUE(Shell("mkdir elsewhere && ln -s ../elsewhere r/docs"));
  Compare();
  for (SyncRow& row : comparison.rows)
    if (row.has[kLeft]) row.direction = Direction::ToRight;
  host.Answer(buttons::SkipCancel::kSkip);
  EXPECT_TRUE(Run());
  EXPECT_TRUE(PathExists(At("r\\a")) && PathExists(At("r\\zoo\\z")));
  EXPECT_TRUE(Shell("test ! -e elsewhere/x -a ! -e elsewhere/sub"));
}

TEST_F(Synchronizing, WhatWasWrittenOnAServerInTheSameMinuteIsAskedAbout) {
  remote::FtpStore store;
  const std::time_t minute = std::time(nullptr) / 60 * 60 - 600;
  store.Write("/pub/f", "theirs, later", minute + 45);
  ASSERT_EQ(SetTime(Make("l\\f", "mine"), (minute + 15) * 1'000'000'000), 0);
  const remote::ConnectionPtr connection = BesideServer(store);
  EXPECT_EQ(Compare(), "f>");
  constexpr int kSkip = kFirstAnswer + 2;
  host.Answer(kSkip);
  EXPECT_TRUE(Run());
  EXPECT_EQ(store.Contents("/pub/f"), "theirs, later");
  remote::FreeSlot(*connection);
}

TEST_F(Synchronizing, ANewerLinkIsTakenOverLikeANewerFile) {
  ASSERT_TRUE(
      Shell("ln -s new l/current; ln -s old r/current; touch -h -d 2026-06-02 l/current; "
            "touch -h -d 2026-06-01 r/current"));
  EXPECT_EQ(Compare(), "current>");
  ASSERT_TRUE(Run());
  EXPECT_TRUE(Shell("test $(readlink r/current) = new"));
  EXPECT_EQ(Compare(), "current=");
}

TEST_F(Synchronizing, TheTrashTakesNoPart) {
  const std::string data = HostEnv("XDG_DATA_HOME");
  ASSERT_FALSE(data.empty());
  ASSERT_TRUE(Shell("mkdir -p '" + data + "/Trash/files' '" + data + "/sub/Trash' r/Trash && cd '" + data +
                    "' && touch Trash/files/x sub/Trash/z && cd - && touch r/Trash/earlier"));
  Between(ProgramPath(data), At("r"));
  EXPECT_EQ(Compare(), "sub\\Trash\\z> Trash\\earlier_") << "what an earlier run has copied is left alone";
}

TEST_F(Synchronizing, AnUnreadableFolderKeepsItsPartner) {
  if (geteuid() == 0) GTEST_SKIP() << "root reads everything";
  Make("l\\sub\\x");
  Make("r\\sub\\x");
  ASSERT_TRUE(Shell("chmod 0 l/sub"));
  host.Answer(kOk);
  EXPECT_EQ(Compare(), "sub\\x_");
  ASSERT_TRUE(Shell("chmod 700 l/sub"));
}

TEST_F(Synchronizing, GoesThroughAZipAndComparesItsContents) {
  if (!Installed("zip")) GTEST_SKIP();
  MakeRandomTree("l", 2);
  MakeRandomTree("old", 1);
  ASSERT_TRUE(Shell("ln -s d0 l/link && cd old && zip -qr ../a.zip ."));
  Between(At("l"), At("a.zip"));
  Compare();
  host.Answer(kYes);
  ASSERT_TRUE(Run());
  Between(At("a.zip"), At("r"));
  Compare();
  ASSERT_TRUE(Run());
  EXPECT_TRUE(Shell("diff -r --no-dereference l r"));

  Make("l\\same", "abc");
  ASSERT_TRUE(Shell("cd l && zip -q ../a.zip same"));
  request.masks = "same";
  request.rules.byContent = request.rules.ignoreDates = true;
  Make("r\\same", "abd");
  EXPECT_EQ(Compare(), "same#");
  Make("r\\same", "abc");
  EXPECT_EQ(Compare(), "same=");
}

TEST_F(Synchronizing, GoesThroughAServer) {
  MakeRandomTree("l", 2);
  MakeRandomTree("served", 1);
  Make("l\\new\\deep\\x");
  const remote::TestServer server(remote::TestServer::Kind::Ftp, At("served"));
  const remote::ConnectionPtr connection = remote::FillSlot(remote::MakeTransport(server.Settings()));
  ASSERT_EQ(remote::ConnectionUse(connection, progress, host)->Connect(), remote::ConnectResult::Connected);
  const std::string slot = std::to_string(connection->slot) + ":/";
  ASSERT_TRUE(Shell("find served -type f | xargs touch -d 2001-01-01"));
  Between(At("l"), slot);
  Compare();
  host.Answer(kYes);
  EXPECT_TRUE(Run());
  EXPECT_EQ(Compare().find_first_of("<>X_#"), std::string::npos);
  Between(slot, At("r"));
  Compare();
  EXPECT_TRUE(Run());
  EXPECT_TRUE(Shell("diff -r l r"));
  remote::FreeSlot(*connection);
}

TEST_F(Synchronizing, KeepsWhatChangedOnAServerAfterTheComparison) {
  const remote::TestServer server(remote::TestServer::Kind::Ftp, At("r"));
  const remote::ConnectionPtr connection = remote::FillSlot(remote::MakeTransport(server.Settings()));
  ASSERT_EQ(remote::ConnectionUse(connection, progress, host)->Connect(), remote::ConnectResult::Connected);
  Between(At("l"), std::to_string(connection->slot) + ":/");
  const struct {
    const char *before, *shown;
  } cases[] = {{"touch r/a", "aX"}, {"touch l/a; touch -d 2001-01-01 r/a", "a>"}, {"rm r/a", "a>"}};
  for (const auto& each : cases) {
    ASSERT_TRUE(Shell(each.before));
    EXPECT_EQ(Compare(), each.shown);
    Make("r\\a", "edited");
    if (each.shown[1] == 'X') host.Answer(kYes);
    host.Answer(kCancel);
    running = std::make_shared<Progress>();
    EXPECT_FALSE(Run()) << each.before;
    EXPECT_EQ(Contents("r\\a"), "edited") << each.before;
  }
  remote::FreeSlot(*connection);
}

TEST_F(Synchronizing, ALineThatWasNotUnderstoodIsNoMissingFile) {
  Make("r\\a");
  host.AnswerAlways(kOk);
  const std::string usual =
      "total 8\r\ndrwxr-xr-x 2 u g 0 Jan  1  2001 .\r\ndrwxr-xr-x 2 u g 0 Jan  1  2001 ..\r\n";
  const struct {
    std::string listing, shown;
  } cases[] = {{usual, "aX"}, {usual + "?? 12 yesterday <a>\r\n", "a_"}};
  for (const auto& each : cases) {
    const remote::ScriptedFtp server([&](remote::ScriptedFtp::Turn& turn) {
      if (!turn.Is("LIST")) return false;
      turn.control.Say("150 here");
      turn.data().Send(each.listing);
      turn.control.Say("226 done");
      return true;
    });
    const remote::ConnectionPtr connection = remote::FillSlot(remote::MakeTransport(server.Settings()));
    ASSERT_EQ(remote::ConnectionUse(connection, progress, host)->Connect(), remote::ConnectResult::Connected);
    Between(std::to_string(connection->slot) + ":/", At("r"));
    EXPECT_EQ(Compare(), each.shown);
    Between(At("r"), std::to_string(connection->slot) + ":/");
    EXPECT_EQ(Compare(), each.shown == "aX" ? "a>" : "a_");
    remote::FreeSlot(*connection);
  }
}

TEST_F(Synchronizing, WhatAServerKeepsToItselfIsNoMissingFile) {
  for (const char* name : {"a", "b", "c", "d", "secret\\x", ".htaccess"}) Make("r\\" + std::string(name));
  host.AnswerAlways(kOk);
  remote::FtpStore store;
  store.manners.hidesDotFiles = true;
  for (const char* folder : {"/secret", "/shut"}) store.MakeFolder(folder, false);
  const remote::ConnectionPtr connection = remote::FillSlot(remote::MakeTransport(store.Login()));
  ASSERT_EQ(remote::ConnectionUse(connection, progress, host)->Connect(), remote::ConnectResult::Connected);
  Between(std::to_string(connection->slot) + ":/", At("r"));
  EXPECT_EQ(Compare(), ".htaccessX aX bX cX dX secret\\x_");
  EXPECT_EQ(host.Questions().back().text, FormatText(text::kCannotRead, "\r\n/secret\r\n/shut"));
  store.manners.mostEntries = 4;  // ".", ".." and the folders
  store.Write("/zoo", "x");
  EXPECT_EQ(Compare().find('X'), std::string::npos);
  remote::FreeSlot(*connection);
}

// To the client, a data connection that something on the way has cut ends like a whole listing.
TEST_F(Synchronizing, WhatACutListingLacksIsNotDeleted) {
  remote::FtpStore store;
  for (const std::string name : {"a", "b", "c", "d"}) store.Write("/" + name, "x");
  for (const char* name : {"b", "d", "old", "sub\\old"}) Make("r\\" + std::string(name));
  const remote::ConnectionPtr connection = remote::FillSlot(remote::MakeTransport(store.Login()));
  ASSERT_EQ(remote::ConnectionUse(connection, progress, host)->Connect(), remote::ConnectResult::Connected);
  Between(std::to_string(connection->slot) + ":/", At("r"));
  constexpr std::size_t kLines = 4;  // ".", "..", "a" and "b"
  store.manners.cutsListing = kLines;
  EXPECT_EQ(Compare().find(" dX"), std::string::npos) << "STAT tells of d";

  store.manners.listsByStatus = false;
  store.manners.cutsListing = kLines;
  EXPECT_EQ(Compare().find(" dX"), std::string::npos) << "a second LIST tells of d";

  store.manners.cutsListing = kLines;
  store.manners.cutsEachListing = true;
  EXPECT_NE(Compare().find(" dX"), std::string::npos);
  store.manners.cutsListing.reset();
  host.Answer(buttons::SkipCancel::kSkip);
  EXPECT_TRUE(Run());
  for (const char* name : {"b", "d", "old", "sub\\old"})
    EXPECT_TRUE(PathExists(At("r\\" + std::string(name))));
  store.manners.cutsListing = kLines;
  Compare();  // only the files themselves tell now
  host.Answer(buttons::SkipCancel::kSkip);
  EXPECT_TRUE(Run());
  EXPECT_TRUE(PathExists(At("r\\d")));
  store.manners.cutsListing.reset();
  Compare();
  host.Answer(kYes);
  EXPECT_TRUE(Run());
  EXPECT_TRUE(PathExists(At("r\\d")) && !PathExists(At("r\\old")) && !PathExists(At("r\\sub\\old")));
  remote::FreeSlot(*connection);
}

TEST_F(Synchronizing, NothingBehindALinkIsDeletedThoughItLooksLikeAFolder) {
  remote::FtpStore store;
  store.manners.linksAsFolders = true;
  for (const char* file : {"/other/precious", "/other/deep/x", "/pub/old", "/pub/sub/old"})
    store.Write(file, "x");
  store.Link("/pub/link", "/other");
  const remote::ConnectionPtr connection = remote::FillSlot(remote::MakeTransport(store.Login()));
  ASSERT_EQ(remote::ConnectionUse(connection, progress, host)->Connect(), remote::ConnectResult::Connected);
  Between(At("l"), std::to_string(connection->slot) + ":/pub");
  EXPECT_EQ(Compare(), "oldX link\\preciousX link\\deep\\xX sub\\oldX");
  host.Answer(kYes).Answer(kFirstAnswer);  // skip
  EXPECT_TRUE(Run());
  EXPECT_TRUE(store.Exists("/other/precious") && store.Exists("/other/deep/x"));
  EXPECT_FALSE(store.Exists("/pub/old") || store.Exists("/pub/sub/old"));

  store.manners.linksAsFolders = false;
  store.Write("/pub/gone/x", "x");
  EXPECT_EQ(Compare(), "gone\\xX");
  store.Remove("/pub/gone");
  store.Write("/other/x", "x");
  store.Link("/pub/gone", "/other");
  host.Answer(kYes).Answer(kFirstAnswer);
  EXPECT_TRUE(Run());
  EXPECT_TRUE(store.Exists("/other/x"));
  remote::FreeSlot(*connection);
}

TEST_F(Synchronizing, AConnectionThatIsCutIsNoMissingFolder) {
  for (const char* name : {"one\\f", "site2\\f"}) Make("l\\" + std::string(name));
  std::atomic<int> cuts = 0;
  remote::FtpStore store;
  for (const char* folder : {"/pub/one", "/pub/site2"}) store.MakeFolder(folder);
  store.before = [&](remote::ScriptedFtp::Turn& turn) {
    const bool cut = (turn.Is("CWD") || turn.Is("USER")) && cuts > 0 && cuts-- > 0;
    if (cut) turn.control.Close();
    return cut;
  };
  const remote::ConnectionPtr connection = remote::FillSlot(remote::MakeTransport(store.Login()));
  ASSERT_EQ(remote::ConnectionUse(connection, progress, host)->Connect(), remote::ConnectResult::Connected);
  Between(At("l"), std::to_string(connection->slot) + ":/pub");
  Compare();
  cuts = 1;
  EXPECT_TRUE(Run());
  EXPECT_TRUE(store.Exists("/pub/one/f") && store.Exists("/pub/site2/f"));

  store.Remove("/pub/one/f");
  store.Remove("/pub/site2/f");
  Compare();
  host.AnswerAlways(kCancel);
  cuts = 1000;
  EXPECT_FALSE(Run());
  for (const auto& question : host.Questions())
    EXPECT_EQ(question.text.find("remote directory"), std::string::npos) << question.text;
  cuts = 0;
  remote::FreeSlot(*connection);
}

TEST_F(Synchronizing, ACancelledTransferIsNotSentBackOverTheGoodFile) {
  MakeFolder("l");
  MakeFolder("served");
  const remote::TestServer server(remote::TestServer::Kind::Ftp, At("served"));
  const remote::ConnectionPtr connection = remote::FillSlot(remote::MakeTransport(server.Settings()));
  ASSERT_EQ(remote::ConnectionUse(connection, progress, host)->Connect(), remote::ConnectResult::Connected);
  Between(At("l"), std::to_string(connection->slot) + ":/");
  request.rules.asymmetric = false;
  host.AnswerAlways(kOk);
  const struct {
    std::string from, to, there, back, part;
  } cases[] = {{"l", "served", "a>", "a<", "served\\a"}, {"served", "l", "a<", "a>", "l\\a.part"}};
  for (const auto& c : cases) {
    Make(c.from + "\\a", RandomBytes(4'000'000));
    ASSERT_TRUE(Shell("rm -f " + c.to + "/a && touch -d 2001-01-01 " + c.from + "/a"));
    EXPECT_EQ(Compare(), c.there);
    running->SetSpeedLimit(100'000);
    std::jthread canceller([&](std::stop_token stop) {
      for (Entry part; !stop.stop_requested() && (Stat(At(c.part), part) != 0 || part.size == 0);)
        std::this_thread::yield();
      running->Cancel();
    });
    EXPECT_FALSE(Run());
    canceller = {};
    EXPECT_TRUE(Shell("test $(date -r " + c.from + "/a +%Y) = 2001"));
    EXPECT_NE(Compare(), c.back);
    ASSERT_EQ(MainSettings().ReplaceSection("UnfinishedUploads", {}), 0);
    ASSERT_TRUE(Shell("touch -d 1999-01-01 " + c.from + "/a"));
    EXPECT_NE(Compare(), c.back) << "nor on another computer or over an older version";
    running = std::make_shared<Progress>();
  }
  EXPECT_TRUE(Shell("rmdir l"));
  remote::FreeSlot(*connection);
}

TEST_F(Synchronizing, APartThatACrashHasLeftOnAServerIsNotFetchedOverTheGoodFile) {
  MakeFolder("served");
  const remote::TestServer server(remote::TestServer::Kind::Ftp, At("served"));
  const remote::ConnectionPtr connection = remote::FillSlot(remote::MakeTransport(server.Settings()));
  ASSERT_EQ(remote::ConnectionUse(connection, progress, host)->Connect(), remote::ConnectResult::Connected);
  Between(At("l"), std::to_string(connection->slot) + ":/");
  request.rules.asymmetric = false;
  Make("l\\a", RandomBytes(4'000'000));
  ASSERT_TRUE(Shell("touch -d 2001-01-01 l/a"));
  EXPECT_EQ(Compare(), "a>");
  const std::string settings = HostPath(MainSettings().Path());
  running->SetSpeedLimit(400'000);
  std::jthread crash([&](std::stop_token stop) {
    for (Entry part; !stop.stop_requested() && (Stat(At("served\\a"), part) != 0 || part.size == 0);)
      std::this_thread::yield();
    EXPECT_TRUE(Shell("cp served/a part && cp '" + settings + "' settings"));
    running->SetSpeedLimit(0);
  });
  EXPECT_TRUE(Run());
  crash.join();
  EXPECT_EQ(Compare(), "a=");

  // What a crash in the middle of it would have left.
  EXPECT_TRUE(Shell("cp part served/a && cp settings '" + settings + "' && touch -d 2001-01-01 l/a"));
  EXPECT_EQ(Compare(), "a>");
  host.AnswerAlways(kFirstAnswer);
  running = std::make_shared<Progress>();
  EXPECT_TRUE(Run());
  EXPECT_EQ(Compare(), "a=");
  EXPECT_TRUE(Shell("cmp l/a served/a"));
  remote::FreeSlot(*connection);
}

TEST_F(Synchronizing, AServersFolderThatIsNotMadeOrHasBecomeALinkHoldsUpOnlyItsOwnFiles) {
  remote::FtpStore store;
  for (const char* name : {"/pub/notes", "/pub/docs/x", "/elsewhere/x"})
    store.Write(name, "old", 1'000'000'000);
  for (const char* name : {"docs\\x", "notes\\n", "notes\\sub\\n", "z\\n"})
    Make("l\\" + std::string(name), "new");
  const remote::ConnectionPtr connection = BesideServer(store);
  request.rules.asymmetric = false;
  EXPECT_EQ(Compare(), "notes< docs\\x> notes\\n> notes\\sub\\n> z\\n>");
  comparison.rows[0].direction = Direction::None;
  store.Remove("/pub/docs");
  store.Link("/pub/docs", "/elsewhere");
  host.Answer(buttons::SkipCancel::kSkip).Answer(buttons::SkipCancel::kSkip);
  EXPECT_TRUE(Run());
  EXPECT_EQ(store.Contents("/elsewhere/x"), "old");
  EXPECT_EQ(store.Contents("/pub/notes"), "old");
  EXPECT_EQ(store.Contents("/pub/z/n"), "new");
  remote::FreeSlot(*connection);
}

TEST_F(Synchronizing, WhatAColleagueWritesDuringALongRunIsNewerAfterIt) {
  remote::FtpStore store;
  store.MakeFolder("/pub");
  store.before = [&store](remote::ScriptedFtp::Turn& turn) {
    if (turn.Is("STOR b")) store.Write("/pub/a", "by a colleague", std::time(nullptr) + 120);
    return false;
  };
  for (const char* name : {"l\\a", "l\\b"}) Make(name, "mine");
  const remote::ConnectionPtr connection = BesideServer(store);
  EXPECT_EQ(Compare(), "a> b>");
  EXPECT_TRUE(Run());
  request.rules.asymmetric = false;
  EXPECT_EQ(Compare(), "a< b=");
  remote::FreeSlot(*connection);
}

TEST_F(Synchronizing, NorIsOneOfALostConnectionThatAFastClockHasDated) {
  remote::FtpStore store;
  store.MakeFolder("/pub");
  store.manners.namesMlsd = true;
  const remote::ConnectionPtr connection = BesideServer(store);
  request.rules.asymmetric = false;
  constexpr FileTime kOld = 1'000'000'000'000'000'000;
  ASSERT_EQ(SetTime(Make("l\\a", RandomBytes(100'000)), kOld), 0);
  Compare();
  store.manners.hangsUpAfter = 1000;
  const auto gone = std::make_shared<std::atomic<bool>>(false);
  store.before = [gone](remote::ScriptedFtp::Turn& turn) {
    if (turn.Is("STOR")) *gone = true;
    return *gone && turn.Is("USER") && (turn.control.Say("421 closed"), true);
  };
  host.AnswerAlways(kNo);
  EXPECT_FALSE(Run());
  *gone = false;
  store.Write("/pub/a", store.Contents("/pub/a"), std::time(nullptr) + 300);
  ASSERT_TRUE(remote::ConnectionUse(connection, progress, host)->StayConnected());
  EXPECT_EQ(Compare(), "a>");
  Entry local;
  EXPECT_EQ(Stat(At("l\\a"), local), 0);
  EXPECT_EQ(local.modified, kOld);
  store.Write("/pub/a", Contents("l\\a"));
  EXPECT_EQ(Compare(), "a#") << "it has arrived whole, after all, but without its date";
  store.Write("/pub/a", Contents("l\\a").substr(0, 90'000), std::time(nullptr) + 1000);
  EXPECT_EQ(Compare(), "a#") << "a colleague may have cut off its end since";
  store.Write("/pub/a", Contents("l\\a"), std::time(nullptr) + 1000);
  EXPECT_EQ(Compare(), "a<") << "a colleague has changed it since";
  for (const char* more : {"", "more"}) {
    store.Write("/pub/a", std::string(50'000, 'c') + more);
    EXPECT_EQ(Compare(), "a<") << "he has sent his own version at once";
  }
  store.Write("/pub/a", Contents("l\\a") + "more");
  EXPECT_EQ(Compare(), "a<");
  store.Write("/pub/a", Contents("l\\a"), 900'000'000);
  EXPECT_EQ(Compare(), "a>") << "an old version stands there";
  const std::string edited = "edited" + Contents("l\\a").substr(6);
  ASSERT_EQ(SetTime(Make("l\\a", edited), (std::time(nullptr) + 1000) * 1'000'000'000), 0);
  EXPECT_EQ(Compare(), "a>");
  remote::FreeSlot(*connection);
}

// The server has emptied the file by then.
TEST_F(Synchronizing, NorIsASmallOneThatWasCancelledBeforeTheServerAnswered) {
  remote::FastClock clock;
  remote::FtpStore store;
  store.MakeFolder("/pub");
  const remote::ConnectionPtr connection = BesideServer(store);
  request.rules.asymmetric = false;
  ASSERT_EQ(SetTime(Make("l\\a", "photo"), 1'000'000'000'000'000'000), 0);
  Compare();
  store.before = [this, &store](remote::ScriptedFtp::Turn& turn) {
    if (!turn.Is("STOR")) return false;
    store.Write("/pub/a", "");
    running->Cancel();
    return true;
  };
  EXPECT_FALSE(Run());
  store.before = {};
  EXPECT_EQ(Compare(), "a>");
  remote::FreeSlot(*connection);
}

// Who copies a file gives it its old date at the end, so the part that was taken meanwhile looks newer.
TEST_F(Synchronizing, APartOfAFileThatWasStillBeingWrittenDoesNotReplaceTheWhole) {
  constexpr std::time_t kOld = 1'000'000'000;
  const std::string part(100'000, '\0'), whole = part + part;
  request.rules.asymmetric = false;
  const auto restore = [&](const char* name, const std::string& old) {
    ASSERT_EQ(SetTime(Make(name, old), kOld * 1'000'000'000), 0);
  };
  Make("l\\todo", "one");
  Compare();
  Make("l\\todo", "one, two");
  EXPECT_TRUE(Run());
  restore("l\\todo", "one, two, three");
  EXPECT_EQ(Compare(), "todo#") << "its end was deleted, or it has grown";
  ASSERT_TRUE(Shell("rm l/todo r/todo"));
  Make("l\\a");
  EXPECT_EQ(Compare(), "a>");
  Make("l\\a", part);
  EXPECT_TRUE(Run());
  restore("l\\a", "yesterday's");
  EXPECT_EQ(Compare(), "a<");
  restore("l\\a", std::string(200'000, 'b'));
  EXPECT_EQ(Compare(), "a<") << "that, too, is yesterday's";
  restore("l\\a", whole);
  EXPECT_EQ(Compare(), "a>");
  EXPECT_TRUE(Run());
  EXPECT_EQ(Compare(), "a=");
  Make("r\\a", "an edit");
  EXPECT_EQ(Compare(), "a<") << "at once, but after the whole has been copied";

  remote::FtpStore store;
  store.Write("/pub/there", part);
  ASSERT_TRUE(Shell("rm l/a"));
  Make("l\\here");
  const remote::ConnectionPtr connection = BesideServer(store);
  EXPECT_EQ(Compare(), "here> there<");
  Make("l\\here", part);
  store.Write("/pub/there", part + '\0');
  EXPECT_TRUE(Run());
  restore("l\\here", whole);
  store.Write("/pub/there", whole, kOld);
  EXPECT_EQ(Compare(), "here> there<");
  EXPECT_TRUE(Run());
  EXPECT_EQ(Compare(), "here= there=");
  EXPECT_TRUE(store.Contents("/pub/here") == whole && Contents("l\\there") == whole);
  remote::FreeSlot(*connection);
}

TEST_F(Synchronizing, ABreakWhileTheServerTellsItsTimesIsNoMissingDate) {
  remote::FtpStore store;
  store.manners.namesMlsd = true;
  store.Write("/pub/edited", "new", 1'000'000'000);
  store.Write("/pub/photo", "photo", 900'000'000);
  std::atomic<int> cuts = 0;
  std::atomic<const char*> cutAt = "MLSD";
  store.before = [&](remote::ScriptedFtp::Turn& turn) {
    const bool cut = cuts > 0 && turn.Is(cutAt.load()) && cuts-- > 0;
    if (cut) turn.control.Close();
    return cut;
  };
  const remote::ConnectionPtr connection = remote::FillSlot(remote::MakeTransport(store.Login()));
  ASSERT_EQ(remote::ConnectionUse(connection, progress, host)->Connect(), remote::ConnectResult::Connected);
  ASSERT_EQ(SetTime(Make("l\\edited", "old"), 800'000'000'000'000'000), 0);
  Between(At("l"), std::to_string(connection->slot) + ":/pub");
  request.rules.asymmetric = false;
  cuts = 1;
  EXPECT_EQ(Compare(), "edited< photo<");
  cuts = 1;
  EXPECT_TRUE(Run());
  EXPECT_EQ(Compare(), "edited= photo=");
  EXPECT_TRUE(Shell("test $(stat -c %Y l/photo) = 900000000"));

  ASSERT_EQ(SetTime(Make("l\\film", RandomBytes(100'000)), 700'000'000'000'000'000), 0);
  Compare();
  cutAt = "SIZE";
  cuts = 1;
  EXPECT_TRUE(Run());
  EXPECT_EQ(Compare(), "edited= film= photo=") << "the date goes after the file, though not at once";
  cuts = 0;
  remote::FreeSlot(*connection);
}

TEST_F(Synchronizing, ADownloadTakesItsNameOnlyWhenWholeAndNotFromAnEdit) {
  Make("l\\a", "old");
  ASSERT_TRUE(Shell("touch -d 1999-01-01 l/a"));
  const remote::ScriptedFtp server([&](remote::ScriptedFtp::Turn& turn) {
    if (!turn.Is("LIST") && !turn.Is("RETR")) return false;
    if (turn.Is("RETR")) {
      EXPECT_EQ(Contents("l\\a"), "old");  // what a crash would leave
      Make("l\\a", "edited");
    }
    turn.control.Say("150 here");
    turn.data().Send(turn.Is("LIST") ? "-rw-r--r-- 1 u g 5 Jan  1  2001 a\r\n" : "whole");
    turn.control.Say("226 done");
    return true;
  });
  const remote::ConnectionPtr connection = remote::FillSlot(remote::MakeTransport(server.Settings()));
  ASSERT_EQ(remote::ConnectionUse(connection, progress, host)->Connect(), remote::ConnectResult::Connected);
  Between(std::to_string(connection->slot) + ":/", At("l"));
  EXPECT_EQ(Compare(), "a>");
  host.Answer(kYes).Answer(kYes);  // its time zone is right; go on after the failure
  EXPECT_TRUE(Run());
  EXPECT_EQ(host.Questions().size(), 2u);
  EXPECT_EQ(Contents("l\\a"), "edited");
  EXPECT_TRUE(Shell("test ! -e l/a.part"));
  remote::FreeSlot(*connection);
}

}  // namespace
}  // namespace tools
