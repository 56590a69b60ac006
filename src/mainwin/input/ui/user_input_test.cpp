#include "mainwin/input/ui/user_input.h"

#include <gtest/gtest.h>

#include <QApplication>
#include <QClipboard>
#include <QDialog>
#include <QMenuBar>
#include <QTest>
#include <QTextBrowser>
#include <set>

#include "commands/commands.h"
#include "commands/file_keys.h"
#include "foundation/settings.h"
#include "foundation/test_support.h"
#include "foundation/ui/dialog.h"
#include "mainwin/actions/panel_commands.h"
#include "mainwin/actions/ui/window_commands.h"
#include "mainwin/ui/help_window.h"
#include "mainwin/ui/main_window.h"
#include "mainwin/ui/message_handlers.h"
#include "panels/drawing/path_display.h"
#include "panels/folder_sizes.h"
#include "panels/load.h"
#include "panels/navigation.h"
#include "platform/files/changing.h"
#include "platform/paths.h"
#include "platform/process/environment.h"
#include "platform/test_support.h"

namespace {

class UserInputTest : public PrivateFolders {
 protected:
  void SetUp() override {
    for (const char* name : {"a\\one.txt", "a\\two.txt", "a\\three.c", "a\\sub\\x", "b\\four.txt"})
      Make(name, "1");
    SetSettingsForTests({});
    SetActivePanel(kLeft);
    window = std::make_unique<TZARVANE>();
    input = std::make_unique<UserInput>(*window);
    Install(PanelCommands());
    Install(WindowCommands(*window, *input));
    SetHelpHook(ShowHelp);
    SetPanelWaiting({.run = {}, .host = host});
    window->resize(900, 600);
    window->show();
    QApplication::setActiveWindow(window.get());
    Prepare();
  }
  void TearDown() override {
    UninstallAll();
    input.reset();
    window.reset();
    for (const Side side : kSides) {
      Panel(side).SetPath({});
      Panel(side).SetList(tfilecollection());
    }
    SetSettingsForTests({});
  }
  void Prepare() {
    for (const Side side : kSides) {
      PanelState& panel = Panel(side);
      panel.view = PanelView::Full;
      panel.commentsView = panel.sortDescending = false;
      panel.sortType = kSortName;
      panel.mask = panel.ownMask = "*.*";
      panel.filter = PanelFilter::All;
      LoadPanelPath(side, {.path = At(side == kLeft ? "a" : "b")});
      panel.SetAll(false);
    }
    Panel(kLeft).SetCursorToName("one.txt");
    QApplication::setActiveWindow(window.get());
    window->FocusPanel(kLeft);
  }
  void Type(int key, Qt::KeyboardModifiers held = Qt::NoModifier) {
    QTest::keyClick(QApplication::focusWidget(), static_cast<Qt::Key>(key), held);
  }
  void Type(const char* text) {
    for (; *text; ++text) QTest::keyClick(QApplication::focusWidget(), *text);
  }
  std::string Cursor(Side side = kLeft) {
    const tfileitem* item = Panel(side).CursorItem();
    return item ? item->Name : "";
  }
  std::string Line() { return window->CmdLine->currentText().toStdString(); }

  std::shared_ptr<ScriptedHost> host = std::make_shared<ScriptedHost>();
  std::unique_ptr<TZARVANE> window;
  std::unique_ptr<UserInput> input;
};

// Ends whatever waits for the user, and counts it.
class Closer : public QObject {
 public:
  Closer() { startTimer(5); }
  int Closed() const { return closed_; }

 protected:
  void timerEvent(QTimerEvent*) override {
    if (QWidget* popup = QApplication::activePopupWidget()) Close(*popup);
    for (QWidget* top : QApplication::topLevelWidgets())
      if (top->isVisible() && (qobject_cast<QDialog*>(top) || qobject_cast<QTextBrowser*>(top))) Close(*top);
  }

