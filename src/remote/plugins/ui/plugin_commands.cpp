#include "remote/plugins/ui/plugin_commands.h"

#include <future>
#include <thread>

#include "panels/ui/panel_icons.h"
#include "remote/plugins/plugin_host.h"
#include "remote/plugins/plugin_path.h"
#include "remote/plugins/ui/entry_commands.h"
#include "remote/plugins/ui/plugin_job.h"
#include "remote/plugins/ui/plugin_place.h"
#include "remote/plugins/ui/transfer_commands.h"

namespace fsplugin {
namespace {

void AwaitHost(void (*call)(Progress&, OperationHost*)) {
  RunForPanel([call](Progress& progress, OperationHost& host) { call(progress, &host); });
}

// A plug-in that does not return is left loaded.
void FreeAtTheEnd() {
  constexpr std::chrono::seconds kPatience{2};
  std::packaged_task<void()> free([] {
    Progress progress;
    FreeFsPlugins(progress, nullptr);
  });
  const std::future<void> freed = free.get_future();
  std::thread thread(std::move(free));
  freed.wait_for(kPatience) == std::future_status::ready ? thread.join() : thread.detach();
}

// For an icon no plug-in is loaded.
PluginIcon ExtractFsPluginIcon(const std::string& path, bool small, const std::stop_token& stop) {
  if (!LoadedFsPlugin(path)) return {};
  Progress progress;
  const std::stop_callback cancel(stop, [&] { progress.Cancel(); });
  PluginUse plugin(path, progress, nullptr);
  const std::optional<CustomIcon> icon = plugin ? plugin.Icon(path, small) : std::nullopt;
  if (!icon) return {};
  const auto* pixels = reinterpret_cast<const uchar*>(icon->pixels.data());
  return {icon->name, QImage(pixels, icon->width, icon->height, QImage::Format_ARGB32).copy()};
}

}  // namespace

Subsystem Plugins() {
  PanelIcons::Instance().SetPlugins(ExtractFsPluginIcon);
  return {.fileCalls = {{FileCall::PluginDownload, DownloadFromFsPlugin},
                        {FileCall::PluginUpload, UploadToFsPlugin},
                        {FileCall::PluginRename, RenMovInFsPlugin},
                        {FileCall::MakeFolderInPlugin,
                         [](const FileOrder& order) { FsPluginMakeDir(order.side); }},
                        {FileCall::DeleteInPlugin,
                         [](const FileOrder& order) { DeleteFromFsPlugin(order.side); }}},
          .places = {MakePluginPlace()},
          .closing = FreeAtTheEnd,
          .unloadPlugins = UnloadFsPlugins};
}

void UnloadFsPlugins() {
  AwaitHost(FreeFsPlugins);
}

void SetFsTransferMode() {
  AwaitHost(SendFsTransferMode);
}

void DisconnectAll() {
  AwaitHost(DisconnectAllFsPlugins);
}

// Reading the root of a connection again would open it again.
void DisconnectPanel(Side side) {
  const std::string shown = Panel(side).location.path;
  const auto disconnect = [=](Progress& progress, OperationHost& host) {
    return DisconnectFsPluginPath(shown, progress, &host);
  };
  const std::string root = AwaitForPanel(disconnect).value_or("");
  if (!root.empty() && IsOrLiesIn(Panel(Other(side)).location.path, root)) ReturnToLocalDir(Other(side));
  const bool liesBelowTop = side == ActivePanel() && !root.empty() && root != RootOf(root);
  liesBelowTop ? (void)LoadPanelPath(side, {.path = RootOf(root)}) : ReturnToLocalDir(side);
}

}  // namespace fsplugin
