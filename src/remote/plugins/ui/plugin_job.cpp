#include "remote/plugins/ui/plugin_job.h"

#include "fileops/job/overwrite.h"
#include "fileops/job/ui/panel_job.h"
#include "foundation/texts.h"
#include "foundation/ui/dialog.h"
#include "platform/paths.h"
#include "remote/plugins/plugin_path.h"

namespace fsplugin {

void PluginWork::ForEach(const std::function<CopyResult(std::size_t)>& work) const {
  remote::WorkOnEntries(taken.entries.size(), *operation.progress, states, work);
}

CopyResult PluginWork::TellIfFailed(CopyResult end, std::string_view path, int failure) const {
  // The reason is taken after a success, too, which ends what was logged before it.
  std::string text = plugin.WithReason(TextAbout(failure, DisplayName(path)));
  if (end != kFailed) return end;
  const BoxText box{std::move(text), LoadLangString(failure), BoxButtons::OkCancel, BoxIcon::Error};
  return plugin.GoOn() && operation.host.Box(box) == kOk ? end : kStopped;
}

void StartPluginJob(PluginJob job, std::function<void(const PluginWork&)> body) {
  auto* panel = new PanelJob(MainWindow(), job.side, std::move(job.taken));
  panel->mayGoToBackground = false;
  const auto work = [panel, job, body = std::move(body)](Operation& operation, EntryStates& states) {
    operation.kind = job.kind;
    operation.flags = GetOverwriteFlags() & (overwrite::kReadOnly | overwrite::kHidden);
    operation.speed.caption = job.action + ":";
    operation.progress->Action(job.action);
    PluginUse plugin(job.folder, *operation.progress, &operation.host);
    if (!plugin) return kStopped;
    const StatusFrame status(plugin, job.folder, job.status);
    body({plugin, operation, panel->taken, states});
    return kDone;
  };
  panel->changed = job.changed;
  panel->entriesLeave = job.entriesLeave;
  panel->Run(work, job.sound, job.layout);
}

}  // namespace fsplugin
