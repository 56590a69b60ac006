// Loads the viewer's plug-ins (sdk/viewer_plugin.h) and offers them files. Belongs to the window's thread.
#pragma once

#include <functional>
#include <memory>
#include <string>

#include "foundation/files/plugin_loading.h"
#include "foundation/work/operation_host.h"
#include "viewer/loading.h"
#include "viewer/plugins/plugin_list.h"
#include "viewer_plugin.h"

namespace viewer {

// A loaded plug-in. Whoever has one of its windows holds it, which keeps the library in memory.
struct Plugin {
  std::string name;  // of its file, in small letters and without the extension
  std::shared_ptr<SharedLibrary> library;
  decltype(ListLoad)* load = nullptr;
  // Each of these may be missing.
  decltype(ListCloseWindow)* closeWindow = nullptr;
  decltype(ListSendCommand)* sendCommand = nullptr;
  decltype(ListSearchText)* searchText = nullptr;
  decltype(ListPrint)* print = nullptr;
  decltype(ListNotificationReceived)* notificationReceived = nullptr;
};

// An exception came out of this plug-in: it gets no more files until the program ends or the list changes.
void StopUsing(const Plugin& plugin);

int MakePluginShowFlags(bool wrap, bool fit, FontKind font, bool force = false);

struct PluginOffer {
  bool multimediaOnly = false;  // the viewer could show the file itself as a picture or film
  bool force = false;           // the user asks for the next plug-in
  int last = -1;                // the number of the one that took the last offer
};
// Calls `take` for each plug-in that wants the file, until it returns true. Returns the number
// of that plug-in, or -1.
int OfferToPlugins(const OpenedFile& file, const PluginOffer& offer, OperationHost& host,
                   const std::function<bool(const Plugin&)>& take);

std::string TestZivuriPlugin(const std::string& path);  // what the user is told when it is none; else ""
// Forgets the list; a library goes with its last window.
void UnloadZivuriPlugins();

}  // namespace viewer
