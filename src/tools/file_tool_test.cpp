// What changes on the disk while a tool asks or writes.
#include "tools/file_tool.h"

#include <sys/syscall.h>
#include <unistd.h>

#include <atomic>

#include "fileops/test_support.h"
#include "tools/checksum/create_checksums.h"
#include "tools/encode/decoder.h"
#include "tools/encode/encoder.h"
#include "tools/split/combine_files.h"
#include "tools/split/split_file.h"
#include "tools/test_support.h"

namespace {
std::atomic<const std::function<void()>*> duringNextFlush = nullptr;
}

// In place of the system's, for the whole test program.
extern "C" int fsync(int file) {
  if (const auto* act = duringNextFlush.exchange(nullptr)) (*act)();
  return static_cast<int>(syscall(SYS_fsync, file));
}

namespace tools {
namespace {

class ChangingWorld : public ToolTest {
 protected:
  void RemoveDrive() { ASSERT_TRUE(Shell("umount -l out")); }
  const std::string a_ = std::string(400'000, 'a'), b_ = std::string(400'000, 'b');
};

TEST_F(ChangingWorld, AnOldFileThatIsSavedWhileTheNewOneIsFlushedStays) {
  const SmallVolume volume(MakeFolder("out"), "size=1m");
  if (!volume.Mounted()) GTEST_SKIP() << "cannot mount here";
  Make("out\\f", "old");
  OutputFile file;
  ASSERT_EQ(file.Create(At("out\\f"), true), 0);
  file.Write("new");
  const std::function<void()> save = [&] { Make("out\\f", "saved just now"); };
  duringNextFlush = &save;
  EXPECT_EQ(file.Commit(), 0);
  EXPECT_EQ(duringNextFlush, nullptr);
  EXPECT_EQ(Contents("out\\f") + Contents("out\\f(2)"), "saved just nownew");
}

TEST_F(ChangingWorld, NoOutputHoldsTwoVersionsOfAnInput) {
  const auto saved = [&](const char* name, const std::string& contents, int answer) {
    host.Answer(answer).meanwhile = [this, name, contents] { Make(name, contents); };
  };
  Make("in", a_);
  Make("out\\in.002", "old");
  saved("in", b_, kYes);
  const ToolResult split = SplitFile({At("in"), At("out"), 200'000}, host, progress);
  EXPECT_EQ(split.code, kReadError);
  EXPECT_EQ(split.name, At("in"));
  EXPECT_TRUE(Contents("out\\in.002") == "old");

  Make("in", a_);
  Make("out\\in2.uue", "old");
  saved("in", b_, kOk);
  EXPECT_EQ(EncodeFile({At("in"), At("out"), Encoding::Uue, 5000}, host, progress).code, kReadError);
  EXPECT_TRUE(Contents("out\\in2.uue") == "old");

  for (const auto& [folder, contents] : {std::pair("first", a_), {"second", b_}}) {
    Make("in", contents);
    ASSERT_EQ(EncodeFile({At("in"), MakeFolder(folder), Encoding::Mime}, host, progress).code, kSucceeded);
  }
  Make("out\\in", "old");
  saved("first\\in.b64", Contents("second\\in.b64"), kOk);
  EXPECT_EQ(DecodeFile({At("first\\in.b64"), At("out")}, host, progress).code, kReadError);
  EXPECT_TRUE(Contents("out\\in") == "old");
}

TEST_F(ChangingWorld, NothingIsWrittenWhereADriveWasRemovedDuringTheQuestion) {
  Make("in", a_);
  ASSERT_EQ(SplitFile({At("in"), MakeFolder("parts"), 200'000}, host, progress).code, kSucceeded);
  ASSERT_EQ(EncodeFile({At("in"), At("parts"), Encoding::Uue}, host, progress).code, kSucceeded);
  ASSERT_TRUE(Shell("cat parts/in.uue parts/in.uue | sed '0,/in$/s//first/' > two.uue"));
  const struct {
    const char* old;
    std::function<void()> run;
  } tools[] = {
      {"in",
       [&] {
         CombineFiles({At("parts\\in.001"), At("out")}, host, progress);
       }},
      {"in.uue",
       [&] {
         EncodeFile({At("in"), At("out"), Encoding::Uue}, host, progress);
       }},
      {"first",
       [&] {
         DecodeFile({At("two.uue"), At("out")}, host, progress);
       }},
      {"in.sfv",
       [&] {
         Operation operation(host, std::make_shared<Progress>());
         CreateChecksums({.folder = At() + "\\",
                          .files = {{"in"}, {"two.uue"}},
                          .target = At("out\\*.sfv"),
                          .separate = true},
                         operation);
       }},
  };
  for (const auto& [old, run] : tools) {
    const SmallVolume volume(MakeFolder("out"), "size=4m");
    if (!volume.Mounted()) GTEST_SKIP() << "cannot mount here";
    Make("out\\" + std::string(old), "old");
    host.meanwhile = [&] { RemoveDrive(); };
    host.Answer(std::string_view(old) == "in.sfv" ? kFirstAnswer : kOk).Answer(kOk).Answer(kOk);
    run();
    EXPECT_EQ(NamesIn("out"), "") << old;
    while (host.AnswersLeft() > 0) host.Box({});
  }
}

}  // namespace
}  // namespace tools
