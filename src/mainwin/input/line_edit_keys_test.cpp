#include "mainwin/input/line_edit_keys.h"

#include <gtest/gtest.h>

TEST(LineEditKeys, DeletesWords) {
  const struct {
    const char16_t* text;
    int caret;
    bool forward;
    LineEdited after;
  } cases[] = {
      {u"copy  a.txt b", 11, false, {u"copy  b", 6}},
      {u"copy a.txt  ", 12, false, {u"copy  ", 5}},
      {u"copy a.txt", 0, false, {u"copy a.txt", 0}},
      {u"copy a.txt", 0, true, {u"a.txt", 0}},
      {u"", 0, true, {u"", 0}},
  };
  for (const auto& each : cases) EXPECT_EQ(DeleteWord(each.text, each.caret, each.forward), each.after);
}

TEST(LineEditKeys, MovesByPathParts) {
  constexpr std::u16string_view kPath = u"c:\\temp\\work";
  const struct {
    LineSelection before;
    bool right, extend;
    LineSelection after;
  } cases[] = {
      {{3, 3}, true, false, {8, 8}}, {{12, 12}, false, false, {8, 8}}, {{12, 12}, false, true, {8, 12}},
      {{3, 8}, true, true, {3, 12}}, {{0, 0}, false, false, {0, 0}},   {{12, 12}, true, false, {12, 12}},
  };
  for (const auto& each : cases)
    EXPECT_EQ(MoveByPathPart(kPath, each.before, each.right, each.extend), each.after);
}
