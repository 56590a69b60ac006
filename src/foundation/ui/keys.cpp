#include "foundation/ui/keys.h"

#include <QLibrary>
#include <algorithm>
#include <array>
#include <cstdint>
#include <string_view>
#include <utility>

#include "foundation/controls/virtual_keys.h"

namespace {

constexpr std::pair<int, int> kKeyCodes[] = {
    {Qt::Key_Backspace, 8}, {Qt::Key_Tab, 9},          {Qt::Key_Backtab, 9},   {Qt::Key_Clear, 12},
    {Qt::Key_Return, 13},   {Qt::Key_Enter, 13},       {Qt::Key_Shift, 16},    {Qt::Key_Control, 17},
    {Qt::Key_Alt, 18},      {Qt::Key_Pause, 19},       {Qt::Key_CapsLock, 20}, {Qt::Key_Escape, 27},
    {Qt::Key_Space, 32},    {Qt::Key_PageUp, 33},      {Qt::Key_PageDown, 34}, {Qt::Key_End, 35},
    {Qt::Key_Home, 36},     {Qt::Key_Left, 37},        {Qt::Key_Up, 38},       {Qt::Key_Right, 39},
    {Qt::Key_Down, 40},     {Qt::Key_Print, 44},       {Qt::Key_Insert, 45},   {Qt::Key_Delete, 46},
    {Qt::Key_Meta, 91},     {Qt::Key_Super_L, 91},     {Qt::Key_Super_R, 92},  {Qt::Key_Menu, 93},
    {Qt::Key_NumLock, 144}, {Qt::Key_ScrollLock, 145}, {Qt::Key_AltGr, 165},   {Qt::Key_Back, 166},
    {Qt::Key_Forward, 167}, {Qt::Key_Refresh, 168},    {Qt::Key_Reload, 168},  {Qt::Key_Stop, 169},
    {Qt::Key_Cancel, 169},  {Qt::Key_Favorites, 171},
};
constexpr std::pair<int, int> kKeypadCodes[] = {
    {Qt::Key_Asterisk, 106}, {Qt::Key_Plus, 107},   {Qt::Key_Minus, 109},
    {Qt::Key_Comma, 110},    {Qt::Key_Period, 110}, {Qt::Key_Slash, 111},
};
constexpr std::pair<int, int> kSignCodes[] = {
    {Qt::Key_Semicolon, 186},    {Qt::Key_Colon, 186},      {Qt::Key_Plus, 187},
    {Qt::Key_Equal, 187},        {Qt::Key_Comma, 188},      {Qt::Key_Less, 188},
    {Qt::Key_Minus, 189},        {Qt::Key_Underscore, 189}, {Qt::Key_Period, 190},
    {Qt::Key_Greater, 190},      {Qt::Key_Slash, 191},      {Qt::Key_Question, 191},
    {Qt::Key_QuoteLeft, 192},    {Qt::Key_AsciiTilde, 192}, {Qt::Key_BracketLeft, 219},
    {Qt::Key_BraceLeft, 219},    {Qt::Key_Backslash, 220},  {Qt::Key_Bar, 220},
    {Qt::Key_BracketRight, 221}, {Qt::Key_BraceRight, 221}, {Qt::Key_Apostrophe, 222},
    {Qt::Key_QuoteDbl, 222},
};

template <std::size_t N>
int Find(const std::pair<int, int> (&codes)[N], int key) {
  for (auto [from, to] : codes)
    if (from == key) return to;
  return 0;
}

// Tells digits and the key beside the left Shift by their position. With Shift, Qt gives the sign above the
// digit; that other key has a different sign in each layout.
int KeyByPosition(const QKeyEvent& event) {
  constexpr int kFirstDigit = 10, kLastDigit = 19, kBesideShift = 94;  // X11 key codes of 1 to 9 and 0
  const int code = static_cast<int>(event.nativeScanCode());
  if (code == kBesideShift) return 226;
  if (code < kFirstDigit || code > kLastDigit) return 0;
  return code == kLastDigit ? '0' : '1' + code - kFirstDigit;
}

}  // namespace

int VirtualKey(const QKeyEvent& event) {
  int key = event.key();
  if (event.modifiers() & Qt::KeypadModifier) {
    if (key >= Qt::Key_0 && key <= Qt::Key_9) return 96 + key - Qt::Key_0;
    if (int code = Find(kKeypadCodes, key)) return code;
  }
  if ((key >= Qt::Key_0 && key <= Qt::Key_9) || (key >= Qt::Key_A && key <= Qt::Key_Z)) return key;
  if (key >= Qt::Key_F1 && key <= Qt::Key_F24) return vk::kF1 + key - Qt::Key_F1;
  if (int code = Find(kKeyCodes, key)) return code;
  if (int code = KeyByPosition(event)) return code;
  if (int letter = LatinLetter(event)) return letter;
  return Find(kSignCodes, key);
}

QString CharacterOfKey(const QKeyEvent& event) {
  using CharacterOfSymbol = std::uint32_t(std::uint32_t symbol);  // 0: none
  // libxkbcommon, which Qt has loaded for its own keyboard.
  static const auto find =
      reinterpret_cast<CharacterOfSymbol*>(QLibrary::resolve("xkbcommon", 0, "xkb_keysym_to_utf32"));
  char32_t character = find ? find(event.nativeVirtualKey()) : 0;
  if (character == 0) character = static_cast<char32_t>(event.key());
  const bool printable = character <= QChar::LastValidCodePoint && QChar::isPrint(character);
  return printable ? QString::fromUcs4(&character, 1).toLower() : QString();
}

int LatinLetter(const QKeyEvent& event) {
  constexpr std::pair<unsigned, std::string_view> kRows[] = {// by the X11 code of their first key
                                                             {24, "QWERTYUIOP"},
                                                             {38, "ASDFGHJKL"},
                                                             {52, "ZXCVBNM"}};
  constexpr std::pair<int, char> kSigns[] = {// of the Hebrew and the Greek layout
                                             {Qt::Key_Slash, 'Q'},
                                             {Qt::Key_Apostrophe, 'W'},
                                             {Qt::Key_Semicolon, 'Q'},
                                             {Qt::Key_Colon, 'Q'}};
  char letter = 0;
  for (const auto& [first, letters] : kRows)
    if (const unsigned at = event.nativeScanCode() - first; at < letters.size()) letter = letters[at];
  const auto character = static_cast<char32_t>(event.key());
  const bool foreign = QChar::isLetter(character) && QChar::script(character) != QChar::Script_Latin;
  return foreign || std::ranges::count(kSigns, std::pair(event.key(), letter)) ? letter : 0;
}

Modifiers HeldKeys(Qt::KeyboardModifiers modifiers) {
  bool altGr = modifiers & Qt::GroupSwitchModifier;
  return {.shift = modifiers.testFlag(Qt::ShiftModifier),
          .ctrl = modifiers.testFlag(Qt::ControlModifier) && !altGr,
          .alt = modifiers.testFlag(Qt::AltModifier) && !altGr};
}

MouseButton ButtonOf(const QMouseEvent& event) {
  if (event.button() == Qt::RightButton) return MouseButton::Right;
  return event.button() == Qt::MiddleButton ? MouseButton::Middle : MouseButton::Left;
}
