#include "mainwin/dragging/drop_rules.h"

#include "panels/load.h"
#include "panels/model/shell_place.h"
#include "panels/test_support.h"

namespace {

using DropRules = PanelFolders;
using enum OperationKind;

TEST_F(DropRules, ChooseTheEngineOrNothing) {
  const Location folder{.path = "c:\\a\\"}, zip = InArchive("c:\\a.zip", {}), server{.path = "0:/"},
                                            plugin{.path = "\\\\\\p\\"},
                                            trash = ShellPlace(shell_folder::kTrash);
  const struct {
    Location from, to;
    DropSpot::Kind kind;
    OperationKind operation;
    FileCall call;
  } cases[] = {
      {folder, folder, DropSpot::Tab, Link, FileCall::CopyFiles},
      {folder, zip, DropSpot::InPanel, Move, FileCall::PackInto},
      {folder, zip, DropSpot::InPanel, Link, FileCall::Nothing},
      {folder, server, DropSpot::InPanel, Copy, FileCall::Upload},
      {folder, server, DropSpot::Tab, Copy, FileCall::Nothing},
      {folder, trash, DropSpot::InPanel, Move, FileCall::Nothing},
      {folder, {}, DropSpot::Tab, Copy, FileCall::Nothing},
      {zip, folder, DropSpot::Tab, Move, FileCall::Nothing},
      {zip, folder, DropSpot::Drive, Move, FileCall::UnpackFiles},
      {zip, zip, DropSpot::InPanel, Copy, FileCall::PackFromArchive},
      {server, zip, DropSpot::InPanel, Copy, FileCall::Nothing},
      {plugin, folder, DropSpot::Drive, Copy, FileCall::PluginDownload},
      {plugin, folder, DropSpot::InPanel, Link, FileCall::Nothing},
      {trash, folder, DropSpot::InPanel, Move, FileCall::CopyFiles},
  };
  for (const auto& c : cases) {
    Panel(kLeft).SetPath(c.from);
    const auto action = DecideDrop(kLeft, {.kind = c.kind, .place = c.to}, c.operation);
    EXPECT_EQ(action ? action->order.call : FileCall::Nothing, c.call) << &c - cases;
  }
}

TEST_F(DropRules, EntriesTakeDropsButNotTheDraggedOnes) {
  MakeFolder("in\\dragged"), MakeFolder("in\\other"), Make("in\\a.zip"), Make("in\\text.txt");
  LoadPanelPath(kLeft, {.path = At("in")});
  Panel(kLeft).SetCursorToName("dragged");
  const auto target = [](const char* name, std::optional<Side> source) {
    const DropSpot spot = SpotInPanel(kLeft, Panel(kLeft).List().FindItemExact(name), source);
    const auto action = source ? DecideDrop(*source, spot, Copy) : DecideForeignDrop(spot, Copy, true);
    return action ? action->order.target : "";
  };
  EXPECT_EQ(target("dragged", kLeft), "");
  EXPECT_EQ(target("text.txt", kLeft), "");
  EXPECT_EQ(target("other", kLeft), At("in\\other") + "\\");
  EXPECT_EQ(target("..", kLeft), At() + "\\");
  EXPECT_EQ(target("a.zip", kLeft), At("in\\a.zip") + "\\");
  EXPECT_EQ(target("text.txt", std::nullopt), At("in") + "\\");
  EXPECT_EQ(DecideForeignDrop(SpotInPanel(kLeft, -1, std::nullopt), Move, false)->order.operation, Copy);
}

}  // namespace