 private:
  void Close(QWidget& widget) {
    ++closed_;
    if (auto* dialog = qobject_cast<QDialog*>(&widget))
      dialog->reject();
    else
      widget.close();
  }
  int closed_ = 0;
};

// All that a command could have changed, for a user who looks.
std::string Look(TZARVANE& window, const ScriptedHost& host, const Closer& closer) {
  ShowFolderSizes();
  std::string look;
  const auto add = [&](const auto& value) { look += value + "|"; };
  const auto number = [&](auto value) { look += std::to_string(value) + "|"; };
  for (const Side side : kSides) {
    const PanelState& panel = Panel(side);
    add(GetPanelPathCaption(panel));
    for (const int value : {static_cast<int>(panel.view), panel.commentsView + 0,
                            static_cast<int>(panel.sortType), panel.sortDescending + 0, panel.branchView + 0,
                            panel.rows.Cursor(), panel.SelectedCount(), panel.List().Count()})
      number(value);
    number(panel.listNumber);
    number(panel.List().SizeSum());
    number(static_cast<int>(panel.filter));
  }
  const auto settings = CurrentSettings();
  for (const bool value :
       {settings->showHiddenSystem, settings->sortDirsByName, settings->small83Names,
        settings->panelsVertical, SyncDirChanges(), window.isMinimized(), window.isMaximized()})
    number(value);
  add(QApplication::clipboard()->text().toStdString());
  add(window.CmdLine->currentText().toStdString());
  if (const QWidget* focus = QApplication::focusWidget()) add(focus->objectName().toStdString());
  for (const QWidget* part :
       std::initializer_list<QWidget*>{window.centralWidget(), window.BottomPanel, window.SplitPanel})
    number(part->x() + 1000 * (part->y() + 1000 * part->height()));
  number(host.Questions().size());
  number(host.Beeps());
  number(closer.Closed());
  for (const char* section : {"Layout", "Configuration", "left", "right"})
    for (const auto& [key, value] : MainSettings().Section(section)) look += key + value;
  return look;
}

}  // namespace

TEST_F(UserInputTest, NoCommandDoesNothingInSilence) {
  // What cannot be seen, or is so already in this state; needs an argument; ends the program; makes the
  // window too small to look at.
  const std::set<int> unseen = {
      cm_LeftFull,      cm_RightFull,       cm_ActiveFull,       cm_LeftAllFiles,
      cm_RightAllFiles, cm_ActiveAllFiles,  cm_RestoreSelection, cm_RememberSelection,
      cm_ReReadPanel,   kPressDriveButton,  cm_CommandLineClear, cm_CommandLineNext,
      cm_Restore,       cm_PointerToCursor, cm_FocusLeft,        cm_Exit,
      cm_UnloadPlugIns, cm_OpenAsDirectory};  // the cursor stands on a text
  host->AnswerAlways(kCancel);
  SetEnv("PATH", At("nowhere"));  // no editor or terminal is started
  SetEnv("EDITOR", "none-there");
  SetEnv("VISUAL", "");
  Closer closer;
  for (int number = 1; number <= cm_Exit; ++number) {
    if (!KnownCommand(number) || unseen.contains(number)) continue;
    if (number >= kFirstStartEntry && number <= kLastStartEntry) continue;  // entries of the user's menu
    window->showNormal();
    Prepare();
    if (number == cm_UnselectAll || number == cm_UnselectSameExtension) Panel(kLeft).SetAll(true);
    if (number == cm_CommandLinePrevious) window->CmdLine->addItem("former");
    if (number == cm_HistoryForward) ExecuteCommand({.number = cm_HistoryBack});
    window->SetDivider(400);
    QApplication::clipboard()->setText(number == cm_LoadSelectionFromClipboard ? "two.txt" : "");
    const std::string before = Look(*window, *host, closer);
    ExecuteCommand({.number = number});
    for (int i = 0; i < 1000 && Look(*window, *host, closer) == before; ++i) QTest::qWait(5);
    EXPECT_NE(Look(*window, *host, closer), before) << "command " << number;
  }
}

