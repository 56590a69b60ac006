#include "commands/subsystem.h"

#include <gtest/gtest.h>

#include <stdexcept>

#include "panels/test_support.h"

namespace {

class SubsystemTest : public PanelFolders {
  void TearDown() override { UninstallAll(); }
};

TEST_F(SubsystemTest, ASecondHandlerIsRefusedWithAllThatCameWithIt) {
  std::string ran;
  const auto note = [&](char mark) { return [&, mark](const auto&) { ran += mark; }; };
  Install({.commands = {{cm_PackFiles, note('a')}}, .fileCalls = {{FileCall::Delete, note('d')}}});
  EXPECT_THROW(Install({.commands = {{cm_View, note('b')}, {cm_PackFiles, note('c')}}}), std::logic_error);
  EXPECT_THROW(Install({.commands = {{cm_View, note('b')}, {cm_View, note('c')}}}), std::logic_error);
  EXPECT_THROW(Install({.commands = {{cm_Exit + 1, note('b')}}}), std::logic_error);
  EXPECT_THROW(Install({.fileCalls = {{FileCall::Delete, note('e')}}}), std::logic_error);
  ExecuteCommand({cm_PackFiles});
  RunFileKey(FileKey::Delete, {});
  EXPECT_EQ(ran, "ad");
  EXPECT_FALSE(FindCommand(cm_View));
}

TEST_F(SubsystemTest, CommandsForPanelsFindTheirSide) {
  std::vector<Side> sides;
  Subsystem subsystem;
  subsystem.AddForPanels(cm_ActiveTree, [&](Side side, const UserCommand&) { sides.push_back(side); });
  Install(std::move(subsystem));
  SetActivePanel(kRight);
  for (const int number : {cm_LeftTree, cm_RightTree, cm_ActiveTree}) ExecuteCommand({number});
  EXPECT_EQ(sides, (std::vector{kLeft, kRight, kRight}));
}

}  // namespace
