#include "remote/plugins/plugin_changes.h"

#include "fileops/job/operation.h"
#include "fileops/question_buttons.h"
#include "foundation/text/path_text.h"
#include "foundation/text_ids.h"
#include "foundation/texts.h"
#include "platform/paths.h"
#include "remote/connections/boxes.h"
#include "remote/plugins/plugin_path.h"

namespace fsplugin {
namespace {

// Nothing: the entry keeps what it has.
std::optional<DosTime> ChangedDate(DosTime old, const AttributeChoices& choices) {
  constexpr DosTime kDateHalf = 0xFFFF0000;
  if (!choices.date && (!choices.time || !HasDate(old))) return std::nullopt;
  const DosTime chosen = (choices.date ? kDateHalf : 0) | (choices.time ? ~kDateHalf : 0);
  return (choices.dateTime & chosen) | (HasDate(old) ? old & ~chosen : 0);
}

}  // namespace

CopyResult PluginDelete::Delete(const std::string& path, const FileData& entry) {
  if (HasChanged(path, entry)) {
    now_.reset();  // the question may be open for long
    const int answer = AskUser(host_, FormatText(text::kRemoteChangedNotDeleted, DisplayName(path)),
                               LoadLangString(buttons::SkipCancel::kText));
    return answer == buttons::SkipCancel::kSkip ? kSkipped : kStopped;
  }
  return WalkEntry(plugin_, path, entry,
                   {.file = std::bind_front(&PluginDelete::DeleteFile, this),
                    .leave = std::bind_front(&PluginDelete::RemoveFolder, this)});
}

bool PluginDelete::HasChanged(const std::string& path, const FileData& entry) {
  if (!now_) {
    now_.emplace();
    for (PluginListing listing = plugin_.List(FolderOf(path)).value_or(PluginListing());
         FileData & each : listing.entries)
      now_->emplace(each.Name, std::move(each));
  }
  const auto found = now_->find(std::string(NameOf(path)));
  return found != now_->end() && !remote::LooksLike(found->second, entry);
}

CopyResult PluginDelete::DeleteFile(const WalkStep& step) {
  using Buttons = buttons::SkipRetryAbort;
  Progress& progress = plugin_.caller.progress;
  progress.Names(DisplayName(step.path), {});
  if (files_ > 0) progress.Percent(static_cast<int>(std::min(++done_, files_) * 100 / files_));
  if (!FsPluginRemotePath(step.path))
    return TellFailure(TextAbout(text::kFileNotDeleted, DisplayName(step.path)),
                       LoadLangString(text::kFileNotDeleted));
  while (!plugin_.DeleteFile(step.path)) {
    if (!plugin_.GoOn()) return kStopped;
    const std::string told = plugin_.WithReason(FormatText(text::kAccessDeniedOnFile, ShortPath(step.path)));
    const int answer = AskUser(host_, told, LoadLangString(Buttons::kText), BeepKind::Warning);
    if (answer != Buttons::kRetry) return answer == Buttons::kSkip ? kSkipped : kStopped;
  }
  return kDone;
}

// A failure that was told counts as skipped, so the folders above it say nothing more.
CopyResult PluginDelete::RemoveFolder(const WalkStep& step, CopyResult inside) {
  if (inside == kSkipped) return inside;
  if (inside == kDone && plugin_.RemoveDir(step.path)) return inside;
  return TellFailure(FormatText(text::kFolderNotDeleted, ShortPath(step.path)), "Zarvane");
}

CopyResult PluginDelete::TellFailure(std::string text, std::string caption) {
  const BoxText box{plugin_.WithReason(std::move(text)), std::move(caption), BoxButtons::OkCancel,
                    BoxIcon::Error};
  const bool goOn = plugin_.GoOn() && host_.Box(box) == kOk;
  return goOn ? kSkipped : kStopped;
}

bool ChangeMode(PluginUse& plugin, const std::string& path, const FileData& entry, int mode, int keep) {
  const bool known = (entry.Flags & flag::kModeValid) && !(entry.Flags & flag::kLink);
  if (keep != 0 && !known) return false;
  const int bits = (entry.UnixMode & keep) | (mode & ~keep);
  std::string verb = "chmod ";
  for (const int shift : {6, 3, 0}) verb += static_cast<char>('0' + (bits >> shift & 7));
  return plugin.Execute(path, verb).result == FS_EXECUTE_OK;
}

CopyResult ChangeAttributes(PluginUse& plugin, const std::string& path, const FileData& entry,
                            const AttributeChoices& choices) {
  const auto change = [&](const WalkStep& step) {
    if (!step.below.empty() && (step.entry.Flags & flag::kLink)) return kDone;
    plugin.caller.progress.Names(DisplayName(step.path), {});
    const std::optional<DosTime> time = ChangedDate(step.entry.DateTime, choices);
    const bool dated = !time || plugin.SetTime(step.path, *time);
    const bool set =
        plugin.SetAttributes(step.path, ChangedAttributes(step.entry.Attr, choices) & ~attr::kFolder);
    return dated && set ? kDone : kFailed;
  };
  if (!choices.recurse) return change({path, entry, {}});
  const auto leave = [&](const WalkStep& step, CopyResult inside) { return std::max(inside, change(step)); };
  return WalkEntry(plugin, path, entry, {.file = change, .leave = leave});
}

}  // namespace fsplugin
