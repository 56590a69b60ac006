#include <thread>

#include "archives/pack/test_support.h"
#include "archives/packers/packer_commands.h"
#include "archives/unpack/unpack.h"
#include "foundation/files/look_up.h"
#include "platform/paths.h"
#include "platform/process/environment.h"

namespace archives {
namespace {

using enum PackOutcome;

std::string LineOf(Dialect dialect, PackerTask task) {
  task.archive = ProgramPath("/a b.x");
  task.folder = ProgramPath("/to");
  const auto calls = PackerCalls({{}, dialect}, task, ProgramPath("/list"));
  if (!calls) return "refused";
  std::string line;
  for (const Argument& argument : calls->at(0).command.arguments) line += argument.ForHost() + "|";
  return line + (calls->at(0).command.input.empty() ? "" : "<") + calls->at(0).list;
}

TEST(PackerCalls, SpeakEachProgramsLanguage) {
  using enum Dialect;
  using enum PackerVerb;
  const struct {
    Dialect dialect;
    PackerTask task;
    const char* line;
  } cases[] = {
      {Zip, {.verb = Move, .names = {"a"}, .hidden = true}, "/a b.x|-P|-whs|-Jhrs|-m|@/list|a\n"},
      {PipedZip, {.names = {"a"}, .options = "-x \"b c\"", .withPaths = false}, "/a b.x|-x|b c|-j|-@|<a\n"},
      {Rar, {.names = {"a"}, .innerFolder = "my docs/old"}, "a|-c-|/a b.x|-apmy docs/old|@/list|a\n"},
      {Arj, {.names = {"a"}, .selfExtracting = true}, "a|/a b.x|-p|-je1|!/list|a\n"},
      {Ace, {.names = {"a"}, .password = "p w"}, "a|-f|-pp w|/a b.x|@/list|a\n"},
      {Uc2, {.names = {"d/a"}}, "a|##\\|/a b.x|@/list|d/a\n"},
      {Uc2, {.verb = Unpack, .names = {"d/a"}}, "@/list|EF /a b.x ##/to/\n   d/a\n"},
      {Lha, {.verb = Delete, .names = {"a"}}, "d|/a b.x|@/list|-r2|a\n"},
      {Unzip, {.verb = Test, .names = {"a"}}, "/a b.x|@/list|-t|a\n"},
      {Rar, {.verb = Unpack, .mask = "*.c", .password = "pw"}, "x|/a b.x|/to/|*.c|-o+|-p|"},
      {HostArj, {.verb = Test, .password = "pw"}, "t|/a b.x|-jyc|-jyn|-g?|"},
      {HostUnzip, {.verb = Test, .password = "pw"}, "-t|/a b.x|"},
      {Rar, {.names = {"why?"}}, "refused"},
      {HostZip, {.names = {"two\nlines"}}, "refused"},
      {HostLha, {.names = {"-d"}}, "refused"},
  };
  for (const auto& c : cases) EXPECT_EQ(LineOf(c.dialect, c.task), c.line);
  const PackerTask many{.verb = Unpack, .names = std::vector<std::string>(3000, std::string(100, 'n'))};
  EXPECT_EQ(PackerCalls({{}, HostUnzip}, many, "")->size(), 4u);
}

using OutsidePacking = PackTest;

TEST_F(OutsidePacking, DebiansProgramsTakeExactlyTheNamesGiven) {
  for (const auto& [archive, packer] : {std::pair<std::string, int>("x.zip", kOutsideZip), {"x.arj", kArj}}) {
    if (!IsInstalled(PackerProgramFor(packer == kArj ? kArj : kZip, PackerVerb::Add))) continue;
    for (const char* name : {"q[1].txt", "q1.txt", "d\\no extension", "d\\-x", " lead"})
      Make(std::string("from\\") + name, "x");
    MakeFolder("from\\d\\void");
    PackRequest move = Adding(archive, {"q[1].txt", " lead", "d"}, packer);
    move.action = PackAction::Move;
    ASSERT_EQ(Run(move), Done) << archive;
    EXPECT_EQ(Shell("ls from"), "q1.txt");
    ASSERT_EQ(Run(Adding(archive, {"q1.txt"}, packer)), Done);
    ASSERT_EQ(Repack(Make("copy", "edited"), archive, "d\\-x"), Done);
    EXPECT_EQ(
        Shell(packer == kArj ? "arj p x.arj d/-x | grep -c edited" : "unzip -p x.zip d/-x | grep -c edited"),
        "1");
    ASSERT_EQ(Run(Deleting(archive, {"q[1].txt", "d\\"}, packer)), Done);
    EXPECT_EQ(Listing(archive), " lead q1.txt");
  }
}

TEST_F(OutsidePacking, AnArchiveKeepsItsModeAndIsPrivateWhileItIsWritten) {
  for (const auto& [name, type] : {std::pair("x.arj", kArj), {"x.lzh", kLha}, {"x.zip", kOutsideZip}}) {
    if (!IsInstalled(PackerProgramFor(type == kOutsideZip ? kZip : type, PackerVerb::Add))) continue;
    for (const char* file : {"from\\a", "from\\b"}) Make(file, "x");
    ASSERT_EQ(Run(Adding(name, {"a", "b"}, type)), Done) << name;
    for (const char* mode : {"600", "664"}) {
      Shell(std::string("chmod ") + mode + " " + name);
      ASSERT_EQ(Run(Adding(name, {"a"}, type)), Done) << name;
      EXPECT_EQ(Shell(std::string("stat -c %a ") + name), mode) << name;
    }
    ASSERT_EQ(Run(Deleting(name, {"a"}, type)), Done) << name;
    EXPECT_EQ(Shell(std::string("stat -c %a ") + name), "664") << name;
  }
  Make("arj", "#!/bin/sh\numask >seen\n");
  Shell("chmod +x arj");
  Set("ARJ", HostAt("arj"));
  Make("x.arj", "old");
  ASSERT_EQ(Run(Adding("x.arj", {"b"}, kArj)), Done);
  EXPECT_EQ(Shell("cat from/seen"), "0077");
}

TEST_F(OutsidePacking, ArjMakesVolumesWithoutAConsole) {
  if (!IsInstalled(PackerProgramFor(kArj, PackerVerb::Add))) GTEST_SKIP() << "needs arj";
  Make("from\\a", Noise(500'000));
  PackRequest request = Adding("x.arj", {"a"}, kArj);
  request.options = "-vv360";
  ASSERT_EQ(Run(request), Done);
  EXPECT_EQ(UnpackArchive({.archive = At("x.arj"), .target = At("out\\")}, Begin()).outcome,
            UnpackResult::Done);
  EXPECT_EQ(Shell("ls x.a*; cmp from/a out/a"), "x.a01 x.arj");
}

TEST_F(OutsidePacking, UnpacksWhatWasChosenAndAsksAboutOldFiles) {
  Set("InternalUnzip", "0");
  Set("InternalUnarj", "0");
  for (const char* name : {"d\\q[1]", "d\\q1", "d\\Sub\\-x", "d\\Sub\\kept"})
    Make(std::string("from\\") + name, "new");
  Shell("cd from; zip -qr -P 'p w' ../x.zip d; arj a -r '-gp w' ../x.arj d");
  for (const char* archive : {"x.zip", "x.arj"}) {
    if (!PathExists(At(archive))) continue;
    Shell("rm -rf out all");
    Make("out\\Sub\\kept", "old");
    const UnpackRequest chosen{.archive = At(archive),
                               .entries = Deleting(archive, {"d\\q[1]", "d\\Sub\\"}).entries,
                               .shownFolder = "d",
                               .target = At("out") + "\\"};
    host.Answer(kOk, "p w").Answer(103);  // skip
    ASSERT_EQ(UnpackFiles(chosen, Begin()).outcome, UnpackResult::Done) << archive;
    EXPECT_EQ(Shell("grep -r . out | sort"), "out/Sub/-x:new out/Sub/kept:old out/q[1]:new");
    Shell("rm out/Sub/-x out/q*");
    host.meanwhile = [&] { host.meanwhile = [&] { Make("out\\Sub\\kept", "saved just now"); }; };
    host.Answer(kOk, "p w").Answer(101).Answer(103);  // overwrites the old one, but not this one
    ASSERT_EQ(UnpackFiles(chosen, Begin()).outcome, UnpackResult::Done) << archive;
    EXPECT_EQ(Shell("grep -r . out | sort"), "out/Sub/-x:new out/Sub/kept:saved just now out/q[1]:new");
    UnpackRequest whole{.archive = At(archive), .password = "p w"};
    EXPECT_EQ(UnpackArchive(whole, Begin()).outcome, UnpackResult::Done);
    whole.target = At("all") + "\\";
    ASSERT_EQ(UnpackArchive(whole, Begin()).outcome, UnpackResult::Done);
    EXPECT_EQ(Shell("diff -r from all"), "");
    host.Answer(kOk);
    EXPECT_NE(UnpackArchive({.archive = At(archive), .password = "wrong"}, Begin()).outcome,
              UnpackResult::Done);
  }
}

TEST_F(OutsidePacking, AWrongPasswordIsAskedForAgainAndCallsNoArchiveDamaged) {
  if (!IsInstalled(PackerProgramFor(kArj, PackerVerb::Add))) GTEST_SKIP() << "needs arj";
  Make("from\\a", "new");
  Shell("cd from; arj a -gsecret ../x.arj a");
  const struct {
    const char *first, *second, *told;
  } cases[] = {{"wrong", "secret", "Wrong password!\rPassword:"},
               {"", "secret", "Wrong password!\rPassword:"},
               {"", "", "Password required!"},
               {"wrong", "wrong", "Wrong password, or the archive is damaged!"}};
  for (const auto& [first, second, told] : cases) {
    Shell("rm -rf out");
    host.Answer(kOk, first).Answer(kOk, second);
    const bool right = std::string(second) == "secret";
    if (!right) host.Answer(kOk);
    const auto outcome = UnpackArchive({.archive = At("x.arj"), .target = At("out") + "\\"}, Begin()).outcome;
    EXPECT_EQ(outcome, right ? UnpackResult::Done : UnpackResult::Failed) << first;
    EXPECT_EQ(host.Questions().back().text, told);
    EXPECT_EQ(Contents("out\\a"), right ? "new" : "<missing>");
  }
}

TEST_F(OutsidePacking, APasswordOpensAnArjHoweverItsPackerSpelledIt) {
  if (!IsInstalled(PackerProgramFor(kArj, PackerVerb::Add))) GTEST_SKIP() << "needs arj";
  Make("from\\a", "new");
  for (const std::string spelling : {"gr\\374n", "gr\\201n", "grün"}) {  // of Windows, DOS, Linux
    Shell("rm -rf out x.arj; cd from; arj a \"-g$(printf '" + spelling + "')\" ../x.arj a");
    host.Answer(kOk, "wrong").Answer(kOk, "grün");
    EXPECT_EQ(UnpackArchive({.archive = At("x.arj"), .target = At("out") + "\\"}, Begin()).outcome,
              UnpackResult::Done)
        << spelling << host.Questions().back().text;
    EXPECT_EQ(Contents("out\\a"), "new");
  }
}

TEST_F(OutsidePacking, FoldersMayBeClosedOrLieOnOtherVolumes) {
  Set("UnZIP", HostAt("unzip"));
  Set("InternalUnzip", "0");
  Make("unzip", "#!/bin/sh\n/usr/bin/unzip \"$@\" && chmod 500 " + HostAt("out") + "/.zv*/closed");
  for (const char* name : {"from\\closed\\a", "from\\v\\a", "from\\v\\b"}) Make(name, "new");
  Shell("chmod +x unzip; cd from; zip -qr ../x.zip .");
  MakeFolder("out\\v");
  const SmallVolume volume(At("out\\v"), "size=1m");
  Make("out\\v\\a", "old");
  host.Answer(101);  // overwrite
  EXPECT_EQ(UnpackArchive({.archive = At("x.zip"), .target = At("out") + "\\"}, Begin()).outcome,
            UnpackResult::Done);
  EXPECT_EQ(Shell("diff -r from out; ls -A out out/v; stat -c %a out/closed"),
            "out: closed v  out/v: a b 500");
}

TEST_F(OutsidePacking, NobodyCanSwapTheFolderInWhichAProgramUnpacks) {
  Set("UnZIP", HostAt("unzip"));
  Set("InternalUnzip", "0");
  Make("unzip", "#!/bin/sh\nls -A " + HostAt("out") + " > " + HostAt("seen") + "\n/usr/bin/unzip \"$@\"\n");
  Make("from\\f", "new");
  Shell("chmod +x unzip; cd from; zip -q ../x.zip f; mkdir -m 777 ../out");
  EXPECT_EQ(UnpackArchive({.archive = At("x.zip"), .target = At("out") + "\\"}, Begin()).outcome,
            UnpackResult::Done);
  EXPECT_EQ(Contents("seen") + Contents("out\\f"), "new");
}

TEST_F(OutsidePacking, NoRunWritesThroughALinkOfAnother) {
  Set("InternalUnzip", "0");
  Make("from\\l\\f", "hostile");
  Shell("mkdir outside; cd from; zip -qD ../two.zip l/f; rm -r l; ln -s ../outside l; zip -qy ../one.zip l");
  EntryTargets targets;
  const auto unpack = [&](const char* archive) {
    return UnpackArchive({.archive = At(archive), .target = At("out") + "\\"}, Begin(), &targets).outcome;
  };
  ASSERT_EQ(unpack("one.zip"), UnpackResult::Done);
  host.Answer(kOk);
  EXPECT_EQ(unpack("two.zip"), UnpackResult::Failed);
  EXPECT_EQ(Shell("ls outside"), "");
  host.Answer(kNo).Answer(kYes);  // later, it may be the user's own
  for (const char* there : {"", "f"}) {
    UnpackArchive({.archive = At("two.zip"), .target = At("out") + "\\"}, Begin());
    EXPECT_EQ(Shell("ls outside"), there);
  }
}

TEST_F(OutsidePacking, LhaThatWritesNothingMovesNothing) {
  Make("from\\a", "a");
  Shell("printf '#!/bin/sh\\n' >lha; chmod +x lha");
  Set("LHA", HostAt("lha"));
  PackRequest move = Adding("x.lzh", {"a"}, kLha);
  move.action = PackAction::Move;
  EXPECT_EQ(RunAndBeTold(move, "Error packing"), Failed);
  EXPECT_EQ(Contents("from\\a"), "a");
  Set("LHA", "");
  // Debian's "lhasa" comes as lha, too, and only unpacks.
  if (Shell("{ jlha a probe.lzh from/a || lha a probe.lzh from/a; } >/dev/null 2>&1; test -s probe.lzh && "
            "echo packs") != "packs")
    return;
  Make("from\\d\\b", "b");
  move.entries.push_back({.Name = "d"});
  ASSERT_EQ(Run(move), Done);
  EXPECT_EQ(Shell("ls from"), "");
}

TEST_F(OutsidePacking, JlhaPacksWhereLhaOnlyUnpacks) {
  Make("bin\\lhasa", "#!/bin/sh\n");
  Make("bin\\jlha", "#!/bin/sh\n");
  Shell("chmod +x bin/*; ln -s lhasa bin/lha");
  const std::string before = GetEnv("PATH");
  SetEnv("PATH", At("bin"));
  const PackerProgram packs = PackerProgramFor(kLha, PackerVerb::Add),
                      unpacks = PackerProgramFor(kLha, PackerVerb::Unpack);
  ASSERT_EQ(Remove(At("bin\\jlha")), 0);
  EXPECT_EQ(PackerProgramFor(kLha, PackerVerb::Add).command.program, "jlha") << "which the user then misses";
  SetEnv("PATH", before);
  EXPECT_EQ(packs.command.program, "jlha");
  EXPECT_EQ(unpacks.command.program, "lha.exe");
  EXPECT_EQ(packs.dialect, Dialect::HostLha);
}

TEST_F(OutsidePacking, TellsWhyAProgramFailed) {
  Make("from\\a", "a");
  Set("RAR", "no-such-packer");
  EXPECT_EQ(RunAndBeTold(Adding("x.rar", {"a"}, kRar), "Cannot find external"), Failed);
  Set("RAR", "sh -c \"exit 5\"");
  EXPECT_EQ(RunAndBeTold(Adding("x.rar", {"a"}, kRar), "disk probably full"), Failed);
  PackRequest inner = Adding("x.arj", {"a"}, kArj);
  inner.innerFolder = "d";
  EXPECT_EQ(RunAndBeTold(inner, "subdirectory"), Failed);
}

TEST_F(OutsidePacking, CancelSendsItToTheBackgroundWhereCancelEndsIt) {
  Make("from\\a", "a");
  Set("RAR", "sh -c \"touch started; sleep 100\"");
  Operation& running = Begin();
  std::jthread user([&] {
    while (!PathExists(At("from\\started"))) std::this_thread::yield();
    running.progress->Cancel();
    while (!running.progress->State().background) std::this_thread::yield();
    running.progress->Cancel();
  });
  EXPECT_EQ(PackFiles(Adding("x.rar", {"a"}, kRar), running), Cancelled);
}

}  // namespace
}  // namespace archives
