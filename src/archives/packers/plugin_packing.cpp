#include "archives/packers/plugin_packing.h"

#include "archives/pack/pack.h"
#include "archives/pack/transaction.h"
#include "archives/packers/exit_messages.h"
#include "archives/packers/kept_access.h"
#include "archives/packers/packer_plugin_host.h"
#include "archives/packers/plugin_registry.h"
#include "archives/table_of_contents.h"
#include "fileops/job/overwrite.h"
#include "foundation/files/look_up.h"
#include "foundation/text/path_text.h"
#include "foundation/text/short_text.h"
#include "foundation/text_ids.h"
#include "foundation/texts.h"
#include "panels/load.h"
#include "platform/paths.h"

namespace archives {
namespace {

// Leaves out the files that the archive holds and the user wants to keep.
PackError AskAboutOldEntries(const PackRequest& request, Operation& operation, std::vector<Source>& sources) {
  if (request.replaces || !PathExists(request.archive)) return 0;
  const Contents old =
      ContentsOfArchive(request.archive, {request.packer, &operation.host, operation.progress.get()});
  std::vector<Source> wanted;
  for (Source& source : sources) {
    const ArchiveEntry* there = old && !source.IsFolder() ? old->FindFile(source.name) : nullptr;
    const OverwriteAnswer answer =
        !there || (operation.flags & overwrite::kAll)
            ? kOverwrite
            : AskOverwrite(
                  operation.host, source.path, source.name, operation.flags,
                  {.offerRename = false,
                   .target = FileFacts{
                       .date = there->time, .size = there->size, .exactTime = there->exactTime.value_or(0)}});
    if (answer == kEscape || answer == kCancelAll) return pack::kDeclined;
    if (answer == kOverwriteAll) operation.flags |= overwrite::kAll;
    if (answer != kSkip) wanted.push_back(std::move(source));
  }
  sources = std::move(wanted);
  return 0;
}

PackError CallForChange(PackerPlugin& plugin, const PackRequest& request, Operation& operation,
                        std::int64_t bytes, const std::function<std::int32_t()>& change) {
  const auto reached = [&progress = *operation.progress](std::string_view name, int percent) {
    if (!name.empty()) progress.Text(name);
    progress.Percent(percent);
    progress.Overall(percent);
    return progress.GoOn();
  };
  std::optional<std::int32_t> answer;
  PluginCall(plugin, {.host = &operation.host, .expected = bytes, .reached = reached}).Make([&] {
    const KeptAccess access(request.archive);
    plugin.SetCallbacks(PACKER_NO_ARCHIVE);
    answer = change();
  });
  if (!answer) return pack::kTold;
  if (ShowPackerExitMessage(operation.host, request.packer, Direction::Packing, *answer)) return 0;
  return answer == PACKER_ABORTED ? pack::kDeclined : pack::kTold;
}

PackError NotSupported(const PackRequest& request, Operation& operation) {
  TellNotSupported(operation.host, request.packer);
  return pack::kTold;
}

class PluginCompressor : public PackOutput {
 public:
  PluginCompressor(std::shared_ptr<PackerPlugin> plugin, PackerHandle stream, FileOutput& to)
      : plugin_(std::move(plugin)), stream_(stream), to_(to) {}
  ~PluginCompressor() override { End(); }

  PackError Write(std::string_view bytes) override {
    while (!bytes.empty()) {
      if (PackError error = Pass(bytes)) return error;
      if (finished_) return pack::kCompressorFailed;
    }
    return 0;
  }

  PackError Finish() override {
    for (std::string_view nothing = ""; !finished_;)
      if (PackError error = Pass(nothing)) return error;
    return End() ? to_.Finish() : pack::kCompressorFailed;
  }

 private:
  PackError Pass(std::string_view& bytes) {
    constexpr int kMostIdleCalls = 1000;
    std::uint32_t taken = 0, written = 0;
    std::int32_t seekBy = 0;
    const std::int32_t answer = PluginCall(*plugin_).Make(PACKER_BAD_DATA, [&] {
      return plugin_->PackToMem(stream_, bytes.data(), bytes.size(), &taken, room_.data(), room_.size(),
                                &written, &seekBy);
    });
    finished_ = answer == PACKER_MEMORY_FINISHED;
    idleCalls_ = taken || written ? 0 : idleCalls_ + 1;
    const std::int64_t position = to_.Position() + seekBy;
    if ((!finished_ && answer != PACKER_MEMORY_GO_ON) || taken > bytes.size() || written > room_.size() ||
        position < 0 || idleCalls_ > kMostIdleCalls)
      return pack::kCompressorFailed;
    bytes.remove_prefix(taken);
    if (PackError error = seekBy ? to_.MoveTo(position) : 0) return error;
    return to_.Write({room_.data(), written});
  }

