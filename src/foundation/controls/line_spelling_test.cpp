#include "foundation/controls/line_spelling.h"

#include <gtest/gtest.h>

#include <vector>

#include "platform/paths.h"

TEST(LineSpelling, WhatWasNotTouchedComesBackAsItWas) {
  const std::string colon = NameFromHost(":"), question = NameFromHost("?");
  const struct {
    std::string given;
    std::vector<std::string> shown;  // at first, and after each change
    std::string spelled;
  } cases[] = {
      {NameFromHost("Who? Me.mp3"), {"Whoʔ Me.mp3", "01 Whoʔ Me.mp3"}, NameFromHost("01 Who? Me.mp3")},
      {"d:\\12" + colon + "30", {"d:\\12:30", "e:\\12:30", "e:\\12:3"}, "e:\\12" + colon + "3"},
      {"12" + colon + "30", {"12:30", "d", "d:", "d:\\?"}, "d:\\?"},  // typed anew: a drive and a mask
      {"a" + colon + "b", {"a:b", "", "a:b"}, "a" + colon + "b"},     // undone
      {"a" + question + "b", {"aʔb", "ab", "abʔ"}, "ab" + question},  // cut and pasted
      {"ʔ" + question, {"ʔʔ", "xʔʔ"}, "xʔ" + question},               // a name that holds a look-alike
      {NameFromHost("\xE4\xF6\n*\\."),
       {"\uFFFD\uFFFD¶∗∖.", "x\uFFFD\uFFFD¶∗∖."},
       NameFromHost("x\xE4\xF6\n*\\.")},
      {"pay\u202Egpj.exe", {"pay\uFFFDgpj.exe", "pay1\uFFFDgpj.exe"}, "pay1\u202Egpj.exe"},
      {"\u0646\u0645\u06CC\u200C\u062E",
       {"\u0646\u0645\u06CC\u200C\u062E"},
       "\u0646\u0645\u06CC\u200C\u062E"},
  };
  for (const auto& c : cases) {
    LineSpelling line(c.given);
    EXPECT_EQ(line.Shown(), c.shown.front());
    for (const std::string& shown : c.shown) line.Edited(shown);
    EXPECT_EQ(line.Spelled(), c.spelled) << c.shown.back();
  }
  LineSpelling pasted("a.exe");
  pasted.Edited("a\u202Egpj.exe");
  EXPECT_EQ(pasted.Shown(), "a\uFFFDgpj.exe");
  pasted.Edited(pasted.Shown());
  EXPECT_EQ(pasted.Spelled(), "a\u202Egpj.exe");
}
