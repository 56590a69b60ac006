#include <gtest/gtest.h>

#include "foundation/settings.h"
#include "mainwin/viewing/description.h"
#include "mainwin/viewing/view_entries.h"
#include "panels/model/panel_state.h"
#include "panels/test_support.h"

class Viewing : public PanelFolders {};

TEST_F(Viewing, KeysAndSettingsChooseTheViewer) {
  const std::tuple<int, Modifiers, ViewChoice> cases[] = {{0, {}, {true, false}},
                                                          {0, {.shift = true}, {true, true}},
                                                          {1, {}, {true, true}},
                                                          {1, {.shift = true}, {true, false}},
                                                          {1, {.alt = true}, {false, false}},
                                                          {2, {}, {false, false}},
                                                          {2, {.shift = true}, {true, true}},
                                                          {2, {.alt = true}, {true, false}}};
  for (const auto& [type, held, choice] : cases) EXPECT_EQ(ChooseViewer(type, held), choice) << type;
  ASSERT_EQ(MainSettings().Set("Extensions", "txt", "less -S ^other"), 0);
  EXPECT_EQ(OutsideViewerFor("a.b\\c.TXT"), "less -S");
  EXPECT_EQ(OutsideViewerFor("txt"), "");
}

TEST_F(Viewing, TakesSelectedFilesOrTheOneUnderTheCursor) {
  Make("a");
  Make("b");
  Make("c");
  MakeFolder("folder");
  LoadPanelPath(kLeft, {.path = At()});
  Panel(kLeft).SetCursorToName("b");
  EXPECT_EQ(FetchEntries(FilesToShow(true))->files.at(0).path, At("b"));
  EXPECT_EQ(NeighboursOf({.Name = "b"}), (std::vector{At("c"), At("a")}));
  Panel(kLeft).SetAll(true);
  EXPECT_EQ(FilesToShow(true).size(), 3u);
  EXPECT_EQ(Panel(kLeft).SelectedCount(), 3);
}

TEST_F(Viewing, APartOfAFileGoesToNoOtherProgram) {
  host->Answer(kOk);
  LocalContents part{.copies = WorkFolder::Create()};
  part.files = {{.path = part.copies.Path() + "\\a", .complete = false}};
  StartOnFile("true", std::move(part));
  EXPECT_EQ(host->Questions().at(0).text, "Read error!\na");
}

TEST(Description, IsTheBestSmallText) {
  const auto chosen = [](std::initializer_list<std::pair<const char*, int>> files) {
    std::vector<archives::ArchiveEntry> entries;
    for (const auto& [name, size] : files) entries.push_back({.name = name, .size = size});
    const archives::ArchiveEntry* entry = ChooseDescription(entries);
    return entry ? entry->name : "";
  };
  EXPECT_EQ(chosen({{"file_id.diz", 1}, {"readme.txt", 1}, {"a\\FILE_ID.DIZ", 1}}), "a\\FILE_ID.DIZ");
  EXPECT_EQ(chosen({{"readme.com", 1}, {"a.txt", 1}, {"info.nfo", 1}, {"b.nfo", 1}}), "info.nfo");
  EXPECT_EQ(chosen({{"readme", 40'000}, {"read\\a.c", 1}}), "");
}
