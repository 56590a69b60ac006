#include "foundation/ui/dialog.h"

#include <gtest/gtest.h>

#include <QApplication>
#include <QCheckBox>
#include <QComboBox>
#include <QGroupBox>
#include <QLineEdit>
#include <QMenu>
#include <QPushButton>
#include <QSignalSpy>
#include <QTest>
#include <QTimer>
#include <QWindow>
#include <thread>

#include "foundation/ui/application.h"
#include "foundation/ui/await.h"
#include "foundation/ui/dialogs/progress_window.h"
#include "foundation/ui/gui_host.h"
#include "foundation/ui/message_box.h"
#include "foundation/ui/qt_text.h"
#include "foundation/work/messages.h"
#include "platform/clock.h"

namespace {

using namespace std::chrono_literals;

bool RunUntil(const std::function<bool()>& reached) {
  return QTest::qWaitFor(reached, 5000);
}

// A job lasts as long as the test needs it to, however slow the machine is.
void WorkUntil(const std::atomic<bool>& end) {
  while (!end) std::this_thread::sleep_for(1ms);
}

template <class Widget = QWidget>
Widget* Named(const char* name) {
  for (QWidget* window : QApplication::topLevelWidgets()) {
    if (!window->isVisible()) continue;
    if (window->objectName() == name) return dynamic_cast<Widget*>(window);
    if (auto* child = window->findChild<QWidget*>(name)) return dynamic_cast<Widget*>(child);
  }
  return nullptr;
}

// A window that notes whether clicks reach it, sent on the way that the window system takes.
class Target : public QWidget {
 public:
  Target() {
    resize(400, 300);
    show();
  }
  bool TakesInput() {
    clicked_ = false;
    QTest::mouseClick(windowHandle(), Qt::LeftButton, Qt::NoModifier, {5, 5});
    QTest::qWait(1);
    return clicked_;
  }

 protected:
  void mousePressEvent(QMouseEvent*) override { clicked_ = true; }

