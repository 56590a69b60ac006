#include "fileops/copy/copy_worker.h"

#include "fileops/count_tree.h"
#include "fileops/question_buttons.h"
#include "fileops/test_support.h"
#include "foundation/files/look_up.h"
#include "platform/clock.h"

namespace {

class CopyWorker : public OperationTest {
 protected:
  std::shared_ptr<tCopyMoveThread> Run(CopyJob job) {
    if (job.sourceFolder.empty()) job.sourceFolder = At("from");
    progress = std::make_shared<Progress>();
    auto worker = std::make_shared<tCopyMoveThread>(std::move(job), host, progress);
    worker->Resume();
    worker->WaitFor();
    return worker;
  }
};

}  // namespace

TEST_F(CopyWorker, NamesComeFromTheMask) {
  struct {
    const char *name, *mask, *made;
  } cases[] = {{"a.txt", "*.*", "to\\a.txt"},
               {"a.txt", "*.bak", "to\\a.bak"},
               {"a.txt", "README", "to\\README"},
               {"sub\\b.txt", "*.*", "to\\b.txt"},
               {"readme", "readme", "to\\readme"}};
  for (const auto& each : cases) {
    Make(std::string("from\\") + each.name, each.made);
    MakeFolder("to");
    const auto worker = Run({.entries = {{.Name = each.name}}, .targetFolder = At("to"), .mask = each.mask});
    EXPECT_EQ(worker->Result(), kDone);
    EXPECT_EQ(Contents(each.made), each.made);
    EXPECT_EQ(worker->LastTarget(), At(each.made));
  }
}

TEST_F(CopyWorker, AMaskThatMakesNoNameIsAskedAbout) {
  for (const char* name : {"from\\.bashrc", "from\\..x", "from\\a.b"}) Make(name);
  MakeFolder("to");
  host.Answer(buttons::SkipRetryAbort::kSkip).Answer(buttons::SkipRetrySkipAll::kRename).Answer(kOk, "b");
  const auto worker = Run({.entries = {{.Name = ".bashrc"}, {.Name = "..x"}, {.Name = "a.b"}},
                           .targetFolder = At("to"),
                           .mask = "*."});
  EXPECT_EQ(worker->Result(), kDone);
  EXPECT_TRUE(PathExists(At("to\\b")) && PathExists(At("to\\a")));
}

TEST_F(CopyWorker, EntriesAreNotedAndTheBarGetsFull) {
  Make("from\\a", "aaaa");
  Make("from\\b", "bb");
  Make("from\\c", "cc");
  Make("from\\sub\\d", "dd");
  Make("to\\b", "old");
  host.Answer(103);
  const auto worker = Run({.kind = OperationKind::Move,
                           .entries = {{.Name = "a", .Size = 4},
                                       {.Name = "b", .Size = 2},
                                       {.Name = "sub", .Size = 2, .Attr = attr::kFolder}},
                           .targetFolder = At("to"),
                           .totalBytes = 8});
  using N = EntryStates;
  EXPECT_EQ(worker->Notes().States(), (std::vector{N::Done, N::Skipped, N::Done}));
  EXPECT_EQ(progress->State().overall, 100);
  EXPECT_EQ(Contents("from\\c") + Contents("to\\sub\\d"), "ccdd");
}

TEST_F(CopyWorker, AnExceptionEndsTheOperationAndReachesTheWindow) {
  for (const char* name : {"from\\a", "to\\a"}) Make(name);
  host.meanwhile = [] { throw std::bad_alloc(); };
  bool ended = false;
  EXPECT_THROW(Run({.entries = {{.Name = "a"}},
                    .targetFolder = At("to"),
                    .ended = [&](bool) { ended = progress->State().finished; }}),
               std::bad_alloc);
  EXPECT_TRUE(ended);
}

TEST_F(CopyWorker, TheFilesOfAFolderAreNamed) {
  Make("from\\sub\\file", "x");
  MakeFolder("to");
  Run({.entries = {{.Name = "sub", .Attr = attr::kFolder}}, .targetFolder = At("to")});
  EXPECT_EQ(progress->State().from, At("from\\sub\\file"));
}

