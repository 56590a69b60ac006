// Options are changed with keys, count at once and are there after a restart; a mere OK changes nothing.
#include <QAbstractButton>
#include <QApplication>
#include <QLabel>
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
  WaitFor("a grey Apply", [] { return !Control<QAbstractButton>("Apply")->isEnabled(); });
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
  Press("alt+s ctrl+Tab");
  WaitForPage("Display");
  Press("alt+s");
  Click("Apply");
  WaitForChanges();
  Press("alt+s Escape");
  WaitForList();
  WaitForChanges();
}

void AssignAKey() {
  Open(cm_ConfigMisc, "Misc.");
  Click("HOT_Control");
  Press("alt+k Down alt+c");
  Type("cm_ConfigFont");
  Press("alt+a Escape");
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

void MakeFiles() {
  fs::create_directories(kWork);
  for (const char* name : {".hidden", "seen"}) std::ofstream(kWork / name) << name;
}

const std::vector<Session> kSessions = {
    {"change",
     "$HOME/work",
     {Begin, LookAtEveryPage, ChangeTwoPages, AssignAKey, UseTheKey, CancelAPreview, Quit}},
    {"again", "$HOME/work", {Begin, WaitForChanges, UseTheKey, Quit}},
};

}  // namespace

int main(int argc, char** argv) {
  return RunSessions(argc, argv, MakeFiles, kSessions);
}