 private:
  bool clicked_ = false;
};

class Dialogs : public testing::Test {
 protected:
  ~Dialogs() override { AnswerEverythingWithCancel(false); }
  static void Later(std::function<void()> act, int ms = 0) { QTimer::singleShot(ms, qApp, std::move(act)); }
  Target main;
};

TEST_F(Dialogs, BlockOnlyTheWindowUnderTheTopmostOfTheirChain) {
  Target viewer;
  Dialog first("First", "first"), second("Second", "second"), third("Third", "third");
  first.AddOkCancel();
  second.AddOkCancel();
  third.AddOkCancel();
  int secondResult = 0, thirdResult = 0;
  Later([&] {
    EXPECT_FALSE(main.TakesInput());
    EXPECT_TRUE(viewer.TakesInput());
    EXPECT_EQ(TopmostDialog(&main), &first);
    Later([&] {
      EXPECT_EQ(second.parentWidget(), &first);
      EXPECT_TRUE(viewer.TakesInput());
      Later([&] {
        EXPECT_FALSE(viewer.TakesInput());
        EXPECT_TRUE(DialogIsOpenOver(&viewer));
        second.End(1);  // its caller goes on only after the inner one
        EXPECT_TRUE(second.isVisible());
        EXPECT_FALSE(main.TakesInput());
        third.End(2);
      });
      thirdResult = ShowFormModal(third, &viewer);
      EXPECT_TRUE(viewer.TakesInput());
    });
    secondResult = ShowFormModal(second, &main);
    EXPECT_FALSE(second.isVisible());
    first.End(1);
  });
  EXPECT_EQ(ShowFormModal(first, &main), 1);
  EXPECT_EQ(secondResult, 1);
  EXPECT_EQ(thirdResult, 2);
  EXPECT_TRUE(main.TakesInput());
}

// As check boxes, drop-downs and groups do on GNOME and Xfce.
template <class Widget>
class TakingEnter : public Widget {
 protected:
  bool event(QEvent* event) override {
    const bool enter =
        event->type() == QEvent::KeyPress && static_cast<QKeyEvent*>(event)->key() == Qt::Key_Return;
    return enter || Widget::event(event);
  }
};

TEST_F(Dialogs, EnterOnACheckBoxPressesTheHighlightedButton) {
  Dialog dialog("Title", "dialog");
  dialog.AddOkCancel();
  auto* group = new TakingEnter<QGroupBox>;
  dialog.Body()->addWidget(group);
  TakingEnter<QCheckBox> box;
  box.setParent(group);
  Later([&] {
    QTest::keyClick(&box, Qt::Key_Space);
    QTest::keyClick(&box, Qt::Key_Return);
    dialog.End(kCancel);
  });
  EXPECT_EQ(ShowFormModal(dialog, &main), kOk);
  EXPECT_TRUE(box.isChecked());
}

TEST_F(Dialogs, EnterOnADropDownPressesTheHighlightedButton) {
  Dialog dialog("Title", "dialog");
  dialog.AddOkCancel();
  auto* box = new TakingEnter<QComboBox>;
  dialog.Body()->addWidget(box);
  Later([&] {
    QTest::keyClick(box, Qt::Key_Return);
    dialog.End(kCancel);
  });
  EXPECT_EQ(ShowFormModal(dialog, &main), kOk);
}

// It would take the keyboard from the window in which the user works: the toolkit gives it to all that block
// one.
TEST_F(Dialogs, AWordFromAnotherWindowDoesNotBlockIt) {
  Target queue;
  for (const BoxButtons buttons : {BoxButtons::YesNo, BoxButtons::Ok}) {
    main.activateWindow();
    ASSERT_TRUE(RunUntil([&] { return main.isActiveWindow(); }));
    Dialog* box = MakeBox({.text = "Done", .buttons = buttons});
    ShowFormLater(box, &queue, [](int) {});
    EXPECT_EQ(queue.TakesInput(), buttons == BoxButtons::Ok);
    box->End(kOk);
  }
}

class Refusing : public Dialog {
 public:
  using Dialog::Dialog;
  int asked = 0;
  bool CanClose(int) override { return ++asked > 3; }
};

TEST_F(Dialogs, EveryWayOutAsks) {
  Refusing dialog("Title", "dialog");
  dialog.AddOkCancel();
  Later([&] {
    QTest::keyClick(&dialog, Qt::Key_Escape);
    dialog.close();
    QTest::keyClick(&dialog, Qt::Key_Return);
    EXPECT_EQ(dialog.asked, 3);
    dialog.findChild<QPushButton*>("OK")->click();
  });
  EXPECT_EQ(ShowFormModal(dialog, &main), 1);
}

TEST_F(Dialogs, TheEndOfTheProgramAnswersCancelWithoutAsking) {
  Refusing dialog("Title", "dialog");
  int worker = 0;
  std::jthread thread([&] { worker = GuiHost(&main).Ask({.text = "?", .buttons = "&One;&Two"}); });
  Later([&] {
    EXPECT_TRUE(RunUntil([] { return Named("ExtMsgForm"); }));
    EndAllDialogs();
  });
  EXPECT_EQ(ShowFormModal(dialog, &main), 2);
  EXPECT_EQ(dialog.asked, 0);
  thread.join();
  EXPECT_EQ(worker, 2);
  EXPECT_EQ(Box(&main, "?", "", BoxButtons::YesNo), kCancel);  // new ones are not even shown
}

TEST_F(Dialogs, EachWorkerGetsItsOwnAnswer) {
  std::atomic<int> first = 0, second = 0;
  std::jthread one([&] { first = GuiHost(&main).Ask({.text = "first", .buttons = "&One;&Two"}); });
  ASSERT_TRUE(RunUntil([] { return Named("ExtMsgForm"); }));
  auto* firstBox = Named<Dialog>("ExtMsgForm");
  std::jthread two([&] { second = GuiHost(&main).Ask({.text = "second", .buttons = "&One;&Two"}); });
  ASSERT_TRUE(RunUntil([&] { return TopmostDialog(&main) != firstBox; }));
  auto* secondBox = static_cast<Dialog*>(TopmostDialog(&main));
  secondBox->findChild<QPushButton*>("B2")->click();
  ASSERT_TRUE(RunUntil([&] { return second == kFirstAnswer + 1; }));
  EXPECT_EQ(first, 0);
  firstBox->findChild<QPushButton*>("B1")->click();
  EXPECT_TRUE(RunUntil([&] { return first == kFirstAnswer; }));
}

TEST_F(Dialogs, AWorkersTextComesBack) {
  TextQuestion question{.caption = "Name", .prompt = "New name:", .text = "old"};
  std::atomic<int> answer = 0;
  std::jthread thread([&] { answer = GuiHost(&main).AskText(question); });
  ASSERT_TRUE(RunUntil([] { return Named("InputLine"); }));
  Named<QLineEdit>("InputLine")->setText("neu\u00df");
  Named<QPushButton>("OK")->click();
  ASSERT_TRUE(RunUntil([&] { return answer == kOk; }));
  EXPECT_EQ(question.text, "neu\u00df");
}

TEST_F(Dialogs, AnOpenMenuGivesWayToAQuestion) {
  QMenu menu(&main);
  menu.addAction("View");
  menu.popup({0, 0});
  std::jthread thread([&] { GuiHost(&main).Box({.text = "?"}); });
  ASSERT_TRUE(RunUntil([] { return Named("OK"); }));
  EXPECT_FALSE(QApplication::activePopupWidget());
  Named<QPushButton>("OK")->click();
}

TEST(MessageBox, SplitsAnswersIntoRows) {
  using Rows = AnswerRows;
  struct {
    const char* list;
    Rows rows;
  } cases[] = {
      {"&Yes;&No", {{"&Yes", "&No"}}},
      {"a;b;c\td;e;f", {{"a", "b", "c"}, {"d", "e", "f"}}},
      {"a\tb\tc;d\te", {{"a"}, {"b"}, {"c", "d\te"}}},
      {"a;;c", {{"a", "", "c"}}},
      {"1;2;3;4;5;6;7;8;9\t10", {{"1", "2", "3", "4", "5", "6", "7", "8"}}},
  };
  for (const auto& c : cases) EXPECT_EQ(SplitAnswers(c.list), c.rows) << c.list;
}

TEST_F(Dialogs, ArrowsMoveBetweenRowsOfAnswers) {
  std::unique_ptr<Dialog> box(MakeExtMsgBox({.text = "?", .buttons = "a;b;c\td;e;f"}));
  Later([&] {
    EXPECT_EQ(box->focusWidget()->objectName(), "B1");
    QTest::keyClick(box->focusWidget(), Qt::Key_Down);
    EXPECT_EQ(box->focusWidget()->objectName(), "B4");
    QTest::keyClick(box->focusWidget(), Qt::Key_Right);
    QTest::keyClick(box->focusWidget(), Qt::Key_Up);
    EXPECT_EQ(box->focusWidget()->objectName(), "B2");
    QTest::keyClick(box->focusWidget(), Qt::Key_Return);
  });
  EXPECT_EQ(ShowFormModal(*box, &main), kFirstAnswer + 1);
}

TEST_F(Dialogs, WhatIsTypedElsewhereAnswersNoQuestionThatComesByItself) {
  Later([&] {
    QPointer<QWidget> box = TopmostDialog(&main);
    for (int i = 0; i < 10; ++i) {
      for (const Qt::Key key : {Qt::Key_N, Qt::Key_Return, Qt::Key_Escape})
        if (box) QTest::keyClick(box->windowHandle(), key);
      QTest::qWait(100);
    }
    ASSERT_TRUE(box && box->isVisible());
    QTest::qWait(1000);
    QTest::keyClick(box->windowHandle(), Qt::Key_Escape);
  });
  const DialogsComeByThemselves now;
  EXPECT_EQ(GuiHost(&main).Box({.text = "?", .buttons = BoxButtons::YesNo}), kCancel);
}

TEST_F(Dialogs, ALetterAnswersAQuestion) {
  Later([&] { QTest::keyClick(TopmostDialog(&main), Qt::Key_N); });
  EXPECT_EQ(Box(&main, "?", "", BoxButtons::YesNoCancel), kNo);
  Later([&] { QTest::keyClick(TopmostDialog(&main), Qt::Key_L); });
  EXPECT_EQ(GuiHost(&main).Ask({.text = "?", .buttons = "Overwrite;Overwrite a&ll"}), kFirstAnswer + 1);
  Later([&] { QTest::keyClick(TopmostDialog(&main), Qt::Key_S); });
  EXPECT_EQ(GuiHost(&main).Ask({.text = "?", .buttons = "Yes;No;Skip"}), kFirstAnswer + 2);
  // By the place of the key where the layout has no Latin letters, and never by that of a Latin one.
  constexpr int kRussianN = 0x422, kHebrewQ = Qt::Key_Slash, kFrenchA = Qt::Key_A;
  constexpr unsigned kPlaceOfN = 57, kPlaceOfQ = 24;
  const auto press = [&](int key, unsigned place) {
    QKeyEvent event(QEvent::KeyPress, key, Qt::NoModifier, place, 0, 0);
    QApplication::sendEvent(TopmostDialog(&main), &event);
  };
  Later([&] { press(kRussianN, kPlaceOfN); });
  EXPECT_EQ(Box(&main, "?", "", BoxButtons::YesNoCancel), kNo);
  Later([&] {
    press(kFrenchA, kPlaceOfQ);
    press(kHebrewQ, kPlaceOfQ);
  });
  EXPECT_EQ(GuiHost(&main).Ask({.text = "?", .buttons = "Yes;No;Quit"}), kFirstAnswer + 2);
}

class Awaits : public Dialogs {
 protected:
  struct Line : QLineEdit {
    using QLineEdit::QLineEdit;
  } line{&main};
  void SetUp() override {
    line.show();
    line.setFocus();
  }
};

TEST_F(Awaits, QuickJobsTouchNoEvent) {
  const QDeadlineTimer quick(40);  // on a busy machine no job may be that quick
  bool happened = false;
  Later([&] { happened = !quick.hasExpired(); });
  EXPECT_EQ(Await(&main, [](Progress&) { return 7; }), 7);
  EXPECT_FALSE(happened);
  EXPECT_THROW(Await(&main, [](Progress&) { throw std::runtime_error("gone"); }), std::runtime_error);
  QTest::qWait(1);
}

TEST_F(Awaits, HoldsBackInputTimersAndMessagesUntilTheEnd) {
  int ticks = 0, messages = 0, seen = -1;
  std::atomic<bool> end = false;
  QTimer timer(&main);
  QObject::connect(&timer, &QTimer::timeout, [&] { ++ticks; });
  timer.start(1);
  auto* application = static_cast<Application*>(qApp);
  application->OnMessage = [&](const Message&) { return ++messages; };
  Await(&main, [&](Progress&) {
    PostToMainWindow({.id = UM_RUNCOMMAND});
    QMetaObject::invokeMethod(qApp, [&] {
      QTest::keyClick(line.window()->windowHandle(), Qt::Key_A);
      EXPECT_FALSE(main.TakesInput());
      EXPECT_TRUE(Awaiting());
      seen = ticks + messages + static_cast<int>(line.text().size());
      end = true;
    });
    WorkUntil(end);
  });
  EXPECT_EQ(seen, 0);
  EXPECT_EQ(ticks + messages, 0);
  EXPECT_TRUE(RunUntil([&] { return ticks && messages && line.text() == "a"; })) << FromQt(line.text());
  application->OnMessage = nullptr;
}

// A button that is pressed when the wait begins, and a question of the job that has to wait for something
// itself.
TEST_F(Awaits, NothingTypedOrReleasedIsLost) {
  QPushButton button(&main);
  button.show();
  const QPoint inside = button.geometry().center();
  QTest::mousePress(main.windowHandle(), Qt::LeftButton, {}, inside);
  ASSERT_TRUE(button.isDown());
  std::atomic<bool> typed = false, end = false;
  Dialog question("?", "question");
  QLineEdit answer(&question);
  answer.setFocus();
  Later(
      [&] {
        ShowFormLater(&question, &main, [](int) {});
        QTest::mouseRelease(main.windowHandle(), Qt::LeftButton, {}, inside);
        Await(&question, [&](Progress&) {
          QMetaObject::invokeMethod(qApp, [&] {
            QTest::keyClick(question.windowHandle(), Qt::Key_A);
            typed = true;
          });
          WorkUntil(typed);
        });
        EXPECT_EQ(answer.text(), "");
        EXPECT_TRUE(RunUntil([&] { return answer.text() == "a"; }));
        end = true;
      },
      60);
  Await(&main, [&](Progress&) { WorkUntil(end); });
  EXPECT_TRUE(RunUntil([&] { return !button.isDown(); }));
}

TEST_F(Awaits, TheWaitWindowDoesNotCoverAQuestionOfTheJob) {
  std::atomic<bool> end = false;
  Dialog question("?", "question");
  Later([&] {
    ShowFormLater(&question, &main, [](int) {});
    QTimer::singleShot(600, [&] {
      for (QWidget* window : QApplication::topLevelWidgets()) EXPECT_FALSE(IsProgressWindow(window));
      end = true;
    });
  });
  const auto job = [&](Progress&) { WorkUntil(end); };
  Await(&main, job, {.text = "Wait"});
}

TEST_F(Awaits, AfterSomeSecondsASilentJobGetsAWindowThatOnlyEscCancels) {
  QTimer look;
  int looks = 0;
  QObject::connect(&look, &QTimer::timeout, [&] {
    QWidget* const window = QApplication::activeModalWidget();
    if (!window || !IsProgressWindow(window)) return;
    if (++looks > 1) return QTest::keyClick(window->windowHandle(), Qt::Key_Escape);
    QTest::keyClick(window->windowHandle(), Qt::Key_Space);  // typed ahead
    QTest::keyClick(window->windowHandle(), Qt::Key_Return);
  });
  look.start(100);
  EXPECT_TRUE(Await(&main, [](Progress& progress) { return !Sleep(20'000, progress.StopToken()); }));
  EXPECT_GT(looks, 1);
}

TEST_F(Awaits, EscCancelsWhenPressedAnewAndAHangingJobIsLeftBehind) {
  std::atomic<bool> repeated = false, released = false, ended = false;
  Later(
      [&] {
        QKeyEvent held(QEvent::KeyPress, Qt::Key_Escape, Qt::NoModifier, {}, true);
        QApplication::sendEvent(&line, &held);
        repeated = true;
      },
      60);
  auto cancelled = Await(&main, [&](Progress& progress) {
    WorkUntil(repeated);
    return !progress.GoOn();
  });
  EXPECT_FALSE(cancelled);

  auto press = [&] { QTest::keyClick(main.windowHandle(), Qt::Key_Escape); };
  Later(press, 60);
  EXPECT_TRUE(Await(&main, [](Progress& progress) {
    while (progress.GoOn()) std::this_thread::sleep_for(1ms);
    return true;
  }));
  Later(press, 60);
  auto result = AwaitOrLeave(&main, [&](Progress&) {
    WorkUntil(released);
    ended = true;
    return 1;
  });
  EXPECT_FALSE(result);
  released = true;
  WorkUntil(ended);
}

TEST_F(Awaits, QuestionsOfTheJobCanBeAnswered) {
  GuiHost host(&main);
  QTimer poll;
  QObject::connect(&poll, &QTimer::timeout, [] {
    if (auto* button = Named<QPushButton>("Yes"))
      QTest::mouseClick(button->window()->windowHandle(), Qt::LeftButton, {},
                        button->mapTo(button->window(), QPoint(5, 5)));
  });
  poll.start(20);
  EXPECT_EQ(Await(&main, [&](Progress&) { return host.Box({.text = "?", .buttons = BoxButtons::YesNo}); }),
            kYes);
}

class ProgressWindows : public Dialogs {
 protected:
  std::shared_ptr<Progress> progress = std::make_shared<Progress>();
};

TEST_F(ProgressWindows, OnlyTheEndOfTheOperationClosesThem) {
  OpenProgress(progress, &main, {.hidden = true});
  QTest::qWait(60);
  EXPECT_TRUE(main.TakesInput());
  progress->Action("Copy:");
  ASSERT_TRUE(RunUntil([&] { return WindowOf(*progress); }));
  EXPECT_FALSE(main.TakesInput());
  WindowOf(*progress)->close();
  QTest::qWait(60);
  EXPECT_TRUE(WindowOf(*progress));
  EXPECT_FALSE(progress->GoOn());
  progress->Finish();
  EXPECT_TRUE(RunUntil([&] { return !WindowOf(*progress); }));
  EXPECT_TRUE(main.TakesInput());
}

TEST_F(ProgressWindows, AreGoneBeforeTheNextMessageOfTheWorker) {
  OpenProgress(progress, &main);
  auto* application = static_cast<Application*>(qApp);
  bool reread = false, shown = true;
  application->OnMessage = [&](const Message& message) {
    if (message.id == UM_REREADPANELS) {
      reread = true;
      shown = WindowOf(*progress) != nullptr;
    }
  };
  std::jthread worker([&] {
    progress->Finish();
    PostToMainWindow({.id = UM_REREADPANELS, .a = kRereadLeft});
  });
  EXPECT_TRUE(RunUntil([&] { return reread; }));
  EXPECT_FALSE(shown);
  application->OnMessage = nullptr;
}

TEST_F(ProgressWindows, AQuestionStandsOverThemAndKeepsThem) {
  OpenProgress(progress, &main);
  QWidget* window = WindowOf(*progress);
  ASSERT_TRUE(window);
  std::atomic<int> answer = 0;
  std::jthread other([&] { answer = GuiHost(&main).Box({.text = "of another operation"}); });
  ASSERT_TRUE(RunUntil([&] { return DialogIsOpenOver(window); }));
  progress->Finish();
  QTest::qWait(100);
  EXPECT_TRUE(window->isVisible());
  Named<QPushButton>("OK")->click();
  EXPECT_TRUE(RunUntil([&] { return !WindowOf(*progress) && answer == kOk; }));
}

TEST_F(ProgressWindows, AQuestionInTheBackgroundIsAnsweredWhileTheMainWindowWaits) {
  OpenTransferWindow(progress);
  std::atomic<int> answer = 0;
  std::jthread copy([&] { answer = GuiHost(&main, progress).Box({.text = "?"}); });
  ASSERT_TRUE(RunUntil([] { return Named("OK"); }));
  Later(
      [] {
        auto* button = Named<QPushButton>("OK");
        QTest::mouseClick(button->window()->windowHandle(), Qt::LeftButton, {},
                          button->mapTo(button->window(), QPoint(5, 5)));
      },
      60);
  EXPECT_TRUE(Await(&main, [&](Progress&) {
    for (int i = 0; i < 3000 && !answer; ++i) std::this_thread::sleep_for(1ms);
    return answer == kOk;
  }));
  copy.join();
  progress->Finish();
  EXPECT_TRUE(RunUntil([&] { return !WindowOf(*progress); }));
}

TEST_F(ProgressWindows, WhatIsTypedElsewhereAnswersNoQuestionInTheBackground) {
  OpenTransferWindow(progress);
  main.activateWindow();
  ASSERT_TRUE(RunUntil([&] { return QApplication::activeWindow() == &main; }));
  std::atomic<int> answer = 0;
  std::jthread copy(
      [&] { answer = GuiHost(&main, progress).Box({.text = "?", .buttons = BoxButtons::YesNo}); });
  ASSERT_TRUE(RunUntil([] { return Named("Yes"); }));
  QWindow* box = Named("Yes")->window()->windowHandle();
  for (int i = 0; i < 15; ++i) {
    QTest::keyClick(box, Qt::Key_Y);
    QTest::keyClick(box, Qt::Key_Return);
    QTest::qWait(100);
  }
  EXPECT_EQ(answer, 0);
  QTest::qWait(1000);
  QTest::keyClick(box, Qt::Key_N);
  EXPECT_TRUE(RunUntil([&] { return answer == kNo; }));
  copy.join();
  progress->Finish();
  EXPECT_TRUE(RunUntil([&] { return !WindowOf(*progress); }));
}

TEST_F(ProgressWindows, HiddenOnesDoNotAppearWhenTheProgramEnds) {
  OpenProgress(progress, &main, {.hidden = true});
  EndAllDialogs();
  progress->Action("Copy:");
  EXPECT_TRUE(RunUntil([&] { return !progress->GoOn(); }));
  QTest::qWait(100);
  EXPECT_FALSE(WindowOf(*progress));
}

TEST_F(ProgressWindows, TheBackgroundFreesTheMainWindowWhateverTheWorkerDoes) {
  OpenProgress(progress, &main, {.background = true});
  progress->Action("Copy: 5 k/s");
  progress->Names("c:\\a\\one.txt", "c:\\b\\two.txt");
  Named<QPushButton>("BackgroundBtn")->click();
  EXPECT_TRUE(RunUntil([&] { return main.TakesInput(); }));
  QWidget* window = WindowOf(*progress);
  ASSERT_TRUE(window);
  EXPECT_EQ(window->windowTitle(), "0% one.txt (Copy)");
  EXPECT_TRUE(progress->Finish());
  EXPECT_TRUE(RunUntil([&] { return !WindowOf(*progress); }));
}

TEST(ProgressTexts, TransferWindow) {
  struct {
    ProgressState state;
    const char *line, *caption;
  } cases[] = {
      {{.action = "Copy:"}, "", "Copy"},
      {{.action = "Move (2)", .from = "c:\\a\\x.txt", .percent = 40}, "x.txt", "40% x.txt (Move )"},
      {{.action = "Copy: 12 k/s", .from = "c:\\a", .to = "d:\\b", .percent = 1, .overall = 75},
       "a->b   12 k/s",
       "75% a (Copy)"},
      {{.action = "Download:", .text = "/pub/file.zip\r\nc:\\down\\file.zip"},
       "file.zip->file.zip",
       "0% file.zip (Download)"},
  };
  for (const auto& c : cases) {
    TransferTexts texts = TransferTextsOf(c.state);
    EXPECT_EQ(texts.line, c.line);
    EXPECT_EQ(texts.caption, c.caption);
  }
}

}  // namespace
