#include "panels/ui/icon_loader.h"

#include <utility>

#include "foundation/text/path_text.h"
#include "foundation/work/messages.h"
#include "platform/files/file.h"
#include "platform/paths.h"

namespace {

constexpr std::uint64_t kLargestEntry = 1 << 20, kLargestPicture = 16 << 20;

std::string ReadSmallFile(const std::string& path, std::uint64_t most) {
  File file;
  std::string bytes;
  if (file.Open(path, Access::Read) || file.Size() > most) return "";
  bytes.resize(file.Size());
  std::size_t done = 0;
  if (file.Read(bytes.data(), bytes.size(), done)) return "";
  bytes.resize(done);
  return bytes;
}

}  // namespace

std::vector<LoadedIcon> IconLoader::TakeLoaded() {
  const std::lock_guard lock(mutex_);
  return std::exchange(loaded_, {});
}

LoadedIcon LoadDesktopEntryIcon(const std::string& path) {
  LoadedIcon icon{path, {}, {}};
  const std::string name = DesktopEntryIcon(ReadSmallFile(path, kLargestEntry));
  if (!name.starts_with('/')) {
    icon.name = name;
  } else {
    const std::string bytes = ReadSmallFile(ProgramPath(name), kLargestPicture);
    icon.picture =
        QImage::fromData(reinterpret_cast<const uchar*>(bytes.data()), static_cast<int>(bytes.size()));
  }
  return icon;
}

LoadedIcon IconLoader::Load(const IconRequest& request) const {
  if (!IsPluginFsPath(request.path)) return LoadDesktopEntryIcon(request.path);
  PluginIcon answer = askPlugin_ ? askPlugin_(request.path, small_, Terminated()) : PluginIcon();
  return {request.path, std::move(answer.picture), std::move(answer.name)};
}

void IconLoader::Execute() {
  while (const auto request = PanelIconQueue().Take(Terminated())) {
    LoadedIcon icon = Load(*request);
    {
      const std::lock_guard lock(mutex_);
      loaded_.push_back(std::move(icon));
    }
    PostToMainWindow({.id = UM_ICONREADY, .a = request->side});
  }
}
