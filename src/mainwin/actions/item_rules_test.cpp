#include "mainwin/actions/item_rules.h"

#include <gtest/gtest.h>

#include "mainwin/actions/rename_entry.h"
#include "panels/load.h"
#include "panels/place_provider.h"
#include "panels/result_list.h"
#include "panels/test_support.h"

namespace {

class ItemRules : public PanelFolders {};

TEST_F(ItemRules, GoByTheCursorAndThePanel) {
  for (const char* name : {"l\\sub\\x", "l\\a.EXE", "l\\b.txt", "r\\x"}) Make(name);
  PanelState& panel = Panel(kLeft);
  LoadPanelPath(kLeft, {.path = At("l")});
  LoadPanelPath(kRight, {.path = At("r")});
  EXPECT_EQ(FolderToShare(panel), At("l"));
  panel.SetCursorToName("sub");
  EXPECT_EQ(FolderToShare(panel), At("l\\sub"));
  EXPECT_EQ(DecideProperties(panel, false), PropertiesDo::Space);
  panel.SetCursorToName("a.EXE");
  EXPECT_EQ(ExtensionToAssociate(panel), "");
  EXPECT_EQ(DecideProperties(panel, true), PropertiesDo::FolderSizes);
  panel.SetCursorToName("b.txt");
  EXPECT_EQ(ExtensionToAssociate(panel), "txt");
}

TEST_F(ItemRules, ARenamedSearchResultBearsItsNewName) {
  tfilecollection list;
  list.InsertAll(std::vector<FileData>{{.Name = Make("l\\old", "x")}});
  ShowResultsInPanel(kLeft, std::move(list));
  ASSERT_TRUE(RenameCursorEntry(kLeft, "new"));
  EXPECT_EQ(Panel(kLeft).CursorItem()->Name, At("l\\new"));
  EXPECT_EQ(Contents("l\\new"), "x");
}

TEST_F(ItemRules, OnAConnectionItsProviderRenames) {
  struct Server : PlaceProvider {
    PlaceKind Kind() const override { return PlaceKind::Connection; }
    bool Load(Side, const Location&, const LoadOptions&) override { return true; }
    bool RenameInRow(Side, std::string_view typed) override {
      asked = typed;
      return true;
    }
    std::string asked;
  };
  const auto server = std::make_shared<Server>();
  AddPlaceProvider(server);
  tfilecollection list;
  list.InsertAll(std::vector<FileData>{{.Name = "a.txt"}});
  Panel(kLeft).SetList(std::move(list));
  Panel(kLeft).SetPath({.path = "0:/pub"});
  EXPECT_TRUE(RenameCursorEntry(kLeft, "*.bak"));
  EXPECT_EQ(server->asked, "*.bak");
}

TEST(VolumeLabel, RefusesWhatNoLabelHolds) {
  for (const char* label : {" a", "a.b", "a¦b"}) EXPECT_TRUE(FaultOfLabel(label)) << label;
  for (const char* label : {"", "æ b"}) EXPECT_FALSE(FaultOfLabel(label)) << label;
}

}  // namespace
