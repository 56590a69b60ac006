#include "archives/unpack/unpack.h"

#include <bitset>
#include <cstdlib>
#include <thread>

#include "archives/archive_place.h"
#include "archives/formats/outside_reader.h"
#include "archives/formats/readers.h"
#include "archives/packed_file_info.h"
#include "archives/tar/tar_header.h"
#include "archives/tar/tar_walk.h"
#include "archives/unpack/test_support.h"
#include "archives/unpack/unpacker_choice.h"
#include "fileops/job/overwrite.h"
#include "fileops/test_support.h"
#include "foundation/files/checksums.h"
#include "foundation/settings.h"
#include "foundation/text/path_text.h"
#include "platform/ascii.h"
#include "platform/files/changing.h"
#include "platform/files/contents.h"
#include "platform/process/environment.h"

namespace archives {
namespace {

constexpr char kRarSample[] =
    "526172211a0700cf907300000d000000000000003076740080290005000000050000000286a610360000c15a1430090020000000"
    "6469725c612e74787468656c6c6f8d4a7400802500030000000300000002349137770000c15a1430050020000000622e74787462"
    "7965c43d7b00400700";
constexpr char kLhaSample[] =
    "27002d6c68352d270000004f03000058b32f6b20029ec80005000077ef080001612e7478740000001c428e897fb033fa1c21598a"
    "20528a2b29ecb4f05dd9c67976c05d4f60567c80a1429f478a0000";

std::string Le(std::uint64_t number, int bytes) {
  std::string text;
  for (; bytes > 0; --bytes, number >>= 8) text += static_cast<char>(number);
  return text;
}

std::string RarBlockOf(int type, int flags, const std::string& rest) {
  const std::string header = Le(type, 1) + Le(flags, 2) + Le(7 + rest.size(), 2) + rest;
  return Le(Crc32(header), 2) + header;
}

// One volume with one file, or one part of it.
std::string RarVolume(int flags, const std::string& name, const std::string& data, const std::string& whole,
                      int method = 0) {
  const std::string file = Le(data.size(), 4) + Le(whole.size(), 4) + "\2" +
                           Le(Crc32(flags & 2 ? data : whole), 4) + Le(0x5AC10000, 4) + Le(29, 1) +
                           Le(0x30 + method, 1) + Le(name.size(), 2) + Le(0x20, 4) + name;
  return std::string(kRarMark) +
         RarBlockOf(0x73,
                    flags & 3      ? 0x11
                    : flags & 0x10 ? 8
                                   : 0,
                    Le(0, 6)) +
         RarBlockOf(0x74, 0x8000 | (flags & 7), file) + data + RarBlockOf(0x7B, flags & 2 ? 1 : 0, "");
}

// Method "normal" with ASCII literals only, each coded as itself.
std::string RarPacked(const std::string& text) {
  std::string bits = "00";
  const auto lengths = [&](int count, int length) {
    while (count-- > 0) bits += std::bitset<4>(length).to_string();
  };
  // The code for the lengths; then those for literals, distances, their low bits, and repeats.
  constexpr int kRuns[][2] = {{16, 4}, {4, 0},  {213, 8}, {86, 9}, {4, 5},
                              {56, 6}, {15, 4}, {2, 5},   {4, 4},  {24, 5}};
  for (const auto& [count, length] : kRuns) lengths(count, length);
  for (char byte : text) bits += std::bitset<8>(byte).to_string();
  bits += "111010101" + std::string(16, '0');  // the end of the file
  std::string bytes;
  for (std::size_t at = 0; at + 8 <= bits.size(); at += 8)
    bytes += Le(std::bitset<8>(bits, at, 8).to_ulong(), 1);
  return bytes;
}

class OnlyProgramsIn {
 public:
  explicit OnlyProgramsIn(const std::string& hostFolder) { SetEnv("PATH", hostFolder); }
  ~OnlyProgramsIn() { SetEnv("PATH", before_); }

