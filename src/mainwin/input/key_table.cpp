#include "mainwin/input/key_table.h"

#include <algorithm>
#include <iterator>

namespace {

enum Key : int {
  kBackspace = 8,
  kTab = 9,
  kEnter = 13,
  kEsc = 27,
  kSpace = 32,
  kPageUp,
  kPageDown,
  kEnd,
  kHome,
  kLeft,
  kUp,
  kRight,
  kDown,
  kInsert = 45,
  kDelete = 46,
  kMenuKey = 93,
  kTimes = 106,  // on the keypad, as the next ones
  kPlus = 107,
  kMinus = 109,
  kDivide = 111,
  kF1 = 112,
  kF2,
  kF3,
  kF4,
  kF5,
  kF6,
  kF7,
  kF8,
  kF9,
  kF10,
  kF11,
  kF12,
  kBack = 166,  // keys of the keyboard's upper edge
  kForward,
  kRefresh,
  kStop,
  kFavorites = 171,
  kDot = 190,
  kBackslash = 220,
  kBesideShift = 226,  // "<" on many keyboards
  // Not one key but a class of them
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
  kElsewhere = 1 << static_cast<int>(FocusIn::Elsewhere),
  kNotTyping = kList | kDrives | kElsewhere,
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
  return context.altSearch == 1;
}
bool AltIsFree(const KeyContext& context) {
  return context.altSearch != 1;
}
bool CtrlAltSearches(const KeyContext& context) {
  return context.altSearch == 0;
}

// Go before the user's table.
constexpr Row kFirstRows[] = {
    {kSearchKey, kAlt | kAnyShift, kList, Do(KeyDo::QuickSearch), AltSearches},
    {kTab, kAnyShift, kList, Do(KeyDo::QuickViewFocus), WithQuickView},
    {kTab, kAnyShift, kQuickView, Do(KeyDo::ActivePanel)},
    {'Q', kCtrl | kAnyShift, kQuickView, Run(304)},
};

// The first row that fits counts.
constexpr Row kRows[] = {
    {kBackspace, kPlain, kNotTyping, Run(2002)},
    {kEsc, kPlain, kAnywhere, Do(KeyDo::Escape)},
    {kEsc, kShift, kAnywhere, Run(2000)},
    {kSpace, kPlain, kList, Do(KeyDo::Space)},
    {kTab, kAnyShift, kList, Do(KeyDo::OtherPanel)},
    {kTab, kAnyShift, kAnywhere, Do(KeyDo::ActivePanel)},
    {kPageUp, kShift | kAnyAlt, kList, Do(KeyDo::SelectPage, -1)},
    {kPageDown, kShift | kAnyAlt, kList, Do(KeyDo::SelectPage, 1)},
    {kHome, kShift | kAnyCtrl, kList, Do(KeyDo::SelectToEnd, -1)},
    {kEnd, kShift | kAnyCtrl, kList, Do(KeyDo::SelectToEnd, 1)},
    {kLeft, kAlt, kAnywhere, Run(570)},
    {kRight, kAlt, kAnywhere, Run(571)},
    {kLeft, kShift, kList, Do(KeyDo::FocusCommandLine)},
    {kRight, kShift, kList, Do(KeyDo::FocusCommandLine)},
    {kLeft, kPlain, kList, Do(KeyDo::FocusCommandLine), InFullView},
    {kRight, kPlain, kList, Do(KeyDo::FocusCommandLine), InFullView},
    {kLeft, kPlain, kList, Do(KeyDo::TreeCollapse, -1), InTree},
    {kRight, kPlain, kList, Do(KeyDo::TreeExpand, 1), InTree},
    {kDown, kAlt, kAnywhere, Run(572)},
    {kUp, kPlain, kCommandLine, Do(KeyDo::LeaveCommandLine, -1)},
    {kDown, kPlain, kCommandLine, Do(KeyDo::LeaveCommandLine, 1)},
    {kUp, kShift, kList, Do(KeyDo::SelectLine, -1)},
    {kDown, kShift, kList, Do(KeyDo::SelectLine, 1)},
    {kInsert, kPlain, kAnywhere, Do(KeyDo::Insert)},
    {kInsert, kShift, kList, Run(2009)},
    {kDelete, kAnyHeld, kNotTyping, Run(908)},
    {'X', kAlt, kAnywhere, Run(24340), AltIsFree},
    {kMenuKey, kAnyHeld, kList, Run(2500)},

    {kTimes, kAnyShift, kNotTyping, Run(525)},
    {kPlus, kAlt | kAnyShift, kNotTyping, Run(527)},
    {kPlus, kAnyShift, kNotTyping, Do(KeyDo::TreeExpand), InTree},
    {kPlus, kAnyShift, kNotTyping, Run(521)},
    {kMinus, kAlt | kAnyShift, kNotTyping, Run(528)},
    {kMinus, kAnyShift, kNotTyping, Do(KeyDo::TreeCollapse), InTree},
    {kMinus, kAnyShift, kNotTyping, Run(522)},
    {kDivide, kAnyShift, kNotTyping, Run(529)},

    {kF1, kAlt, kAnywhere, Run(131)},
    {kF1, kPlain, kAnywhere, Run(610)},
    {kF2, kAlt, kAnywhere, Run(231)},
    {kF2, kPlain, kAnywhere, Run(540)},
    {kF2, kShift, kAnywhere, Run(533)},
    {kF3, kAnyHeld, kAnywhere, Run(903)},
    {kF4, kAlt, kAnywhere, Run(24340)},
    {kF4, kAnyHeld, kAnywhere, Run(904)},
    {kF5, kAnyHeld, kAnywhere, Run(905)},
    {kF6, kAlt, kAnywhere, Run(509)},
    {kF6, kAlt | kShift, kAnywhere, Run(518)},
    {kF6, kAnyShift, kAnywhere, Run(906)},
    {kF7, kAlt | kAnyShift, kAnywhere, Run(501)},
    {kF7, kAnyShift, kAnywhere, Run(907)},
    {kF8, kAlt | kAnyShift, kAnywhere, Do(KeyDo::CommandLineHistory)},
    {kF8, kAnyShift, kAnywhere, Run(908)},
    {kF9, kAlt, kAnywhere, Run(509)},
    {kF9, kAlt | kShift, kAnywhere, Run(518)},
    {kF9, kAnyShift, kAnywhere, Do(KeyDo::OpenMenu, 1)},
    {kF10, kAlt | kAnyShift, kAnywhere, Run(500)},
    {kF10, kShift, kAnywhere, Run(2500)},
    {kF10, kPlain, kAnywhere, Do(KeyDo::OpenMenu)},

    {kEnter, kAlt | kAnyShift, kAnywhere, Run(510)},
    {kEnter, kAnyShift, kAnywhere & ~kDrives, Do(KeyDo::Enter), WithCommandLineText},
    {kEnter, kAnyShift, kList, Do(KeyDo::Enter)},

    {kTab, kCtrl, kAnywhere, Run(3005)},
    {kTab, kCtrl | kShift, kAnywhere, Run(3006)},
    {kEnter, kCtrl, kAnywhere, Do(KeyDo::NameToCommandLine)},
    {kEnter, kCtrl | kShift, kAnywhere, Do(KeyDo::NameToCommandLine, 1)},
    {'J', kCtrl, kAnywhere, Do(KeyDo::NameToCommandLine)},
    {'J', kCtrl | kShift, kAnywhere, Do(KeyDo::NameToCommandLine, 1)},
    {kPageUp, kCtrl | kAnyShift, kAnywhere, Run(2002)},
    {kPageDown, kCtrl | kAnyShift, kAnywhere, Run(2003)},
    {kLeft, kCtrl | kAnyShift, kNotTyping, Run(2024)},
    {kRight, kCtrl | kAnyShift, kNotTyping, Run(2025)},
    {kUp, kCtrl, kNotTyping, Run(3003)},
    {kUp, kCtrl | kShift, kNotTyping, Run(3004)},
    {kUp, kCtrl | kAnyShift, kCommandLine, Do(KeyDo::CommandLineHistory, -1)},
    {kDown, kCtrl | kAnyShift, kAnywhere, Do(KeyDo::CommandLineHistory, 1)},
    {kInsert, kCtrl | kAnyShift, kList, Run(2008)},
    {'A', kCtrl | kAnyShift, kList, Run(523)},
    {'B', kCtrl | kAnyShift, kAnywhere, Run(2026)},
    {'C', kCtrl | kAnyShift, kList, Run(2008)},
    {'D', kCtrl | kAnyShift, kAnywhere, Run(526)},
    {'E', kCtrl | kAnyShift, kAnywhere, Run(2006)},
    {'F', kCtrl, kAnywhere, Run(550)},
    {'F', kCtrl | kShift, kAnywhere, Run(552)},
    {'I', kCtrl | kAnyShift, kAnywhere, Do(KeyDo::OtherPanel)},
    {'L', kCtrl | kAnyShift, kAnywhere, Run(503)},
    {'M', kCtrl, kAnywhere, Run(2400)},
    {'M', kCtrl | kShift, kAnywhere, Run(556)},
    {'N', kCtrl | kAnyShift, kAnywhere, Run(551)},
    {'P', kCtrl | kAnyShift, kAnywhere, Run(2019)},
    {'Q', kCtrl | kAnyShift, kAnywhere, Run(304)},
    {'R', kCtrl | kAnyShift, kAnywhere, Run(540)},
    {'T', kCtrl, kNotTyping, Run(3001), WithTabs},
    {'T', kCtrl | kShift, kNotTyping, Run(3002), WithTabs},
    {'T', kCtrl, kNotTyping, Run(2400)},
    {'T', kCtrl | kShift, kNotTyping, Run(556)},
    {'U', kCtrl, kAnywhere, Run(531)},
    {'U', kCtrl | kShift, kAnywhere, Run(535)},
    {'V', kCtrl | kAnyShift, kList, Run(2009)},
    {'W', kCtrl, kNotTyping, Run(3007)},
    {'W', kCtrl | kShift, kNotTyping, Run(3008)},
    {'X', kCtrl | kAnyShift, kList, Run(2007)},
    {'Y', kCtrl | kAnyShift, kAnywhere, Run(2004)},
    {'Z', kCtrl | kAnyShift, kNotTyping, Run(2700)},
    {kPlus, kCtrl | kAnyShift, kAnywhere, Run(523)},
    {kMinus, kCtrl | kAnyShift, kAnywhere, Run(524)},
    {kF1, kCtrl | kAnyShift, kAnywhere, Run(301)},
    {kF2, kCtrl, kAnywhere, Run(302)},
    {kF2, kCtrl | kShift, kAnywhere, Run(300)},
    {kF3, kCtrl | kAnyShift, kAnywhere, Run(321)},
    {kF4, kCtrl | kAnyShift, kAnywhere, Run(322)},
    {kF5, kCtrl, kAnywhere, Run(324)},
    {kF5, kCtrl | kShift, kAnywhere, Run(905)},
    {kF6, kCtrl, kAnywhere, Run(323)},
    {kF6, kCtrl | kShift, kAnywhere, Run(905)},
    {kF7, kCtrl | kAnyShift, kAnywhere, Run(325)},
    {kF8, kCtrl | kAnyShift, kAnywhere, Run(303)},
    {kF9, kCtrl | kAnyShift, kAnywhere, Run(504)},
    {kF10, kCtrl | kAnyShift, kAnywhere, Run(312)},
    {kF11, kCtrl | kAnyShift, kAnywhere, Run(311)},
    {kF12, kCtrl | kAnyShift, kAnywhere, Run(314)},
    {kBackslash, kCtrl | kAnyShift, kAnywhere, Run(2001)},
    {kBesideShift, kCtrl | kAnyShift, kAnywhere, Run(2001)},

    {kBack, kAnyHeld | kAnyCtrl, kAnywhere, Run(570)},
    {kForward, kAnyHeld | kAnyCtrl, kAnywhere, Run(571)},
    {kRefresh, kAnyHeld | kAnyCtrl, kAnywhere, Run(540)},
    {kStop, kAnyHeld | kAnyCtrl, kAnywhere, Do(KeyDo::Escape)},
    {kFavorites, kAnyHeld | kAnyCtrl, kAnywhere, Run(526)},

    {kSearchKey, kAlt | kAnyShift, kNotTyping, Do(KeyDo::QuickSearch), AltSearches},
    {kSearchKey, kAlt | kCtrl | kAnyShift, kNotTyping, Do(KeyDo::QuickSearch), CtrlAltSearches},
    {kAnyKey, kAlt | kAnyShift | kAnyCtrl, kAnywhere, Do(KeyDo::Swallow)},
};

bool Fits(int rowKey, int key) {
  if (rowKey == kAnyKey) return key > kSpace;
  if (rowKey != kSearchKey) return rowKey == key;
  return (key >= 'A' && key <= 'Z') || (key >= '0' && key <= '9') || key == kDot || key == kTimes;
}

bool Fits(int wanted, const Modifiers& held) {
  const auto fits = [&](int need, int any, bool down) { return (wanted & any) || !(wanted & need) == !down; };
  return fits(kShift, kAnyShift, held.shift) && fits(kCtrl, kAnyCtrl, held.ctrl) &&
         fits(kAlt, kAnyAlt, held.alt);
}

template <std::size_t N>
const Row* FindRow(const Row (&rows)[N], const KeyStroke& stroke, const KeyContext& context) {
  const int place = 1 << static_cast<int>(context.focus);
  const Row* row = std::find_if(std::begin(rows), std::end(rows), [&](const Row& each) {
    return Fits(each.key, stroke.key) && Fits(each.held, stroke.held) && (each.place & place) &&
           (!each.when || each.when(context));
  });
  return row == std::end(rows) ? nullptr : row;
}

}  // namespace