  bool End() {
    if (!stream_) return true;
    const auto done = [&] { return plugin_->DoneMemPack(std::exchange(stream_, nullptr)); };
    return PluginCall(*plugin_).Make(PACKER_BAD_DATA, done) == PACKER_OK;
  }

  const std::shared_ptr<PackerPlugin> plugin_;
  PackerHandle stream_;
  FileOutput& to_;
  std::string room_ = std::string(64 << 10, '\0');
  bool finished_ = false;
  int idleCalls_ = 0;
};

}  // namespace

PackError PackWithPlugin(const PackRequest& request, Operation& operation) {
  const auto plugin = GetPackerPlugin(request.packer);
  if (!plugin || !plugin->PackFiles) return NotSupported(request, operation);
  operation.progress->Action(LoadLangString(text::kPlugin) + " (" + GetPluginExtension(request.packer) +
                             "):");
  std::vector<Source> sources;
  if (PackError error = FindSourcesForOthers(request, operation, sources)) return error;
  std::erase_if(sources, [](const Source& source) { return source.entry.link && IsDirectory(source.path); });
  if (PackError error = AskAboutOldEntries(request, operation, sources)) return error;

  const std::string folder = CommonFolder(request, sources);
  std::string names;
  std::int64_t bytes = 0;
  for (const Source& source : sources) {
    names += HostName(NameBelow(folder, source)) + (source.IsFolder() ? "/" : "") + '\0';
    bytes += source.Size();
  }
  if (names.empty()) return 0;
  if (PackError error = CheckArchiveFolder(request.archive, operation)) return error;
  const std::string inner = HostName(request.innerFolder);
  const std::int32_t flags = (request.withPaths ? PACKER_KEEP_PATHS : 0) |
                             (request.action == PackAction::Move ? PACKER_MOVE_FILES : 0);
  return CallForChange(*plugin, request, operation, bytes, [&] {
    return plugin->PackFiles(HostPath(request.archive).c_str(), inner.empty() ? nullptr : inner.c_str(),
                             AddSlash(HostPath(folder)).c_str(), names.c_str(), flags);
  });
}

PackError DeleteWithPlugin(const PackRequest& request, Operation& operation) {
  const auto plugin = GetPackerPlugin(request.packer);
  if (!plugin || !plugin->DeleteFiles) return NotSupported(request, operation);
  operation.progress->Action(LoadLangString(text::kPlugin) + " - " +
                             RemoveAmpersand(LoadLangString(text::kDeleteButton)));
  std::string names;
  for (const FileData& entry : request.entries)
    names += HostName(DelBackslash(entry.Name)) + (entry.IsDir() ? "/*.*" : "") + '\0';
  return CallForChange(*plugin, request, operation, 0,
                       [&] { return plugin->DeleteFiles(HostPath(request.archive).c_str(), names.c_str()); });
}

std::unique_ptr<PackOutput> StartPluginCompressor(int type, std::string_view archive, FileOutput& to) {
  const auto plugin = GetPackerPlugin(type);
  if (!plugin || !plugin->StartMemPack || !plugin->PackToMem || !plugin->DoneMemPack) return nullptr;
  constexpr std::int32_t kWithHeaders = 1;
  const PackerHandle stream = PluginCall(*plugin).Make(
      nullptr, [&] { return plugin->StartMemPack(kWithHeaders, HostPath(archive).c_str()); });
  return stream ? std::make_unique<PluginCompressor>(plugin, stream, to) : nullptr;
}

bool ConfigurePackerPlugin(int type) {
  const auto plugin = GetPackerPlugin(type);
  if (!plugin || !plugin->ConfigurePacker) return false;
  PluginCall(*plugin, {.host = &PanelHost()}).Make([&] {
    plugin->ConfigurePacker(nullptr, plugin->library->Handle());
  });
  return true;
}

}  // namespace archives
