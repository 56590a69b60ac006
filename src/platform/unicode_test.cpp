#include "platform/unicode.h"

#include <gtest/gtest.h>

TEST(Unicode, SortKeyIgnoresCaseAndLightMarks) {
  const char* ordered[] = {"_a", "1", "a", "A-b", "ab.txt", "abc", "äbc", "Abd", "b", "Ж"};
  for (std::size_t i = 1; i < std::size(ordered); ++i)
    EXPECT_LT(SortKey(ordered[i - 1]), SortKey(ordered[i])) << ordered[i - 1] << " " << ordered[i];
  EXPECT_EQ(SortKey("README"), SortKey("readme"));
  EXPECT_NE(SortKey("co-op"), SortKey("coop"));
  EXPECT_LT(SortKey("co-op"), SortKey("coor"));
}

TEST(Unicode, FoldsOneCharacterToOne) {
  EXPECT_EQ(FoldCase("BÄR ΣΑΣ ß"), "bär σασ ß");
  EXPECT_EQ(FoldCase("a\xEF\x80\xAA"
                     "b"),
            "a*b");  // a "*" that stands in the name of a file
  EXPECT_EQ(FoldCase("A\xFF"), "a\xFF");
  EXPECT_EQ(Upper("bär\xEF\x80\xAA"), "BÄR\xEF\x80\xAA");
}

TEST(Unicode, CodePages) {
  struct {
    int page;
    const char* bytes;
    const char* text;
  } cases[] = {
      {437, "\x84\x1A", "ä\x1A"}, {850, "\x9B", "ø"},          {1252, "\x80\xE4", "€ä"},
      {1251, "\xC6", "Ж"},        {932, "\x82\xA0", "あ"},     {28592, "\xB1", "ą"},
      {65001, "a\xC3\xA4", "aä"}, {1200, "\x3D\xD8\x00", "�"}, {950, "\xA4\xA4", "中"},
  };
  for (auto& c : cases) {
    EXPECT_EQ(Decode(c.bytes, c.page), c.text) << c.page;
    if (c.page == 1200) continue;
    bool lossy = true;
    EXPECT_EQ(Encode(c.text, c.page, &lossy), c.bytes) << c.page;
    EXPECT_FALSE(lossy) << c.page;
  }
  for (int page : {1252, 932, 437}) {
    bool lossy = false;
    EXPECT_EQ(Encode("a🙂", page, &lossy), "a?") << page;
    EXPECT_TRUE(lossy);
  }
  EXPECT_EQ(Decode(Encode("a🙂", 1201), 1201), "a🙂");
  const int bocu = 1215;  // packs characters so tightly that a text may be longer than its bytes
  EXPECT_FALSE(
      Decode("\xfc\xb0\x93\x98\xfa\xbc\x87\xe5\xfa\xf7\xed\xb9\xdc\xba\xf5\xa4\xc6O\xe1\xad\x80\xea\xe7",
             bocu)
          .empty());
  EXPECT_EQ(TextFromFile("\xEF\xBB\xBF"
                         "ä"),
            "ä");
  EXPECT_EQ(TextFromFile("\xE4"), "ä");
}

TEST(Unicode, HostNames) {
  struct {
    const char* host;
    const char* ascii;  // null: refused
  } cases[] = {
      {"WWW.Example.com", "www.example.com"},
      {"Bücher.example.", "xn--bcher-kva.example."},
      {"straße.de", "strasse.de"},
      {"r3---sn.example", "r3---sn.example"},
      {"a..b", "a..b"},
      {"", ""},
  };
  for (auto& c : cases) EXPECT_EQ(HostToAscii(c.host), c.ascii) << c.host;
  EXPECT_EQ(HostToAscii(std::string(64, 'a') + ".example"), std::nullopt);
}

TEST(Unicode, BytesThatAreNoTextSurvive) {
  std::string bytes;
  for (int byte = 1; byte < 256; ++byte) bytes += static_cast<char>(byte);
  bytes += "\xED\xA0\x80\xF0\x9F\x99";
  std::string copy;
  for (std::size_t at = 0; at < bytes.size();) AppendCharacter(copy, NextCharacter(bytes, at));
  EXPECT_EQ(copy, bytes);
  EXPECT_FALSE(IsUtf8(bytes));
  EXPECT_TRUE(IsUtf8("eight bytes, then äöü and 🙂"));
  EXPECT_EQ(FirstCharacters("äöü", 2), "äö");
  EXPECT_EQ(CharacterCount("äö\xFF"), 3u);
}
