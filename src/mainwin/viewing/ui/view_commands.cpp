#include "mainwin/viewing/ui/view_commands.h"

#include <QApplication>
#include <QWidget>

#include "foundation/settings.h"
#include "foundation/text/path_text.h"
#include "foundation/text_ids.h"
#include "foundation/texts.h"
#include "mainwin/connection_log.h"
#include "mainwin/viewing/covered_panel.h"
#include "mainwin/viewing/ui/quick_view.h"
#include "mainwin/viewing/view_entries.h"
#include "panels/drawing/path_display.h"
#include "panels/model/panel_state.h"
#include "platform/files/contents.h"
#include "viewer/plugins/plugin_host.h"
#include "viewer/search_state.h"
#include "viewer/ui/fonts_and_colors.h"
#include "viewer/ui/zivuri_window.h"

namespace {

void ViewFiles(const UserCommand& command) {
  const ViewChoice choice = ChooseViewer(CurrentSettings()->viewerType, command.modifiers);
  const PlaceKind kind = Panel(ActivePanel()).location.Kind();
  const bool remote = kind == PlaceKind::Connection || kind == PlaceKind::Plugin;
  std::vector<FileData> entries = FilesToShow(choice.several && !remote);
  if (entries.empty()) return;
  const std::string outside = choice.internal ? "" : OutsideViewerFor(entries.front().Name);
  const std::optional<FileData> only = entries.size() == 1 ? std::optional(entries.front()) : std::nullopt;
  std::optional<LocalContents> contents = FetchEntries(std::move(entries));
  if (!contents) return;
  if (!outside.empty()) return StartOnFile(outside, std::move(*contents));
  std::vector<std::string> paths;
  for (const LocalFile& file : contents->files) paths.push_back(file.path);
  const std::string origin =
      contents->copies.Path().empty() ? "" : TextOfPlace(Panel(ActivePanel()).location);
  viewer::OpenZivuri(std::move(paths), std::move(contents->copies), origin,
                     only ? NeighboursOf(*only) : std::vector<std::string>());
}

CommandRow CoverRow(QuickView& quickView, int number, Side side) {
  return {number,
          [&quickView, side](const UserCommand&) {
            CoveredSide() == side ? quickView.Close() : quickView.Open(Other(side));
          },
          [side] { return CoveredSide() == side; }};
}

void ShowNewColors(const Message&) {
  viewer::ReadZivuriColors();
  for (QWidget* window : QApplication::topLevelWidgets()) window->update();
}

}  // namespace

Subsystem Viewing(QuickView& quickView) {
  const auto toggle = [&](const UserCommand&) {
    CoveredSide() ? quickView.Close() : quickView.Open(ActivePanel());
  };
  return {.commands = {{cm_View, ViewFiles},
                       CoverRow(quickView, cm_LeftQuickView, kLeft),
                       CoverRow(quickView, cm_RightQuickView, kRight),
                       {cm_ActiveQuickView, toggle, [] { return CoveredSide().has_value(); }}},
          .messages = {{UM_COLORSCHANGED, ShowNewColors},
                       {UM_VIEWFILE, [](const Message& message) { viewer::OpenZivuri({message.text}); }}},
          .openWork = [](OpenWork& work) { work.viewerSearch |= viewer::ZivuriSearchesRunning() > 0; },
          .closing =
              [&] {
                quickView.Close();
                viewer::CloseAllZivuris();
                viewer::SaveZivuriWrap();
              },
          .unloadPlugins = viewer::UnloadZivuriPlugins};
}

void DumpConnectionLog() {
  std::string text;
  for (const std::string& line : TheConnectionLog().Lines()) text += line + "\r\n";
  WorkFolder folder = WorkFolder::Create();
  const std::string path = AddBackslash(folder.Path()) + "qvftplog.txt";
  if (folder.Path().empty() || ReplaceContents(path, text, 0600))
    PanelHost().Box({.text = LoadLangString(text::kWriteError), .icon = BoxIcon::Warning});
  else
    viewer::OpenZivuri({path}, std::move(folder));
}
