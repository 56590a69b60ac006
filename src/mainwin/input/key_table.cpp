#include "mainwin/input/key_table.h"

#include <algorithm>
#include <iterator>

#include "commands/command_ids.h"
#include "foundation/controls/virtual_keys.h"
#include "platform/ascii.h"

namespace {

using enum vk::Key;

// Not one key but a class of them
enum KeyClass : int {
  kSearchKey = -1,  // what a name may begin with
  kAnyKey = -2,
};

// Modifiers that a row wants, and those that it does not look at.
enum Held : int {
  kPlain = 0,
  kShift = 1,
  kCtrl = 2,
  kAlt = 4,
  kAnyShift = 8,
  kAnyCtrl = 16,
  kAnyAlt = 32,
  kAnyHeld = kAnyShift | kAnyAlt
};

enum Place : int {
  kList = 1 << static_cast<int>(FocusIn::List),
  kCommandLine = 1 << static_cast<int>(FocusIn::CommandLine),
  kDrives = 1 << static_cast<int>(FocusIn::Drives),
  kQuickView = 1 << static_cast<int>(FocusIn::QuickView),
  kMenuBar = 1 << static_cast<int>(FocusIn::MenuBar),
  kElsewhere = 1 << static_cast<int>(FocusIn::Elsewhere),
  kNotTyping = kList | kDrives | kMenuBar | kElsewhere,
  kAnywhere = kNotTyping | kCommandLine,
};

constexpr KeyAction Run(int command) {
  return {KeyDo::Command, command};
}
constexpr KeyAction Do(KeyDo what, int direction = 0) {
  return {what, 0, direction};
}

struct Row {
  int key;
  int held;
  int place;
  KeyAction action;
  bool (*when)(const KeyContext&) = nullptr;
};

bool InFullView(const KeyContext& context) {
  return context.view == PanelView::Full;
}
bool InTree(const KeyContext& context) {
  return context.view == PanelView::Tree;
}
bool WithTabs(const KeyContext& context) {
  return context.folderTabs;
}
bool WithQuickView(const KeyContext& context) {
  return context.quickView;
}
bool WithCommandLineText(const KeyContext& context) {
  return !context.commandLineEmpty;
}
bool AltSearches(const KeyContext& context) {
  return context.altSearch == kSearchByAlt;
}
bool AltIsFree(const KeyContext& context) {
  return context.altSearch != kSearchByAlt;
}
bool CtrlAltSearches(const KeyContext& context) {
  return context.altSearch == kSearchByCtrlAlt;
}

// Go before the user's table.
constexpr Row kFirstRows[] = {
    {kSearchKey, kAlt | kAnyShift, kList, Do(KeyDo::QuickSearch), AltSearches},
    {kTab, kAnyShift, kList, Do(KeyDo::QuickViewFocus), WithQuickView},
    {kTab, kAnyShift, kQuickView, Do(KeyDo::ActivePanel)},
    {'Q', kCtrl | kAnyShift, kQuickView, Run(cm_ActiveQuickView)},
};

// The first row that fits counts.
constexpr Row kRows[] = {
    {kBackspace, kPlain, kNotTyping, Run(cm_ParentDirectory)},
    {kEsc, kPlain, kAnywhere & ~kMenuBar, Do(KeyDo::Escape)},
    {kEsc, kShift, kAnywhere, Run(cm_Minimize)},
    {kSpace, kPlain, kList, Do(KeyDo::Space)},
    {kTab, kAnyShift, kList, Do(KeyDo::OtherPanel)},
    {kTab, kAnyShift, kAnywhere, Do(KeyDo::ActivePanel)},
    {kPageUp, kShift | kAnyAlt, kList, Do(KeyDo::SelectPage, -1)},
    {kPageDown, kShift | kAnyAlt, kList, Do(KeyDo::SelectPage, 1)},
    {kHome, kShift | kAnyCtrl, kList, Do(KeyDo::SelectToEnd, -1)},
    {kEnd, kShift | kAnyCtrl, kList, Do(KeyDo::SelectToEnd, 1)},
    {kArrowLeft, kAlt, kAnywhere, Run(cm_HistoryBack)},
    {kArrowRight, kAlt, kAnywhere, Run(cm_HistoryForward)},
    {kArrowLeft, kShift, kList, Do(KeyDo::FocusCommandLine)},
    {kArrowRight, kShift, kList, Do(KeyDo::FocusCommandLine)},
    {kArrowLeft, kPlain, kList, Do(KeyDo::FocusCommandLine), InFullView},
    {kArrowRight, kPlain, kList, Do(KeyDo::FocusCommandLine), InFullView},
    {kArrowLeft, kPlain, kList, Do(KeyDo::TreeCollapse, -1), InTree},
    {kArrowRight, kPlain, kList, Do(KeyDo::TreeExpand, 1), InTree},
    {kArrowDown, kAlt, kAnywhere, Run(cm_HistoryList)},
    {kArrowUp, kPlain, kCommandLine, Do(KeyDo::LeaveCommandLine, -1)},
    {kArrowDown, kPlain, kCommandLine, Do(KeyDo::LeaveCommandLine, 1)},
    {kArrowUp, kShift, kList, Do(KeyDo::SelectLine, -1)},
    {kArrowDown, kShift, kList, Do(KeyDo::SelectLine, 1)},
    {kInsert, kPlain, kAnywhere, Do(KeyDo::Insert)},
    {kInsert, kShift, kList, Run(cm_PasteFromClipboard)},
    {kDelete, kAnyHeld, kNotTyping, Run(cm_Delete)},
    {'X', kAlt, kAnywhere, Run(cm_Exit), AltIsFree},
    {kMenuKey, kAnyHeld, kList, Run(cm_ContextMenu)},

    {kTimes, kAnyShift, kNotTyping, Run(cm_InvertSelection)},
    {kPlus, kAlt | kAnyShift, kNotTyping, Run(cm_SelectSameExtension)},
    {kPlus, kAnyShift, kNotTyping, Do(KeyDo::TreeExpand), InTree},
    {kPlus, kAnyShift, kNotTyping, Run(cm_ExpandSelection)},
    {kMinus, kAlt | kAnyShift, kNotTyping, Run(cm_UnselectSameExtension)},
    {kMinus, kAnyShift, kNotTyping, Do(KeyDo::TreeCollapse), InTree},
    {kMinus, kAnyShift, kNotTyping, Run(cm_ShrinkSelection)},
    {kDivide, kAnyShift, kNotTyping, Run(cm_RestoreSelection)},

    {kF1, kAlt, kAnywhere, Run(cm_LeftDrives)},
    {kF1, kPlain, kAnywhere, Run(cm_HelpContents)},
    {kF2, kAlt, kAnywhere, Run(cm_RightDrives)},
    {kF2, kPlain, kAnywhere, Run(cm_ReReadPanel)},
    {kF2, kShift, kAnywhere, Run(cm_CompareDirectories)},
    {kF3, kAnyHeld, kAnywhere, Run(cm_View)},
    {kF4, kAlt, kAnywhere, Run(cm_Exit)},
    {kF4, kAnyHeld, kAnywhere, Run(cm_Edit)},
    {kF5, kAnyHeld, kAnywhere, Run(cm_Copy)},
    {kF6, kAlt, kAnywhere, Run(cm_UnpackFiles)},
    {kF6, kAlt | kShift, kAnywhere, Run(cm_TestArchives)},
    {kF6, kAnyShift, kAnywhere, Run(cm_Move)},
    {kF7, kAlt | kAnyShift, kAnywhere, Run(cm_FindFiles)},
    {kF7, kAnyShift, kAnywhere, Run(cm_NewDirectory)},
    {kF8, kAlt | kAnyShift, kAnywhere, Do(KeyDo::CommandLineHistory)},
    {kF8, kAnyShift, kAnywhere, Run(cm_Delete)},
    {kF9, kAlt, kAnywhere, Run(cm_UnpackFiles)},
    {kF9, kAlt | kShift, kAnywhere, Run(cm_TestArchives)},
    {kF9, kAnyShift, kAnywhere, Do(KeyDo::OpenMenu, 1)},
    {kF10, kAlt | kAnyShift, kAnywhere, Run(cm_DirectoryTree)},
    {kF10, kShift, kAnywhere, Run(cm_ContextMenu)},
    {kF10, kPlain, kAnywhere, Do(KeyDo::OpenMenu)},

    {kEnter, kAlt | kAnyShift, kAnywhere, Run(cm_Properties)},
    {kEnter, kAnyShift, kAnywhere & ~(kDrives | kMenuBar), Do(KeyDo::Enter), WithCommandLineText},
    {kEnter, kAnyShift, kList, Do(KeyDo::Enter)},

    {kTab, kCtrl, kAnywhere, Run(cm_NextTab)},
    {kTab, kCtrl | kShift, kAnywhere, Run(cm_PreviousTab)},
    {kEnter, kCtrl, kAnywhere, Do(KeyDo::NameToCommandLine)},
    {kEnter, kCtrl | kShift, kAnywhere, Do(KeyDo::NameToCommandLine, 1)},
    {'J', kCtrl, kAnywhere, Do(KeyDo::NameToCommandLine)},
    {'J', kCtrl | kShift, kAnywhere, Do(KeyDo::NameToCommandLine, 1)},
    {kPageUp, kCtrl | kAnyShift, kAnywhere, Run(cm_ParentDirectory)},
    {kPageDown, kCtrl | kAnyShift, kAnywhere, Run(cm_OpenAsDirectory)},
    {kArrowLeft, kCtrl | kAnyShift, kNotTyping, Run(cm_ShowInLeftPanel)},
    {kArrowRight, kCtrl | kAnyShift, kNotTyping, Run(cm_ShowInRightPanel)},
    {kArrowUp, kCtrl, kNotTyping, Run(cm_OpenDirInNewTab)},
    {kArrowUp, kCtrl | kShift, kNotTyping, Run(cm_OpenDirInOtherTab)},
    {kArrowUp, kCtrl | kAnyShift, kCommandLine, Do(KeyDo::CommandLineHistory, -1)},
    {kArrowDown, kCtrl | kAnyShift, kAnywhere, Do(KeyDo::CommandLineHistory, 1)},
    {kInsert, kCtrl | kAnyShift, kList, Run(cm_CopyToClipboard)},
    {'A', kCtrl | kAnyShift, kList, Run(cm_SelectAll)},
    {'B', kCtrl | kAnyShift, kAnywhere, Run(cm_BranchView)},
    {'C', kCtrl | kAnyShift, kList, Run(cm_CopyToClipboard)},
    {'D', kCtrl | kAnyShift, kAnywhere, Run(cm_DirectoryHotlist)},
    {'E', kCtrl | kAnyShift, kAnywhere, Run(cm_CommandLinePrevious)},
    {'F', kCtrl, kAnywhere, Run(cm_Connect)},
    {'F', kCtrl | kShift, kAnywhere, Run(cm_FtpDisconnect)},
    {'I', kCtrl | kAnyShift, kAnywhere, Do(KeyDo::OtherPanel)},
    {'L', kCtrl | kAnyShift, kAnywhere, Run(cm_OccupiedSpace)},
    {'M', kCtrl, kAnywhere, Run(cm_MultiRename)},
    {'M', kCtrl | kShift, kAnywhere, Run(cm_FtpTransferMode)},
    {'N', kCtrl | kAnyShift, kAnywhere, Run(cm_NewConnection)},
    {'P', kCtrl | kAnyShift, kAnywhere, Run(cm_CommandLineAddPath)},
    {'Q', kCtrl | kAnyShift, kAnywhere, Run(cm_ActiveQuickView)},
    {'R', kCtrl | kAnyShift, kAnywhere, Run(cm_ReReadPanel)},
    {'T', kCtrl, kNotTyping, Run(cm_NewTab), WithTabs},
    {'T', kCtrl | kShift, kNotTyping, Run(cm_NewTabInBackground), WithTabs},
    {'T', kCtrl, kNotTyping, Run(cm_MultiRename)},
    {'T', kCtrl | kShift, kNotTyping, Run(cm_FtpTransferMode)},
    {'U', kCtrl, kAnywhere, Run(cm_ExchangePanels)},
    {'U', kCtrl | kShift, kAnywhere, Run(cm_ExchangePanelsWithTabs)},
    {'V', kCtrl | kAnyShift, kList, Run(cm_PasteFromClipboard)},
    {'W', kCtrl, kNotTyping, Run(cm_CloseTab)},
    {'W', kCtrl | kShift, kNotTyping, Run(cm_CloseAllTabs)},
    {'X', kCtrl | kAnyShift, kList, Run(cm_CutToClipboard)},
    {'Y', kCtrl | kAnyShift, kAnywhere, Run(cm_CommandLineClear)},
    {'Z', kCtrl | kAnyShift, kNotTyping, Run(cm_FileComment)},
    {kPlus, kCtrl | kAnyShift, kAnywhere, Run(cm_SelectAll)},
    {kMinus, kCtrl | kAnyShift, kAnywhere, Run(cm_UnselectAll)},
    {kF1, kCtrl | kAnyShift, kAnywhere, Run(cm_ActiveBrief)},
    {kF2, kCtrl, kAnywhere, Run(cm_ActiveFull)},
    {kF2, kCtrl | kShift, kAnywhere, Run(cm_ActiveComments)},
    {kF3, kCtrl | kAnyShift, kAnywhere, Run(cm_ActiveByName)},
    {kF4, kCtrl | kAnyShift, kAnywhere, Run(cm_ActiveByExtension)},
    {kF5, kCtrl, kAnywhere, Run(cm_ActiveByDate)},
    {kF5, kCtrl | kShift, kAnywhere, Run(cm_Copy)},
    {kF6, kCtrl, kAnywhere, Run(cm_ActiveBySize)},
    {kF6, kCtrl | kShift, kAnywhere, Run(cm_Copy)},
    {kF7, kCtrl | kAnyShift, kAnywhere, Run(cm_ActiveUnsorted)},
    {kF8, kCtrl | kAnyShift, kAnywhere, Run(cm_ActiveTree)},
    {kF9, kCtrl | kAnyShift, kAnywhere, Run(cm_Print)},
    {kF10, kCtrl | kAnyShift, kAnywhere, Run(cm_ActiveAllFiles)},
    {kF11, kCtrl | kAnyShift, kAnywhere, Run(cm_ActivePrograms)},
    {kF12, kCtrl | kAnyShift, kAnywhere, Run(cm_ActiveDefineOwnMask)},
    {kBackslash, kCtrl | kAnyShift, kAnywhere, Run(cm_RootDirectory)},
    {kBesideShift, kCtrl | kAnyShift, kAnywhere, Run(cm_RootDirectory)},

    {kBack, kAnyHeld | kAnyCtrl, kAnywhere, Run(cm_HistoryBack)},
    {kForward, kAnyHeld | kAnyCtrl, kAnywhere, Run(cm_HistoryForward)},
    {kRefresh, kAnyHeld | kAnyCtrl, kAnywhere, Run(cm_ReReadPanel)},
    {kStop, kAnyHeld | kAnyCtrl, kAnywhere, Do(KeyDo::Escape)},
    {kFavorites, kAnyHeld | kAnyCtrl, kAnywhere, Run(cm_DirectoryHotlist)},

    {kSearchKey, kAlt | kAnyShift, kNotTyping, Do(KeyDo::QuickSearch), AltSearches},
    {kSearchKey, kAlt | kCtrl | kAnyShift, kNotTyping, Do(KeyDo::QuickSearch), CtrlAltSearches},
    {kAnyKey, kAlt | kAnyShift | kAnyCtrl, kAnywhere, Do(KeyDo::Swallow)},
};

// Keys that menus show in place of the command's first row above: those that the key bar and the help name,
// and keys that run `through` another command, which tells by the modifiers what to do.
constexpr struct {
  int command, key, held, through;
} kMenuKeys[] = {
    {cm_Delete, kF8, kPlain, cm_Delete},
    {cm_Exit, kF4, kAlt, cm_Exit},
    {cm_Rename, kF6, kShift, cm_Move},
    {cm_PackFiles, kF5, kAlt, cm_Copy},
    {cm_CopyInPanel, kF5, kShift, cm_Copy},
    {cm_CreateShortcut, kF5, kCtrl | kShift, cm_Copy},
    {cm_UnpackFiles, kF9, kAlt, cm_UnpackFiles},
    {cm_TestArchives, kF9, kAlt | kShift, cm_TestArchives},
    {cm_CopyToClipboard, 'C', kCtrl, cm_CopyToClipboard},
    {cm_PasteFromClipboard, 'V', kCtrl, cm_PasteFromClipboard},
};

bool Fits(int rowKey, int key, bool typesLetter) {
  if (rowKey == kAnyKey) return key > kSpace || typesLetter;
  if (rowKey != kSearchKey) return rowKey == key;
  return typesLetter || (key >= 'A' && key <= 'Z') || (key >= '0' && key <= '9') || key == kDot ||
         key == kTimes;
}

bool Fits(int wanted, const Modifiers& held) {
  const auto fits = [&](int need, int any, bool down) { return (wanted & any) || !(wanted & need) == !down; };
  return fits(kShift, kAnyShift, held.shift) && fits(kCtrl, kAnyCtrl, held.ctrl) &&
         fits(kAlt, kAnyAlt, held.alt);
}

KeyStroke StrokeOf(int key, int held) {
  return {key, {(held & kShift) != 0, (held & kCtrl) != 0, (held & kAlt) != 0}};
}

template <std::size_t N>
const Row* FindRow(const Row (&rows)[N], const KeyStroke& stroke, const KeyContext& context) {
  const int place = 1 << static_cast<int>(context.focus);
  const Row* row = std::find_if(std::begin(rows), std::end(rows), [&](const Row& each) {
    return Fits(each.key, stroke.key, context.typesLetter) && Fits(each.held, stroke.held) &&
           (each.place & place) && (!each.when || each.when(context));
  });
  return row == std::end(rows) ? nullptr : row;
}

}  // namespace

