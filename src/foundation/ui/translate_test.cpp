#include "foundation/ui/translate.h"

#include <gtest/gtest.h>

#include <QApplication>
#include <QComboBox>
#include <QDialog>
#include <QGroupBox>
#include <QLabel>
#include <QListWidget>
#include <QMenu>
#include <QPushButton>
#include <QRadioButton>
#include <QTabWidget>
#include <QVBoxLayout>
#include <thread>

#include "foundation/text_ids.h"
#include "foundation/texts.h"

namespace {

struct Form : QDialog {
  template <class T>
  T* Add(int tag, T* control) {
    SetTag(control, tag);
    layout()->addWidget(control);
    return control;
  }
  Form() {
    new QVBoxLayout(this);
    SetTag(this, 1);
    cancel = Add(text::kCancel, new QPushButton);
    name = Add(2, new QLabel("designed"));
    kind = Add(3, new QComboBox);
    kind->addItems({"a", "b", "c"});
    order = Add(4, new QGroupBox("designed"));
    new QVBoxLayout(order);
    for (auto* button : {up = new QRadioButton("up"), down = new QRadioButton("down")})
      order->layout()->addWidget(button);
    list = Add(0, new QListWidget);
    heading = Add(0, new QLabel("Heading"));
    QFont large = heading->font();
    large.setPointSize(24);
    heading->setFont(large);
  }
  QPushButton* cancel;
  QLabel *name, *heading;
  QComboBox* kind;
  QGroupBox* order;
  QRadioButton *up, *down;
  QListWidget* list;
};

class TranslateTest : public testing::Test {
 protected:
  ~TranslateTest() override {
    SetLanguage({}, false);
    SetDialogFont({});
  }
};

TEST_F(TranslateTest, ChoosesTextsByTag) {
  SetLanguage({{9001, "Form"}, {9002, "&Name"}, {9003, "x\ny"}, {9004, "Order\nUp\nDown\nMore"}, {2, "no"}},
              false);
  Form form;
  Translate(&form, 9000);
  EXPECT_EQ(form.windowTitle(), "Form");
  EXPECT_EQ(form.cancel->text(), "Cancel");
  EXPECT_EQ(form.name->text(), "Name") << "a label without a control shows no access mark";
  EXPECT_EQ(form.kind->itemText(1) + form.kind->itemText(2), "yc");
  EXPECT_EQ(form.order->title() + form.up->text() + form.down->text(), "OrderUpDown");

  SetLanguage({}, false);
  Translate(&form, 9000);
  EXPECT_EQ(form.name->text(), "designed") << "back to the language it was made in";
  EXPECT_EQ(form.kind->itemText(1) + form.kind->itemText(2), "bc");
  EXPECT_EQ(form.order->title() + form.up->text() + form.down->text(), "designedupdown");

  SetLanguage({{2, "no"}}, false);
  Form other;
  Translate(&other, 0);
  EXPECT_EQ(other.cancel->text(), "Cancel");
  EXPECT_EQ(other.name->text(), "designed");
}

TEST_F(TranslateTest, AShortTranslationLeavesTheOtherPartsInEnglish) {
  constexpr int kFindPages = 5602;
  SetLanguage({{kFindPages, "Allgemein"}}, false);
  QDialog form;
  auto* tabs = new QTabWidget(&form);
  for (int page = 0; page < 3; ++page) tabs->addTab(new QWidget, {});
  SetTag(tabs, kFindPages);
  Translate(&form, 0);
  EXPECT_EQ(tabs->tabText(0) + tabs->tabText(1) + tabs->tabText(2), "AllgemeinAdvancedLoad/Save");
}

TEST_F(TranslateTest, AMissingTextIsToldWithoutWaiting) {
  std::thread([] { LoadLangString(888'888); }).join();
  QApplication::processEvents();
  QDialog* box = nullptr;
  for (auto* window : QApplication::topLevelWidgets())
    if (window->isVisible() && window->windowTitle() == "Debug") box = qobject_cast<QDialog*>(window);
  ASSERT_TRUE(box);
  box->reject();
  QApplication::processEvents();
}

TEST_F(TranslateTest, MirrorsAndTurnsBack) {
  Form form;
  for (bool rightToLeft : {true, true, false, false}) {
    QGuiApplication::setLayoutDirection(rightToLeft ? Qt::RightToLeft : Qt::LeftToRight);
    Translate(&form, 9000);
    EXPECT_EQ(form.name->layoutDirection() == Qt::RightToLeft, rightToLeft);
    EXPECT_EQ(form.cancel->text(), rightToLeft ? "\u2068Cancel\u2069" : "Cancel") << "it is not translated";
    EXPECT_EQ(form.list->layoutDirection(), Qt::LeftToRight);
    QMenu menu;
    EXPECT_EQ(menu.addAction("Copy...\tF5")->text(), rightToLeft ? "\u2068Copy...\u2069\tF5" : "Copy...\tF5");
  }
}

TEST_F(TranslateTest, TheDialogFontLeavesHeadingsLarge) {
  Form form;
  for (int size : {30, 8}) {
    SetDialogFont({.used = true, .name = {}, .size = size, .weight = 700});
    Translate(&form, 9000);
    EXPECT_EQ(form.name->font().pointSize(), size);
    EXPECT_TRUE(form.name->font().bold());
    EXPECT_EQ(form.heading->font().pointSize(), 24);
  }
}

}  // namespace
