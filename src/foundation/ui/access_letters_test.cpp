#include "foundation/ui/access_letters.h"

#include <gtest/gtest.h>

#include <QCheckBox>
#include <QMenu>
#include <QPushButton>
#include <QStackedWidget>

TEST(AccessLetters, EachControlOfAPageGetsItsOwn) {
  QWidget window;
  auto* pages = new QStackedWidget(&window);
  QWidget *first = new QWidget, *second = new QWidget;
  for (QWidget* page : {first, second}) pages->addWidget(page);
  const struct {
    QAbstractButton* control;
    const char* text;
  } cases[] = {
      {new QCheckBox("Hex dump", first), "Hex &dump"},  // its initial is another one's own letter
      {new QCheckBox("&Hidden", first), "&Hidden"},
      {new QCheckBox("&Hard links", first), "Hard &links"},
      {new QCheckBox("&Hard links", second), "&Hard links"},  // never seen together with the first page
      {new QCheckBox("&Sort", second), "S&ort"},
      {new QCheckBox("S && T", second), "S && &T"},
      {new QPushButton("&Save", &window), "&Save"},
      {new QPushButton("Monospace,10", &window), "Monospace,10"},
  };
  for (int again = 0; again < 2; ++again) {
    GiveAccessLetters(window);
    for (const auto& each : cases) EXPECT_EQ(each.control->text().toStdString(), each.text);
  }
}

TEST(AccessLetters, MenuEntriesKeepTheirsOrGetAFreeOne) {
  QMenu menu;
  menu.setDefaultAction(menu.addAction("notes.txt"));
  for (const char* text : {"Pack files", "&Paste", "New", "This && that", "&Properties"})
    menu.addAction(text);
  GiveMenuLetters(menu);
  QStringList texts;
  for (const QAction* entry : menu.actions()) texts += entry->text();
  EXPECT_EQ(texts,
            QStringList({"notes.txt", "P&ack files", "&Paste", "&New", "&This && that", "&Properties"}));
}