TEST_F(CopyWorker, EachNameCanBeAsked) {
  Make("from\\a", "a");
  Make("from\\b", "b");
  Make("from\\c", "c");
  host.Answer(kOk, "x").Answer(kCancel);
  const auto worker = Run({.kind = OperationKind::Move,
                           .entries = {{.Name = "a"}, {.Name = "b"}, {.Name = "c"}},
                           .askEachName = true});
  EXPECT_EQ(worker->Result(), kStopped);
  EXPECT_EQ(Contents("from\\x") + Contents("from\\b") + Contents("from\\c"), "abc");
}

TEST_F(CopyWorker, CountsWhatIsToBeCopied) {
  Make("from\\a.txt", std::string(5000, 'a'));
  Make("from\\sub\\b.txt", std::string(100, 'b'));
  Make("from\\sub\\deep\\c.doc", std::string(1, 'c'));
  const std::vector<FileData> entries = {{.Name = "a.txt", .Size = 5000},
                                         {.Name = "sub", .Attr = attr::kFolder}};
  const EntryFilter texts("*.txt");
  struct {
    CountOptions options;
    std::int64_t size;
    int files, folders;
    std::int64_t needed, known;
  } cases[] = {
      {{.targetCluster = 4096}, 5101, 3, 2, 8192 + 4096 + 4096, 101},
      {{.filter = &texts}, 5100, 2, 2, 5100, -1},
      {{.oneLevel = true}, 5100, 2, 1, 5100, -1},
  };
  for (const auto& each : cases) {
    TreeSum sum;
    std::vector<std::int64_t> known;
    EXPECT_TRUE(CountEntries(At("from"), entries, each.options, sum, &known));
    EXPECT_EQ(sum.size, each.size);
    EXPECT_EQ(sum.files, each.files);
    EXPECT_EQ(sum.folders, each.folders);
    EXPECT_EQ(sum.neededOnTarget, each.needed);
    EXPECT_EQ(known, (std::vector<std::int64_t>{-1, each.known}));
  }
  EXPECT_EQ(FormatOccupiedSpaceText({.size = 10, .files = 2}, 0, 0),
            "Total space occupied:\r10 bytes in 2 file(s)");
  EXPECT_EQ(FormatOccupiedSpaceText({.size = 10, .files = 2, .neededOnTarget = 4096}, 0, 4096),
            "Total space occupied:\r10 bytes in 2 file(s)\r\rRequired on target drive: 4,096 Bytes");
}

class SpeedOfCopies : public testing::Test {
 protected:
  SpeedOfCopies() {
    SetClockForTests([this] { return now; },
                     [this](int ms) { now += ms, slept += ms, sleeps.push_back(ms); });
  }
  ~SpeedOfCopies() override { SetClockForTests({}, {}); }
  std::int64_t now = 0, slept = 0;
  std::vector<int> sleeps;
};

TEST_F(SpeedOfCopies, ALimitIsKept) {
  CopySpeed speed;
  for (int done = 0; done <= 1'000'000; done += 10'000) speed.Throttle(100'000, done, {});
  EXPECT_NEAR(static_cast<double>(slept), 10'000, 200);
  for (int each : sleeps) EXPECT_EQ(each % 50, 0);
}

TEST_F(SpeedOfCopies, TheTextShowsRateAndTimeLeft) {
  struct {
    std::int64_t total, fileSize;
    bool showsTime;
  } cases[] = {{0, 1'000'000, false}, {0, 50 << 20, true}, {100 << 20, 1000, true}, {0, 3 << 20, false}};
  for (const auto& each : cases) {
    CopySpeed speed;
    speed.caption = "Copy:";
    speed.total = each.total;
    std::string text;
    for (int second = 0; second < 3; ++second, now += 1000) {
      text = speed.Text(0, each.fileSize, second << 20).value_or("none");
      EXPECT_FALSE(speed.Text(0, each.fileSize, second << 20)) << "only once a second";
    }
    EXPECT_TRUE(text.starts_with("Copy: 1")) << text;
    EXPECT_EQ(text.find(", ") != text.npos, each.showsTime) << text;
  }
}
