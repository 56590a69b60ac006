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
  void RemoveDrive() { ASSERT_TRUE(Shell("umount out")); }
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

}  // namespace
}  // namespace tools
