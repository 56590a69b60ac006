#include "foundation/text/text_pattern.h"

#include <gtest/gtest.h>

#include <cstring>

#include "platform/unicode.h"

namespace {

constexpr std::uint64_t kNone = ~0ull;
constexpr std::size_t kBlock = 1 << 16;  // the first piece that is read; the others are larger

ContentSearch::Read Reader(const std::string& contents) {
  return [&contents](std::uint64_t position, char* to, std::size_t count) {
    const std::size_t done = position < contents.size() ? std::min(count, contents.size() - position) : 0;
    std::memcpy(to, contents.data() + position, done);
    return done;
  };
}

std::uint64_t Find(const std::string& contents, const TextPattern& pattern, std::uint64_t from = 0) {
  const auto hit = ContentSearch().Find(pattern, Reader(contents), from);
  return hit ? hit->at : kNone;
}

std::uint64_t FindBack(const std::string& contents, const TextPattern& pattern, std::uint64_t from) {
  const auto hit = ContentSearch().FindBack(pattern, Reader(contents), contents.size(), from);
  return hit ? hit->at : kNone;
}

const TextOptions kExact{.caseSensitive = true}, kAnyCase{},
    kWords{.caseSensitive = true, .wholeWords = true}, kHex{.hex = true}, kRegex{.regex = true},
    kRegexWords{.wholeWords = true, .regex = true}, kDos{.codePage = 850};

}  // namespace

TEST(TextPattern, Finds) {
  struct {
    const char* contents;
    const char* text;
    TextOptions options;
    std::uint64_t at;
  } cases[] = {
      {"concat cat", "cat", kExact, 3},
      {"concat cat", "cat", kWords, 7},
      {"cat_ cats", "cat", kWords, kNone},
      {"Concat", "CAT", kExact, kNone},
      {"Concat", "CAT", kAnyCase, 3},
      {"xx GRÖSSE", "größe", kAnyCase, kNone},
      {"xx GRÖßE", "größe", kAnyCase, 3},
      {"xx GR\xD6\xDF"
       "E",
       "größe", kAnyCase, 3},  // the same text in code page 1252
      {"xx gr\x94\xE1"
       "e",
       "GRÖßE", kDos, 3},
      {"xx gr\x94\xE1"
       "e",
       "GRÖßE", kAnyCase, kNone},
      {"caté cat", "cat", kWords, 6},
      {"cat\xE9 cat", "cat", kWords, 5},
      {"a\r\nb\tc\\", "A\\nb\\tC\\\\", kAnyCase, 0},
      {"xAbC", "41 62 43", kHex, 1},
      {"xabc", "41 62 43", kHex, kNone},  // bytes are exact whatever the case
      {"\x01\x02\x03", "1 2 3", kHex, 0},
      {"12 'AB\"", "'ab'22", kHex, 4},
      {"it's", "'t''s'", kHex, 1},
      {"x\xEF\xBF\xBDy", "ABC", kHex, kNone},
      {"one\ntwo three", "^t.*e$", kRegex, 4},
      {"one\ntwo", "e.t", kRegex, kNone},
      {"one\ntwo", "e\\st", kRegex, kNone},
      {"foxes fox", "fox|ox", kRegexWords, 6},
      {"äh ÖL", "öl", kRegex, 4},
      {"\xE4h \xD6L", "h ö", kRegex, 1},
      {"a", "(", kRegex, kNone},
      {"(a+)+b is slow: aaaaaaaaaaaaaaaaaaaaaaaaaaaaaaaaaaaaaac", "(a+)+$", kRegex, kNone},
  };
  for (auto& c : cases)
    EXPECT_EQ(Find(c.contents, TextPattern(c.text, c.options)), c.at) << c.contents << " " << c.text;
  EXPECT_FALSE(TextPattern("ABC", kHex).Valid());
  EXPECT_FALSE(TextPattern("(", kRegex).Valid());
  EXPECT_FALSE(TextPattern("", kAnyCase).Valid());
}

