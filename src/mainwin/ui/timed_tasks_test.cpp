#include "mainwin/ui/timed_tasks.h"

#include <gtest/gtest.h>

#include <QCursor>
#include <QTest>

#include "foundation/files/edited_copies.h"
#include "foundation/settings.h"
#include "foundation/test_support.h"
#include "mainwin/actions/typed_command.h"
#include "mainwin/ui/main_window.h"
#include "panels/load.h"
#include "platform/files/files.h"
#include "platform/test_support.h"

namespace {

class TimedTasksTest : public PrivateFolders {
 protected:
  void SetUp() override {
    window = std::make_unique<TZARVANE>();
    timedTasks = std::make_unique<TimedTasks>(*window);
    OnEditedCopy(CheckEditedCopiesSoon);
    SetPanelWaiting({.run = {}, .host = host});
  }
  void TearDown() override {
    timedTasks.reset();
    window.reset();
    EndEditedCopies();
    SetSettingsForTests({});
  }

  std::shared_ptr<ScriptedHost> host = std::make_shared<ScriptedHost>();
  std::unique_ptr<TZARVANE> window;
  std::unique_ptr<TimedTasks> timedTasks;
};

}  // namespace

TEST_F(TimedTasksTest, PanelsAreReadAgainWhenACommandHasEnded) {
  Make("a.txt");
  SetActivePanel(kLeft);
  LoadPanelPath(kLeft, {.path = At()});
  ASSERT_TRUE(ExecuteCommandLine("del a.txt"));
  EXPECT_TRUE(QTest::qWaitFor([&] { return !host->Told().empty(); }));
  EXPECT_EQ(host->Told().front().id, UM_REREADPANELS);
}

TEST_F(TimedTasksTest, CopiesGoWhenNobodyShowsThemAnyMore) {
  const std::string path = NewCopyFolder() + "\\a.txt";
  ASSERT_EQ(ReplaceContents(path, "x"), 0);
  WatchEditedCopy({.path = path, .inUse = [] { return false; }});
  EXPECT_TRUE(QTest::qWaitFor([&] {
    Entry entry;
    return Stat(path, entry) != 0;
  }));
}
