// How the window has a plug-in work: short calls while it waits, long ones like a local copy.
#pragma once

#include <functional>
#include <memory>
#include <optional>

#include "fileops/job/operation.h"
#include "fileops/job/panel_entries.h"
#include "foundation/text_ids.h"
#include "foundation/ui/dialogs/progress_window.h"
#include "foundation/work/event_sound.h"
#include "panels/load.h"
#include "remote/entry_loop.h"
#include "remote/plugins/plugin_walk.h"

namespace fsplugin {

// Nothing: the path names no plug-in that can be used, or the user left `call` behind. So it must own all
// that it touches.
template <class Call>
auto AwaitPlugin(const std::string& path, Call call) {
  using Result = std::optional<std::invoke_result_t<Call, PluginUse&>>;
  const auto use = [=](Progress& progress, OperationHost& host) {
    PluginUse plugin(path, progress, &host);
    return plugin ? Result(call(plugin)) : Result();
  };
  return AwaitForPanel(use).value_or(Result());
}

// Whether the plug-in has that function. Beeps when it has not.
template <class Function>
bool Offers(const std::string& path, Function EntryPoints::*function) {
  if (AwaitPlugin(path, [=](PluginUse& plugin) { return plugin.Functions().*function != nullptr; }) == true)
    return true;
  PanelHost().Beep(BeepKind::Default);
  return false;
}

// What the body of a job gets, in its worker.
struct PluginWork {
  PluginUse& plugin;
  Operation& operation;
  const PanelEntries& taken;
  EntryStates& states;

  // Calls `work` for each entry until one stops the job; done ones lose their selection.
  void ForEach(const std::function<CopyResult(std::size_t entry)>& work) const;
  // A failure is told with OK and Cancel, and Cancel stops the job.
  CopyResult TellIfFailed(CopyResult end, std::string_view path, int failure = text::kDownloadError) const;
};

struct PluginJob {
  std::string folder;  // in the plug-in
  int status;          // FS_OP_
  Side side;           // of the entries
  PanelEntries taken;
  std::string action;
  std::vector<Location> changed = {};  // for PlacesChanged at its end (panels/refresh.h)
  OperationKind kind = OperationKind::Copy;
  bool entriesLeave = kind == OperationKind::Move;
  ProgressLayout layout = ProgressLayout::OneBarMinimizable;
  const char* sound = kTransferComplete;
};
// Returns at once, so `body` must own what it touches.
void StartPluginJob(PluginJob job, std::function<void(const PluginWork&)> body);

}  // namespace fsplugin
