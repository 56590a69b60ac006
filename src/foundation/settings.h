// The program's options. Readers take one snapshot, which never changes, and use it to the end of what they
// do. A member's name is its key in the settings file, its initialiser is the default; the table in
// settings.cpp says where each is stored.
//
//   const auto settings = CurrentSettings();
//   if (settings->useTrash) ...
//   (void)ChangeSettings([](Settings& s) { s.useTrash = false; });
#pragma once

#include <functional>
#include <memory>
#include <string>
#include <string_view>

#include "platform/ini_file.h"

// The bits of Settings::restrictInterface: what an administrator has taken away.
enum Restriction : int {
  kNoStartMenu = 1,
  kNoCommandLine = 2,
  kNoButtonEditing = 4,
  kNoPlaceMenus = 8,  // on paths and drives
  kNoEntryMenu = 0x10,
  kNoHotlistEditing = 0x20,
  kNoConnecting = 0x40,
  kStartNoPrograms = 0x80,
  kNoFsPlugins = 0x100,
};

// Values of Settings::sizeStyle and sizeFooter: "1,536", "2 k", "1 k" (or b, M), "1.5 k" (or b, M).
enum SizeStyle : int { kSizeInBytes, kSizeInKilobytes, kSizeInUnits, kSizeInUnitsWithDigit };

// Values of Settings::altSearch: which keys search in a list.
enum SearchKeys : int {
  kSearchByCtrlAlt,
  kSearchByAlt,
  kSearchByLetters,
  kSearchByLettersInWindow,
  kSearchByNoKeys,
};

struct Settings {
  // Names and lists
  bool showCentury = true;
  bool showAmPm = false;
  bool small83Names = false;  // 8.3 names are shown in lower case
  bool dirBrackets = true;
  bool sortDirsByName = true;  // whatever the sort order of the files
  int sortUpper = 0;           // 0 locale order, 1 by upper-case characters, 2 runs of digits as numbers
  int sizeStyle = kSizeInBytes, sizeFooter = kSizeInKilobytes;
  bool longInStatus = false;
  bool colorFilters = true;
  bool oneHourDif = false;  // times exactly an hour apart are equal
  bool accessTime = false;  // lists show when a file was last read
  bool showHiddenSystem = false;
  bool showParentDirInRoot = false;
  bool alwaysToRoot = false;  // a change of drive opens its root
  bool oldStyleTree = false;
  bool autoTreeChange = false;  // the cursor in a tree changes the other panel at once
  bool zipMagic = true;
  std::string noReread;  // drive letters, "/" for plug-ins, ":" for virtual folders
  std::string driveIsCd;
  bool deviceChange = true;
  std::string allowed;        // drive letters that may be shown, "\" for the network; empty: all
  int restrictInterface = 0;  // bits of Restriction

  // Icons
  int showIcons = 2;           // 0 none, 1 standard symbols, 2 all
  int showExeAndLnkIcons = 2;  // 0 none of their own, 1 always, 2 except on removable drives
  bool iconsOnNet = true;
  int iconsSpecialFolders = 3;  // bit 1: the trash, drives and their like have the desktop's icons
  bool iconsInThread = true;
  std::string iconLib;

  // Keyboard, mouse, tips, main window
  int tips = 3;  // bit 0: button bar, bit 1: drives
  int tooltipDelay = 500, drivetipDelay = 0;
  bool fileTipWindows = false, win32TipWindows = false;
  bool oleComments = true;
  bool inplaceRename = true, inplaceRenamePath = true;
  bool renameSelOnlyName = false;
  bool cmdUpDown = false;
  bool spaceMovesDown = false;
  bool useRightButton = true;  // the right mouse button selects
  bool singleClickStart = false;
  bool ignoreWheel = false;
  int altSearch = kSearchByCtrlAlt;
  bool markDirectories = false;  // selecting by mask takes folders too
  bool historyAppend = true, reverseHistory = false;
  bool activeRight = false;
  bool panelsVertical = false;
  bool showInstanceNr = true;
  bool onlyOnce = false;
  bool trayIcon = false;
  int soundDelay = -10;  // seconds an operation must last for its sound
  std::string mainMenu;  // menu script
  std::string languageIni;
  bool savePath = true, savePanels = true, saveCommands = true;

  // File operations
  bool setArchiveBitOnRename = true;
  bool alwaysCopyInBackground = false;
  int copyBlockSize = 32, copyBlockSizeOther = -1;  // kilobytes; -1: an eighth of the first
  int copyComments = 6;     // bits: 1 files.bbs preferred, 2 descript.ion preferred, 4 read both,
                            // 8 copy with the files, 16 DOS character set
  bool copyStreams = true;  // extended attributes of the user
  bool copyDirTimeStamp = false;
  bool appendWarning = true;
  bool useTrash = true;
  bool countMarked = true;  // add up selected folders before copying or deleting
  int countSpace = 2;       // when selected with Space: 0 no, 1 yes, 2 as countMarked
  bool cdCloseDoor = true;
  bool confirmOverwrite = true, confirmReadOnly = true, confirmHidSys = true;
  bool confirmMouse = true, confirmDeleteDirs = true;

  // Folder tabs
  int lockedTabChange = 1, tabEnterDirChange = 1;
  int dirTabOptions = 824;  // see `tabs`
  int dirTabLimit = 32;

  // Archives, viewer and editor
  bool noDelete = false;  // keep damaged files when unpacking
  bool openPartial = false;
  bool expertMode = false;
  bool zipLikeDirectory = true;
  std::string viewer = "none";         // "none": the internal one
  std::string editor = "notepad.exe";  // launch.h knows what to start
  int viewerType = 1;                  // F3: 0 cursor file, 1 selected files, 2 outside viewer

  // Connections
  bool ftpInBackground = false;
  bool ftpShowHidden = false;
  bool warnWrongMode = true;
  std::string transferMode = "I";  // I binary, A text, X by the masks in `ascii`
  std::string ascii = "*.txt *.htm *.html *.pas *.c *.cpp *.h *.bas *.tex";

  // Computed from the members above, never stored.
  struct Tabs {
    bool alwaysVisible = false, multiLine = false, sameWidth = false, limitLength = true, confirmClose = true;
    bool closeOnDoubleClick = true, openInForeground = false, openNearCurrent = false, lockedAsterisk = true;
    bool activateTarget = true;
  } tabs;
  int copyBlockBytes = 32768, copyBlockBytesOther = 32768;
  bool countOnSpace = true;
  std::string transferModeText = "I";  // with the masks right behind an "X"
};

std::shared_ptr<const Settings> CurrentSettings();
void LoadSettings();  // once, at start
// Changes some members for everybody and writes just their keys. The change counts even when writing fails.
[[nodiscard]] IoError ChangeSettings(const std::function<void(Settings&)>& change);
void ChangeSettingsUnsaved(const std::function<void(Settings&)>& change);  // until the program ends
void SetSettingsForTests(Settings settings);

// The two settings files, for keys that are read where they are used. Named before any thread starts.
void SetSettingsFiles(std::string_view main, std::string_view ftp);
IniFile MainSettings();
IniFile FtpSettings();
