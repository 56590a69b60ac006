#include <filesystem>

#include "archives/bytes.h"
#include "archives/pack/test_support.h"
#include "archives/table_of_contents.h"
#include "archives/unpack/unpack.h"
#include "archives/zip/zip_records.h"
#include "platform/drives/volumes.h"
#include "platform/paths.h"
#include "platform/unicode.h"

namespace archives {
namespace {

using enum PackOutcome;
using ZipWriting = PackTest;

constexpr char kSameTrees[] =
    "diff -r --no-dereference from/d out/d && for t in from out; do (cd $t; find d -printf '%p %m %y %l\\n' "
    "| sort "
    ">../$t.txt); done; cmp from.txt out.txt";

TEST_F(ZipWriting, OtherProgramsGetBackNamesBytesModesAndLinks) {
  Make("from\\d\\Größe.txt", "text");
  Make("from\\d\\" + NameFromHost("9:30 \"x\"."), "odd");
  Make("from\\d\\empty");
  std::string large = Noise(300'000);
  while (large.size() < 5'000'000) large += large.substr(large.size() - 20'000) + "!";
  Make("from\\d\\sub\\large", large);
  Shell("cd from/d; mkdir -m 700 void; chmod 751 empty; ln -s sub to-folder; ln -s nowhere dangling");
  for (const std::string variant : {"plain", "stored", "secret"}) {
    Set("InternalZipRate", variant == "stored" ? "0" : "6");
    PackRequest request = Adding(variant + ".zip", {"d"});
    if (variant == "secret") request.password = "pass word";
    ASSERT_EQ(Run(request), Done) << variant;
    EXPECT_EQ(Shell("rm -rf out; unzip -q -P 'pass word' " + variant + ".zip -d out && " + kSameTrees), "")
        << variant;
  }
  EXPECT_NE(Shell("unzip -tq -P wrong secret.zip").find("exit"), std::string::npos);
  EXPECT_EQ(Shell("python3 -m zipfile -t plain.zip"), "Done testing");
  EXPECT_LT(Contents("plain.zip").size(), 400'000u);
}

TEST_F(ZipWriting, ATimeIsTheSameInAllTimeZones) {
  Make("from\\a");
  Shell("touch -d @1000000001 from/a");
  ASSERT_EQ(Run(Adding("x.zip", {"a"})), Done);
  for (const char* zone : {"Europe/Berlin", "America/New_York"})
    EXPECT_EQ(Shell(std::string("TZ=") + zone + " unzip -qo x.zip && stat -c %Y a"), "1000000001") << zone;
  Shell("touch -d @4000000000 from/a");  // which the field cannot hold
  ASSERT_EQ(Run(Adding("x.zip", {"a"}), overwrite::kAll), Done);
  EXPECT_EQ(Shell("unzip -qo x.zip && stat -c %Y a"), "4000000000");
}

TEST_F(ZipWriting, KeepsWhatOtherProgramsWrote) {
  Make("from\\new", "new");
  Make("a", Noise(3000));
  Make("b", "bbb");
  Make("c", "ccc");
  for (const char* making : {
           "zip -q x.zip a b c && echo note | zip -qz x.zip",
           "zip -q - a b c | cat >x.zip",  // with descriptors
           "zip -q -fz x.zip a b c",
           "zip -q -P pw x.zip a b c",
           "zip -q y.zip a b c && (echo '#!/bin/sh'; cat y.zip) >x.zip",
           "python3 -c \"import sys,zipfile\nz=zipfile.ZipFile(sys.stdout.buffer,'w',8)\nfor n in 'abc':\n"
           " with z.open(n,'w',force_zip64=True) as f: f.write(open(n,'rb').read())\nz.close()\" | cat "
           ">x.zip",
       }) {
    ASSERT_EQ(Shell(std::string("rm -rf x.zip out; ") + making), "");
    const std::string before = Contents("x.zip");
    ASSERT_EQ(Run(Deleting("x.zip", {"b"})), Done) << making;
    ASSERT_EQ(Run(Adding("x.zip", {"new"})), Done);
    PackRequest rename = Deleting("x.zip", {"c"});
    rename.action = PackAction::Rename;
    rename.newName = "..\\dir/é";
    ASSERT_EQ(Run(rename), Done);
    EXPECT_EQ(Listing("x.zip"), "a dir/é new");
    EXPECT_EQ(Shell("unzip -tqq -P pw x.zip && unzip -p -P pw x.zip 'dir/*' new"), "cccnew") << making;
    EXPECT_EQ(Contents("x.zip").substr(0, 3050), before.substr(0, 3050));
    EXPECT_EQ(Contents("x.zip").ends_with("note"), before.ends_with("note"));
  }
}

TEST_F(ZipWriting, OnlyTheExactNameIsReplacedAndSkippedFilesLoseNothing) {
  Make("from\\Makefile", "old upper");
  Make("from\\makefile", "old lower");
  Make("from\\README", "old");
  ASSERT_EQ(Run(Adding("x.zip", {"Makefile", "makefile", "README"})), Done);
  Make("from\\makefile", "new lower");
  Make("from\\readme", "new");
  Shell("rm from/Makefile; mkfifo from/Makefile");
  host.Answer(102).Answer(101);  // overwrite all; skip the pipe
  ASSERT_EQ(Run(Adding("x.zip", {"makefile", "readme", "Makefile"})), Done);
  EXPECT_EQ(Listing("x.zip"), "Makefile makefile README readme");
  EXPECT_EQ(Shell("unzip -p x.zip"), "old uppernew loweroldnew");
  host.Answer(107).Answer(kOk, "..\\other");  // rename
  ASSERT_EQ(Run(Adding("x.zip", {"readme"})), Done);
  ASSERT_EQ(Run(Deleting("x.zip", {"makefile"})), Done);
  EXPECT_EQ(Listing("x.zip"), "Makefile README readme other");
}

TEST_F(ZipWriting, RenamesMakesAndDeletesFolders) {
  for (const char* name : {"doc\\a", "Doc\\b", "file"}) Make(std::string("from\\") + name, name);
  ASSERT_EQ(Run(Adding("x.zip", {"doc", "Doc", "file"})), Done);
  const auto renaming = [&](const char* from, const char* to) {
    PackRequest request = Deleting("x.zip", {from});
    request.action = PackAction::Rename;
    request.newName = to;
    return request;
  };
  for (const auto& [from, to] :
       {std::pair("doc\\", "Doc"), {"doc\\a", "file\\a"}, {"file", "Doc"}, {"File", "x"}, {"DOC\\", "x"}})
    EXPECT_EQ(RunAndBeTold(renaming(from, to), "Rename failed"), Failed) << from << " " << to;
  ASSERT_EQ(Run(renaming("doc\\", "new")), Done);
  ASSERT_EQ(Run(renaming("file", "FILE")), Done);
  ASSERT_EQ(Run({.action = PackAction::MakeFolder, .archive = At("x.zip"), .newName = "new\\made"}), Done);
  EXPECT_EQ(Listing("x.zip"), "new/ new/a Doc/ Doc/b FILE new/made/");
  ASSERT_EQ(Run(Deleting("x.zip", {"new\\", "Doc\\", "FILE"})), Done);
  EXPECT_EQ(Contents("x.zip").size(), kZipEndSize);
  PackRequest flat = Adding("x.zip", {"doc"});
  flat.withPaths = false;
  flat.innerFolder = "in";
  ASSERT_EQ(Run(flat), Done);
  EXPECT_EQ(Listing("x.zip"), "in/a");
}

TEST_F(ZipWriting, AnExeUnpacksItself) {
  Make("from\\a", "inside");
  ASSERT_EQ(Run(Adding("x.zip", {"a"})), Done);
  Shell("mv x.zip x.exe");
  ASSERT_EQ(Run({.action = PackAction::Rewrite, .archive = At("x.exe")}), Done);
  EXPECT_EQ(Shell("./x.exe -d out >/dev/null && cat out/a"), "inside");
  EXPECT_EQ(GetArchiveType(At("x.exe")), kZip);
}

TEST_F(ZipWriting, WritesZip64ForManyEntries) {
  ASSERT_EQ(Shell("python3 -c \"import zipfile\nwith zipfile.ZipFile('x.zip','w') as z:\n"
                  " for i in range(65534): z.writestr(str(i),'')\""),
            "");
  Make("from\\a", "a");
  Make("from\\b", "b");
  ASSERT_EQ(Run(Adding("x.zip", {"a", "b"})), Done);
  EXPECT_EQ(Shell("unzip -tqq x.zip && unzip -Z1 x.zip | wc -l"), "65536");
}

// As the usual programs for unpacking read them.
TEST_F(ZipWriting, NamesFromOtherSystemsAreReadInTheCodePageOfTheirMaker) {
  constexpr int kDos = 0, kNtfs = 11;
  const struct {
    const char *locale, *ansi, *oem, *name;
  } cases[] = {{"ru_RU.UTF-8", "\xC4\xE0", "\x84\xA0", "Да"},
               {"pl_PL.UTF-8", "\xB3\xF3", "\x88\xA2", "łó"},
               {"ja_JP.UTF-8", "\x95\x5C", "\x95\x5C", "表"}};
  Make("from\\aa", "text");
  ASSERT_EQ(Run(Adding("x.zip", {"aa"})), Done);
  const Locale saved = UserLocale();
  for (const auto& each : cases) {
    Locale locale = saved;
    locale.codePages = CodePagesOf(each.locale);
    SetLocaleForTests(locale);
    const struct {
      int system, version;
      const char* bytes;
    } makers[] = {
        {kDos, 20, each.oem}, {kNtfs, 50, each.oem}, {kNtfs, 20, each.ansi}, {kNtfs, 63, each.ansi}};
    for (const auto& maker : makers) {
      std::string zip = Contents("x.zip");
      const std::size_t central = zip.find(kZipCentralMark);
      zip[central + 4] = static_cast<char>(maker.version);
      zip[central + 5] = static_cast<char>(maker.system);
      zip.replace(central + kZipCentralSize, 2, maker.bytes);
      const std::string file =
          Make(std::to_string(maker.system) + std::to_string(maker.version) + each.locale + ".zip", zip);
      const auto contents = ContentsOfArchive(file);
      ASSERT_EQ(contents->Entries().size(), 1u);
      EXPECT_EQ(contents->Entries()[0].name, each.name) << maker.system << " " << maker.version;
    }
  }
  SetLocaleForTests(saved);
}

TEST(ZipRecords, OffsetsFromFourGigabytesOnGoIntoTheZip64Block) {
  ZipMember member{.header = std::string(kZipCentralSize, '\0'), .name = "a", .place = {0, 5'000'000'000}};
  member.Set32(zip_field::kSize, 0xFFFFFFFF);
  member.extra = std::string("\1\0\x08\0sizesize", 12);
  std::string bytes;
  const auto put = [&](const auto& make) { return bytes += make({0, 6'000'000'000 + std::ssize(bytes)}), 0; };
  ASSERT_EQ(WriteZipDirectory({&member, 1}, "", put), 0);
  const std::string_view block =
      FindExtraBlock(Slice(bytes, kZipCentralSize + 1, 20), kZip64Block).value_or("");
  EXPECT_EQ(block.substr(0, 8), "sizesize");
  EXPECT_EQ(U64(block, 8), 5'000'000'000u);
  EXPECT_EQ(U64(bytes, bytes.find(kZip64EndMark) + 48), 6'000'000'000u);
}

// Takes the full disk out and puts the wanted one in; the first time it forgets to.
class DiskChanger : public ScriptedHost {
 public:
  DiskChanger(std::string volume, std::string shelf) : volume_(std::move(volume)), shelf_(std::move(shelf)) {}
  int Box(const BoxText& box) override {
    namespace fs = std::filesystem;
    if (!box.text.starts_with("Please insert disk")) return ScriptedHost::Box(box);
    if (std::exchange(forgets_, false)) return kOk;
    fs::copy_file(volume_, OnShelf(), fs::copy_options::overwrite_existing);
    fs::remove(volume_);
    disk = std::stoi(box.text.substr(box.text.rfind(' ')));
    if (fs::exists(OnShelf())) fs::copy_file(OnShelf(), volume_);
    return kOk;
  }
  std::string OnShelf() const { return shelf_ + ".z0" + std::to_string(disk); }
  int disk = 1;

 private:
  const std::string volume_, shelf_;
  bool forgets_ = true;
};

TEST_F(ZipWriting, SpansDisksAndVerifiesEach) {
  const SmallVolume floppy(MakeFolder("disk"), "size=128k");
  if (!floppy.Mounted()) GTEST_SKIP() << "needs the right to mount";
  for (int i = 0; i < 40; ++i) Make("from\\d\\" + std::to_string(i), Noise(i == 7 ? 200'000 : 4050 + i));
  Shell("cp -r from/d original");
  DiskChanger changer(HostAt("disk\\x.zip"), HostAt("x"));
  Operation spanning(changer, std::make_shared<Progress>());
  PackRequest request = Adding("disk\\x.zip", {"d"});
  request.action = PackAction::Move;
  request.options = "-&v";
  ASSERT_EQ(PackFiles(request, spanning), Done);
  EXPECT_EQ(changer.disk, 3);
  EXPECT_EQ(Shell("mv x.z03 x.zip && zip -q -s- x.zip -O whole.zip && unzip -q whole.zip && diff -r d "
                  "original; ls from"),
            "");
}

// Mounts the disk that is asked for, which it can only while no file of the old one is open.
class DiskReader : public ScriptedHost {
 public:
  explicit DiskReader(std::function<void(int disk)> insert) : insert_(std::move(insert)) {}
  int Box(const BoxText& box) override {
    return box.text.find("LAST") != box.text.npos ? Insert(3) : kCancel;
  }
  int AskText(TextQuestion& question) override {
    if (std::exchange(forgets_, false)) return kOk;
    return Insert(std::stoi(question.prompt.substr(question.prompt.rfind(' '))));
  }

 private:
  int Insert(int disk) { return insert_(disk), kOk; }

  const std::function<void(int)> insert_;
  bool forgets_ = true;
};

TEST_F(ZipWriting, SpannedDisksAreReadBackWithNoFileOpenAtAChange) {
  for (int i = 0; i < 3; ++i) Make("from\\d\\" + std::to_string(i), Noise(50'000 + i));
  ASSERT_EQ(
      Shell("mkdir disk; cd from; zip -qr -s 64k ../x.zip d; cd ..; mv x.zip x.z03; cp x.z02 disk/x.zip"),
      "");
  SetVolumeForTests(At("disk"), {.id = 1, .kind = VolumeKind::Removable});
  DiskReader reader([&](int disk) {
    EXPECT_EQ(Shell("ls -l /proc/$PPID/fd | grep disk/x.zip; cp x.z0" + std::to_string(disk) + " disk/x.zip"),
              "");
  });
  Operation reading(reader, std::make_shared<Progress>());
  EXPECT_EQ(UnpackArchive({.archive = At("disk\\x.zip"), .target = At("out\\")}, reading).outcome,
            UnpackResult::Done);
  ForgetVolumesForTests();
  EXPECT_EQ(Shell("diff -r from out"), "");
}

}  // namespace
}  // namespace archives
