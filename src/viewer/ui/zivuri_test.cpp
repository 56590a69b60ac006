#include "viewer/ui/zivuri.h"

#include <gtest/gtest.h>
#include <sys/stat.h>

#include <QApplication>
#include <QBuffer>
#include <QCheckBox>
#include <QClipboard>
#include <QImage>
#include <QLineEdit>
#include <QListWidget>
#include <QPushButton>
#include <QTest>

#include "foundation/files/look_up.h"
#include "foundation/settings.h"
#include "foundation/text/program_variables.h"
#include "foundation/text_ids.h"
#include "foundation/texts.h"
#include "foundation/ui/dialog.h"
#include "foundation/ui/qt_text.h"
#include "foundation/ui/shades.h"
#include "platform/files/changing.h"
#include "platform/files/contents.h"
#include "platform/process/environment.h"
#include "platform/test_support.h"
#include "viewer/plugins/plugin_host.h"
#include "viewer/plugins/ui/plugin_list_dialog.h"
#include "viewer/plugins/ui/plugin_view.h"
#include "viewer/print/ui/print_contents.h"
#include "viewer/ui/config_dialogs.h"
#include "viewer/ui/fonts_and_colors.h"
#include "viewer/views/ui/text_view.h"

namespace viewer {
namespace {

class Zivuri : public PrivateFolders {
 protected:
  Zivuri() {
    UnloadZivuriPlugins();
    pane.resize(700, 300);
    pane.show();
  }
  void Type(const char* keys) { QTest::keyClicks(&pane, keys); }
  // With each dialog that opens over the pane, one after the other.
  void WhenAsked(std::function<void(QWidget&)> act) {
    QTimer::singleShot(5, &pane,
                       [=, this] { DialogIsOpenOver(&pane) ? act(*TopmostDialog(&pane)) : WhenAsked(act); });
  }
  void ExpectBox(const char* caption) {
    WhenAsked([caption](QWidget& box) {
      EXPECT_EQ(box.windowTitle(), caption);
      QTest::keyClick(&box, Qt::Key_Escape);
    });
  }
  void FindNext() {
    pane.Run(Action::FindNext);
    ASSERT_TRUE(QTest::qWaitFor([&] { return !pane.CurrentView().Searching(); }));
  }
  QPoint Cell(double column, int row) const {
    const LineFont font(MakeZivuriFont(FontKind::Ansi), 8, &pane);
    return {qRound((column + 1) * font.charWidth), row * font.height + 2};
  }
  static std::string Numbered(int lines) {
    std::string text;
    for (int i = 0; i < lines; ++i) text += "line " + std::to_string(1000 + i) + "\n";
    return text;
  }

