// Small rules around a panel that many windows and commands share.
#pragma once

#include <string>
#include <string_view>

#include "foundation/operation_host.h"
#include "panels/model/panel_state.h"

class IniFile;

// A path as lists and captions show it. What is shown is never read back.
std::string PathForDisplay(std::string_view path);
// Names in capitals that are short enough get small letters: AUTOEXEC.BAT becomes Autoexec.bat.
std::string DisplayCasePath(std::string_view path);
std::string CommandLinePrompt(const PanelState& panel);  // c:\dir>
// With the folder or archive that it lies in; entries of search results bear their whole path.
std::string PathOfEntry(const PanelState& panel, const tfileitem& entry);
// Of the archives these alone let their entries be renamed.
bool IsZip(const Location& place);

bool IsCdDrive(char letter);
bool IsAutoRereadAllowed(std::string_view path);
bool IsDriveAllowed(char letter);  // "\" stands for network paths
// The first drive that the user may use and that is not among the letters shown; 0: none.
char FindNewDrive(std::string_view shown);

// "%P" in a text where "%%" stands for one "%".
bool HasUnescapedPlaceholder(std::string_view text, std::string_view placeholder);

struct DefaultVerb {
  std::string verb = "open";
  bool associated = true;  // some program opens such files
};
DefaultVerb GetExtDefaultVerb(std::string_view extension);

// What starting a program returned. Codes from 0 to 32 are failures and tell the user; the code is returned.
int ShowExecError(OperationHost& host, int code);
int ShowPackerExecError(OperationHost& host, int code);

// A decimal 0xBBGGRR of the section "Colors"; `otherwise` when there is no whole number.
int ReadColor(const IniFile& settings, std::string_view key, int otherwise = -1);

// The panels' colours as 0xBBGGRR, -1 for the system's. `cursor` is -1 when the cursor has only a frame.
struct PanelColors {
  int back = -1, fore = -1;
  int mark = 0x0000FF;
  int cursor = -1, cursorText = -1;
  bool inverseCursor = false;     // the cursor is a bar in its colour
  bool inverseSelection = false;  // selected entries are bars in the mark colour
  bool operator==(const PanelColors&) const = default;
};
PanelColors LoadPanelColors();
// After a change of the colour rules: every entry looks its colour up again.
void ForgetColors(PanelState& panel);
