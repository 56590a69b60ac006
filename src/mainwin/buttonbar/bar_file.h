// Bar files and what their entries mean: which file is the main bar, how it looks, icons, tooltips, and
// buttons on the clipboard.
#pragma once

#include <optional>
#include <string>
#include <string_view>

#include "commands/command_names.h"
#include "mainwin/menus/menu_script.h"
#include "mainwin/menus/user_entries.h"
#include "panels/model/panel_state.h"

// The bar shown at start. The built-in one is written when the user has neither named nor got one.
std::string DefaultBarFileName();
std::string BarFilePath(std::string_view stored);  // without a folder it lies among the settings
UserEntries ReadBar(std::string_view file);

struct BarStyle {
  int size = 29;  // of a cell
  bool flat = true, smallIcons = true;

  static constexpr int kMargin = 5;  // of a cell around a large icon
  int IconSize() const { return smallIcons ? std::min(16, size) : size - kMargin; }
  bool operator==(const BarStyle&) const = default;
};
BarStyle LoadBarStyle();
[[nodiscard]] IoError SaveBarStyle(const BarStyle& style);
int CellSizeOf(std::string_view typedIconSize);

// "file,index". The program's own icons go by a name that no file bears.
constexpr char kIconLibrary[] = "qvaicons.dll";
constexpr int kSubBarIcon = 14, kParentBarIcon = 15;
constexpr char kIconByKind[] = "-";  // names nothing, so the button gets the drawing for its kind
struct IconName {
  std::string file;
  int index = 0;

  static IconName Read(std::string_view value);
  std::string Text() const;
  bool InLibrary() const;
  bool operator==(const IconName&) const = default;
};

// 0: a separator; -1: no command of the program.
int ButtonCommand(const UserEntry& entry, const CommandNames& names);
bool TakesDroppedFiles(int command);
std::string TooltipText(const UserEntry& entry, int command, const Menu& menu);
std::string FolderOfButton(const UserEntry& entry);  // that its menu offers to go to; "": none
UserEntry ButtonForFile(std::string_view path);
// For the first selected entry of a panel, else the one under the cursor.
std::optional<UserEntry> ButtonForPanelEntry(const PanelState& panel);

std::string ButtonAsText(const UserEntry& entry, int command);
std::optional<UserEntry> ButtonFromText(std::string_view text);
