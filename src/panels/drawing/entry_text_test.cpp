#include "panels/drawing/entry_text.h"

#include <gtest/gtest.h>

#include "foundation/settings.h"
#include "panels/model/panel_state.h"
#include "platform/drives/volumes.h"
#include "platform/unicode.h"

namespace {

struct EntryText : testing::Test {
  EntryText() {
    Locale locale;
    locale.thousands = ",";
    locale.decimal = ".";
    SetLocaleForTests(locale);
  }
};

TEST_F(EntryText, WritesSizesInEachStyle) {
  struct {
    std::int64_t size;
    SizeStyle style;
    const char* text;
  } cases[] = {
      {1234567, kSizeInBytes, "1,234,567"},
      {0, kSizeInKilobytes, "0 k"},
      {512, kSizeInKilobytes, "1 k"},
      {511, kSizeInKilobytes, "0 k"},
      {999, kSizeInUnits, "999 b"},
      {1000, kSizeInUnits, "1 k"},
      {999999, kSizeInUnits, "976 k"},
      {1000000, kSizeInUnits, "1 M"},
      {5LL << 30, kSizeInUnits, "5,120 M"},
      {999, kSizeInUnitsWithDigit, "999 b"},
      {1000, kSizeInUnitsWithDigit, "0.9 k"},
      {1536, kSizeInUnitsWithDigit, "1.5 k"},
      {1048576, kSizeInUnitsWithDigit, "1.0 M"},
      {1000000, kSizeInUnitsWithDigit, "0.9 M"},
  };
  for (auto& c : cases) EXPECT_EQ(FormatFileSize(c.size, c.style), c.text) << c.size << " style " << c.style;
  EXPECT_EQ(FormatSizeWithUnit(1234, kSizeInBytes), "1,234 b");
}

TEST_F(EntryText, WritesAttributesAndShortNames) {
  FileData item;
  item.Attr = attr::kReadOnly | attr::kHidden;
  item.UnixMode = 0754;
  EXPECT_EQ(GetAttributeText(item, false), "r-h-");
  EXPECT_EQ(GetAttributeText(item, true), "-754");
  item.Flags = flag::kLink;
  EXPECT_EQ(GetAttributeText(item, true), "L754");

  const auto shown = [](const char* base, const char* ext, bool folder = false) {
    const ShownName name = LowerCaseShortName({base, ext}, folder);
    return name.base + "." + name.ext;
  };
  EXPECT_EQ(shown("FILE", "TXT"), "File.txt");
  EXPECT_EQ(shown("ÄRGERNIS", "TXT"), "Ärgernis.txt");  // eight characters, nine bytes
  EXPECT_EQ(shown("FILE", "HTML"), "FILE.HTML");
  EXPECT_EQ(shown("File", "TXT"), "File.TXT");
  EXPECT_EQ(shown("LONGFOLDER", "", true), "Longfolder.");
  EXPECT_EQ(shown("LONGFOLDER", ""), "LONGFOLDER.");
}

TEST_F(EntryText, TellsWhereThePanelIs) {
  Volume volume;
  volume.label = "DATA";
  volume.total = 2000000;
  volume.free = 5000;
  PanelState panel;
  panel.location.path = "c:\\dir\\";
  EXPECT_EQ(PanelInfoText(panel, &volume, 2), "[data]  4 k of 1 M free");
  EXPECT_EQ(PanelInfoText(panel, nullptr, 2), "[_none_]  ");
  panel.location.path = "0:/pub/";
  panel.location.url = "ftp://me@ftp.example.org/pub/";
  EXPECT_EQ(PanelInfoText(panel, &volume, 2), "ftp://ftp.example.org");
}

}  // namespace
