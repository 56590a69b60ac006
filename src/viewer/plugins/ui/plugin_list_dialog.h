// Edits the list of installed plug-ins. Nothing is written before OK, and nothing without a change.
#pragma once

#include <functional>
#include <string>

#include "viewer/plugins/plugin_list.h"

class QWidget;

namespace viewer {

// What the dialog needs of the host of such plug-ins.
struct PluginHost {
  // What the user is told when that file is no such plug-in; "" when it is one. One for a file system tells
  // its name.
  std::function<std::string(const std::string& path, std::string& name)> test;
  std::function<void()> reload;  // the list was written
};

void FsPluginListDialog(QWidget* parent, const PluginHost& host);
void ZivuriPluginListDialog(QWidget* parent);

}  // namespace viewer
