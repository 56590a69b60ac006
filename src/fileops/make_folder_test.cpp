#include "fileops/make_folder.h"

#include <gtest/gtest.h>

#include "foundation/files/look_up.h"
#include "platform/paths.h"
#include "platform/test_support.h"

namespace {

class MakeFolders : public PrivateFolders {};

TEST_F(MakeFolders, TakesNamesChainsAndPaths) {
  MakeFolder("base");
  const std::string base = At("base"), colon = NameFromHost(":"), question = NameFromHost("?");
  struct {
    std::string typed, made;
  } cases[] = {
      {"one", base + "\\one"},
      {"a\\b\\c", base + "\\a\\b\\c"},
      {"x/y", base + "\\x\\y"},
      {"..\\beside", At("beside")},
      {HostAt("host"), At("host")},
      {At("full") + "\\deeper", At("full") + "\\deeper"},
      {"9:30 why?", base + "\\9" + colon + "30 why" + question},
  };
  for (const auto& c : cases) {
    const NewFolder made = MakeFolderAt(base, c.typed);
    EXPECT_EQ(made.error, 0) << c.typed;
    EXPECT_EQ(made.path, c.made) << c.typed;
    EXPECT_TRUE(IsDirectory(c.made)) << c.typed;
  }
  const NewFolder again = MakeFolderAt(base, "one");
  EXPECT_EQ(again.error, io::kAlreadyExists);
  EXPECT_EQ(again.changed, "");
}

TEST_F(MakeFolders, AChainThatFailsTellsWhatItMade) {
  const NewFolder made = MakeFolderAt(At(), "first\\" + std::string(300, 'x') + "\\last");
  EXPECT_NE(made.error, 0);
  EXPECT_EQ(made.changed, At() + "\\");
  EXPECT_TRUE(IsDirectory(At("first")));
}

}  // namespace
