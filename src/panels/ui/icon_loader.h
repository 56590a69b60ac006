// The worker that reads the icons of single files: from desktop entries, and from file-system plug-ins. After
// each icon it posts UM_ICONREADY, and PanelIcons takes the icon with TakeLoaded.
#pragma once

#include <QImage>
#include <mutex>
#include <string>
#include <vector>

#include "foundation/work/worker_thread.h"
#include "panels/drawing/icon_queue.h"
#include "panels/ui/panel_icons.h"

struct LoadedIcon {
  std::string path;
  QImage picture;
  // From a plug-in: its name for the picture. From a desktop entry: a theme icon in place of a picture. When
  // both are empty, the file has no icon of its own.
  std::string name;
};

LoadedIcon LoadDesktopEntryIcon(const std::string& path);

class IconLoader : public TMiniThread {
 public:
  IconLoader(AskPluginIcon askPlugin, bool small) : askPlugin_(std::move(askPlugin)), small_(small) {}
  std::vector<LoadedIcon> TakeLoaded();

 protected:
  void Execute() override;

 private:
  LoadedIcon Load(const IconRequest& request) const;

  const AskPluginIcon askPlugin_;
  const bool small_;
  std::mutex mutex_;
  std::vector<LoadedIcon> loaded_;
};