KeyAction LookUpKey(const KeyStroke& stroke, const KeyContext& context, const ShortcutTable& shortcuts) {
  if (context.focus == FocusIn::Editor || stroke.key == 0) return {};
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
  enum { kLetters = 2, kLettersWithWindow = 3, kOff = 4 };
  if (context.altSearch == kLettersWithWindow) return TypedTo::SearchWindow;
  if (context.altSearch == kLetters) return TypedTo::LetterSearch;
  if (!context.commandLineForbidden) return TypedTo::CommandLine;
  return context.altSearch == kOff ? TypedTo::Nowhere : TypedTo::LetterSearch;
}

std::string KeyOfCommand(int command, const ShortcutTable& shortcuts, const KeyContext& context) {
  const auto runs = [&](const KeyStroke& stroke) {
    const KeyAction action = LookUpKey(stroke, context, shortcuts);
    return action.what == KeyDo::Command && action.command == command;
  };
  for (const Shortcut& each : shortcuts.All())
    if (each.command == command && runs(each.stroke)) return KeyText(each.stroke);
  for (const Row& row : kRows) {
    if (row.action.command != command) continue;
    const KeyStroke stroke{row.key,
                           {(row.held & kShift) != 0, (row.held & kCtrl) != 0, (row.held & kAlt) != 0}};
    if (runs(stroke)) return KeyText(stroke);
  }
  return {};
}