  TZivuri pane{false};
};

TEST_F(Zivuri, GoesThroughFilesAndModes) {
  QImage picture(10, 10, QImage::Format_RGB32);
  picture.fill(Qt::red);
  ASSERT_TRUE(picture.save(ToQt(HostAt("b.png"))));
  ASSERT_EQ(mkfifo(HostAt("pipe").c_str(), 0600), 0);
  ASSERT_TRUE(pane.LoadFile(
      {Make("a", Numbered(1000)), At("b.png"), Make("c.bmp", "no\npicture\n"), At("gone"), At("pipe")}));
  QTest::keyClick(&pane, Qt::Key_End);
  EXPECT_EQ(pane.Percent(), 100);
  QTest::keyClick(&pane, Qt::Key_Home);
  QTest::keyClicks(&pane, "  ");
  const Position top = pane.Text()->Top();
  Type("3");
  EXPECT_EQ(pane.Text()->Top(), top / 16 * 16);
  Type("nf");
  EXPECT_EQ(pane.grab().toImage().pixelColor(290, 290), QColor(Qt::red));
  EXPECT_FALSE(pane.Enabled(Action::Find));
  Type("n");
  EXPECT_EQ(pane.Mode(), ViewMode::Text);
  ExpectBox("File not found!");
  Type("n");
  ExpectBox("Zarvane");  // "Access denied on file"
  Type("nn");
  EXPECT_EQ(pane.Path(), At("a"));
}

TEST_F(Zivuri, SelectsWholeCharactersAndFinds) {
  ASSERT_TRUE(pane.LoadFile({Make("a", "один\tдва\n" + Numbered(1000) + "два")}));
  QWidget* text = pane.Text()->viewport();
  QTest::mousePress(text, Qt::LeftButton, {}, Cell(1.7, 0));
  QTest::mouseMove(text, Cell(2.2, 1));
  QTest::mouseRelease(text, Qt::LeftButton, {}, Cell(2.2, 1));
  pane.Run(Action::Copy);
  EXPECT_EQ(QApplication::clipboard()->text(), "ин\tдва\nli");
  QTest::mouseDClick(text, Qt::LeftButton, {}, Cell(9.5, 0));
  EXPECT_EQ(pane.Text()->Selection(), (Range{9, 15}));
  LastSearch() = {.text = "ДВА"};
  for (const Position at : {9, 10'016}) {
    FindNext();
    EXPECT_EQ(pane.Text()->Match().value().begin, at);
  }
  ExpectBox("Not found:");
  FindNext();
  EXPECT_EQ(ZivuriSearchesRunning(), 0);
}

TEST_F(Zivuri, FollowsLinksAmongItsCopiesAndDeletesThemAtTheEnd) {
  WorkFolder copies = WorkFolder::Create();
  const std::string first = copies.Path() + "\\a.html", second = copies.Path() + "\\b.html";
  ASSERT_EQ(ReplaceContents(first, "<body><a href=B.html#end>b</a>"), 0);
  ASSERT_EQ(ReplaceContents(second, "<body><pre>" + Numbered(500) + "<a name=end>" + Numbered(500)), 0);
  ASSERT_TRUE(pane.LoadFile({first}, std::move(copies)));
  QTest::mouseClick(pane.Text()->viewport(), Qt::LeftButton, {}, Cell(1.5, 0));
  EXPECT_EQ(pane.Path(), second);
  EXPECT_EQ(pane.Text()->Top(), 4990);
  pane.Shut();
  EXPECT_FALSE(PathExists(first));
}

TEST_F(Zivuri, TheQuickViewShowsOnlyTheNewestAndNeverABox) {
  TZivuri quick(true);
  const auto shows = [&](std::string_view text) {
    return QTest::qWaitFor([&] {
      return quick.Text() && SourceReader(quick.Text()->Shown()).Read(0, 999).find(text) != text.npos;
    });
  };
  quick.LoadFile({"c:\\usr\\"});
  quick.LoadFile({At("gone")});
  EXPECT_TRUE(shows("?"));
  Make("folder\\a", std::string(777, 'a'));
  quick.LoadFile({At("folder") + "\\"});
  EXPECT_TRUE(shows("777"));
}

TEST_F(Zivuri, APluginTakesItsFiles) {
  ASSERT_TRUE(QTest::qWaitForWindowActive(&pane));
  ASSERT_EQ(WritePluginList(PluginKind::Viewer, {{.path = GetProgramDir() + "viewer_sample.qlx"}}), 0);
  ASSERT_TRUE(pane.LoadFile({Make("a.csv", "a,b\nc,d\n"), Make("b.txt", "a,b\nc,d\n")}));
  EXPECT_EQ(pane.PluginName(), "viewer_sample");
  EXPECT_EQ(pane.Percent(), 50);  // with the keyboard its table has got a cursor, in the first of two rows
  EXPECT_EQ(ReadPluginList(PluginKind::Viewer)[0].detect, "EXT=\"CSV\" | (FORCE & FIND(\",\"))");
  UnloadZivuriPlugins();
  LastSearch() = {.text = "d"};
  FindNext();
  EXPECT_EQ(pane.Percent(), 100);
  QTest::keyClick(pane.CurrentView().focusProxy(), Qt::Key_N);
  ASSERT_TRUE(QTest::qWaitFor([&] { return pane.Text() != nullptr; }));
  Type("4");
  EXPECT_EQ(pane.PluginName(), "viewer_sample");
}

TEST_F(Zivuri, APluginThatThrowsIsNamedAndReplacedByTheOwnView) {
  ASSERT_EQ(WritePluginList(PluginKind::Viewer, {{.path = GetProgramDir() + "viewer_sample.qlx"}}), 0);
  ASSERT_TRUE(pane.LoadFile({Make("a.csv", "a,b\nc,d\n")}));
  auto& view = dynamic_cast<PluginView&>(pane.CurrentView());
  ExpectBox("viewer_sample");
  view.Enter([] { throw std::runtime_error("Out of order"); });
  ASSERT_TRUE(QTest::qWaitFor([&] { return pane.Text() != nullptr; }));
  Type("4");
  EXPECT_EQ(pane.PluginName(), "");
}

TEST_F(Zivuri, TellsTheZoomOfAPictureAndGoesOnToTheNeighbours) {
  QImage picture(1400, 100, QImage::Format_RGB32);
  picture.fill(Qt::red);
  ASSERT_TRUE(picture.save(ToQt(HostAt("a.webp")), "webp"));
  ASSERT_TRUE(pane.LoadFile({At("a.webp")}, {}, {Make("b.rtf", "{\\rtf1 b}"), Make("c.txt", "größe\n")}));
  EXPECT_EQ(pane.Percent(), 100);
  Type("f");
  EXPECT_EQ(pane.Percent(), 50);
  Type("n");
  EXPECT_EQ(pane.Percent(), -1);
  Type("n1");
  EXPECT_EQ(pane.Percent(), 100);
  pane.Run(Action::SelectAll);
  pane.Run(Action::Copy);
  EXPECT_EQ(QApplication::clipboard()->text(), "größe");
  Type("n");
  EXPECT_EQ(pane.Path(), At("a.webp"));
}

TEST_F(Zivuri, TextCanBeReadOnABackgroundThatWasChosenAlone) {
  for (const char* back : {"0", "16777215"}) {
    ASSERT_EQ(MainSettings().Set(kSection, "BgColor", back), 0);
    ReadZivuriColors();
    EXPECT_NE(IsDark(Colors().text), IsDark(Colors().back)) << back;
  }
}

TEST_F(Zivuri, AFontThatNobodyChangesStaysAsItIs) {
  ASSERT_EQ(MainSettings().Set(kSection, "Font1", "DejaVu Sans Mono,-14,204"), 0);
  const auto choose = [&](const std::function<void(QWidget&)>& act) {
    WhenAsked([&](QWidget& config) {
      QTimer::singleShot(5, &config, [&] {
        act(*TopmostDialog(&pane));
        QTest::keyClick(TopmostDialog(&pane), Qt::Key_Return);
      });
      config.findChild<QPushButton*>("id_AnsiButton")->click();
      QTest::keyClick(&config, Qt::Key_Return);
    });
    EXPECT_TRUE(ShowZivuriConfig(&pane));
    return MainSettings().Get(kSection, "Font1");
  };
  EXPECT_EQ(choose([](QWidget&) {}), "DejaVu Sans Mono,-14,204");
  EXPECT_EQ(choose([](QWidget& dialog) { dialog.findChild<QCheckBox*>("FontBold")->click(); }),
            "DejaVu Sans Mono,-14,b,204");
}

TEST_F(Zivuri, DialogsWriteTheSettings) {
  ASSERT_EQ(WritePluginList(PluginKind::Viewer, {{.path = "a"}, {.path = "b", .detect = "EXT=\"B\""}}), 0);
  WhenAsked([](QWidget& dialog) {
    QTest::keyClick(dialog.findChild<QListWidget*>(), Qt::Key_Down, Qt::ShiftModifier);
    QTest::keyClick(&dialog, Qt::Key_Return);
  });
  ZivuriPluginListDialog(&pane);
  EXPECT_EQ(MainSettings().Section(kPluginSection),
            (Pairs{{"0", "b"}, {"0_detect", "EXT=\"B\""}, {"1", "a"}}));
  for (const char* name : {"ROOT", "a=b", "[a", ";a", "a\\b"})
    EXPECT_FALSE(IsFreePluginName({{.name = "Root"}}, name));

  ASSERT_EQ(MainSettings().Set(kSection, "Startup", "18"), 0);
  WhenAsked([](QWidget& dialog) {
    dialog.findChild<QLineEdit*>("id_TextWidth")->setText("600");
    dialog.findChild<QLineEdit*>("id_BinaryWidth")->setText("wide");
    QTest::keyClick(&dialog, Qt::Key_Return);
  });
  EXPECT_TRUE(ShowZivuriConfig(&pane));
  for (const auto& [key, value] : Pairs{{"Startup", "18"}, {"textwidth", "512"}, {"binwidth", "75"}})
    EXPECT_EQ(MainSettings().Get(kSection, key), value);
}

TEST_F(Zivuri, PrintsTheChosenPagesOrNothing) {
  const auto print = [&](PrintOrder order) {
    RunPrintJob(&pane, order, "title", "name", PagesOfText({Source::OfText(Numbered(1000)), {}}, order));
  };
  const std::string pdf = Make("a.pdf", "old");
  print({.pdfFile = pdf, .pages = {900, 901}});
  EXPECT_EQ(Contents("a.pdf"), "old");
  print({.pdfFile = pdf, .pages = {3, 4}});
  EXPECT_NE(Contents("a.pdf").find("/Count 2\n"), std::string::npos);

  const std::string before = HostEnv("PATH");
  ASSERT_EQ(SetMode(Make("lp", "#!/bin/sh\n/bin/cp \"$4\" " + HostAt() + "/\"printed$1\"\n"), 0700), 0);
  SetEnv("PATH", At());
  print({.paper = {.printer = "laser"}});
  SetEnv("PATH", before);
  EXPECT_TRUE(Contents("printed-dlaser").starts_with("%PDF"));

  ASSERT_EQ(MainSettings().Set(kSection, "TopMargin", "2900"), 0);
  const DrawPages draw = PagesOfText({Source::OfText("a"), {}}, {});
  QBuffer sink;
  Progress progress;
  Paper paper(sink, {}, "", progress);
  EXPECT_EQ(draw(paper), LoadLangString(text::kNoRoomOnPaper));
}

}  // namespace
}  // namespace viewer
