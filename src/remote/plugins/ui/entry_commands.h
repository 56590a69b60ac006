// The commands that change entries in a plug-in's panel, or hand them a verb.
#pragma once

#include <string>
#include <string_view>

#include "panels/model/file_item.h"
#include "panels/model/side.h"

namespace fsplugin {

void FsPluginMakeDir(Side side);
void DeleteFromFsPlugin(Side side);
void RenameCursorEntry(Side side, std::string_view typed);
void ChangeFsPluginAttributes(Side side);

void OpenFsPluginEntry(Side side, const FileData& entry, bool inTerminal);
void SendFsPluginQuote(Side side, std::string_view line);
bool ShowFsPluginProperties(const std::string& path);  // false: the plug-in has none to show

}  // namespace fsplugin
