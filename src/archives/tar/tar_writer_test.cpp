#include "archives/pack/test_support.h"
#include "archives/table_of_contents.h"
#include "platform/paths.h"

namespace archives {
namespace {

using enum PackOutcome;
using TarWriting = PackTest;

TEST_F(TarWriting, OtherProgramsGetBackNamesBytesModesAndLinks) {
  const std::string longName(120, 'n');
  Make("from\\d\\" + longName + "\\" + longName + "\\" + longName + "\\" + longName + "\\" + longName,
       "deep");
  Make("from\\d\\" + NameFromHost("back\\slash \xFF"), "odd");
  Make("from\\d\\large", Noise(700'000) + std::string(900'000, 'x'));
  Shell("cd from/d; mkdir -m 700 void; chmod 751 large; touch -d @1000000001 large; ln -s " + longName +
        " link");
  for (const auto& [name, packer] : {std::pair<std::string, int>("x.tar", kTar), {"y.tar.gz", kTgz}}) {
    ASSERT_EQ(Run(Adding(name, {"d"}, packer)), Done);
    EXPECT_EQ(Shell("rm -rf out; mkdir out; tar xpf " + name +
                    " -C out --warning=no-timestamp && python3 -m tarfile -t " + name +
                    " >/dev/null 2>&1 && diff -r --no-dereference from out && stat -c '%a %Y' out/d/large && "
                    "stat -c %a out/d/void"),
              "751 1000000001 700");
  }
  EXPECT_EQ(Shell("gzip -t y.tar.gz && gzip -dc y.tar.gz | cmp - x.tar"), "");
  EXPECT_EQ(Listing("y.tar.gz"), "y.tar");
  EXPECT_EQ(RunAndBeTold(Adding("y.tar.gz", {"d"}, kTgz), "Cannot modify TGZ"), Failed);
}

TEST_F(TarWriting, WithoutLongRecordsFoldersGoIntoThePrefix) {
  Set("LinuxCompatible", "0");
  const std::string part(80, 'p');
  Make("from\\" + part + "\\" + part, "x");
  ASSERT_EQ(Run(Adding("x.tar", {part}, kTar)), Done);
  EXPECT_EQ(Shell("tar tf x.tar"), part + "/ " + part + "/" + part);
  Make("from\\" + part + part);
  EXPECT_EQ(RunAndBeTold(Adding("x.tar", {part + part}, kTar), "Out of memory"), Failed);
}

TEST_F(TarWriting, EntriesOwnTheirRecordsAndHardLinksKeepTheirData) {
  const std::string longName(130, 'l');
  Make("from\\twice", "third");
  for (const std::string format : {"gnu", "posix"}) {
    ASSERT_EQ(Shell("rm -rf in out; mkdir in out; cd in; echo data >a; ln a b; ln a c; echo long >" +
                    longName + "; echo first >twice; mkfifo pipe; tar cf ../x.tar --format=" + format +
                    " ./a ./" + longName + " pipe b c twice; echo second >twice; tar rf ../x.tar twice"),
              "");
    ASSERT_EQ(Run(Deleting("x.tar", {"a", longName}, kTar)), Done);
    ASSERT_EQ(Run(Adding("x.tar", {"twice"}, kTar), overwrite::kAll), Done);
    EXPECT_EQ(
        Shell("tar tf x.tar; tar xf x.tar -C out --warning=no-timestamp; cd out; stat -c %h c; cat b twice"),
        "pipe b c twice twice 2 data third");
  }
}

TEST_F(TarWriting, LeavesDamagedAndForeignFilesAlone) {
  Make("from\\a", Noise(2000));
  Make("from\\b", "b");
  ASSERT_EQ(Run(Adding("x.tar", {"a", "b"}, kTar)), Done);
  const std::string whole = Contents("x.tar");
  for (const std::string& bytes :
       {whole.substr(0, 1000), std::string(whole).replace(2560, 1, "?"), Noise(4096),
        std::string(whole).replace(2560, 512, 512, '\0'), whole + whole}) {
    Make("bad.tar", bytes);
    EXPECT_EQ(RunAndBeTold(Deleting("bad.tar", {"a"}, kTar), "TAR file contains errors"), Failed);
    EXPECT_EQ(Contents("bad.tar"), bytes);
    const auto listed = ContentsOfArchive(At("bad.tar"));
    EXPECT_FALSE(listed && listed->Complete());
  }
  EXPECT_TRUE(ContentsOfArchive(Make("padded.tar", whole + Noise(3000)))->Complete());
  ASSERT_EQ(Run(Deleting("x.tar", {"a", "b"}, kTar)), Done);
  EXPECT_EQ(Contents("x.tar"), std::string(512, '\0'));
  ASSERT_EQ(Run(Adding("x.tar", {"b"}, kTar)), Done);
  EXPECT_EQ(Listing("x.tar"), "b");
}

}  // namespace
}  // namespace archives
