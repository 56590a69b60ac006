#include "foundation/files/compare_files.h"

#include "platform/test_support.h"

namespace {
using CompareFiles = PrivateFolders;
}

TEST_F(CompareFiles, TellsDifferenceAndKind) {
  std::string text(3 << 20, 'x'), other = text, late = text;
  other.back() = 'y';
  late.back() = '\1';
  struct {
    std::string a, b;
    FilesCompared result;
  } cases[] = {
      {"", "", FilesCompared::Equal},
      {"", "x", FilesCompared::Different},
      {"", std::string(1, '\1'), FilesCompared::DifferentBinary},
      {text, text, FilesCompared::Equal},
      {text, other, FilesCompared::Different},
      {text, late, FilesCompared::DifferentBinary},
      {"a" + text, late, FilesCompared::DifferentBinary},  // different at once, binary only at the end
      {"\xFF\xFE\1", "\xFE\xFF\1", FilesCompared::Different},
  };
  for (auto& c : cases)
    EXPECT_EQ(CompareFileContents(Make("a", c.a), Make("b", c.b)), c.result)
        << c.a.size() << " " << c.b.size();

  ContentMarks marks;
  CompareFileContents(At("a"), At("b"), &marks);
  EXPECT_TRUE(marks.bothUtf16 && marks.secondBigEndian && !marks.firstBigEndian);
  EXPECT_EQ(CompareFileContents(At("a"), At("none")), FilesCompared::SecondNotRead);
  EXPECT_EQ(CompareFileContents(At("none"), At("none")), FilesCompared::FirstNotRead);
  std::stop_source stop;
  stop.request_stop();
  EXPECT_EQ(CompareFileContents(At("a"), At("b"), nullptr, stop.get_token()), FilesCompared::Stopped);
}
