#include "mainwin/buttonbar/bar_file.h"

#include <gtest/gtest.h>

#include "mainwin/buttonbar/bar_cache.h"
#include "mainwin/buttonbar/bar_layout.h"
#include "panels/test_support.h"

namespace {

class BarFile : public PanelFolders {};

TEST(BarLayout, FindsEntriesInBothRows) {
  BarLayout layout({true, true, false, true}, 29);
  EXPECT_EQ(layout.StripWidth(), 104);
  EXPECT_EQ(layout.EntryAt(60, 5), 2);
  EXPECT_EQ(layout.InsertionIndex(50, 5), 2);
  layout.SetWidth(96);
  EXPECT_EQ(layout.Rows(), 1);
  EXPECT_EQ(layout.EntryAt(5, 35), -1);
  layout.SetWidth(95);
  EXPECT_EQ(layout.Cell(3), (Rect{0, 29, 29, 29}));
  EXPECT_EQ(layout.EntryAt(5, 35), 3);
  EXPECT_EQ(layout.EntryAt(80, 5), -1);
  EXPECT_EQ(layout.InsertionIndex(80, 5), 3);
}

TEST_F(BarFile, EveryDefaultButtonHasACommandAndATooltip) {
  const UserEntries entries = ReadBar(DefaultBarFileName());
  ASSERT_FALSE(entries.empty());
  for (const UserEntry& entry : entries) {
    if (entry.icon.empty()) continue;
    const int command = ButtonCommand(entry, CommandNames::Load());
    EXPECT_GT(command, 0) << entry.cmd;
    EXPECT_EQ(TooltipText(entry, command, BuiltInMenu()).find_first_of("_&\t"), std::string::npos)
        << entry.cmd;
  }
  EXPECT_LT(ReadBar(Make("huge.bar", "[Buttonbar]\nButtoncount=2000000000\n")).size(), 1000u);
}

TEST_F(BarFile, IconValuesMayHoldCommas) {
  for (const IconName& name : {IconName{"a,b.png"}, IconName{"a,b.dll", 3}, IconName{"a,7"}})
    EXPECT_EQ(IconName::Read(name.Text()), name) << name.Text();
}

TEST_F(BarFile, ButtonsTravelAsText) {
  const UserEntry entry{.title = "tip", .cmd = "\"a b\"", .path = "c:\\", .icon = "x,1", .iconic = -1};
  EXPECT_EQ(ButtonFromText(ButtonAsText(entry, -1)), entry);
  EXPECT_EQ(ButtonFromText("ZARVANE#BAR#DATA\n\"a b\"\r\rx,1\ntip\r\nc:\\\n-1"), entry);
  EXPECT_FALSE(ButtonFromText("ZARVANE#BAR\nx"));
}

TEST_F(BarFile, TheCacheServesOneLookOnly) {
  EXPECT_EQ(BarCacheFileName("c:\\.config\\bar"), "c:\\.config\\bar.br1");
  const std::string bar = Make("x.bar");
  EXPECT_EQ(ComputeBarCacheKey(bar, {.flat = false, .smallIcons = false}, {1, 10, 100}), 328u);
  BarCache cache{At("x.br1"), ComputeBarCacheKey(bar, {}, {}), 2, 2};
  cache.Save("0123456789abcdef");
  EXPECT_EQ(cache.Load(0), "0123456789abcdef");
  EXPECT_FALSE(cache.Load(INT64_MAX)) << "older than the program";
  cache.key = ComputeBarCacheKey(Make("x.bar", "changed"), {}, {});
  EXPECT_FALSE(cache.Load(0));
}

}  // namespace
