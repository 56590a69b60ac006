#include "tools/checksum/ui/checksum_commands.h"

#include <QTimer>
#include <algorithm>
#include <unordered_set>

#include "fileops/job/overwrite.h"
#include "fileops/job/panel_entries.h"
#include "fileops/job/ui/command_steps.h"
#include "foundation/text/path_text.h"
#include "foundation/text_ids.h"
#include "foundation/texts.h"
#include "foundation/ui/dialogs/input_dialogs.h"
#include "foundation/ui/dialogs/progress_log_window.h"
#include "foundation/ui/message_box.h"
#include "panels/selection.h"
#include "platform/paths.h"
#include "tools/checksum/create_checksums.h"
#include "tools/checksum/verify_checksums.h"
#include "tools/file_tool.h"
#include "tools/job/ui/folder_dialog.h"
#include "tools/job/ui/tool_job.h"

namespace tools {

namespace {

constexpr int kCreateHelp = 660, kVerifyHelp = 670;

void Inform(QWidget* window, int text) {
  Box(window, LoadLangString(text), "Zarvane", BoxButtons::Ok, BoxIcon::Information);
}

// None: there are none, or the user has been told why not.
std::optional<PanelEntries> TakeFiles(QWidget* window) {
  if (!ActivePanelIsLocal()) return std::nullopt;
  PanelEntries taken = TakeEntries(Panel(ActivePanel()));
  if (taken.entries.empty()) return std::nullopt;
  if (std::ranges::none_of(taken.entries, &FileData::IsDir)) return taken;
  Inform(window, text::kNotWithFolders);
  return std::nullopt;
}

// Search results are named from the nearest folder above them all, where their checksum file is proposed.
ChecksumRequest RequestFor(const PanelEntries& taken) {
  ChecksumRequest request{.folder =
                              taken.folder.empty() ? std::string(FolderOf(taken.PathOf(0))) : taken.folder};
  const std::size_t root = CutToRoot(request.folder).size();
  for (std::size_t i = 0; i < taken.entries.size(); ++i)
    while (request.folder.size() > root && !taken.PathOf(i).starts_with(request.folder))
      request.folder = std::string(FolderOf(DelBackslash(request.folder)));
  for (std::size_t i = 0; i < taken.entries.size(); ++i) {
    const std::string path = taken.PathOf(i);
    request.files.push_back({path.substr(path.starts_with(request.folder) ? request.folder.size() : 0),
                             static_cast<std::uint64_t>(taken.entries[i].SizeForSum())});
  }
  return request;
}

void ShowLog(QWidget* window, std::shared_ptr<Progress> progress, std::shared_ptr<ProgressLog> log) {
  const QPointer<Dialog> dialog =
      OpenProgressLog(window, progress, std::move(log), {.title = "CRC", .help = kVerifyHelp});
  if (!dialog) return;
  auto* timer = new QTimer(dialog);
  QObject::connect(timer, &QTimer::timeout, dialog, [=] {
    const ProgressState state = progress->State();
    dialog->setWindowTitle(state.finished ? "CRC" : QString::number(state.percent) + " % CRC");
    if (state.finished) timer->stop();
  });
  timer->start(100);
}

}  // namespace

void CreateChecksumsCommand(QWidget* window) {
  const auto taken = TakeFiles(window);
  if (!taken) return;
  ChecksumRequest request = RequestFor(*taken);
  const std::string proposed = ProposedChecksumFile(request);
  const FolderLook seen = LookAtFolders({}, std::string(FolderOf(proposed)));
  ChecksQuestion question{.caption = LoadLangString(text::kCreateChecksumFile),
                          .info = LoadLangString(text::kSaveChecksumsTo),
                          .line = proposed,
                          .checks = {{LoadLangString(text::kSeparateChecksumFiles)}, {"MD5"}},
                          .nameTemplate = std::string(BaseOf(NameOf(proposed))),
                          .help = kCreateHelp};
  if (EditChecksDialog(window, question) != kOk) return;
  request.separate = question.checks[0].on;
  request.kind = question.checks[1].on ? SumKind::Md5 : SumKind::Crc;
  // A host path would have the wildcards of a mask mapped.
  request.target = request.separate
                       ? AddBackslash(TypedTarget(FolderOf(*question.line))).append(NameOf(*question.line))
                       : TypedTarget(*question.line);

  std::set<std::string> folders;
  RunToolJob(window, "CRC", [&](OperationHost& host, const auto& progress) {
    Operation operation(host, progress);
    operation.flags = GetOverwriteFlags();
    operation.targetFolders = seen.get();
    folders = CreateChecksums(request, operation);
  });
  FoldersChanged(folders);
}

void VerifyChecksumsCommand(QWidget* window, bool underCursor) {
  PanelState& panel = Panel(ActivePanel());
  std::vector<std::string> paths;
  if (const tfileitem* file = panel.CursorItem(); file && underCursor)
    paths.push_back(PathOfEntry(panel, *file));
  else if (const auto taken = TakeFiles(window))
    for (std::size_t i = 0; i < taken->entries.size(); ++i) paths.push_back(taken->PathOf(i));
  if (paths.empty()) return;
  if (!std::ranges::all_of(paths, IsChecksumFile)) return Inform(window, text::kOnlyChecksumFiles);
  UnselectAllFiles(panel);

  const auto log = std::make_shared<ProgressLog>();
  Verified verified;
  RunToolJob(
      window,
      [&](OperationHost& host, const auto& progress) {
        verified = VerifyChecksums(paths, *log, host, *progress);
      },
      [&](std::shared_ptr<Progress> progress) { ShowLog(window, std::move(progress), log); });
  const std::unordered_set<std::string> wrong(verified.wrong.begin(), verified.wrong.end());
  if (!wrong.empty())
    panel.SetWhere([&](int row) { return wrong.contains(PathOfEntry(panel, panel.List()[row])); }, true);
  FoldersChanged({panel.GetPanelDir()});
}

}  // namespace tools
