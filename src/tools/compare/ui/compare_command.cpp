#include "tools/compare/ui/compare_command.h"

#include <algorithm>

#include "foundation/text/path_text.h"
#include "foundation/text_ids.h"
#include "foundation/texts.h"
#include "foundation/ui/message_box.h"
#include "panels/load.h"
#include "panels/model/inner_archives.h"
#include "panels/place_provider.h"
#include "tools/compare/two_files.h"
#include "tools/compare/ui/compare_window.h"
#include "tools/job/ui/tool_job.h"

namespace tools {

namespace {}

void CompareByContent(QWidget* owner, const BySide<ComparedFile>& files, std::vector<WorkFolder> copies) {
  const std::string &left = files[kLeft].path, &right = files[kRight].path;
  std::optional<ComparedBytes> bytes;
  if (!left.empty() && !right.empty() && left != right) {
    RunToolJob(owner, LoadLangString(text::kCompare), [&](OperationHost&, const auto& progress) {
      progress->Names(files[kLeft].Name(), files[kRight].Name());
      ContentMarks marks;
      const auto result = CompareFileContents(left, right, &marks, progress->StopToken(),
                                              [&](int percent) { progress->Percent(percent); });
      bytes = {result, marks};
    });
    if (bytes->result == FilesCompared::Equal) return TellOutcome(owner, CompareResult::Identical, files);
    if (bytes->result == FilesCompared::Stopped) return TellOutcome(owner, CompareResult::Stopped, files);
  }
  if (!AnsweringWithCancel()) (new CompareWindow(files, bytes, std::move(copies)))->show();
}

void CompareTwoFilesCommand(QWidget* window) {
  const auto files = ChooseTwoFiles(ActivePanel());
  if (!files) {
    Box(window, LoadLangString(text::kNoFilesSelected), "Zarvane", BoxButtons::Ok, BoxIcon::Information);
    return;
  }
  if (std::ranges::any_of(*files,
                          [](const ChosenFile& file) { return file.place.Kind() == PlaceKind::Connection; }))
    return ShowNotSupported(PanelHost());

  BySide<ComparedFile> compared;
  std::vector<WorkFolder> copies;
  bool fetched = true;
  RunToolJob(window, LoadLangString(text::kCompare), [&](OperationHost& host, const auto& progress) {
    for (const Side side : kSides) {
      const ChosenFile& file = (*files)[side];
      if (!file.entry) continue;
      if (file.place.Kind() == PlaceKind::None) {  // a search result bears its path
        compared[side].path = file.entry->Name;
        continue;
      }
      LocalContents contents = ContentsOf(file.place, {&*file.entry, 1}, *progress, &host);
      if (!contents.supported) ShowNotSupported(host);
      fetched = !contents.files.empty() && contents.files[0].complete;
      if (!fetched) return;
      compared[side].path = contents.files[0].path;
      if (!contents.copies.Path().empty())
        compared[side].origin = AddPathDelim(PathThroughArchives(file.place)) + file.entry->Name;
      copies.push_back(std::move(contents.copies));
    }
  });
  if (fetched) CompareByContent(window, compared, std::move(copies));
}

}  // namespace tools
