#include "archives/pack/pack_form.h"

#include "archives/pack/pack_target.h"
#include "archives/pack/test_support.h"

namespace archives {
namespace {

using PackText = PackTest;

TEST_F(PackText, ProposesAName) {
  const struct {
    FileData entry;
    const char *folder, *name;
  } cases[] = {
      {{.Name = "sub\\Report.txt"}, "c:\\x\\", "Report.zip"},
      {{.Name = "My.Files", .Attr = attr::kFolder}, "c:\\x\\", "My.Files.zip"},
      {{.Name = "old.zip"}, "c:\\x.y\\", "x.y.zip"},
      {{.Name = "old.zip"}, "c:\\", "pack.zip"},
      {{.Name = "README"}, "c:\\", "README.ZIP"},
      {{.Name = "2024"}, "c:\\", "2024.zip"},
      {{.Name = ".bashrc"}, "c:\\", ".bashrc.zip"},
  };
  for (const auto& c : cases) EXPECT_EQ(MakeDefaultArchiveName({&c.entry, 1}, c.folder, kZip).name, c.name);
}

TEST_F(PackText, IsTakenApartOnce) {
  Make("my -songs.zip");
  MakeFolder("sub");
  const std::string here = At() + "\\";
  const struct {
    std::string text, parts;
  } cases[] = {
      {"a.zip -ex -b", "|a.zip||-ex -b"},
      {"a - b.zip", "|a - b.zip||"},
      {"my -songs.zip", "|my -songs.zip||"},
      {"\"c:\\a -b.rar/docs/../old\" -m5", "c:\\|a -b.rar|old|-m5"},
      {"sub/a.zip/in", here + "sub\\|a.zip|in|"},
      {"\"" + HostAt("my -songs.zip") + "/in/deep\"", here + "|my -songs.zip|in\\deep|"},
      {HostAt("new") + "/*.*.zip", here + "new\\|*.*.zip||"},
  };
  for (const auto& c : cases) {
    const PackTarget target = ParsePackTarget(c.text, At());
    EXPECT_EQ(target.folder + "|" + target.name + "|" + target.innerFolder + "|" + target.options, c.parts);
  }
  for (const char* plain : {"c:\\a.zip", "\"c:\\a b.zip\"", "what:a.zip", "a.zip"})
    EXPECT_EQ(ParsePackerPrefix(plain), 0);
  EXPECT_EQ(GetPackerPrefix(kCab), "cab");  // read, but never packed
  EXPECT_EQ(ParsePackerPrefix("cab:a.cab"), 0);
  const PackRequest one =
      SeparateRequest({.sourceFolder = "c:\\x"}, {.Name = "d\\a.txt"}, {.name = "*.*.zip"});
  EXPECT_EQ(one.archive + " " + one.sourceFolder + one.entries[0].Name,
            "c:\\x\\d\\a.txt.zip c:\\x\\d\\a.txt");
  EXPECT_EQ(SeparateRequest({.sourceFolder = "c:\\x"}, {.Name = "README"}, {.name = "*.*.gz"}).archive,
            "c:\\x\\README.GZ");
}

TEST_F(PackText, FollowsThePackerAndTheBoxes) {
  PackForm one;
  one.packer = kGz;
  one.fileExtension = ".txt";
  one.Begin("c:\\a b\\report.gz");
  EXPECT_EQ(one.text, "gz:\"c:\\a b\\report.txt.gz\"");
  one.SetEncrypt(true);
  EXPECT_EQ(one.text, "zip:\"c:\\a b\\report.zip\"");
  one.ChoosePacker(kLha);
  EXPECT_FALSE(one.encrypt);
  one.SetSelfExtracting(true);
  EXPECT_EQ(one.text, "zip:\"c:\\a b\\report.exe\"");
  one.SetMultiVolume(true);
  EXPECT_EQ(one.text, "zip:\"c:\\a b\\report.zip\"");

  PackForm three;
  three.packer = kGz;
  three.files = 3;
  three.maySeparate = true;
  three.Begin("c:\\x\\L.GZ");
  EXPECT_EQ(three.text, "gz:c:\\x\\*.*.gz");
  three.SetSeparate(false);
  EXPECT_EQ(three.text, "gz:c:\\x\\L.GZ");
  three.Begin("c:\\x\\name.gz");
  three.ChoosePacker(kTar);
  EXPECT_EQ(three.text, "tar:c:\\x\\name.tar");
  three.Type("tgz:logs.tar.gz -x");
  EXPECT_EQ(three.packer, kTgz);
  three.Type("tgz:tar:logs.tar");
  EXPECT_EQ(three.text, "tar:logs.tar");
  three.Type("tgz:logs.tar.gz -x");
  three.ChoosePacker(kZip);
  EXPECT_EQ(three.text, "zip:logs.zip -x");
}

}  // namespace
}  // namespace archives
