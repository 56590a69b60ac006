#include "foundation/ui/dialogs/progress_log_window.h"

#include <gtest/gtest.h>

#include <QClipboard>
#include <QGuiApplication>
#include <QPushButton>
#include <QTest>
#include <thread>

#include "foundation/ui/controls/list_control.h"

namespace {

class ProgressLogs : public testing::Test {
 protected:
  ProgressLogs() { main.show(); }
  bool Shows(const QPointer<Dialog>& dialog, int rows) {
    auto& list = *dialog->findChild<ListControl*>("ListBox1");
    return QTest::qWaitFor([&] { return list.List().Count() == rows; });
  }
  QWidget main;
  std::shared_ptr<Progress> progress = std::make_shared<Progress>();
  std::shared_ptr<ProgressLog> log = std::make_shared<ProgressLog>();
};

TEST_F(ProgressLogs, AbortsFirstAndThenCloses) {
  const QPointer<Dialog> dialog = OpenProgressLog(&main, progress, log);
  EXPECT_TRUE(DialogIsOpenOver(&main));
  auto& button = *dialog->findChild<QPushButton*>("Button1");
  EXPECT_EQ(button.text(), "&Abort");
  QTest::keyClick(dialog, Qt::Key_Escape);
  EXPECT_TRUE(progress->State().cancelled);
  EXPECT_EQ(button.text(), "Close");
  button.click();
  EXPECT_TRUE(QTest::qWaitFor([&] { return !dialog; }));
  log->AddProgressLogLine("the operation still reports");
}

TEST_F(ProgressLogs, ShowsTheLinesOfAllThreadsAndCopiesThem) {
  const QPointer<Dialog> dialog = OpenProgressLog(&main, progress, log, {.closesItself = true});
  std::thread worker([&] {
    for (int i = 0; i < 5050; ++i) log->AddProgressLogLine("line " + std::to_string(i));
    log->ReplaceProgressLogLine("last");
    log->AddProgressLogLine("gone again");
    log->DeleteProgressLogLine();
  });
  worker.join();
  ASSERT_TRUE(Shows(dialog, 4950));
  auto& list = *dialog->findChild<ListControl*>("ListBox1");
  EXPECT_EQ(list.List().LastVisible(), 4949);
  list.Selection().Set(0, 0, true);
  list.Selection().Set(4949, 4949, true);
  log->AddProgressLogLine("one more");
  ASSERT_TRUE(Shows(dialog, 4951));
  QTest::keyClick(&list, Qt::Key_C, Qt::ControlModifier);
  EXPECT_EQ(QGuiApplication::clipboard()->text(), "line 100\r\nlast\r\n");
  progress->Finish();
  EXPECT_TRUE(QTest::qWaitFor([&] { return !dialog; }));
}

}  // namespace
