#include "foundation/ui/keys.h"

#include <gtest/gtest.h>

TEST(CharacterOfKey, IsTheOneOfTheLayoutWhateverIsHeld) {
  const struct {
    int key;
    quint32 symbol;
    const char* text;
    const char* character;
  } cases[] = {
      {Qt::Key_A, 'a', "\1", "a"},
      {Qt::Key_A, 0x6C6, "\1", "ф"},
      {Qt::Key_F, 0x7D6, "", "φ"},
      {0xC4, 0xE4, "ä", "ä"},
      {Qt::Key_Period, '.', ".", "."},
      {Qt::Key_Asterisk, 0xFFAA, "*", "*"},
      {Qt::Key_Return, 0xFF0D, "\r", ""},
      {Qt::Key_F1, 0xFFBE, "", ""},
      {Qt::Key_T, 0, "", "t"},
  };
  for (const auto& each : cases) {
    const QKeyEvent event(QEvent::KeyPress, each.key, Qt::ControlModifier | Qt::AltModifier, 0, each.symbol,
                          0, each.text);
    EXPECT_EQ(CharacterOfKey(event), QString(each.character)) << each.character;
  }
}

TEST(VirtualKey, TellsKeysByWhatTheyBearOrByTheirPlace) {
  const struct {
    int key;
    Qt::KeyboardModifiers held;
    quint32 place;
    int code;
  } cases[] = {
      {Qt::Key_F12, {}, 96, 123},
      {Qt::Key_Exclam, Qt::ShiftModifier, 10, '1'},
      {Qt::Key_Plus, Qt::KeypadModifier, 86, 107},
      {Qt::Key_Less, {}, 94, 226},
      {Qt::Key_Less, Qt::ShiftModifier, 59, 188},
      {Qt::Key_Back, {}, 166, 166},
      {Qt::Key_Reload, {}, 181, 168},
      {Qt::Key_Favorites, {}, 164, 171},
      {0x419, Qt::ControlModifier, 24, 'Q'},              // Russian
      {0x391, Qt::ControlModifier, 38, 'A'},              // Greek
      {Qt::Key_Semicolon, Qt::ControlModifier, 24, 'Q'},  // Greek
      {0xD6, Qt::ControlModifier, 47, 0},                 // German
  };
  for (const auto& each : cases) {
    const QKeyEvent event(QEvent::KeyPress, each.key, each.held, each.place, 0, 0);
    EXPECT_EQ(VirtualKey(event), each.code) << each.key;
  }
}