TEST_F(UserInputTest, KeysWorkTogether) {
  Type(Qt::Key_Insert);
  Type(Qt::Key_Down, Qt::ShiftModifier);
  EXPECT_EQ(Panel(kLeft).SelectedCount(), 2);
  Type("ls");
  EXPECT_EQ(Line(), "ls");
  EXPECT_EQ(QApplication::focusWidget(), window->CmdLine);
  Type(Qt::Key_Space);
  Type("-l");
  EXPECT_EQ(Line(), "ls -l");
  Type(Qt::Key_Escape);
  EXPECT_EQ(Line(), "");
  EXPECT_EQ(QApplication::focusWidget(), window->Panels[kLeft]->List);
  Type(Qt::Key_Tab);
  EXPECT_EQ(ActivePanel(), kRight);
  Type(Qt::Key_Backspace);
  EXPECT_EQ(Cursor(kRight), "b");
  Type(Qt::Key_Return);
  EXPECT_EQ(Panel(kRight).GetPanelFullPath(), At("b") + "\\");
  Type(Qt::Key_F1, Qt::ControlModifier);
  EXPECT_EQ(Panel(kRight).view, PanelView::Brief);
}

void SendText(QWidget& to, const QString& composed, const QString& text) {
  QInputMethodEvent event(composed, {});
  event.setCommitString(text);
  QApplication::sendEvent(&to, &event);
}

// An input method that loses the focus while it hands a text over, hands it over once more.
TEST_F(UserInputTest, TextsOfInputMethodsArriveOnce) {
  QWidget& list = *window->Panels[kLeft]->List;
  const auto caret = [&] {
    return window->CmdLine->lineEdit()->inputMethodQuery(Qt::ImCursorRectangle).toRect().center().x();
  };
  const int before = caret();
  SendText(list, "´", {});
  EXPECT_GT(caret(), before) << "the command line shows what is being composed";
  int sent = 0;
  const auto again = QObject::connect(qApp, &QApplication::focusChanged, &list, [&] {
    if (++sent < 5) SendText(list, {}, "é");
  });
  SendText(list, {}, "é");
  QObject::disconnect(again);
  QTest::qWait(0);
  EXPECT_EQ(Line(), "é");
  EXPECT_EQ(QApplication::focusWidget(), window->CmdLine);

  Make("a\\école", "1");
  RereadPanel(kLeft);
  Type(Qt::Key_Escape);
  ExecuteCommand({.number = cm_QuickSearch});
  SendText(*QApplication::focusWidget(), {}, "é");
  EXPECT_EQ(Cursor(), "école") << "the search takes it at once";
}

// ibus hands the last text over when the focus leaves, even when its composing was cancelled.
TEST_F(UserInputTest, ACancelledTextStaysAwayAndNoTextTakesTheFocusBack) {
  QWidget& list = *window->Panels[kLeft]->List;
  Panel(kLeft).SetCursorToName("b");
  SendText(list, "´", {});
  SendText(list, {}, {});
  Type(Qt::Key_Shift);
  SendText(list, {}, "´");
  RenameInPlace();
  const QWidget* name = QApplication::focusWidget();
  EXPECT_NE(name, &list);
  QTest::qWait(0);
  EXPECT_EQ(Line(), "");
  EXPECT_EQ(QApplication::focusWidget(), name);
  Type(Qt::Key_Escape);

  SendText(list, "ni", {});
  Type(Qt::Key_Shift);
  SendText(list, {}, "ni");  // not cancelled
  RenameInPlace();
  QTest::qWait(0);
  EXPECT_EQ(Line(), "ni");
  EXPECT_NE(QApplication::focusWidget(), window->CmdLine);
}

TEST_F(UserInputTest, RenamingKeepsWhatWasNotTouched) {
  for (const std::string& name : {NameFromHost("Who? Me and you.mp3"), NameFromHost("a\\*\xE4.")}) {
    Make("a\\" + name, "song");
    RereadPanel(kLeft);
    ASSERT_TRUE(Panel(kLeft).SetCursorToName(name));
    RenameInPlace();
    Type(Qt::Key_O, Qt::AltModifier);
    Type(Qt::Key_Home);
    Type("01 ");
    Type(Qt::Key_Return);
    EXPECT_EQ(Cursor(), "01 " + name);
    EXPECT_EQ(Contents("a\\01 " + name), "song");
  }
}

// What is typed would name another entry.
TEST_F(UserInputTest, RenamingEndsWhenTheListChangesBelowIt) {
  const QWidget* list = window->Panels[kLeft]->List;
  Panel(kLeft).Set(0, 2, true);
  RenameInPlace();
  Type("new name");
  EXPECT_NE(QApplication::focusWidget(), list);
  RereadPanel(kLeft);
  EXPECT_NE(QApplication::focusWidget(), list) << "the list is still the same";
  ASSERT_EQ(Remove(At("a\\one.txt")), 0);
  RereadPanel(kLeft);
  EXPECT_EQ(QApplication::focusWidget(), list);
}