TEST(TextPattern, Utf16) {
  TextOptions options{.wholeWords = true, .utf16 = true};
  const std::string little = Encode("concat CÄT 猫", 1200), big = "\xFE\xFF" + Encode("concat CÄT 猫", 1201);
  EXPECT_EQ(Find(little, TextPattern("cät", options)), 14u);
  EXPECT_EQ(Find(big, TextPattern("cät", options)), 16u);
  EXPECT_EQ(Find(big, TextPattern("ät", options)), kNone);
  options.wholeWords = false;
  // 00 61 00 62 read from its second byte on would be "a" and something else.
  EXPECT_EQ(Find(Encode("\u6100\u6200", 1200), TextPattern("a", options)), kNone);
  options.hex = true;
  EXPECT_EQ(Find(little, TextPattern("20 732B", options)), 20u);
  options.hex = false;
  options.regex = true;
  EXPECT_EQ(Find(little + Encode("\nnext", 1200), TextPattern("^n.x", options)), little.size() + 2);
}

TEST(TextPattern, AcrossBlocks) {
  for (std::size_t shift = 0; shift < 24; ++shift) {
    std::string contents(kBlock - shift, '.');
    contents += "needle_ needles needle";
    const std::size_t last = contents.size() - 6;
    EXPECT_EQ(Find(contents, TextPattern("NEEDLE", kAnyCase)), kBlock - shift) << shift;
    EXPECT_EQ(Find(contents, TextPattern("needle", kWords)), last) << shift;
    EXPECT_EQ(Find(contents + "s", TextPattern("needle", kWords)), kNone) << shift;
    contents[kBlock - shift - 1] = '\n';
    EXPECT_EQ(Find(contents, TextPattern("^needle_", kRegex)), kBlock - shift) << shift;
    EXPECT_EQ(Find(contents, TextPattern("needle$", kRegex)), last) << shift;
    EXPECT_EQ(Find(contents, TextPattern("^needles", kRegex)), kNone) << shift;
    EXPECT_EQ(FindBack(contents + std::string(16 * kBlock, '.'), TextPattern("needle_", kExact), kNone),
              kBlock - shift);
  }
}

TEST(TextPattern, LinesLongerThanABlock) {
  const std::string contents =
      std::string(50 * kBlock, 'x') + "needle" + std::string(kBlock, 'x') + "\nneedle";
  EXPECT_EQ(Find(contents, TextPattern("needle", kRegex)), 50 * kBlock);
  EXPECT_EQ(Find(contents, TextPattern("^needle", kRegex)), contents.size() - 6);
  EXPECT_EQ(Find(contents, TextPattern("^x{3}", kRegex), 1), kNone);
  EXPECT_EQ(Find(contents, TextPattern("x$", kRegex)), 51 * kBlock + 5);
  EXPECT_EQ(Find(std::string(3000, '-') + "abc", TextPattern(std::string(3000, '-') + "ABC", kAnyCase)), 0u);
}

TEST(TextPattern, Backwards) {
  const std::string contents = "cat cat_ concat\ncat cat";
  struct {
    const char* text;
    TextOptions options;
    std::uint64_t from, at;
  } cases[] = {
      {"cat", kExact, 1000, 20}, {"cat", kExact, 19, 16}, {"cat", kExact, 15, 12}, {"cat", kExact, 0, 0},
      {"at", kExact, 0, kNone},  {"cat", kWords, 15, 4},  // backwards "_" ends a word
      {"CAT", kAnyCase, 3, 0},   {"c.t", kRegex, 19, 16}, {"c.t", kRegex, 15, 12}, {"^c.t", kRegex, 15, 0},
  };
  for (auto& c : cases)
    EXPECT_EQ(FindBack(contents, TextPattern(c.text, c.options), c.from), c.at) << c.text << c.from;
}
