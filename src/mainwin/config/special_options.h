// The options whose control stands for several keys, or whose value needs a rule of its own.
#pragma once

#include "mainwin/config/options.h"
#include "mainwin/layout.h"

namespace config {

Option<bool> LayoutOption(bool LayoutSwitches::*on);

struct Symbols {
  enum Kind { None, Standard, All, AllAndOwn };
  int kind;
  bool notOnRemovable, notOnNet;  // for AllAndOwn
  bool operator==(const Symbols&) const = default;
};
Option<Symbols> SymbolsOption();

// Another key follows each of these two while it is missing. It is written too, so that it keeps its value.
Option<bool> NameTipsOption();
Option<bool> CountMarkedOption();
Option<bool> CountSpaceOption();

enum class TabRows { One, Several, SameWidth };
Option<TabRows> TabRowsOption();

Option<bool> SaveCommandsOption();
Option<int> CommentTypeOption();  // 1 files.bbs, 2 descript.ion, 0 neither
Option<std::string> EditorOption();

struct CopySizes {
  int same, other;  // kilobytes, on one volume and between two
  bool operator==(const CopySizes&) const = default;
};
constexpr int kSmallestCopySize = 32, kLargestCopySize = 64 * 1024;
Option<CopySizes> CopySizesOption();
Option<bool> TrashOption();

Option<int> TransferModeOption();  // 0 automatic, 1 binary, 2 text

// "16x16", "24": the number before the "x", held within what can be drawn. Nothing without a number.
std::optional<int> ParseIconSize(std::string_view text);
Option<std::string> IconSizeOption(const std::string& section, std::function<int()> inForce);

// The command of an outside packer. For the default it gives the program that stands in for it here.
Option<std::string> PackerOption(const char* key, const char* usual, int type, bool unpacks = false);
std::string InstalledProgram(std::string_view command);  // the path of its program; "": not installed
bool IsHostZip(std::string_view command);

}  // namespace config
