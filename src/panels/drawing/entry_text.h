// What lists and status lines write about entries: sizes, attributes, names, totals.
#pragma once

#include <cstdint>
#include <string>
#include <string_view>

#include "panels/model/file_item.h"

struct Volume;
class PanelState;

// `style`: a SizeStyle (foundation/settings.h).
std::string FormatFileSize(std::int64_t size, int style);
std::string FormatSizeWithUnit(std::int64_t size, int style);  // the same, with " b" also for kSizeInBytes

// "rahs" with "-" for what is not set; with `unixForm` "L" for a link and the permissions, "755".
std::string GetAttributeText(const FileData& item, bool unixForm);

// With the setting small83Names, short names in capitals get small letters for the eye: File.txt.
struct ShownName {
  std::string base, ext;
};
ShownName LowerCaseShortName(ShownName name, bool folder);

// The line above the list: "[label]  12 k of 34 k free". Without a volume only the label.
std::string PanelInfoText(const PanelState& panel, const Volume* volume, int sizeStyle);
// "selected / all in selected / all files"
std::string SelectionText(const PanelState& panel, int sizeStyle);
// Whether the status line shows the entry under the cursor in place of that text.
bool StatusShowsEntry(const PanelState& panel, bool longInStatus);
