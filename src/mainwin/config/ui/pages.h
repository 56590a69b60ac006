// Each of these fills one page of the configuration dialog, and stands in a file of that page's name.
#pragma once

#include "mainwin/config/special_options.h"
#include "mainwin/config/ui/page.h"

namespace config {

void LayoutPage(Page& page);
void DisplayPage(Page& page);
void FontPage(Page& page);
void ColorPage(Page& page);
void TabstopsPage(Page& page);
void FolderTabsPage(Page& page);
void LanguagePage(Page& page);
void OperationPage(Page& page);
void EditViewPage(Page& page);
void CopyDeletePage(Page& page);
void FtpPage(Page& page);
void PackerPage(Page& page);
void ZipPackerPage(Page& page);
void MiscPage(Page& page);

// The row of an outside packer, on both packer pages. `chosen`: the user has picked a program with ">>".
struct PackerRow {
  const char* name;
  int text;
  Option<std::string> command;
};
QLineEdit* AddPacker(Page& page, QFormLayout* form, const PackerRow& row, Action chosen = {});

}  // namespace config