// As when a copy in the background ends: the rest of the name would be typed into the command line.
TEST_F(UserInputTest, PanelsAreNotReadAgainWhileANameIsTyped) {
  RenameInPlace();
  Type("new ");
  Make("a\\another file", "");
  RereadPanels(*window, kRereadLeft);
  Type("name");
  Type(Qt::Key_Return);
  EXPECT_EQ(Cursor(), "new name");
  EXPECT_EQ(Line(), "");
}

TEST_F(UserInputTest, UserKeysAndMenuFollowTheSettings) {
  const Pairs keys = {{"F5", "523"}}, user = {{"menu1", "All"}, {"cmd1", "523"}, {"key1", "1"}};
  ASSERT_EQ(MainSettings().ReplaceSection("Shortcuts", keys), 0);
  ASSERT_EQ(MainSettings().ReplaceSection("user", user), 0);
  input->ReadUserMenu();
  Type(Qt::Key_F5);
  EXPECT_EQ(Panel(kLeft).SelectedCount(), 3);
  Panel(kLeft).SetAll(false);
  Type(Qt::Key_F1, Qt::ControlModifier | Qt::AltModifier);
  EXPECT_EQ(Panel(kLeft).SelectedCount(), 3);
  EXPECT_EQ(input->Keys.MenuKeys()[cm_SelectAll], "F5");
  EXPECT_EQ(input->Keys.MenuKeys()[cm_Copy], "Ctrl+Shift+F5");

  // Another window may have put something else in the place of what the menu shows.
  const auto leadTo = [&](const char* folder) {
    return MainSettings().ReplaceSection("user", {{"menu1", folder}, {"cmd1", "cd " + At(folder)}});
  };
  ASSERT_EQ(leadTo("b"), 0);
  input->ReadUserMenu();
  ASSERT_EQ(leadTo("a"), 0);
  ExecuteCommand({.number = kFirstStartEntry});
  EXPECT_EQ(Panel(kLeft).GetPanelDir(), At("b") + "\\");

  Panel(kLeft).ownMask = "*.a&b";
  QMenu* left = window->menuBar()->actions().first()->menu();
  Q_EMIT left->aboutToShow();
  std::string texts;
  std::vector<int> checked;
  for (const QAction* item : left->actions()) {
    texts += item->text().toStdString() + ";";
    if (item->isChecked()) checked.push_back(item->data().toInt());
  }
  EXPECT_EQ(checked, (std::vector<int>{cm_LeftFull, cm_LeftAllFiles, cm_LeftByName}));
  EXPECT_NE(texts.find("*.a&&b;"), texts.npos) << texts;
  EXPECT_NE(texts.find("Dri&ves\tAlt+F1"), texts.npos) << texts;
}

TEST_F(UserInputTest, TheCommandLineKeepsCommandsAndEditsWords) {
  Type("cd sub");
  Type(Qt::Key_Return);
  EXPECT_EQ(Panel(kLeft).GetPanelFullPath(), At("a\\sub") + "\\");
  EXPECT_EQ(Line(), "");
  Type("cd s");
  EXPECT_EQ(Line(), "cd s") << "nothing is completed unasked";
  Type(Qt::Key_W, Qt::ControlModifier);
  EXPECT_EQ(Line(), "cd ");
  Type(Qt::Key_Y, Qt::ControlModifier);
  Type(Qt::Key_E, Qt::ControlModifier);
  EXPECT_EQ(Line(), "cd sub");
}

TEST_F(UserInputTest, TheCommandLineCanBeForbidden) {
  Settings settings;
  settings.restrictInterface = kNoCommandLine;
  SetSettingsForTests(settings);
  Type(Qt::Key_Left);
  Type(Qt::Key_F8, Qt::AltModifier);
  ExecuteCommand({.number = cm_CommandLineAddPath});
  Type("tw");
  EXPECT_EQ(Line(), "");
  EXPECT_EQ(Cursor(), "two.txt") << "letters go to the names instead";
}
