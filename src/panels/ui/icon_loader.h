// The worker that finds the icons of single files: those of desktop entries, and those of
// plug-ins. It posts UM_ICONREADY for the side and keeps the icon until PanelIcons collects it.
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
  // A plug-in's for the picture, else that of an icon of the theme. Both empty: it has none.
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
