// Cut, copy and paste of files, in the forms that other programs of the desktop read and write.
#pragma once

#include <string>
#include <vector>

#include "fileops/shell/uri_list.h"
#include "panels/model/panel_state.h"

class QMimeData;
class QWidget;

namespace shell {

constexpr char kUriListType[] = "text/uri-list";
Carried ReadCarried(const QMimeData* data);
// Tells the user of addresses that are no local files. False: there is nothing else to take.
bool TellForeign(QWidget* window, const Carried& files);

// The selected entries, else the one under the cursor, as far as other programs may get their paths.
std::vector<std::string> PathsForOthers(PanelState& panel);
// Where files go that are given to this panel, with a final backslash; "": it takes none.
std::string FolderTakingFiles(const PanelState& panel);

void PutOnClipboard(Carried files);  // changes nothing on the disk; beeps when there are none
bool ClipboardHasFiles();
void Paste(QWidget* window, Side side, const std::string& folder);

}  // namespace shell
