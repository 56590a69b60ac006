#include "fileops/ui/copy_command.h"

#include <gtest/gtest.h>

#include <QApplication>
#include <QLineEdit>
#include <QTest>
#include <QTimer>

#include "fileops/job/ui/panel_job.h"
#include "fileops/ui/delete_command.h"
#include "foundation/files/look_up.h"
#include "foundation/settings.h"
#include "foundation/text/path_text.h"
#include "foundation/ui/application.h"
#include "foundation/ui/dialog.h"
#include "foundation/work/progress.h"
#include "platform/test_support.h"

namespace {

struct FileCommands : PrivateFolders {
  void SetUp() override {
    for (const char* name : {"from\\a", "from\\b", "from\\c"}) Make(name, "1");
    MakeFolder("to");
    main.show();
    Panel(kLeft).SetPath({.path = At("from")});
    std::vector<FileData> entries;
    for (const char* name : {"a", "b", "c"}) entries.push_back({.Name = name, .Size = 1});
    tfilecollection list(ListOrder{kSortUnsorted});
    list.InsertAll(std::move(entries));
    Panel(kLeft).SetList(std::move(list));
    Panel(kRight).SetPath({.path = At("to")});
    static_cast<Application*>(qApp)->OnMessage = [this](const Message& message) {
      messages.push_back(message);
    };
  }
  void TearDown() override {
    static_cast<Application*>(qApp)->OnMessage = nullptr;
    SetSettingsForTests({});
    for (const Side side : kSides) {
      Panel(side).SetPath({});
      Panel(side).SetList(tfilecollection());
      Panel(side).cursorNameAfterReread.clear();
    }
  }
  void Answer(const QString& text = {}) {
    QTimer::singleShot(0, qApp, [this, text] {
      QWidget& dialog = *TopmostDialog(&main);
      if (auto* line = dialog.findChild<QLineEdit*>(); line && !text.isEmpty()) line->setText(text);
      QTest::keyClick(&dialog, Qt::Key_Return);
    });
  }
  bool Told(int id, std::int64_t a) {
    return QTest::qWaitFor([&] {
      DeliverMessages();
      for (const Message& message : messages)
        if (message.id == id && message.a == a) return true;
      return false;
    });
  }
  QWidget main;
  std::vector<Message> messages;
};

TEST_F(FileCommands, TheCursorGoesToTheNewNameOrToWhatIsLeft) {
  Panel(kLeft).rows.SetCursor(1);
  Answer("new name");
  CopyMoveCommand(&main, {.kind = OperationKind::Move, .side = kLeft, .samePanel = true});
  EXPECT_TRUE(Told(UM_REREADPANELS, kRereadLeft));
  EXPECT_TRUE(PathExists(At("from\\new name")));
  EXPECT_EQ(NameOf(Panel(kLeft).cursorNameAfterReread), "new name");

  Panel(kLeft).rows.SetCursor(0);
  Answer();
  DeleteFilesCommand(&main, {.side = kLeft, .trashSwapped = true});
  messages.clear();
  EXPECT_TRUE(Told(UM_REREADPANELS, kRereadLeft));
  EXPECT_FALSE(PathExists(At("from\\a")));
  EXPECT_EQ(Panel(kLeft).rows.Cursor(), 1);
}

TEST_F(FileCommands, TheEntryUnderTheCursorLooksSelectedDuringTheQuestion) {
  Panel(kLeft).rows.SetCursor(1);
  bool selected = false;
  QTimer::singleShot(0, qApp, [&] {
    selected = Panel(kLeft).Has(1);
    QTest::keyClick(TopmostDialog(&main), Qt::Key_Escape);
  });
  DeleteFilesCommand(&main, {.side = kLeft, .trashSwapped = true});
  EXPECT_TRUE(selected);
  EXPECT_EQ(Panel(kLeft).SelectedCount(), 0);
}

TEST_F(FileCommands, AJobThatThrowsIsOverAndTheUserHearsOfIt) {
  auto& application = *static_cast<Application*>(qApp);
  const auto before = std::exchange(application.OnException, {});
  bool told = false, finished = false;
  application.OnException = [&](const std::exception*) { told = true; };
  auto* job = new PanelJob(&main, kLeft, {});
  const auto fail = [](Operation&, EntryStates&) -> CopyResult { throw std::bad_alloc(); };
  job->Run(fail, "", ProgressLayout::OneBar, [&] { finished = true; });
  EXPECT_TRUE(QTest::qWaitFor([&] { return told; }));
  EXPECT_TRUE(finished);
  application.OnException = before;
}

TEST_F(FileCommands, InTheBackgroundThePanelsBelongToTheUser) {
  SetSettingsForTests({.alwaysCopyInBackground = true});
  Panel(kLeft).SetAll(true);
  Panel(kLeft).rows.SetCursor(0);
  Answer();
  CopyMoveCommand(&main, {.kind = OperationKind::Copy, .side = kLeft, .target = At("to") + "\\"});
  EXPECT_EQ(Panel(kLeft).SelectedCount(), 0);
  EXPECT_TRUE(Told(UM_BACKGROUNDDONE, kRereadLeft | kRereadRight));
  EXPECT_EQ(Panel(kLeft).rows.Cursor(), 0);
  for (const char* name : {"to\\a", "to\\b", "to\\c"}) EXPECT_TRUE(PathExists(At(name))) << name;
}

}  // namespace
