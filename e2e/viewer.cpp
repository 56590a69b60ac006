// F3, a search and the next file; the quick view with a text, a folder and a plug-in.
#include <QApplication>
#include <chrono>
#include <fstream>

#include "driver.h"
#include "foundation/settings.h"
#include "foundation/text/program_variables.h"
#include "viewer/plugins/plugin_list.h"
#include "viewer/ui/zivuri.h"
#include "viewer/views/ui/text_view.h"

namespace {

using viewer::TZivuri;
const fs::path kFolder = Home() / "files";

void WaitForPane(const std::string& what, const std::function<bool(TZivuri&)>& reached) {
  WaitFor(what, [&] {
    QWidget* window = QApplication::activeWindow();
    if (!window) return false;
    for (QWidget* each : window->findChildren<QWidget*>("TZivuri"))
      if (each->isVisible()) return reached(*static_cast<TZivuri*>(each));
    return false;
  });
}

void ViewAndSearch() {
  WaitForWindow();
  WaitForFolder(kLeft, kFolder);
  WaitFor("the plug-in is installed", [] {
    return WritePluginList(viewer::PluginKind::Viewer, {{.path = GetProgramDir() + "viewer_sample.qlx"}}) ==
           0;
  });
  Press("ctrl+a F3");
  WaitForPane("the text", [](TZivuri& pane) { return pane.Text() && pane.Path().ends_with("a.txt"); });
  Press("F7");
  WaitFor("the search dialog", [] {
    return QApplication::activeWindow() && QApplication::activeWindow()->objectName() == "TSEARCHTEXT";
  });
  Type("line 700");
  Press("Return");
  WaitForPane("the match", [](TZivuri& pane) { return pane.Text()->Match() && pane.Text()->Top() > 0; });
  Press("alt+o");  // the keys come back from a menu that was open for a while
  const auto opened = std::chrono::steady_clock::now();
  WaitFor("the menu", [=] {
    return QApplication::activePopupWidget() &&
           std::chrono::steady_clock::now() - opened > std::chrono::milliseconds(300);
  });
  Press("c");
  WaitFor("the options", [] {
    return QApplication::activeWindow() && QApplication::activeWindow()->objectName() == "TLISTCONF";
  });
  Press("Escape");
  WaitForPane("its keyboard", [](TZivuri& pane) { return pane.hasFocus(); });
  Press("n");
  WaitForPane("the plug-in", [](TZivuri& pane) { return pane.PluginName() == "viewer_sample"; });
  Press("3");
  WaitForPane("hex", [](TZivuri& pane) { return pane.Mode() == viewer::ViewMode::Hex; });
  Press("Escape");
  WaitForList();
}

void FollowTheCursor() {
  const auto caption = [](const std::string& text) {
    WaitFor("the caption " + text, [&] { return Window().Panels[kRight]->Path->Text() == text; });
  };
  Press("Home Down ctrl+q");
  caption("folder");
  Press("End");
  caption("b.csv - viewer_sample");
  WaitForList();
  Press("Tab p");
  caption("a.txt");
  WaitForPane("the text", [](TZivuri& pane) { return pane.Text() != nullptr; });
  Press("End");
  WaitForPane("its end", [](TZivuri& pane) { return pane.Text()->Top() > 0; });
  WaitForCursor(kLeft, "a.txt");
  Press("ctrl+q");
  WaitFor("the panel is back", [] { return Window().Panels[kRight]->List->isVisible(); });
  WaitForList();
}

void Prepare() {
  fs::create_directories(kFolder / "folder");
  std::ofstream text(kFolder / "a.txt");
  for (int line = 0; line < 1000; ++line) text << "line " << line << '\n';
  std::ofstream(kFolder / "b.csv") << "a,b\n1,2\n";
}

}  // namespace

int main(int argc, char** argv) {
  return RunSessions(argc, argv, Prepare,
                     {{"viewer", kFolder.string(), {ViewAndSearch, FollowTheCursor, Quit}}});
}
