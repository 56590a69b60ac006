#include "remote/plugins/ui/entry_commands.h"

#include "fileops/delete/delete_plan.h"
#include "fileops/job/ui/command_steps.h"
#include "fileops/ui/attributes_dialog.h"
#include "fileops/ui/launch_copy.h"
#include "foundation/settings.h"
#include "foundation/text/path_text.h"
#include "foundation/text/short_text.h"
#include "foundation/text_ids.h"
#include "foundation/texts.h"
#include "foundation/ui/dialog.h"
#include "foundation/work/warn.h"
#include "panels/refresh.h"
#include "panels/tabs/folder_tabs.h"
#include "platform/paths.h"
#include "remote/connections/ui/chmod_dialog.h"
#include "remote/plugins/plugin_changes.h"
#include "remote/plugins/plugin_path.h"
#include "remote/plugins/ui/plugin_job.h"

namespace fsplugin {
namespace {

void ShowAfterChange(Side side, const std::string& folder, const std::string& path) {
  if (path != folder && IsOrLiesIn(path, folder))
    Panel(side).cursorNameAfterReread = Split(std::string_view(path).substr(folder.size() + 1), '\\')[0];
  PlacesChanged({{.path = path}});
}

void DeleteAll(const PluginWork& work) {
  const std::optional<FolderSum> sum =
      CurrentSettings()->countMarked
          ? SumFsPluginSelection(work.plugin, work.taken.folder, work.taken.entries)
          : std::nullopt;
  work.operation.progress->Text({});
  PluginDelete deleting(work.plugin, work.operation.host, sum ? sum->files : 0);
  work.ForEach([&](std::size_t i) { return deleting.Delete(work.taken.PathOf(i), work.taken.entries[i]); });
}

// Ends at the first entry that cannot be changed.
void StartChanging(Side side, PanelEntries taken,
                   std::function<CopyResult(PluginUse&, const std::string&, const FileData&)> change) {
  const std::string folder = taken.folder;
  const auto changeAll = [change](const PluginWork& work) {
    work.ForEach([&](std::size_t i) {
      const FileData& entry = work.taken.entries[i];
      work.operation.progress->Percent(static_cast<int>(i * 100 / work.taken.entries.size()));
      const CopyResult end = change(work.plugin, work.taken.PathOf(i), entry);
      if (end == kFailed && work.plugin.GoOn())
        Warn(work.operation.host, work.plugin.WithReason(LoadLangString(text::kRemoteAttributesNotChanged) +
                                                         "\n" + DisplayName(entry.Name)));
      return end == kFailed ? kStopped : end;
    });
  };
  StartPluginJob({.folder = folder,
                  .status = FS_OP_ATTRIBUTES,
                  .side = side,
                  .taken = std::move(taken),
                  .action = LoadLangString(text::kChangeAttributes),
                  .changed = {{.path = folder}},
                  .sound = kCopyComplete},
                 changeAll);
}

void ChangeModes(Side side, PanelEntries taken) {
  const FileData& first = taken.entries[0];
  int mode =
          taken.entries.size() == 1 && !(first.Flags & flag::kLink) ? first.UnixMode : remote::kUnknownMode,
      keep = 0;
  if (!Offers(taken.folder, &EntryPoints::FsExecuteFile) ||
      remote::RunChmodDialog(MainWindow(), mode, keep) != kOk)
    return;
  StartChanging(side, std::move(taken),
                [=](PluginUse& plugin, const std::string& path, const FileData& entry) {
                  return ChangeMode(plugin, path, entry, mode, keep) ? kDone : kFailed;
                });
}

std::optional<Executed> FsPluginExecute(const std::string& path, const std::string& folder,
                                        const std::string& verb) {
  return AwaitPlugin(path, [=](PluginUse& plugin) {
    const StatusFrame status(plugin, folder, FS_OP_EXECUTE);
    return plugin.Execute(path, verb);
  });
}

void GoTo(Side side, const std::string& path) {
  if (MayLeavePlace(side) && !LoadPanelPath(side, {.path = path}, {.quiet = true}))
    PanelHost().Beep(BeepKind::Error);
}

void FetchAndOpen(const Location& place, const FileData& entry, bool inTerminal) {
  if (CurrentSettings()->restrictInterface & kStartNoPrograms) return PanelHost().Beep(BeepKind::Default);
  auto copy = AwaitPlugin(place.path, [=](PluginUse& plugin) {
    return ContentsOf(place, {&entry, 1}, plugin.caller.progress, plugin.caller.host);
  });
  if (copy && !copy->files.empty() && copy->files[0].complete)
    OpenCopy(MainWindow(), std::move(*copy), inTerminal);
}

}  // namespace

void FsPluginMakeDir(Side side) {
  const std::string folder = ResolvePath(Panel(side).location.path, {});
  TextQuestion question{.caption = "Zarvane", .prompt = LoadLangString(text::kNewFolder)};
  if (!Offers(folder, &EntryPoints::FsMkDir) || PanelHost().AskText(question) != kOk || question.text.empty())
    return;
  const std::string path = ResolvePath(folder, question.text);
  const std::optional<bool> made = AwaitPlugin(folder, [=](PluginUse& plugin) {
    const StatusFrame status(plugin, folder, FS_OP_MAKE_DIRECTORY);
    if (plugin.MakeDir(path)) return true;
    if (plugin.GoOn())
      Warn(*plugin.caller.host, plugin.WithReason(FormatText(text::kFolderNotCreated, ShortPath(path))));
    return false;
  });
  if (made == true) ShowAfterChange(side, folder, path);
}

void DeleteFromFsPlugin(Side side) {
  auto taken = TakeEntriesOrTell(MainWindow(), side);
  if (!taken || !Offers(taken->folder, &EntryPoints::FsDeleteFile)) return;
  if (!Agrees(MainWindow(), kDeleteHelp, DeleteQuestion(taken->entries, false), BoxButtons::OkCancel)) return;
  const std::string folder = taken->folder;
  StartPluginJob({.folder = folder,
                  .status = FS_OP_DELETE,
                  .side = side,
                  .taken = std::move(*taken),
                  .action = RemoveAmpersand(LoadLangString(text::kDeleteButton)),
                  .changed = {{.path = folder}},
                  .entriesLeave = true},
                 DeleteAll);
}

void RenameCursorEntry(Side side, std::string_view typed) {
  const FileData entry = *Panel(side).CursorItem();
  const std::string folder = ResolvePath(Panel(side).location.path, {}), from = folder + "\\" + entry.Name;
  const std::optional<RemoteTarget> target = RemoteTarget::Read(folder, typed);
  if (!target) return Warn(PanelHost(), FormatText(text::kInvalidTargetPath, DisplayName(typed)));
  const std::string to = target->PathFor(entry.Name);
  if (to == from) return;
  const std::optional<bool> renamed = AwaitPlugin(folder, [=](PluginUse& plugin) {
    const StatusFrame status(plugin, folder, FS_OP_RENAME_ONE);
    const FileResult result =
        IsOrLiesIn(to, from) ? FileResult::Failed : plugin.RenMov(from, entry, to, {.move = true});
    if (result == FileResult::Exists || result == FileResult::Failed)
      Warn(*plugin.caller.host, plugin.WithReason(FormatText(text::kCannotWrite, ShortPath(to))));
    return result == FileResult::Done;
  });
  if (renamed == true) ShowAfterChange(side, folder, to);
}

void ChangeFsPluginAttributes(Side side) {
  auto taken = TakeEntriesOrTell(MainWindow(), side);
  if (!taken) return;
  if (taken->entries[0].Flags & flag::kModeValid) return ChangeModes(side, std::move(*taken));
  const bool single = taken->entries.size() == 1 && !taken->entries[0].IsDir();
  AttributeChoices choices = single ? ChoicesOf(taken->entries[0]) : AttributeChoices();
  if (!Offers(taken->folder, &EntryPoints::FsSetAttr) ||
      !ChangeAttributesDlg(MainWindow(), choices, single) || choices.ChangesNothing())
    return;
  StartChanging(side, std::move(*taken),
                [=](PluginUse& plugin, const std::string& path, const FileData& entry) {
                  return ChangeAttributes(plugin, path, entry, choices);
                });
}

void OpenFsPluginEntry(Side side, const FileData& shown, bool inTerminal) {
  // Copies: the panel may be read again while the plug-in asks something.
  const Location place = Panel(side).location;
  const FileData entry = shown;
  const Executed answer = FsPluginExecute(place.PathOf(entry.Name), place.path, "open").value_or(Executed());
  if (answer.result == FS_EXECUTE_YOURSELF) return FetchAndOpen(place, entry, inTerminal);
  if (answer.result == FS_EXECUTE_GO_TO) return GoTo(side, answer.path);
  if (answer.result != FS_EXECUTE_OK) PanelHost().Beep(BeepKind::Error);
}

void SendFsPluginQuote(Side side, std::string_view line) {
  const std::string folder = Panel(side).location.path;
  const Executed answer = FsPluginExecute(folder, folder, "quote " + std::string(line)).value_or(Executed());
  if (answer.result == FS_EXECUTE_GO_TO) return GoTo(side, answer.path);
  answer.result == FS_EXECUTE_OK ? PlacesChanged() : PanelHost().Beep(BeepKind::Error);
}

bool ShowFsPluginProperties(const std::string& path) {
  const std::optional<Executed> answer = FsPluginExecute(path, ResolvePath(path, ".."), "properties");
  if (!answer) PanelHost().Beep(BeepKind::Error);  // given up: nothing is to be shown in its place
  return !answer || answer->result == FS_EXECUTE_OK;
}

}  // namespace fsplugin
