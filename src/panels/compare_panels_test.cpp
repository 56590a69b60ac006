#include "panels/compare_panels.h"

#include <gtest/gtest.h>

#include "foundation/settings.h"
#include "panels/load.h"
#include "panels/test_support.h"
#include "platform/files/changing.h"

namespace {

class ComparePanels : public PanelFolders {};

FileData At12(const char* name, int seconds = 0, std::int64_t size = 1, std::uint32_t flags = 0) {
  return {.Name = name,
          .Size = size,
          .DateTime = PackDosTime({2004, 5, 6, 12, 0, 0}) +
                      (seconds / 3600 << 11 | seconds / 60 % 60 << 5 | seconds % 60 / 2),
          .Flags = flags};
}

tfilecollection ListOf(std::vector<FileData> entries) {
  tfilecollection list;
  list.InsertAll(std::move(entries));
  return list;
}

TEST_F(ComparePanels, JudgesEachFile) {
  ChangeSettingsUnsaved([](Settings& settings) { settings.oneHourDif = true; });
  FileData folder = At12("a", 0, 0);
  folder.Attr = attr::kFolder;
  const struct {
    std::vector<FileData> ours, theirs;
    Verdict first;
  } cases[] = {
      {{At12("a")}, {At12("b")}, Verdict::NewerOrMissing},
      {{At12("a")}, {At12("a", 2)}, Verdict::Equal},
      {{At12("a", 2)}, {At12("a")}, Verdict::Equal},
      {{At12("a")}, {At12("a", 10)}, Verdict::NotNewer},
      {{At12("a", 10)}, {At12("a")}, Verdict::NewerOrMissing},
      {{At12("a")}, {At12("x\\a", 60), At12("y\\a", 3600)}, Verdict::Equal},
      {{At12("a")}, {At12("a", 0, 1 + (1LL << 32))}, Verdict::NewerOrMissing},
      {{At12("a", 600)}, {At12("a", 0, 1, flag::kDateOnly)}, Verdict::Equal},
      {{At12("a")}, {At12("A")}, Verdict::Equal},
      {{At12("a"), At12("A")}, {At12("A")}, Verdict::NewerOrMissing},
      {{At12("a", 0, 0)}, {folder}, Verdict::NewerOrMissing},
  };
  for (const auto& each : cases)
    EXPECT_EQ(CompareWith(ListOf(each.ours), ListOf(each.theirs))[0], each.first) << &each - cases;
}

TEST_F(ComparePanels, HidesEqualFilesUntilTheNextTime) {
  for (const char* name : {"l\\same", "r\\same", "l\\z only", "l\\sub\\x"})
    ASSERT_EQ(SetTime(Make(name), 1e18), 0);
  LoadPanelPath(kLeft, {.path = At("l")});
  LoadPanelPath(kRight, {.path = At("r")});
  CompareDirsHideEqual();
  EXPECT_EQ(Panel(kLeft).SelectedNames(), std::vector<std::string>{"z only"});
  EXPECT_EQ(Panel(kLeft).List().Count(), 3);
  EXPECT_EQ(Panel(kRight).List().Count(), 1);
  RereadPanel(kRight);
  CompareDirsSelect();
  EXPECT_EQ(Panel(kRight).SelectedCount(), 0) << "the left panel still hid the equal one";
  CompareDirsHideEqual();
  Make("r\\same", "changed");
  CompareDirsHideEqual();
  EXPECT_EQ(Panel(kRight).SelectedNames(), std::vector<std::string>{"same"});
}

}  // namespace
