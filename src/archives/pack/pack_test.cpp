#include "archives/pack/pack.h"

#include <chrono>
#include <functional>
#include <future>

#include "archives/pack/listed_deletion.h"
#include "archives/pack/panel_changes.h"
#include "archives/pack/sources.h"
#include "archives/pack/test_support.h"
#include "archives/pack/transaction.h"
#include "archives/table_of_contents.h"
#include "archives/unpack/unpack.h"
#include "panels/load.h"
#include "platform/desktop/trash.h"
#include "platform/paths.h"

namespace archives {
namespace {

using enum PackOutcome;

// Lets the world change while a question is open.
class MeddlingHost : public ScriptedHost {
 public:
  int Ask(const Question& question) override { return meddle(), ScriptedHost::Ask(question); }
  std::function<void()> meddle;
};

class Packing : public PackTest {
 protected:
  PackRequest Moving(std::string_view archive, std::vector<std::string> names, int packer = kZip) const {
    PackRequest request = Adding(archive, std::move(names), packer);
    request.action = PackAction::Move;
    return request;
  }
  // The pipe "from\z" is asked about when the files in front of it are written, and skipped.
  PackOutcome RunMeddling(PackRequest request, std::function<void(Operation&)> meddle,
                          std::string_view told) {
    Shell("test -p from/z || mkfifo from/z");
    request.entries.push_back({.Name = "z"});
    MeddlingHost meddler;
    Operation running(meddler, std::make_shared<Progress>());
    meddler.meddle = [&] { meddle(running); };
    meddler.Answer(101).Answer(kOk);
    const PackOutcome outcome = PackFiles(request, running);
    EXPECT_TRUE(meddler.Questions().back().text.starts_with(told)) << meddler.Questions().back().text;
    return outcome;
  }
};

TEST_F(Packing, AMoveDeletesOnlyWhatIsInTheArchive) {
  for (const auto& [name, packer] : {std::pair<std::string, int>("x.zip", kZip), {"x.tar", kTar}}) {
    Make("outside\\precious", "p");
    Make("from\\d\\sub\\a", "a");
    Make("from\\d\\changes", "before");
    Make("from\\d\\dated", "before");
    Shell("ln -s ../../outside from/d/link");
    const auto change = [&](Operation&) {
      Make("from\\d\\changes", "after it");
      Shell("cd from/d && touch -r dated ../../date && printf after. >dated && touch -r ../../date dated");
    };
    EXPECT_EQ(RunMeddling(Moving(name, {"d"}, packer), change, "Could not delete"), Failed);
    EXPECT_EQ(Shell("find from outside | sort"),
              "from from/d from/d/changes from/d/dated from/z outside outside/precious");
    EXPECT_EQ(Listing(name), "d/ d/changes d/dated d/link d/sub/ d/sub/a");
  }
}

TEST_F(Packing, AMoveDeletesNothingMoreOnceItsArchiveIsGoneOrAnother) {
  for (const char* change : {"rm x.zip", "echo >x.zip", "cp -p x.zip y; mv y x.zip"}) {
    Make("from\\d\\a", "a");
    ASSERT_EQ(Run(Adding("x.zip", {"d"}), overwrite::kAll), Done);
    std::vector<Source> sources;
    ASSERT_EQ(FindSources(Adding("x.zip", {"d"}), Begin(), sources), 0);
    for (Source& source : sources) source.packed = true;
    const PlacedArchive archive(At("x.zip"));
    Shell(change);
    host.Answer(kOk);
    EXPECT_EQ(DeleteSources(sources, archive, Begin()), pack::kTold);
    EXPECT_EQ(Contents("from\\d\\a"), "a") << change;
    Shell("rm -f x.zip");
  }
}

TEST_F(Packing, NoArchiveIsMadeUnderAVolumeThatHasGoneDuringAQuestion) {
  for (const auto& [name, packer] : {std::pair<std::string, int>("disk\\x.zip", kZip),
                                     {"disk\\x.tar", kTar},
                                     {"disk\\y.zip", kOutsideZip}}) {
    const SmallVolume disk(MakeFolder("disk"), "size=1m");
    if (!disk.Mounted()) GTEST_SKIP() << "needs the right to mount";
    Make("from\\a", "a");
    host.meanwhile = [&] { EXPECT_EQ(Shell("umount -l disk"), ""); };
    host.Answer(kFirstAnswer).Answer(kOk);  // skips what is missing
    EXPECT_EQ(Run(Moving(name, {"missing", "a"}, packer)), Failed);
    EXPECT_TRUE(host.Questions().back().text.starts_with("The target folder"));
    EXPECT_EQ(Shell("ls from disk"), "disk:  from: a");
  }
}

TEST_F(Packing, AMoveRemovesNoFolderBehindANewLink) {
  Shell("mkdir -p from/d/empty outside/empty");
  const auto swap = [&](Operation&) { Shell("mv from/d from/gone; ln -s ../outside from/d"); };
  EXPECT_EQ(RunMeddling(Moving("x.tar", {"d"}, kTar), swap, "Could not delete"), Failed);
  EXPECT_EQ(Shell("ls outside"), "empty");
}

TEST_F(Packing, OpensAFileThatWasSavedAnewButNoneBehindANewLink) {
  Make("outside\\f", "precious");
  Make("from\\d\\f", "chosen");
  Make("from\\saved", "old");
  std::vector<Source> sources;
  ASSERT_EQ(FindSources(Adding("x.zip", {"saved", "d"}), Begin(), sources), 0);
  ASSERT_EQ(sources.size(), 3u);
  Shell("cd from; echo newer >new; mv new saved; mv d gone; ln -s ../outside d");
  File file;
  Operation& skipping = Begin(OperationKind::Copy, overwrite::kSkipUnreadable);
  EXPECT_EQ(OpenSource(sources[0], skipping, file), 0);
  EXPECT_EQ(sources[0].Size(), 6);
  EXPECT_EQ(OpenSource(sources[2], skipping, file), pack::kSkipped);
}

TEST_F(Packing, AnArchiveAmongItsOwnFilesIsLeftOutAndStays) {
  for (const auto& [name, packer] : {std::pair<std::string, int>("x.zip", kZip), {"x.tar", kTar}}) {
    Make("from\\d\\a", "a");
    const std::string archive = "from\\d\\" + name;
    ASSERT_EQ(Run(Adding(archive, {"d"}, packer)), Done);
    Shell("ln -s " + name + " from/d/link");
    EXPECT_EQ(Run(Moving(archive, {"d"}, packer), overwrite::kAll), Done);
    EXPECT_EQ(Listing(archive), "d/ d/a d/link");
    EXPECT_EQ(Shell("ls from/d; rm -r from/d"), name);
  }
}

TEST_F(Packing, CancelAndOtherProgramsLeaveTheOldArchiveAndTheSources) {
  Make("from\\a", "a");
  Make("from\\b", "b");
  Make("from\\c", "c");
  ASSERT_EQ(Run(Adding("x.zip", {"a"})), Done);
  Set("VerifyZip", "0");
  const std::string old = Contents("x.zip");
  const auto append = [&](Operation&) { Make("x.zip", old + "more"); };
  EXPECT_EQ(RunMeddling(Moving("x.zip", {"b"}), append, "Another program has changed"), Failed);
  EXPECT_EQ(Contents("x.zip"), old + "more");
  Make("x.zip", old);
  Shell("mkfifo from/y");
  host.Answer(104);  // abort
  EXPECT_EQ(RunAndBeTold(Moving("x.zip", {"b", "y"}), "Pack aborted"), Cancelled);
  EXPECT_EQ(Contents("x.zip"), old);
  EXPECT_EQ(Contents("from\\b"), "b");
}

TEST_F(Packing, ACancelledVerificationKeepsArchiveAndSources) {
  Make("from\\a", "a");
  EXPECT_EQ(
      RunMeddling(
          Moving("x.zip", {"a"}), [](Operation& running) { running.progress->Cancel(); }, "Verify aborted"),
      Cancelled);
  EXPECT_EQ(Listing("x.zip"), "a");
  EXPECT_EQ(Contents("from\\a"), "a");
}

TEST_F(Packing, AFullDiskAtAnyByteLosesNothing) {
  const SmallVolume disk(MakeFolder("disk"), "size=128k");
  if (!disk.Mounted()) GTEST_SKIP() << "needs the right to mount";
  host.AnswerAlways(kOk);
  Make("from\\old", Noise(20'000));
  for (const auto& [name, packer] :
       {std::pair<std::string, int>("disk\\x.zip", kZip), {"disk\\x.tar", kTar}}) {
    int failures = 0, successes = 0;
    for (std::size_t filler = 60'000; filler < 110'000; filler += 4096) {
      Shell("rm -f disk/*");
      ASSERT_EQ(Run(Adding(name, {"old"}, packer)), Done);
      Make("disk\\filler", std::string(std::min<std::size_t>(filler, 104'000), 'f'));
      Make("from\\new", Noise(12'000));
      const bool done = Run(Moving(name, {"new"}, packer)) == Done;
      ++(done ? successes : failures);
      EXPECT_EQ(Listing(name), done ? "old new" : "old");
      EXPECT_EQ(Contents("from\\new") == "<missing>", done);
      EXPECT_EQ(Shell("ls -A disk | wc -l"), "2");
    }
    EXPECT_TRUE(failures > 0 && successes > 0);
  }
}

TEST_F(Packing, OnASmallDiskTheOldArchiveMakesRoom) {
  const SmallVolume disk(MakeFolder("disk"), "size=128k");
  if (!disk.Mounted()) GTEST_SKIP() << "needs the right to mount";
  Make("from\\old", Noise(80'000));
  Make("from\\new", Noise(20'000));
  Make("from\\huge", Noise(90'000));
  ASSERT_EQ(Run(Adding("disk\\x.zip", {"old"})), Done);
  SetVolumeForTests(At("disk"), {.total = 128 << 10, .free = 40'000, .kind = VolumeKind::Removable});
  EXPECT_EQ(RunAndBeTold(Adding("disk\\x.zip", {"huge"}), "New file is larger"), Failed);
  EXPECT_EQ(Run(Adding("disk\\x.zip", {"new"})), Done);
  ForgetVolumesForTests();
  EXPECT_EQ(Shell("unzip -tqq disk/x.zip; unzip -Z1 disk/x.zip"), "old new");
}

TEST_F(Packing, OneChangeAtATimeUnderAnyNameAndTheFileKeepsItsProperties) {
  Make("from\\a", "a");
  Make("from\\b", "b");
  ASSERT_EQ(Run(Adding("x.zip", {"a"})), Done);
  Shell("chmod 640 x.zip; ln -s x.zip link.zip");
  FileLock lock;
  ASSERT_EQ(LockArchive(At("x.zip"), Begin(), lock), 0);
  const auto addWhileLocked = [&](const std::function<void()>& whenItWaits) {
    Operation& second = Begin();
    auto outcome =
        std::async(std::launch::async, [&] { return PackFiles(Adding("link.zip", {"b"}), second); });
    while (!progress->State().text.starts_with("Waiting") &&
           outcome.wait_for(std::chrono::milliseconds(1)) == std::future_status::timeout) {
    }
    EXPECT_EQ(Listing("x.zip"), "a");
    whenItWaits();
    return outcome.get();
  };
  host.Answer(kOk);
  EXPECT_NE(addWhileLocked([&] { progress->Cancel(); }), Done);
  Set("ZipSetDateToNewest", "1");
  Shell("touch -d @4000000000 from/b");
  ASSERT_EQ(addWhileLocked([&] { lock.Release(); }), Done);
  EXPECT_EQ(Shell("readlink link.zip; stat -c '%a %Y' x.zip; unzip -Z1 x.zip; chmod 440 x.zip"),
            "x.zip 640 4000000000 a b");
  EXPECT_EQ(RunAndBeTold(Deleting("x.zip", {"b"}), "Cannot write"), Failed);
  EXPECT_EQ(RunAndBeTold(Adding("nowhere\\x.zip", {"b"}), "Target directory not found"), Failed);
}

TEST_F(Packing, WritesThroughNoLinkOfAnotherUser) {
  if (geteuid() != 0) GTEST_SKIP() << "cannot give files away here";
  Make("from\\a", "a");
  Make("from\\b", "b");
  ASSERT_EQ(Run(Adding("private.zip", {"a"})), Done);
  Shell("mkdir eve; ln -s ../private.zip eve/x.zip; for to in tar gz arj; do ln -s ../new eve/x.$to; done");
  Shell("chown -h 1234 eve/*");
  for (const auto& [name, packer] :
       {std::pair("eve\\x.zip", kZip), {"eve\\x.tar", kTar}, {"eve\\x.gz", kGz}, {"eve\\x.arj", kArj}})
    EXPECT_EQ(RunAndBeTold(Adding(name, {"b"}, packer), "another user"), Failed) << name;
  EXPECT_EQ(RunAndBeTold(Deleting("eve\\x.zip", {"a"}), "another user"), Failed);
  EXPECT_EQ(Listing("private.zip"), "a");
  EXPECT_EQ(Shell("ls"), "eve from private.zip shell output");

  Shell("chown -h 0 eve/*");
  EXPECT_EQ(Run(Adding("eve\\x.tar", {"b"}, kTar)), Done);
  EXPECT_EQ(Listing("new"), "b");
}

TEST_F(Packing, RefusesWhatItCannotDo) {
  Make("from\\a", "a");
  PackRequest secret = Adding("x.tar", {"a"}, kTar);
  secret.password = "secret";
  EXPECT_EQ(RunAndBeTold(secret, "not supported"), Failed);
  EXPECT_EQ(RunAndBeTold(Adding("x.cab", {"a"}, kCab), "not supported"), Failed);
  EXPECT_EQ(RunAndBeTold(Adding("x.gz", {"a", "a"}, kGz), "Too many files"), Failed);
  Shell("truncate -s 2147483647 from/big; head -c 200000 /dev/urandom >r; zip -q -s 64k split.zip r");
  EXPECT_EQ(RunAndBeTold(Adding("x.zip", {"big"}), "> 2 GB"), Failed);
  EXPECT_EQ(RunAndBeTold(Adding("split.zip", {"a"}), "multi-volume"), Failed);
  EXPECT_EQ(Shell("ls -d x.* 2>/dev/null | wc -l"), "0");
}

TEST_F(Packing, GzipFollowsALinkAndMovesOnlyThat) {
  Make("real", std::string(600'000, 'r'));
  Shell("touch -d @1000000001 real; ln -s ../real from/name.txt");
  ASSERT_EQ(Run(Moving("x.gz", {"name.txt"}, kGz)), Done);
  EXPECT_EQ(Shell("ls from; cp x.gz y.gz; gzip -dN y.gz && cmp real name.txt && stat -c %Y name.txt"),
            "1000000001");
  Make("from\\empty");
  host.Answer(kNo).Answer(kYes);
  EXPECT_EQ(Run(Adding("x.gz", {"empty"}, kGz)), Cancelled);
  EXPECT_EQ(Run(Adding("x.gz", {"empty"}, kGz)), Done);
  EXPECT_EQ(Shell("gzip -dc x.gz"), "");
}

TEST_F(Packing, AnArchiveThatChangesBehindAViewMeanwhileIsNotReplaced) {
  if (!Shell("mkdir real view && bindfs real view").empty()) GTEST_SKIP() << "this machine has no bindfs";
  for (const char* name : {"from\\a", "from\\b", "from\\c"}) Make(name, name);
  ASSERT_EQ(Run(Adding("real\\x.zip", {"a"})), Done);
  Shell("mkfifo from/pipe");
  host.meanwhile = [&] { EXPECT_EQ(Shell("cd from && zip -qm ../real/x.zip b"), ""); };
  host.Answer(kFirstAnswer).AnswerAlways(kOk);
  Run(Moving("view\\x.zip", {"pipe", "c"}));
  EXPECT_EQ(Listing("real\\x.zip"), "a b");
  EXPECT_EQ(Shell("ls from; umount -l view"), "a c pipe");
}

TEST_F(Packing, AGzipFileThatLosesItsOneEntryGoesIntoTheTrash) {
  Make("from\\a", "a");
  ASSERT_EQ(Run(Adding("x.gz", {"a"}, kGz)), Done);
  EXPECT_EQ(Run(Deleting("x.gz", {"a"}, kGz)), Done);
  std::set<std::string> trashed;  // also what lies in the trash of other volumes
  for (const TrashEntry& each : ListTrash()) trashed.insert(OriginOfTrashed(each.path));
  EXPECT_TRUE(trashed.contains(At("x.gz")));
}

TEST_F(Packing, ARepackedEntryKeepsItsNameModeAndPassword) {
  const std::string copy = Make("copy\\other name", "edited");
  Shell("mkdir d; echo old >d/a; chmod 750 d/a; tar cf x.tar ./d; zip -q -P pw x.zip d/a; gzip -c d/a >x.gz");
  ASSERT_EQ(Repack(copy, "x.tar", "d\\a"), Done);
  ASSERT_EQ(Repack(copy, "x.zip", "d\\a", "pw"), Done);
  ASSERT_EQ(Repack(copy, "x.gz", "a"), Done);
  EXPECT_EQ(Shell("tar tvf x.tar | tail -1 | awk '{print $1, $6}'; tar xOf x.tar"),
            "-rwxr-x--- ./d/a edited");
  EXPECT_EQ(Shell("unzip -Z x.zip d/a | cut -c1-10; unzip -p -P pw x.zip"), "-rwxr-x--- edited");
  EXPECT_TRUE(ContentsOfArchive(At("x.zip"))->Entries()[0].flags & flag::kEncrypted);
  EXPECT_EQ(Listing("x.gz") + Shell("zcat x.gz"), "aedited");

  Shell("echo kept >d/b; zip -q -P \"$(printf 'gr\\374n')\" win.zip d/a d/b");  // as Windows spells it
  ASSERT_EQ(Repack(copy, "win.zip", "d\\a", "grün"), Done);
  EXPECT_EQ(Shell("unzip -p -P \"$(printf 'gr\\374n')\" win.zip"), "editedkept");
}

TEST_F(Packing, NoOtherSpellingStandsInForAnEntryThatIsGone) {
  Make("README", "precious");
  Shell("mkdir Docs; echo >Docs/a; tar cf x.tar README Docs; zip -qr x.zip README Docs; arj a -r x.arj Docs");
  for (const auto& [name, packer] : {std::pair("x.zip", kZip), {"x.tar", kTar}, {"x.arj", kArj}}) {
    const std::string before = Listing(name);
    EXPECT_EQ(RunAndBeTold(Deleting(name, {"readme", "docs\\"}, packer), "No files found"), Failed);
    EXPECT_EQ(Listing(name), before);
  }
  ASSERT_EQ(Repack(Make("copy", "edited"), "x.zip", "readme"), Done);
  EXPECT_EQ(Shell("unzip -p x.zip README readme"), "preciousedited");
}

TEST_F(Packing, DeletingSparesWhatHasComeSinceItWasListed) {
  for (const auto& [name, packer] : {std::pair<std::string, int>("x.zip", kZip), {"x.tar", kTar}}) {
    for (const char* file : {"from\\d\\sub\\a", "from\\x", "from\\y"}) Make(file, "seen");
    ASSERT_EQ(Run(Adding(name, {"d", "x", "y"}, packer)), Done);
    const archives::Contents listed = ContentsOfArchive(At(name));
    Make("from\\x", "moved in");
    Make("from\\d\\new", "moved in");
    ASSERT_EQ(Run(Moving(name, {"d\\new", "x"}, packer), overwrite::kAll), Done);
    PackRequest chosen = Deleting(name, {"d\\", "x", "y"}, packer);
    for (FileData& entry : chosen.entries)
      if (!entry.IsDir()) entry = listed->FindFile(entry.Name)->AsFileData();
    host.Answer(kOk).Answer(kOk);
    EXPECT_EQ(DeleteListed(chosen, *listed, Begin()), Failed);
    EXPECT_EQ(host.Questions().back().text.substr(host.Questions().back().text.find('\r')),
              "\r\nd\\new\r\nx");
    EXPECT_EQ(Listing(name), "d/ d/sub/ x d/new");
    EXPECT_EQ(DeleteListed(chosen, *ContentsOfArchive(At(name)), Begin()), Failed);  // y is gone
    EXPECT_EQ(Listing(name), "");
  }
}

TEST_F(Packing, AnEditedCopyIsComparedWhenNobodyElseChangesTheArchive) {
  const std::string copy = Make("copy", "edited");
  Make("a", "old");
  Shell("zip -q x.zip a");
  PackedOriginal original{At("x.zip"), kZip, ContentsOfArchive(At("x.zip"))->FindFile("a")->AsFileData(), ""};
  original.version = original.VersionIn(ContentsOfArchive(At("x.zip")));
  const auto user = std::make_shared<ScriptedHost>();
  Progress shown;
  SetPanelWaiting({.run = [&](const auto& job, bool) { return job(shown), true; }, .host = user});
  auto other = std::make_unique<HeldArchive>(At("x.zip"), kZip);
  ASSERT_EQ(other->Take(Begin()), Done);
  auto saved = std::async(std::launch::async, [&] { return RepackEditedCopy(copy, original); });
  while (!shown.State().text.starts_with("Waiting")) std::this_thread::yield();
  Make("a", "moved in");
  Shell("zip -q x.zip a");
  user->Answer(kNo);
  other.reset();
  EXPECT_FALSE(saved.get());
  EXPECT_EQ(user->AnswersLeft(), 0);
  Shell("zip -qd x.zip a");
  user->Answer(kYes);  // it is gone; put it back?
  EXPECT_TRUE(RepackEditedCopy(copy, original));
  EXPECT_EQ(Shell("unzip -p x.zip a"), "edited");
  SetPanelWaiting({.run = {}, .host = user});
}

TEST_F(Packing, AnEditedLinkStaysAndItsFileChanges) {
  const std::string copy = Make("copy\\link", "edited");
  Shell("mkdir d; echo old >d/a; ln -s a d/link; ln -s /none d/out; tar cf x.tar d; zip -qry x.zip d");
  for (const std::string name : {"x.tar", "x.zip"}) {
    ASSERT_EQ(Repack(copy, name, "d\\link"), Done);
    host.Answer(kOk);
    EXPECT_EQ(Repack(copy, name, "d\\out"), Failed);
    EXPECT_EQ(Shell("rm -r d; " + std::string(name == "x.tar" ? "tar xmf " : "unzip -q ") + name +
                    "; readlink d/link d/out; cat d/a"),
              "a /none edited");
  }
}

TEST_F(Packing, HardLinksShareAnEditUnderAnyOfTheirNames) {
  Shell("mkdir out; echo old >a; ln a b; ln a c; ln -s c link; tar cf x.tar a b c link");
  for (const std::string name : {"a", "b", "link"}) {
    ASSERT_EQ(Repack(Make("copy", name + "."), "x.tar", name.c_str()), Done);
    EXPECT_EQ(Shell("rm -f out/*; tar xmf x.tar -C out; cd out; stat -c %h a; cat c"), "3 " + name + ".");
  }
}

TEST_F(Packing, NamesComeBackByteForByteFromOtherProgramsAndToThem) {
  Shell(
      "mkdir -p from/d; cd from/d; latin=$(printf 'gr\\366\\337e'); mkdir $latin; echo 1 >$latin.txt; "
      "echo 2 >$latin/ä; echo 3 >'a\\b'; echo 4 >../c:");
  for (const auto& [name, packer, pack, unpack] :
       {std::tuple("x.zip", kZip, "zip -qr x.zip", "unzip -q x.zip -d out"),
        {"x.tar", kTar, "tar cf x.tar", "tar xf x.tar -C out"}}) {
    const std::string compare = " && diff -r from out && rm -r out x.*";
    ASSERT_EQ(Run(Adding(name, {"d", NameFromHost("c:")}, packer)), Done);
    EXPECT_EQ(Shell(std::string("mkdir out; ") + unpack + compare), "");
    EXPECT_EQ(Shell(std::string("cd from; ") + pack + " *; mv x.* .."), "");
    EXPECT_EQ(UnpackArchive({.archive = At(name), .target = At("out\\")}, Begin()).outcome,
              UnpackResult::Done);
    EXPECT_EQ(Shell("true" + compare), "");
  }
}

TEST_F(Packing, NoNameBecomesBothFileAndFolder) {
  for (const char* name : {"from\\implied", "from\\file\\x", "from\\impl"}) Make(name);
  Shell("mkdir implied; touch implied/x file; zip -q x.zip implied/x file");
  EXPECT_EQ(RunAndBeTold(Adding("x.zip", {"implied"}), "a file and a folder"), Failed);
  PackRequest move = Adding("x.zip", {"file\\x"});
  move.action = PackAction::Move;
  EXPECT_EQ(RunAndBeTold(move, "a file and a folder"), Failed);
  EXPECT_EQ(Shell("ls from/file"), "x");
  EXPECT_EQ(Run(Adding("x.zip", {"impl"})), Done);
}

TEST_F(Packing, ListFilesNamePathsAndPatterns) {
  for (const char* name : {"from\\a.txt", "from\\b.txt", "from\\d\\c", "else\\e.log"}) Make(name);
  Make("list", "*.txt\r\n\nd\\\nmissing\n" + HostAt("else") + "/*.log\n");
  std::string names;
  for (const FileData& entry : EntriesOfListFile(At("list"), At("from"))) names += entry.Name + " ";
  EXPECT_EQ(names, "a.txt b.txt d " + At("else\\e.log") + " ");
}

}  // namespace
}  // namespace archives
