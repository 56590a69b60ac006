#include "foundation/ui/keys.h"

#include <gtest/gtest.h>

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
  };
  for (const auto& each : cases) {
    const QKeyEvent event(QEvent::KeyPress, each.key, each.held, each.place, 0, 0);
    EXPECT_EQ(VirtualKey(event), each.code) << each.key;
  }
}
