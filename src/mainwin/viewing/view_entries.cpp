#include "mainwin/viewing/view_entries.h"

#include <utility>

#include "archives/first_use.h"
#include "foundation/files/edited_copies.h"
#include "foundation/files/launch.h"
#include "foundation/settings.h"
#include "foundation/text/path_text.h"
#include "foundation/text/short_text.h"
#include "foundation/text_ids.h"
#include "foundation/texts.h"
#include "foundation/work/warn.h"
#include "panels/model/panel_state.h"
#include "panels/model/shell_place.h"
#include "panels/result_list.h"
#include "platform/ascii.h"
#include "platform/paths.h"

namespace {}

ViewChoice ChooseViewer(int viewerType, Modifiers held) {
  constexpr int kSelectedFiles = 1, kOutside = 2;
  const bool internal = held.alt != (viewerType < kOutside) || (viewerType == kOutside && held.shift);
  return {internal, internal && held.shift != (viewerType == kSelectedFiles)};
}

std::string OutsideViewerFor(std::string_view name) {
  name = NameOf(name);
  std::string command =
      name.find('.') == name.npos ? "" : MainSettings().Get("Extensions", StrAfterLast(name, '.'));
  if (command.empty()) command = CurrentSettings()->viewer;
  if (SameNoCase(command, "none")) return {};
  const std::size_t cut = command.find('^', 1);
  return cut == command.npos ? command : command.substr(0, cut - 1);
}

std::vector<FileData> FilesToShow(bool several) {
  PanelState& panel = Panel(ActivePanel());
  std::vector<FileData> files;
  if (several && panel.SelectedCount() > 0) {
    panel.SetWhere([&](int row) { return panel.List()[row].IsDir(); }, false);
    for (int row = 0; row < panel.List().Count(); ++row)
      if (panel.Has(row)) files.push_back(WithRealPath(panel.List()[row]));
  } else if (const tfileitem* item = panel.CursorItem(); item && !item->IsDir()) {
    files.push_back(WithRealPath(*item));
  }
  if (files.empty()) {
    PanelHost().Beep(BeepKind::Default);
    PanelHost().Box({.text = LoadLangString(text::kNoFilesSelected), .icon = BoxIcon::Information});
  }
  return files;
}

std::vector<std::string> NeighboursOf(const FileData& file) {
  const PanelState& panel = Panel(ActivePanel());
  std::vector<std::string> paths;
  if (!ListsLocalFiles(panel)) return paths;
  const int count = panel.List().Count(), own = panel.List().FindItemExact(file.Name);
  for (int i = 1; own >= 0 && i < count; ++i)
    if (const tfileitem& item = panel.List()[(own + i) % count]; !item.IsDir())
      paths.push_back(PathOfEntry(panel, item));
  return paths;
}

std::optional<LocalContents> FetchEntries(std::vector<FileData> entries) {
  const Location place = PlaceOfEntries(Panel(ActivePanel()));
  if (place.IsArchive()) archives::ConfigurePackersOnFirstUse();
  auto contents = AwaitForPanel([=, entries = std::move(entries)](Progress& progress, OperationHost& host) {
    return ContentsOf(place, entries, progress, &host);
  });
  if (contents && !contents->supported) ShowNotSupported(PanelHost());
  return contents && !contents->files.empty() ? std::move(contents) : std::nullopt;
}

void StartOnFile(const std::string& command, LocalContents contents) {
  const LocalFile file = contents.files.front();
  if (!file.complete) {  // it could be written back over the whole one
    return WarnAbout(PanelHost(), text::kReadError, DisplayName(NameOf(file.path)));
  }
  Command start = ParseStoredCommand(command, file.path);
  start.folder = FolderOf(file.path);
  const bool isCopy = !contents.copies.Path().empty();
  const auto run = [=](Progress&, OperationHost&) {
    EditedCopy edited{.path = file.path, .question = file.question, .writeBack = file.writeBack};
    const IoError error = RunProgram(start, isCopy ? &edited.program : nullptr);
    return std::pair(error, std::move(edited));
  };
  auto started = AwaitForPanel(run, !isCopy);
  if (!started) return;
  auto& [error, edited] = *started;
  if (error == io::kNotFound) {  // the program, not the file
    Warn(PanelHost(), FormatText(text::kToolNotInstalled, DisplayName(start.program)));
  } else if (error) {
    ShowExecError(PanelHost(), error);
  } else if (isCopy) {
    contents.copies.Keep();
    WatchEditedCopy(std::move(edited));
  }
}
