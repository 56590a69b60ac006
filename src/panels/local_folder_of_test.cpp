#include "panels/local_folder_of.h"

#include <gtest/gtest.h>

#include "foundation/text/path_text.h"
#include "panels/model/shell_place.h"
#include "platform/files/entry.h"
#include "platform/paths.h"

namespace {

TEST(LocalFolderOf, StandsBehindEveryPanel) {
  PanelState panel;
  EXPECT_EQ(LocalFolderOf(panel), "c:\\");
  panel.SetPath({.path = "c:\\dir"});
  const std::string desktop = AddBackslash(KnownDir(Known::Desktop));
  const struct {
    Location place;
    std::string shown;
  } cases[] = {{{}, ""},  // search results
               {{.path = "0:/pub"}, ""},
               {{.path = "\\\\\\plugin\\x"}, ""},
               {ShellPlace(shell_folder::kComputer), ""},
               {ShellPlace(shell_folder::kDesktop), desktop},
               {{.path = "\\\\server\\share\\x"}, "\\\\server\\share\\x\\"},
               {InArchive("c:\\packed\\a.zip", "inner"), "c:\\packed\\"}};
  for (const auto& each : cases) {
    panel.SetPath(each.place);
    EXPECT_EQ(ShownLocalFolder(panel), each.shown) << each.place.path;
    EXPECT_EQ(LocalFolderOf(panel), each.shown.empty() ? "c:\\dir\\" : each.shown) << each.place.path;
  }
}

TEST(LocalFolderOf, IsTheOneUnderTheCursorOfATree) {
  PanelState panel;
  panel.SetPath({.path = "c:\\"});
  panel.view = PanelView::Tree;
  tfilecollection list;
  list.InsertAll(std::vector<FileData>{{.Name = "dir\\sub", .Attr = attr::kFolder}});
  panel.SetList(std::move(list));
  panel.rows.SetCursor(0);
  EXPECT_EQ(LocalFolderOf(panel), "c:\\dir\\sub\\");
}

}  // namespace
