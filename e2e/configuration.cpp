// Options are changed with keys, count at once and are there after a restart; a mere OK changes nothing.
#include <QAbstractButton>
#include <QApplication>
#include <QButtonGroup>
#include <QCheckBox>
#include <QLabel>
#include <QLineEdit>
#include <QMetaProperty>
#include <QSpinBox>
#include <QStackedWidget>
#include <fstream>

#include "commands/commands.h"
#include "driver.h"
#include "foundation/settings.h"
#include "foundation/ui/dialog.h"

namespace {

const fs::path kWork = Home() / "work";

template <class Widget>
Widget* Control(const char* name) {
  return TopmostDialog(&Window())->findChild<Widget*>(name);
}

void WaitForPage(const char* title) {
  WaitFor(std::string("the page ") + title, [=] {
    const QLabel* label = Control<QLabel>("TitlePanel");
    return label && label->isActiveWindow() && label->text() == title;
  });
}

void Open(int command, const char* title) {
  PostToMainWindow({.id = UM_RUNCOMMAND, .a = command});
  WaitForPage(title);
}

void Click(const char* name) {
  MouseTo([=] { return Control<QWidget>(name)->mapToGlobal(QPoint(8, 8)); });
  Tool("click 1");
}

void WaitForGrey(const char* button) {
  WaitFor(std::string("a grey ") + button, [=] { return !Control<QAbstractButton>(button)->isEnabled(); });
}

void Begin() {
  WaitForWindow();
  WaitForList();
}

std::string AllButTheProbe() {
  std::string all;
  for (const IniFile& file : {MainSettings(), FtpSettings()})
    for (const std::string& section : file.Sections())
      for (const auto& [key, value] : file.Section(section))
        if (key != "test" && key != "FirstTimeZIP") all += key + "=" + value + "\n";
  return all;
}

void LookAtEveryPage() {
  const std::string before = AllButTheProbe();
  Open(cm_ConfigLayout, "Layout");
  Press("ctrl+Prior");
  WaitForPage("Misc.");
  for (int page = 0; page < 13; ++page) Press("ctrl+Tab");
  WaitForPage("Zip packer");
  WaitFor("passive mode, as new connections have it",
          [] { return Control<QCheckBox>("FtpPassiveMode")->isChecked(); });
  WaitForGrey("Apply");
  Press("Return");
  WaitForList();
  WaitFor("unchanged settings", [&] { return AllButTheProbe() == before; });
}

void WaitForChanges() {
  WaitFor("no status bar", [] { return !Window().Panels[kLeft]->Size->isVisible(); });
  WaitFor("the hidden file", [] { return Panel(kLeft).List().Count() == 3; });
}

void ChangeTwoPages() {
  Open(cm_ConfigLayout, "Layout");
  Click("idShowStatusbar");
  Press("ctrl+Tab");
  WaitForPage("Display");
  Click("IdConfshowhidsys");
  Click("Apply");
  WaitForChanges();
  WaitForGrey("Apply");
  Click("IdConfshowhidsys");
  Press("Escape");
  WaitForList();
  WaitForChanges();
}

void AssignAKey() {
  Open(cm_ConfigMisc, "Misc.");
  Click("HOT_Control");
  Press("alt+k Down alt+c");
  Type("cm_ConfigFont");
  Press("alt+a");
  WaitFor("the key is saved", [] { return MainSettings().Get("Shortcuts", "C+F1") == "cm_ConfigFont"; });
  Press("Escape");
  WaitForList();
}

void UseTheKey() {
  Press("ctrl+F1");
  WaitForPage("Font");
  Press("Escape");
  WaitForList();
}

void CancelAPreview() {
  ColumnStops dragged;
  WaitFor("other stops", [&] {
    SavedStops stops = Window().Stops();
    stops.stops.sizeEnd -= 20;
    Window().ShowStops(stops);
    dragged = Window().Panels[kLeft]->Stops();
    return true;
  });
  Open(cm_ConfigTabstops, "Tabstops");
  Press("alt+f");
  WaitFor("the default stops", [&] { return Window().Panels[kLeft]->Stops() != dragged; });
  Press("Escape");
  WaitFor("the former stops, unsaved", [&] {
    return Window().Panels[kLeft]->Stops() == dragged && MainSettings().Section("Tabstops").empty();
  });
  WaitForList();
}

// Visits all pages, and gives the values of their controls.
std::string ValuesAfter(void (*change)(QWidget& page)) {
  std::string values;
  for (int index = 0; index < 14; ++index) {
    WaitFor("page " + std::to_string(index), [&] {
      const auto* notebook = Control<QStackedWidget>("Notebook");
      if (notebook->currentIndex() != index) return false;
      if (change) change(*notebook->currentWidget());
      for (const QWidget* each : notebook->currentWidget()->findChildren<QWidget*>()) {
        const QString name = each->objectName();
        const QMetaProperty value = each->metaObject()->userProperty();
        if (each->isEnabled() && value.isValid() && !name.isEmpty() && !name.startsWith("HOT_"))
          values += (name + "=" + value.read(each).toString() + "\n").toStdString();
      }
      return true;
    });
    Press("ctrl+Tab");
  }
  return values;
}

void ChangeEveryControl(QWidget& page) {
  for (auto* box : page.findChildren<QCheckBox*>()) box->click();
  for (auto* group : page.findChildren<QButtonGroup*>())
    group->buttons()[group->buttons().first()->isChecked()]->click();
  for (auto* box : page.findChildren<QSpinBox*>()) box->stepUp();
  for (auto* list : page.findChildren<QComboBox*>())
    if (list->objectName() != "id_OtherName") list->setCurrentIndex(list->currentIndex() + 1);
  for (auto* line : page.findChildren<QLineEdit*>())
    if (!line->objectName().isEmpty() && !line->objectName().startsWith("qt_")) line->setText(kWork.c_str());
}

void ExpectValues(const std::string& wanted) {
  if (const std::string values = ValuesAfter(nullptr); values != wanted)
    Fail("the values\n" + wanted + "came back as\n" + values);
}

void ChangeEverything() {
  Open(cm_ConfigLayout, "Layout");
  const std::string values = ValuesAfter(ChangeEveryControl);
  std::ofstream(Home() / "values") << values;
  Click("Apply");
  WaitForGrey("Apply");
  ExpectValues(values);
  Press("Escape");
  WaitForList();
}

void FindEverythingChanged() {
  Open(cm_ConfigLayout, "Layout");
  ExpectValues(Contents(Home() / "values"));
  Press("Escape");
  WaitForList();
}

void MakeFiles() {
  fs::create_directories(kWork);
  for (const char* name : {".hidden", "seen"}) std::ofstream(kWork / name) << name;
}

const std::vector<Session> kSessions = {
    {"change",
     "$HOME/work",
     {Begin, LookAtEveryPage, ChangeTwoPages, AssignAKey, UseTheKey, CancelAPreview, Quit}},
    {"again", "$HOME/work", {Begin, WaitForChanges, UseTheKey, ChangeEverything, Quit}},
    {"all changed", "$HOME/work", {Begin, FindEverythingChanged, Quit}},
};

}  // namespace

int main(int argc, char** argv) {
  return RunSessions(argc, argv, MakeFiles, kSessions);
}
