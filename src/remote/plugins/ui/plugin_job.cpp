#include "remote/plugins/ui/plugin_job.h"

#include "fileops/overwrite.h"
#include "fileops/ui/panel_job.h"
#include "foundation/ui/dialog.h"
#include "remote/plugins/plugin_path.h"

namespace fsplugin {
namespace {

class PluginWorker : public JobWorker {
 public:
  PluginWorker(PluginJob job, PanelJob& panel, std::function<void(const PluginWork&)> body)
      : JobWorker(panel.taken.entries.size(), *panel.host, panel.progress),
        job_(std::move(job)),
        panel_(panel),
        body_(std::move(body)) {}

 protected:
  void Execute() override {
    operation_.kind = job_.kind;
    operation_.flags = GetOverwriteFlags() & (overwrite::kReadOnly | overwrite::kHidden);
    operation_.speed.caption = job_.action + ":";
    const auto work = [this] {
      PluginUse plugin(job_.folder, *operation_.progress, &operation_.host);
      if (!plugin) return kAborted;
      const StatusFrame status(plugin, job_.folder, job_.status);
      body_({plugin, operation_, panel_.taken, notes_});
      return kDone;
    };
    Work(job_.action, work, [this](bool background) { panel_.Ended(background, job_.sound); });
  }

 private:
  const PluginJob job_;
  PanelJob& panel_;
  const std::function<void(const PluginWork&)> body_;
};

}  // namespace

void PluginWork::ForEach(const std::function<EntryEnd(std::size_t)>& work) const {
  remote::WorkOnEntries(taken.entries.size(), *operation.progress, states, work);
}

EntryEnd PluginWork::TellIfFailed(EntryEnd end, std::string text, std::string caption) const {
  if (end != EntryEnd::Failed) return end;
  const BoxText box{std::move(text), std::move(caption), BoxButtons::OkCancel, BoxIcon::Error};
  return plugin.GoOn() && operation.host.Box(box) == kOk ? end : EntryEnd::Stopped;
}

void StartPluginJob(PluginJob job, std::function<void(const PluginWork&)> body) {
  auto* panel = new PanelJob(MainWindow(), job.side, std::move(job.taken));
  panel->mayGoToBackground = false;
  const auto finish = [panel, job] {
    if (job.entriesLeave) panel->LeaveGone();
    RereadPlaces(job.reread);
  };
  panel->Run(std::make_shared<PluginWorker>(job, *panel, std::move(body)), job.layout, finish);
}

int PanelsIn(std::string_view path) {
  int flags = 0;
  for (const Side side : kSides)
    if (RootOf(Panel(side).location.path) == RootOf(path)) flags |= RereadFlag(side);
  return flags;
}

}  // namespace fsplugin
