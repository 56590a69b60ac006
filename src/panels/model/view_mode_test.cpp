#include "panels/model/view_mode.h"

#include <gtest/gtest.h>

#include "foundation/files/launch.h"
#include "panels/drawing/path_display.h"

TEST(ViewMode, SwitchesViews) {
  PanelState panel, other;
  other.SetPath({.path = "c:\\dir\\sub"});
  panel.SetPath({.path = "c:\\x"});
  EXPECT_FALSE(ShowBriefView(panel).load);
  EXPECT_TRUE(ToggleCommentsView(panel).load);  // brings the comments
  EXPECT_EQ(panel.view, PanelView::Full);
  EXPECT_TRUE(panel.commentsView);
  EXPECT_FALSE(ToggleCommentsView(panel).load);
  EXPECT_FALSE(panel.commentsView);
  EXPECT_EQ(panel.view, PanelView::Full);
  ShowBriefView(panel);
  EXPECT_TRUE(ShowTreeView(panel, other).load);
  EXPECT_EQ(panel.location.path, "c:\\");
  EXPECT_EQ(panel.savedView, PanelView::Brief);
  EXPECT_TRUE(ShowFullView(panel).load);
  panel.listKind = PanelListKind::SearchResults;
  EXPECT_FALSE(ShowBriefView(panel).load) << "search results stay";

  panel.SetPath({.path = "c:\\x\\y"});
  other.SetPath({.path = "::"});
  EXPECT_TRUE(ShowTreeView(panel, other).load);
  EXPECT_EQ(panel.location.path, "c:\\");
  EXPECT_EQ(panel.cursorNameAfterReread, "c:\\x\\y");
  ShowBriefView(panel);
  for (const char* place : {"0:/pub", "\\\\\\plugin"}) {
    other.SetPath({.path = place});
    EXPECT_TRUE(ShowTreeView(panel, other).refused) << place;
    EXPECT_EQ(panel.view, PanelView::Brief);
  }
}

TEST(PanelHelpers, ShowPathsAndPrompts) {
  PanelState panel;
  EXPECT_EQ(CommandLinePrompt(panel), "");
  panel.SetPath({.path = "C:\\"});
  EXPECT_EQ(CommandLinePrompt(panel), "c:\\>");
  panel.SetPath({.path = "c:\\dir"});
  EXPECT_EQ(CommandLinePrompt(panel), "c:\\dir>");
  EXPECT_EQ(GetPanelPathCaption(panel), "c:\\dir\\*.*");
  EXPECT_EQ(DisplayCasePath("C:\\PROGRAM FILES\\WINDOWS\\LONGNAME12.TXT\\AUTOEXEC.BAT\\Mixed"),
            "c:\\PROGRAM FILES\\Windows\\LONGNAME12.TXT\\Autoexec.bat\\Mixed");
}

TEST(PanelHelpers, FindPlaceholders) {
  EXPECT_TRUE(HasUnescapedPlaceholder("%P", "%P"));
  EXPECT_TRUE(HasUnescapedPlaceholder("%%%P", "%P"));
  EXPECT_FALSE(HasUnescapedPlaceholder("%%P", "%P"));
  EXPECT_TRUE(HasUnescapedPlaceholder("%%P and %P", "%P"));
}
