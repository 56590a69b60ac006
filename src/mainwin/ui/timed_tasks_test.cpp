#include "mainwin/ui/timed_tasks.h"

#include <gtest/gtest.h>

#include <QCursor>
#include <QDialog>
#include <QMenu>
#include <QTest>

#include "foundation/files/edited_copies.h"
#include "foundation/settings.h"
#include "foundation/test_support.h"
#include "foundation/ui/application.h"
#include "mainwin/actions/run_command_line.h"
#include "mainwin/ui/main_window.h"
#include "mainwin/ui/message_handlers.h"
#include "panels/load.h"
#include "platform/files/changing.h"
#include "platform/files/contents.h"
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
  auto& onMessage = static_cast<Application*>(qApp)->OnMessage;
  bool reread = false;
  onMessage = [&](const Message& message) { reread |= message.id == UM_REREADPANELS; };
  ASSERT_TRUE(ExecuteCommandLine("true"));
  EXPECT_TRUE(QTest::qWaitFor([&] { return reread; }));
  onMessage = nullptr;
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

TEST_F(TimedTasksTest, PanelsStayAsTheyAreUnderADialogOrAMenu) {
  auto& onMessage = static_cast<Application*>(qApp)->OnMessage;
  onMessage = [&](const Message& message) {
    if (message.id == UM_REREADPANELS) RereadPanels(*window, static_cast<int>(message.a));
  };
  QDialog dialog(window.get());
  dialog.setWindowModality(Qt::WindowModal);
  QMenu menu(window.get());
  menu.addAction("Delete");
  for (QWidget* open : std::initializer_list<QWidget*>{&dialog, &menu}) {
    const auto shown = [] { return Panel(kLeft).List().FindItemExact("a.txt") >= 0; };
    Make("a.txt");
    LoadPanelPath(kLeft, {.path = At()});
    open->show();
    EXPECT_EQ(Remove(At("a.txt")), 0);
    RereadPanels(*window, kRereadLeft);
    EXPECT_TRUE(shown());
    open->hide();
    EXPECT_TRUE(QTest::qWaitFor([&] { return !shown(); }));
  }
  onMessage = nullptr;
}