 private:
  const std::string before_ = GetEnv("PATH");
};

// One of two stored cabinets, x1.cab and x2.cab, that share the only block of the file "split".
std::string CabinetOfTwo(bool second, const std::string& data, std::size_t whole) {
  const std::string neighbour = std::string(second ? "x1.cab" : "x2.cab") + '\0' + "disk" + '\0';
  const std::string file = Le(whole, 8) + Le(second ? 0xFFFD : 0xFFFE, 2) + Le(0x21, 6) + "split" + '\0';
  const std::string block = Le(0, 4) + Le(data.size(), 2) + Le(second ? whole : 0, 2) + data;
  const std::size_t fileAt = 36 + neighbour.size() + 8, blockAt = fileAt + file.size();
  return "MSCF" + Le(0, 4) + Le(blockAt + block.size(), 8) + Le(fileAt, 8) + Le(0x103, 2) + Le(1, 2) +
         Le(1, 2) + Le(second ? 1 : 2, 2) + Le(7, 2) + Le(second, 2) + neighbour + Le(blockAt, 4) + Le(1, 4) +
         file + block;
}

class Unpacking : public OperationTest {
 protected:
  bool Shell(const std::string& line) const {
    return std::system(("cd '" + HostAt() + "' && { " + line + "; } >/dev/null").c_str()) == 0;
  }
  UnpackResult Unpack(const std::string& archive, std::uint32_t flags = 0) {
    return UnpackArchive({.archive = At(archive), .target = At("out")}, Begin(OperationKind::Copy, flags));
  }
  void MakeTree() const {
    ASSERT_TRUE(
        Shell("mkdir -p t/sub/deep t/empty && cd t && seq 1 120000 > sub/numbers && : > zero && "
              "head -c 300000 /dev/urandom > sub/deep/noise && echo x > run && chmod 750 run"));
  }
  std::string LastQuestion() const { return host.Questions().empty() ? "" : host.Questions().back().text; }
};

TEST_F(Unpacking, GivesBackWhatOtherProgramsPacked) {
  MakeTree();
  const std::string links =
      "ln -s sub/numbers t/link && chmod 700 t/empty && echo y > 't/a:b?\\ä.' && touch -d @1000000001 t/a* "
      "&& ";
  const std::string longNames = "N=t/$(printf 'n%.0s' $(seq 150)) && ln t/run $N && ln -s $N t/far && ";
  const struct {
    std::string archive, command;
    bool password = false;
  } cases[] = {
      {"1.arj", "arj a -r -a1 -m1 1.arj t"},
      {"4.arj", "arj a -r -a1 -m4 4.arj t"},
      {"pipe.zip", "TZ=UTC+5 zip -qry0 -P secret - t | cat > pipe.zip",
       true},  // not every zip can pipe a link
      {"a.zip", links + "zip -qry a.zip t"},
      {"64.zip", "zip -qry -fz 64.zip t"},
      {"split.zip", "zip -qry -s 64k split.zip t"},
      {"secret.zip", "zip -qry -P secret secret.zip t", true},
      {"stub.zip", "(echo '#!/bin/sh'; cat 64.zip) > stub.zip"},
      {"v7.tar", "tar --format=v7 -cf v7.tar t"},
      {"gnu.tar", longNames + "tar --format=gnu -cf gnu.tar t"},
      {"pax.tar", "tar --format=pax -cf pax.tar ./t"},
  };
  for (const auto& c : cases) {
    ASSERT_TRUE(Shell("rm -rf out && find t -type f -exec touch -d @1000000001 {} + && " + c.command))
        << c.command;
    if (c.password) host.Answer(kOk, "secret");
    EXPECT_EQ(Unpack(c.archive).outcome, UnpackResult::Done) << c.archive << LastQuestion();
    EXPECT_TRUE(
        Shell("diff -r --no-dereference t out/t >&2 && for d in t out/t; do "
              "find $d -type f -printf '%P %m %T@\\n' -o -printf '%P %m\\n' | sort > list.${#d}; done && "
              "diff list.1 list.5 >&2"))
        << c.archive;
  }
}

TEST_F(Unpacking, CabinetsGzipMembersAndArjVolumes) {
  MakeTree();
  ASSERT_TRUE(
      Shell("gcab -cz a.cab t/sub/numbers t/sub/deep/noise && gzip -c t/run > run.gz && "
            "cat run.gz run.gz > twice.gz && arj a -y -v100k set.arj t/sub/deep/noise"));
  EXPECT_EQ(Unpack("a.cab").outcome, UnpackResult::Done);
  EXPECT_TRUE(Shell("diff -r t/sub out/t/sub && rm -r out"));
  EXPECT_EQ(Unpack("twice.gz").outcome, UnpackResult::Done);
  EXPECT_EQ(Contents("out\\run"), "x\nx\n");

  const UnpackRequest part{.archive = At("set.arj"),
                           .entries = {{.Name = "t\\sub\\deep\\noise"}},
                           .shownFolder = "t\\sub\\deep",
                           .target = At("out")};
  EXPECT_EQ(UnpackFiles(part, Begin()).outcome, UnpackResult::Done);
  EXPECT_TRUE(Shell("cmp t/sub/deep/noise out/noise && rm out/noise set.a02"));
  host.Answer(kCancel).Answer(kOk);
  EXPECT_EQ(UnpackFiles(part, Begin()).outcome, UnpackResult::Failed);
  EXPECT_EQ(Contents("out\\noise"), "<missing>");
}

TEST_F(Unpacking, SetsAreReadFromOneDriveWithNoFileOpenAtAChange) {
  struct Changer : ScriptedHost {
    std::function<bool(std::string volume)> insert;
    int AskText(TextQuestion& question) override {
      return insert(std::string(NameOf(question.text))) ? kOk : kCancel;
    }
  } changer;
  changer.insert = [&](const std::string& volume) {
    return Shell("! ls -l /proc/$PPID/fd | grep drive/ && rm -rf drive && mkdir drive && cp " + volume +
                 " drive");
  };
  ASSERT_TRUE(Shell("seq 9000 >split && arj a -y -m0 -v20k x.arj split && test -f x.a02"));
  const std::string whole = Contents("split"), first = whole.substr(0, 100), rest = whole.substr(100);
  Make("x.part1.rar", RarVolume(2, "split", first, whole));
  Make("x.part2.rar", RarVolume(1, "split", rest, whole));
  Make("x1.cab", CabinetOfTwo(false, "first ", 12));
  Make("x2.cab", CabinetOfTwo(true, "second", 12));
  for (const std::string name : {"x.arj", "x.part1.rar", "x1.cab"}) {
    ASSERT_TRUE(changer.insert(name));
    Operation reading(changer, std::make_shared<Progress>());
    const UnpackRequest request{
        .archive = At("drive\\" + name), .entries = {{.Name = "split"}}, .target = At(name + ".out\\")};
    const bool all = name != "x.arj";  // a whole ARJ set goes to the outside packer
    EXPECT_EQ((all ? UnpackArchive(request, reading) : UnpackFiles(request, reading)).outcome,
              UnpackResult::Done)
        << name;
    EXPECT_TRUE(Contents(name + ".out\\split") == (name == "x1.cab" ? "first second" : whole)) << name;
  }
}

TEST_F(Unpacking, RarAndLha) {
  Make("a.rar", FromHex(kRarSample));
  Make("a.lzh", FromHex(kLhaSample));
  Make("packed.rar", RarVolume(0, "packed", RarPacked("some text"), "some text", 3));
  Make("x.part01.rar", RarVolume(2, "split", "first ", "first second"));
  Make("x.part02.rar", RarVolume(1, "split", "second", "first second"));
  for (const char* archive : {"a.rar", "a.lzh", "packed.rar", "x.part02.rar"}) {
    const OnlyProgramsIn none(HostAt());
    EXPECT_EQ(Unpack(archive).outcome, UnpackResult::Done) << archive << LastQuestion();
  }
  EXPECT_EQ(Contents("out\\dir\\a.txt") + Contents("out\\b.txt"), "hellobye");
  EXPECT_TRUE(Contents("out\\a.txt").ends_with("the quick brown fox, the end"));
  EXPECT_EQ(Contents("out\\packed"), "some text");
  EXPECT_EQ(Contents("out\\split"), "first second");

  Make("bad.rar", RarVolume(0, "bad", "wrong", "right"));
  host.Answer(kOk);
  EXPECT_EQ(Unpack("bad.rar").outcome, UnpackResult::Failed);
  EXPECT_EQ(Contents("out\\bad"), "<missing>");

  if (FindProgram("unar").empty()) return;
  Make("solid.rar", RarVolume(0x10, "d\\solid", RarPacked("by unar"), "by unar", 3));
  EXPECT_EQ(Unpack("solid.rar").outcome, UnpackResult::Done) << LastQuestion();
  EXPECT_EQ(Contents("out\\d\\solid"), "by unar");
}

TEST_F(Unpacking, UnarReadsWhatLibarchiveDecodesWrongly) {
  ASSERT_EQ(SetMode(Make("bin\\unar", "#!/bin/sh\nprintf 'right text' > x; printf junk > secret"), 0700), 0);
  const OnlyProgramsIn programs(HostAt("bin"));
  const std::string packed = RarPacked("wrong text");
  Make("x.rar", RarVolume(0, "x", packed, "right text", 3));
  EXPECT_EQ(Unpack("x.rar").outcome, UnpackResult::Done) << LastQuestion();
  EXPECT_EQ(Contents("out\\x"), "right text");

  const auto find = [&](const char* text) {
    struct Sought : Sink {
      Result Write(std::string_view bytes) override { return all += bytes, Result::Ok; }
      std::string all;
    } sink;
    const auto archive = OpenArchive(At("x.rar"));
    ArchiveEntry entry;
    EXPECT_EQ(archive->Next(entry), Step::Entry);
    EXPECT_EQ(archive->Extract(entry, sink), Result::Ok);
    return sink.all == text;
  };
  EXPECT_TRUE(find("right text"));

  Make("secret.rar", RarVolume(4, "secret", packed, "right text", 3));
  host.Answer(kOk, "password").Answer(kOk);
  EXPECT_EQ(Unpack("secret.rar").outcome, UnpackResult::Failed);
  EXPECT_TRUE(LastQuestion().ends_with("is encrypted and is skipped!")) << LastQuestion();
  EXPECT_EQ(Contents("out\\secret"), "<missing>");
}

TEST_F(Unpacking, UnarGetsThePasswordWhereNobodyReadsIt) {
  Make("bin\\unar",
       "#!/bin/sh\necho \"$*\" >arguments\nread -r password </dev/tty\necho \"$password\" >typed\n");
  ASSERT_EQ(SetMode(At("bin\\unar"), 0700), 0);
  const OnlyProgramsIn programs(HostAt("bin"));
  Unar unar;
  ASSERT_EQ(unar.Run(At("a.rar"), "p w", false, [] { return true; }), Result::Ok);
  StringSink arguments(1000), typed(1000);
  ASSERT_EQ(unar.Pass({.name = "arguments"}, arguments), Result::Ok);
  ASSERT_EQ(unar.Pass({.name = "typed"}, typed), Result::Ok);
  EXPECT_EQ(arguments.text.find("p w"), std::string::npos) << arguments.text;
  EXPECT_EQ(typed.text, "p w\n");
}

TEST_F(Unpacking, Ace) {
  ASSERT_EQ(SetMode(Make("bin\\unar", "#!/bin/sh\nprintf hello > one; : > two; exit 1"), 0700), 0);
  const auto block = [](const std::string& header) {
    return Le(~Crc32(header), 2) + Le(header.size(), 2) + header;
  };
  const auto file = [&](const std::string& name, int technique) {
    return block("\1" + Le(1, 2) + Le(5, 4) + Le(5, 4) + Le(0x5AC10000, 4) + Le(0x20, 4) +
                 Le(~Crc32("hello"), 4) + Le(technique, 4) + Le(0, 2) + Le(name.size(), 2) + name) +
           "hello";
  };
  const std::string main = block(Le(0, 3) + "**ACE**\12\12" + Le(0, 15));
  Make("stored.ace", main + file("stored", 0));
  {
    const OnlyProgramsIn none(HostAt());
    EXPECT_EQ(Unpack("stored.ace").outcome, UnpackResult::Done) << LastQuestion();
  }
  const OnlyProgramsIn programs(HostAt("bin"));
  Make("a.ace", main + file("one", 1) + file("two", 2));
  host.Answer(kOk);
  EXPECT_EQ(Unpack("a.ace").outcome, UnpackResult::Failed);
  EXPECT_EQ(Contents("out\\stored") + Contents("out\\one") + Contents("out\\two"), "hellohello<missing>");
  EXPECT_TRUE(LastQuestion().starts_with("Pack method not supported"));
}

TEST_F(Unpacking, Uc2IsListedByItsPacker) {
  Make("uc",
       "#!/bin/sh\nprintf 'LIST [\\\\D]\\r\\n   FILE\\r\\n      NAME=[A.TXT]\\r\\n      SIZE=12\\r\\n"
       "      VERSION=2\\r\\nEND\\r\\n'");
  ASSERT_EQ(SetMode(At("uc"), 0700) + MainSettings().Set("Packer", "UC2", At("uc")), 0);
  const auto contents = ContentsOfArchive(Make("a.uc2", "UC2\x1A...."));
  ASSERT_TRUE(contents->Complete());
  ASSERT_TRUE(contents->FindFile("D\\A.TXT;2"));
  EXPECT_EQ(contents->Entries()[0].size, 12);
}

TEST_F(Unpacking, ACutArchiveIsNeverASuccess) {
  MakeTree();
  ASSERT_TRUE(
      Shell("zip -qr a.zip t && tar -cf a.tar t/sub && tar -czf a.tgz t && arj a -r a.arj t && "
            "gcab -cz a.cab t/sub/numbers && zip -q0 outer.zip a.zip t/sub/deep/noise"));
  Make("a.rar", FromHex(kRarSample));
  Make("a.lzh", FromHex(kLhaSample));
  host.AnswerAlways(kOk);
  for (const std::string name :
       {"a.zip", "outer.zip", "a.tar", "a.tgz", "a.arj", "a.cab", "a.rar", "a.lzh"}) {
    const std::string bytes = Contents(name);
    for (const std::size_t left : {bytes.size() / 3, bytes.size() - (name == "a.tar" ? 20001 : 9)}) {
      const std::string cut = Make("cut" + name, bytes.substr(0, left));
      EXPECT_EQ(UnpackArchive({.archive = cut}, Begin()).outcome, UnpackResult::Failed) << name << left;
    }
  }
}

TEST_F(Unpacking, AFileOfACabinetDoesNotSufferFromTheOneBefore) {
  const auto extract = [&](const std::string& cabinet, Sink& sink) {
    std::vector<Result> results;
    const auto archive = OpenArchive(At(cabinet));
    for (ArchiveEntry entry; archive->Next(entry) == Step::Entry;)
      results.push_back(archive->Extract(entry, sink));
    return results;
  };
  ASSERT_TRUE(Shell("seq 9 > a && cp a b && gcab -c x.cab a b && gcab -cz z.cab a b"));
  std::string bytes = Contents("x.cab");
  // The first of two blocks: no checksum, and 0 unpacked bytes, as it goes on in a cabinet that is not there.
  bytes[40] = 2;
  bytes.replace(bytes.find("1\n2\n") - 8, 8, Le(0, 4) + Le(1, 4));
  Make("cut.cab", bytes);
  Sink sink;
  EXPECT_EQ(extract("cut.cab", sink), (std::vector{Result::Damaged, Result::Damaged}));

  struct : Sink {
    Result Write(std::string_view) override { return Result::Aborted; }
  } found;  // as a search that needs no more
  EXPECT_EQ(extract("z.cab", found), (std::vector{Result::Aborted, Result::Aborted}));
}

TEST_F(Unpacking, NothingLeavesTheTarget) {
  Make("outside\\secret", "secret");
  ASSERT_TRUE(
      Shell("mkdir s && cd s && ln -s ../outside a && ln -s x b && echo 1 > f && ln f h && "
            "tar -cPf ../one.tar --transform 's,^b$,a/b,;s,^f$,../outside/secret,' a b f h && "
            "tar -cf ../two.tar --transform 's,^f$,a/f,' f"));
  EntryTargets targets;
  constexpr int kSkip = kFirstAnswer;  // offered where the archive has several entries
  for (const auto& [archive, goesOn] : {std::pair("one.tar", kSkip), std::pair("two.tar", int{kOk})}) {
    host.AnswerAlways(goesOn);
    EXPECT_EQ(UnpackArchive({.archive = At(archive), .target = At("out")}, Begin(), &targets).outcome,
              UnpackResult::Failed);
  }
  EXPECT_TRUE(Shell("test \"$(ls -A outside)\" = secret && test -L out/a"));
  EXPECT_EQ(Contents("outside\\secret"), "secret");
  EXPECT_EQ(Contents("out\\outside\\secret"), "1\n");
  EXPECT_EQ(Contents("out\\h"), "Link: ../outside/secret");
}

TEST_F(Unpacking, ALinkOfAnEarlierArchiveLeadsNothingOutUnasked) {
  ASSERT_TRUE(Shell(
      "mkdir -p autostart s/docs out && echo new > s/docs/x && echo new > s/docs/y && echo new > s/b && "
      "cd s && zip -q ../a2.zip docs/x docs/y b && rm -r docs && ln -s ../autostart docs && "
      "zip -qy ../a1.zip docs"));
  ASSERT_EQ(Unpack("a1.zip").outcome, UnpackResult::Done);
  host.Answer(kNo);
  EXPECT_EQ(Unpack("a2.zip").outcome, UnpackResult::Failed);
  EXPECT_TRUE(LastQuestion().starts_with(ShortPath(At("out\\docs")))) << LastQuestion();
  EXPECT_NE(LastQuestion().find(ShortPath(At("autostart"))), std::string::npos) << LastQuestion();
  EXPECT_TRUE(Shell("test -z \"$(ls autostart)\" && test -f out/b && rm out/b"));

  host.Answer(kYes);
  EXPECT_EQ(Unpack("a2.zip").outcome, UnpackResult::Done);
  EXPECT_TRUE(Shell("test \"$(cat autostart/x autostart/y out/b)\" = \"$(cat s/b s/b s/b)\""));
}

TEST_F(Unpacking, ALinkOfAnotherUserIsToldAsTheReason) {
  ASSERT_TRUE(Shell(
      "mkdir -p s/d out/real && touch s/d/a s/d/b && cd s && zip -qr ../x.zip d && ln -s real ../out/d"));
  if (!Shell("chown -h 65534 out/d 2>&1")) GTEST_SKIP() << "needs root";
  host.Answer(kOk);
  EXPECT_EQ(Unpack("x.zip").outcome, UnpackResult::Failed);
  EXPECT_NE(LastQuestion().find("is a link that another user has made!"), std::string::npos)
      << LastQuestion();
  EXPECT_TRUE(Shell("test -z \"$(ls out/real)\""));
}

TEST_F(Unpacking, ALinkInPlaceOfAFileIsReplaced) {
  ASSERT_TRUE(Shell("mkdir out && echo new > a && cp a b && tar -cf x.tar a b && echo mine > mine"));
  for (const std::uint32_t flags : {0u, overwrite::kAll}) {
    ASSERT_TRUE(Shell("ln -sf ../mine out/a && ln -sf ../missing out/b"));
    if (!flags) host.Answer(kOverwrite).Answer(kOverwrite);
    EXPECT_EQ(Unpack("x.tar", flags).outcome, UnpackResult::Done) << LastQuestion();
    EXPECT_TRUE(Shell("test $(cat mine) = mine && test ! -e missing && test ! -L out/a && test ! -L out/b"));
  }
}

TEST_F(Unpacking, AFolderThatTakesNoFilesIsAskedAboutOnce) {
  ASSERT_TRUE(Shell("mkdir d && touch d/a d/b d/c e && zip -qD a.zip d/a d/b d/c e"));
  Make("out\\d", "a file in the way");
  constexpr int kSkipAll = kFirstAnswer + 2;
  host.Answer(kSkipAll);
  EXPECT_EQ(Unpack("a.zip").outcome, UnpackResult::Failed);
  EXPECT_EQ(host.Questions().size(), 1u);
  EXPECT_EQ(Contents("out\\e"), "");
}

TEST_F(Unpacking, AReplacedLinkLeadsNoModeOutOfTheTarget) {
  ASSERT_TRUE(
      Shell("mkdir -p outside/sub mine out s/d/sub && chmod 755 outside/sub && ln -s ../mine out/l && "
            "cd s && chmod 500 d/sub && ln -s ../outside l && "
            "tar -cf ../x.tar --transform 's,^d/,l/,' d/sub l"));
  host.Answer(kYes);  // to write through the old link
  EXPECT_EQ(Unpack("x.tar", overwrite::kAll).outcome, UnpackResult::Done);
  EXPECT_TRUE(Shell("test -d mine/sub && test $(stat -c %a out/l/sub) = 755"));
}

TEST_F(Unpacking, AFileBelowAThousandFoldersTakesNoMinutes) {
  std::string name;
  for (int depth = 0; depth < 1000; ++depth) name += "x/";
  Make("x.tar", *TarHeaderBlocks({.name = name + "f", .type = kTarFile}, true));
  EXPECT_EQ(Unpack("x.tar").outcome, UnpackResult::Done) << LastQuestion();
  EXPECT_EQ(Contents("out\\" + std::string(name.begin(), name.end() - 1) + "\\f"), "");
}

TEST_F(Unpacking, TarsWithOddSumsAndEndsAreWhole) {
  std::string member = *TarHeaderBlocks({.name = "\xC3\xA4", .type = kTarFile}, true);
  const std::uint32_t ofSignedBytes = TarHeaderSum(member) - 2 * 256;
  std::snprintf(&member[148], 8, "%06o", ofSignedBytes);
  const auto contents =
      ContentsOfArchive(Make("x.tar", member + std::string(512, '\0') + '\n' + std::string(511, '\0')));
  EXPECT_TRUE(contents->Complete());
  EXPECT_TRUE(contents->FindFile("\xC3\xA4"));
}

TEST_F(Unpacking, NamesCannotFillTheMemoryWithFolders) {
  const auto member = [](int depth) {
    std::string name;
    while (depth-- > 0) name += "a/";
    return *TarHeaderBlocks({.name = name + "f", .type = kTarFile}, true);
  };
  const auto contents = ContentsOfArchive(Make("x.tar", member(10'000) + member(600'000)));
  EXPECT_EQ(contents->Entries().size(), 1u);
  EXPECT_FALSE(contents->Complete());
}

TEST_F(Unpacking, AnOldFileThatChangesDuringTheQuestionIsAskedAboutAgain) {
  ASSERT_TRUE(Shell("mkdir out && echo 1 > a && ln -s a l && tar -cf x.tar a l"));
  for (const char* name : {"out\\a", "out\\l"}) {
    Make(name, "old");
    host.meanwhile = [&] { Make(name, "saved just now"); };
    host.Answer(kOverwrite).Answer(kSkip);
    Unpack("x.tar");
    EXPECT_EQ(Contents(name), "saved just now");
    EXPECT_EQ(host.AnswersLeft(), 0);
    ASSERT_TRUE(Shell("rm out/*"));
  }
}

TEST_F(Unpacking, AlsoWhenItChangesBehindAView) {
  ASSERT_TRUE(Shell("echo 1 > a && tar -cf x.tar a && mkdir real out && echo old > real/a"));
  if (!Shell("rclone mount --daemon \"$PWD/real\" \"$PWD/out\" 2>&1 && cat out/a"))
    GTEST_SKIP() << "this machine cannot mount with rclone";
  host.meanwhile = [&] { Make("real\\a", "saved just now"); };
  host.Answer(kOverwrite).Answer(kSkip);
  Unpack("x.tar");
  EXPECT_EQ(Contents("real\\a"), "saved just now");
  EXPECT_TRUE(Shell("umount -l out"));
}

TEST_F(Unpacking, ATarThatIsRewrittenDuringTheQuestionReplacesNothing) {
  ASSERT_TRUE(Shell(
      "seq 999 >a && cp a b && : >c && tar cf x.tar a b c && mkdir out && echo old | tee out/a >out/b"));
  host.meanwhile = [&] { EXPECT_TRUE(Shell("yes | head -c 9999 >0 && tar cf x.tar 0 a b c")); };
  host.Answer(kOverwriteAll).AnswerAlways(kOk);
  EXPECT_EQ(Unpack("x.tar").outcome, UnpackResult::Failed);
  EXPECT_EQ(Contents("out\\a") + Contents("out\\b"), "old\nold\n");
}

TEST_F(Unpacking, NothingIsWrittenToAFolderThatIsSwappedDuringTheQuestion) {
  ASSERT_TRUE(
      Shell("mkdir -p s/d/e && cd s && echo new | tee 0 d/1 >d/e/2 && tar cf ../x.tar 0 d/1 d/e/2 && "
            "zip -q ../x.zip 0 d/1 d/e/2 && zip -q ../y.zip 0 d/e/2"));
  for (const char* program : {"1", "0"}) {
    ASSERT_EQ(MainSettings().Set("Packer", "InternalUnzip", program), 0);
    for (const char* archive : {"x.zip", "x.tar", "y.zip"}) {
      for (const char* swap : {"mv out/d gone && ln -s ../other out/d", "mv out/d gone && mv other out/d",
                               "mv out gone && mkdir out && mv other out/d"}) {
        ASSERT_TRUE(
            Shell("rm -rf gone other out && mkdir -p other out/d && echo precious >other/1 && "
                  "echo old | tee out/0 >out/d/1"));
        host.meanwhile = [&] { EXPECT_TRUE(Shell(swap)); };
        host.Answer(kOverwriteAll).Answer(kOk);
        EXPECT_EQ(Unpack(archive).outcome, UnpackResult::Cancelled) << archive << ": " << swap;
        EXPECT_TRUE(LastQuestion().starts_with("The target folder")) << LastQuestion();
        EXPECT_TRUE(Shell("grep precious out/d/1 && test ! -e out/d/e")) << archive << ": " << swap;
      }
    }
  }
}

TEST_F(Unpacking, AFolderThatIsDeletedDuringTheQuestionIsMadeAnew) {
  ASSERT_TRUE(Shell(
      "mkdir -p d/e && echo new | tee 0 d/e/1 >d/2 && tar cf x.tar 0 d/e/1 d/2 && mv d out && echo >out/0"));
  ASSERT_TRUE(Shell("mkdir out/d && mv out/e out/d"));
  host.meanwhile = [&] { EXPECT_TRUE(Shell("rm -r out/d")); };
  host.Answer(kOverwriteAll);
  EXPECT_EQ(Unpack("x.tar").outcome, UnpackResult::Done);
  EXPECT_EQ(Contents("out\\d\\e\\1") + Contents("out\\d\\2"), "new\nnew\n");
}

TEST_F(Unpacking, NorToTheFolderUnderAVolumeThatHasGone) {
  const SmallVolume volume(MakeFolder("out"), "size=1m");
  if (!volume.Mounted()) GTEST_SKIP() << "needs the right to mount";
  ASSERT_TRUE(Shell("echo new | tee a >b && tar cf x.tar a b && echo old >out/a"));
  host.meanwhile = [&] { EXPECT_TRUE(Shell("umount -l out")); };
  host.Answer(kOverwriteAll).Answer(kOk);
  EXPECT_EQ(Unpack("x.tar").outcome, UnpackResult::Cancelled);
  EXPECT_TRUE(Shell("rmdir out"));
}

TEST_F(Unpacking, OverwriteAllSparesWhatIsSavedWhileTheEntryIsUnpacked) {
  ASSERT_TRUE(Shell("truncate -s 100M a && tar -cf x.tar a"));
  Make("out\\a", "old");
  host.Answer(kSkip);
  Operation& running = Begin(OperationKind::Copy, overwrite::kAll);
  std::jthread other([&](const std::stop_token& stop) {
    while (progress->State().percent == 0 && !stop.stop_requested()) std::this_thread::yield();
    progress->Pause(true);
    Make("out\\a", "saved just now");
    progress->Pause(false);
  });
  UnpackArchive({.archive = At("x.tar"), .target = At("out")}, running);
  EXPECT_TRUE(Contents("out\\a") == "saved just now");
}

TEST_F(Unpacking, OldFilesGoOnlyByAnAnswerAndForCompleteOnes) {
  ASSERT_TRUE(
      Shell("echo 1 > a && echo 1 > b && tar -cf x.tar a b && echo 2 > a && tar -rf x.tar a && "
            // One wrong password of 256 passes the format's own check.
            "until zip -q -P secret x.zip a && { unzip -tqP wrong x.zip; [ $? = 82 ]; }; do rm x.zip; done"));
  host.Answer(kOverwrite);
  EXPECT_EQ(Unpack("x.tar").outcome, UnpackResult::Done);
  EXPECT_EQ(Contents("out\\a"), "2\n");

  Make("out\\a", "old");
  EntryStates states(2);
  host.Answer(kOverwrite).Answer(kSkip);
  UnpackFiles(
      {.archive = At("x.tar"), .entries = {{.Name = "a", .Seq = 77}, {.Name = "b"}}, .target = At("out")},
      Begin(), &states);
  EXPECT_EQ(states.States(), (std::vector{EntryStates::Skipped, EntryStates::Done}));

  host.Answer(kOk, "wrong").Answer(kOk, "wrong").Answer(kOk);
  EXPECT_EQ(Unpack("x.zip", overwrite::kAll).outcome, UnpackResult::Failed);
  EXPECT_TRUE(LastQuestion().ends_with("is encrypted and is skipped!"));
  EXPECT_EQ(Contents("out\\a"), "old");
  host.Answer(kOk, "wrong").Answer(kOk, "secret");
  EXPECT_EQ(Unpack("x.zip", overwrite::kAll).outcome, UnpackResult::Done);
  EXPECT_EQ(Contents("out\\a"), "2\n");
  Make("out\\a", "old");

  ASSERT_TRUE(Shell("tar -cf out/b b"));
  host.Answer(kFirstAnswer);
  Unpack("out\\b", overwrite::kAll);
  EXPECT_TRUE(LastQuestion().starts_with("Access denied"));
  EXPECT_EQ(GetArchiveType(At("out\\b")), kTar);
}

// Some of so many entries take the bytes of another spelling for the right ones.
TEST_F(Unpacking, APasswordOpensAllEntriesHoweverTheirPackerSpelledIt) {
  ASSERT_TRUE(Shell("mkdir d && (cd d && seq 1500 | split -a 3 -l 1)"));
  for (const std::string spelling : {"gr\\374n", "gr\\201n", "grün"}) {  // of Windows, DOS, Linux
    ASSERT_TRUE(Shell("rm -f x.zip && zip -qr -P \"$(printf '" + spelling + "')\" x.zip d"));
    host.Answer(kOk, "grün");
    EXPECT_EQ(Unpack("x.zip", overwrite::kAll).outcome, UnpackResult::Done) << spelling << LastQuestion();
  }
  EXPECT_TRUE(Shell("diff -r d out/d"));
}

TEST_F(Unpacking, ACopyReplacesWhatChangedSinceOnlyAfterAWarning) {
  ASSERT_TRUE(Shell("echo old > x && zip -qm a.zip x"));
  const auto user = std::make_shared<ScriptedHost>();
  SetPanelWaiting({.run = {}, .host = user});
  ArchivePlace place;
  Progress progress;
  const FileData entry{.Name = "x"};
  const auto takeOut = [&] {
    return place.Contents(InArchive(At("a.zip"), ""), {&entry, 1}, progress, &host);
  };
  const auto save = [](const LocalContents& copy, const char* text) {
    const LocalFile& file = copy.files.at(0);
    return ReplaceContents(file.path, text) == 0 && file.writeBack(file.path);
  };
  const LocalContents first = takeOut(), second = takeOut();
  EXPECT_TRUE(save(first, "one") && save(first, "two"));
  EXPECT_TRUE(user->Questions().empty());
  user->Answer(kNo);
  EXPECT_FALSE(save(second, "six"));
  EXPECT_TRUE(Shell("unzip -p a.zip | grep -q two"));
  user->Answer(kYes);
  EXPECT_TRUE(save(second, "six"));
  EXPECT_TRUE(Shell("unzip -p a.zip | grep -q six"));
}

TEST_F(Unpacking, WhereNobodyGivesAPasswordTheOtherFilesAreTakenOut) {
  ASSERT_TRUE(Shell("echo 1 > secret && echo 2 > open && zip -qP x a.zip secret && zip -q a.zip open"));
  Progress progress;
  const FileData entries[] = {{.Name = "secret"}, {.Name = "open"}};
  const LocalContents copies =
      ArchivePlace().Contents(InArchive(At("a.zip"), ""), entries, progress, nullptr);
  ASSERT_EQ(copies.files.size(), 1u);
  EXPECT_EQ(NameOf(copies.files[0].path), "open");
}

TEST_F(Unpacking, ACopyOfALinkKnowsTheVersionOfItsFile) {
  ASSERT_TRUE(
      Shell("echo old > x && ln x hard && ln -s x soft && tar cf a.tar x hard soft && zip -qy a.zip x soft"));
  const auto user = std::make_shared<ScriptedHost>();
  SetPanelWaiting({.run = {}, .host = user});
  ArchivePlace place;
  Progress progress;
  const FileData entries[] = {{.Name = "x"}, {.Name = "hard"}, {.Name = "soft"}};
  const LocalContents copies = place.Contents(InArchive(At("a.tar"), ""), entries, progress, &host);
  user->AnswerAlways(kNo);
  ASSERT_EQ(copies.files.size(), 3u);
  for (const LocalFile& file : copies.files) {
    ASSERT_EQ(ReplaceContents(file.path, "edited by " + std::string(NameOf(file.path))), 0);
    EXPECT_EQ(file.writeBack(file.path), NameOf(file.path) == "x") << file.path;
  }
  EXPECT_TRUE(Shell("rm x hard soft && tar xf a.tar && grep -q 'by x' hard"));

  const FileData inZip[] = {{.Name = "x"}, {.Name = "soft"}};
  const LocalContents zipped = place.Contents(InArchive(At("a.zip"), ""), inZip, progress, &host);
  ASSERT_EQ(zipped.files.size(), 2u);
  for (const LocalFile& file : zipped.files) {
    ASSERT_EQ(ReplaceContents(file.path, "edited by " + std::string(NameOf(file.path))), 0);
    EXPECT_EQ(file.writeBack(file.path), NameOf(file.path) == "x") << file.path;
  }
}

TEST_F(Unpacking, PanelsShowFoldersAndTakeEntriesOut) {
  ASSERT_TRUE(
      Shell("mkdir -p Doc doc/b && echo 1 > Doc/x && echo 22 > doc/b/c && ln -s b/c doc/l && "
            "zip -qyD a.zip Doc/x doc/b/c doc/l"));
  ArchivePlace place;
  const auto shown = [&](std::string_view folder, const LoadOptions& options = {}) {
    place.Load(kLeft, InArchive(At("a.zip"), folder), options);
    std::set<std::string> names;
    for (const auto& item : Panel(kLeft).List()) names.insert(item->Name);
    return names;
  };
  using Names = std::set<std::string>;
  EXPECT_EQ(shown(""), (Names{"..", "Doc", "doc"}));
  EXPECT_EQ(shown("", {.branchView = true}), (Names{"..", "Doc\\x", "doc\\b\\c", "doc\\l"}));
  EXPECT_EQ(shown("doc\\B"), (Names{"..", "doc\\b\\c"}));
  EXPECT_EQ(shown("gone"), (Names{"..", "doc\\b\\c"}));
  EXPECT_EQ(shown("doc\\gone", {.keepPosition = true}), (Names{"..", "doc\\b", "doc\\l"}));
  EXPECT_EQ(place.SumOfFolder(Panel(kLeft).location, "doc\\b", 512, {})->inClusters, 512);

  Progress progress;
  const FileData link{.Name = "doc\\l"};
  const LocalContents copies = place.Contents(Panel(kLeft).location, {&link, 1}, progress, nullptr);
  std::string text;
  ASSERT_EQ(copies.files.size(), 1u);
  EXPECT_EQ(ReadContents(copies.files[0].path, text), 0);
  EXPECT_EQ(text, "22\n");
  EXPECT_EQ(ExtractArchiveFileToTemp(At("a.zip"), "doc\\l", 0, progress).result, Result::Ok);
  EXPECT_EQ(ExtractArchiveFileToTemp(At("a.zip"), "gone", 0, progress).result, Result::CannotRead);
  Panel(kLeft).SetPath({});
}

TEST_F(Unpacking, PanelsTellOfADamagedArchiveAndShowWhatIsLeft) {
  ASSERT_TRUE(Shell("seq 9999 > a && cp a b && tar cf cut.tar a b && truncate -s 60000 cut.tar"));
  const auto user = std::make_shared<ScriptedHost>();
  SetPanelWaiting({.run = {}, .host = user});
  user->Answer(kOk);
  ArchivePlace place;
  for (int again = 0; again < 2; ++again) EXPECT_TRUE(place.Load(kLeft, InArchive(At("cut.tar"), ""), {}));
  EXPECT_EQ(Panel(kLeft).List().Count(), 3);
  EXPECT_TRUE(user->Questions().at(0).text.starts_with("Error in packed file"));
  Panel(kLeft).SetPath({});
}

TEST_F(Unpacking, Detection) {
  ASSERT_TRUE(Shell("seq 1 90000 > n && zip -q -s 64k s.zip n"));
  const std::string program = "MZ" + std::string(22, '\0') + "\x40" + std::string(3000, '\0');
  const std::string empty = "PK\5\6" + std::string(16, '\0') + Le(2, 2) + "hi";
  EXPECT_EQ(GetArchiveType(Make("zeros", std::string(512, '\0'))), kTar);
  EXPECT_EQ(GetArchiveType(Make("more", std::string(513, '\0'))), kNoArchive);
  EXPECT_EQ(GetArchiveType(Make("com.zip", "-com-" + std::string(40, '\0'))), kNoArchive);
  EXPECT_EQ(GetArchiveType(Make("lha.exe", program + FromHex(kLhaSample) + FromHex(kRarSample))), kLha);
  EXPECT_EQ(ContentsOfArchive(Make("rar.exe", program + FromHex(kRarSample)))->Entries().size(), 2u);
  EXPECT_TRUE(ContentsOfArchive(Make("empty.zip", "stub" + empty))->Complete());
  EXPECT_FALSE(IsMultiVolumeArchive(At("empty.zip")));
  EXPECT_TRUE(IsMultiVolumeArchive(At("s.zip")) && IsMultiVolumeArchive(At("s.z01")));
}

TEST(UnpackRules, TargetsUnpackersAndProperties) {
  for (const auto& [typed, full] : {std::pair("", "c:\\a\\"),
                                    {"..", "c:\\a\\"},
                                    {" my -songs", "c:\\a\\my -songs\\"},
                                    {"\\out", "c:\\out\\"},
                                    {"c:out", "c:\\out\\"},
                                    {"c:\\out", "c:\\out\\"},
                                    {"/tmp/x", "c:\\tmp\\x\\"}})
    EXPECT_EQ(LowerAscii(NormaliseUnpackTarget(typed, "c:\\a\\")), full) << typed;

  using enum Unpacker;
  EXPECT_EQ(ChooseUnpacker({.type = kTar, .hasOptions = true}), BuiltIn);
  EXPECT_EQ(ChooseUnpacker({.type = kZip, .hasOptions = true}), Outside);
  EXPECT_EQ(ChooseUnpacker({.type = kZip, .encrypted = true, .packerFound = true}), BuiltIn);
  EXPECT_EQ(ChooseUnpacker({.type = kArj, .wholeArchive = true, .volumes = true}), Outside);
  for (const bool whole : {false, true})
    EXPECT_EQ(
        ChooseUnpacker({.type = kLha, .wholeArchive = whole, .allDecodable = false, .packerFound = true}),
        Outside);
  EXPECT_EQ(ChooseUnpacker({.type = kRar, .encrypted = true, .unarFound = true}), BuiltIn);
  EXPECT_EQ(ChooseUnpacker({.type = kRar, .encrypted = true}), Outside);

  const PackedFileInfo info =
      DescribePackedFile(kLha, {.size = 8ll << 32, .packedSize = 2ll << 32, .method = 7});
  EXPECT_EQ(info.ratio + info.method + info.attributes, "75%-lz5-----");
  EXPECT_EQ(DescribePackedFile(kCab, {.size = 5}).ratio, "?");
}

}  // namespace
}  // namespace archives