KeyAction LookUpKey(const KeyStroke& stroke, const KeyContext& context, const ShortcutTable& shortcuts) {
  if (context.focus == FocusIn::Editor || (stroke.key == 0 && !context.typesLetter)) return {};
  if (const Row* row = FindRow(kFirstRows, stroke, context)) return row->action;
  if (const int command = shortcuts.Find(stroke))
    return command < 0 ? KeyAction{KeyDo::StartEntry, -command} : KeyAction{KeyDo::Command, command, 0, true};
  const Row* row = FindRow(kRows, stroke, context);
  if (!row) return {};
  const bool toCommandLine = row->action.what == KeyDo::FocusCommandLine ||
                             row->action.what == KeyDo::CommandLineHistory ||
                             row->action.what == KeyDo::NameToCommandLine;
  return toCommandLine && context.commandLineForbidden ? Do(KeyDo::Swallow) : row->action;
}

TypedTo WhereTextGoes(const KeyContext& context) {
  if (context.altSearch == kSearchByLettersInWindow) return TypedTo::SearchWindow;
  if (context.altSearch == kSearchByLetters) return TypedTo::LetterSearch;
  if (!context.commandLineForbidden) return TypedTo::CommandLine;
  return context.altSearch == kSearchByNoKeys ? TypedTo::Nowhere : TypedTo::LetterSearch;
}

CommandKeys KeysOfCommands(const ShortcutTable& shortcuts, const KeyContext& context) {
  CommandKeys keys;
  const auto offer = [&](int command, const KeyStroke& stroke, int through) {
    if (keys.contains(command)) return;
    const KeyAction action = LookUpKey(stroke, context, shortcuts);
    if (action.what == KeyDo::Command && action.command == through && (through == command || !action.byUser))
      keys[command] = KeyText(stroke);
  };
  for (const Shortcut& each : shortcuts.All()) offer(each.command, each.stroke, each.command);
  for (const auto& each : kMenuKeys) offer(each.command, StrokeOf(each.key, each.held), each.through);
  for (const Row& row : kRows)
    if (row.action.what == KeyDo::Command)
      offer(row.action.command, StrokeOf(row.key, row.held), row.action.command);
  return keys;
}
