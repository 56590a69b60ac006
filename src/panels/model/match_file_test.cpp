#include "panels/model/match_file.h"

#include <gtest/gtest.h>

#include "foundation/settings.h"
#include "panels/drawing/color_filters.h"
#include "platform/test_support.h"
#include "platform/unicode.h"

namespace {

DosTime At(int year, int month, int day, int hour = 0, int minute = 0) {
  auto field = [](int value) { return static_cast<std::uint16_t>(value); };
  return PackDosTime({field(year), field(month), field(day), field(hour), field(minute)});
}

FileData Item(std::string name, std::int64_t size = 0, DosTime date = At(2003, 5, 6, 12),
              std::uint8_t attr = 0) {
  FileData item;
  item.Name = std::move(name);
  item.Size = size;
  item.DateTime = static_cast<std::int32_t>(date);
  item.Attr = attr;
  return item;
}

class MatchFile : public PrivateFolders {
 protected:
  MatchFile() : saved_(UserLocale()) {
    SetSettingsFiles(At("test.ini"), At("ftp.ini"));
    Locale locale = saved_;
    locale.dateOrder = DateOrder::DayMonthYear;
    SetLocaleForTests(locale);
  }
  ~MatchFile() override {
    SetLocaleForTests(saved_);
    SetSettingsFiles("QUIVAN.INI", "qvx_ftp.ini");
  }
  static DosTime Date(int year, int month, int day, int hour = 0, int minute = 0) {
    return ::At(year, month, day, hour, minute);
  }
  ContentsSource Disk(const std::string& path) {
    return {.get = [path] { return path; }};
  }

 private:
  Locale saved_;
};

}  // namespace

TEST_F(MatchFile, Names) {
  struct {
    const char* spec;
    const char* name;
    bool taken;
    const char* startDir = "";
    const char* rest = nullptr;
  } cases[] = {
      {"", "README", true},
      {"*.*", "README", true},
      {"readme", "MyReadme.txt", true},
      {"readme.txt", "MyReadme.txt", false},
      {"readme.txt", "README.TXT", true},
      {"my file", "That is my file.txt", true},
      {"\"my file\"", "That is my file.txt", true},
      {"\"my file.*\"", "my file.txt", true},
      {"*.ini | a*", "abc.ini", false},
      {"<^a.*\\.(c|h)$", "ABC.h", true},
      {"<^a.*\\.(c|h)$", "abc.hpp", false},
      {"<(", "(", false},
      {"*Über*", "Die U\u0308bersicht.txt", true},
      {"Über", "Die U\u0308bersicht.txt", true},
      {"<^ü", "U\u0308bliches.txt", true},
      {"c:\\tools\\*.ini", "a.ini", true, "c:\\tools\\", "*.ini"},
      {"\"c:\\my tools\\my *.ini\"", "my a.ini", true, "c:\\my tools\\", "\"my *.ini\""},
      {"\\\\srv\\share\\a*", "abc", true, "\\\\srv\\share\\", "a*"},
      {"/usr/share/*.c", "a.c", true, "c:\\usr\\share\\", "*.c"},
      {"*.txt sub\\", "a.txt", true},
      {"sub\\*.txt", "a.txt", false},
  };
  for (auto& c : cases) {
    TMatchFile matcher;
    matcher.SetNameSpec(c.spec);
    EXPECT_EQ(matcher.Match(Item(c.name)), c.taken) << c.spec << " " << c.name;
    EXPECT_EQ(matcher.StartDir, c.startDir) << c.spec;
    if (c.rest) {
      EXPECT_EQ(matcher.NameSpec, c.rest);
    }
  }
  TMatchFile matcher;
  matcher.SetNameSpec("*.txt sub\\ | tmp\\");
  EXPECT_TRUE(matcher.MatchDirName("SUB"));
  EXPECT_FALSE(matcher.MatchDirName("lib"));
  EXPECT_FALSE(matcher.MatchDirPath("sub\\tmp\\a.txt"));
}

TEST_F(MatchFile, Dates) {
  const DosTime noon = Date(2003, 5, 6, 12);
  struct {
    const char* from;
    const char* to;
    DosTime date;
    bool taken;
  } cases[] = {
      {"6.5.2003", "6.5.2003", noon, true},
      {"6.5.2003", "6.5.2003", Date(2003, 5, 7), false},
      {"6.5.2003 12:00", "", noon, true},
      {"6.5.2003 12:02", "", noon, false},
      {"", "6.5.2003 11:59", noon, false},
      {"", "7.5.2003", noon, true},
      {"soon", "", noon, false},
      {"soon 12:00", "", noon, false},  // a date that can't be read takes nothing
      {"", "never 12:00", noon, false},
      {"1.1.1980", "", 0, false},  // entries without a date
      {"", "31.12.2107", 0xFFFFFFFF, false},
      {"1.1.2044", "", Date(2050, 1, 1), true},
  };
  for (auto& c : cases) {
    SearchOptions options;
    options.dates = {c.from, c.to};
    EXPECT_EQ(TMatchFile(options).Match(Item("a", 0, c.date)), c.taken) << c.from << " to " << c.to;
  }
}

TEST_F(MatchFile, Ages) {
  const DosTime now = Date(2004, 3, 31, 10, 30);
  struct {
    const char* value;
    int unit;
    DosTime oldest;
  } cases[] = {
      {"90", -1, Date(2004, 3, 31, 9, 0)}, {"2", 0, Date(2004, 3, 31, 8, 30)},
      {"1", 1, Date(2004, 3, 30)},         {"5", 2, Date(2004, 2, 25)},
      {"3", 3, Date(2003, 12, 31)},        {"14", 3, Date(2003, 1, 31)},
      {"2", 4, Date(2002, 3, 31)},         {"soon", 1, Date(2004, 3, 30)},
      {"30", 4, Date(1980, 1, 1)},         {"999999999999999999999", 0, Date(1980, 1, 1)},
  };
  for (auto& c : cases) {
    TMatchFile matcher;
    matcher.SetAgeBound(c.value, c.unit, now);
    EXPECT_TRUE(matcher.Match(Item("a", 0, c.oldest))) << c.value << " " << c.unit;
    if (c.oldest > Date(1980, 1, 1)) {
      EXPECT_FALSE(matcher.Match(Item("a", 0, c.oldest - 1))) << c.value << " " << c.unit;
    }
  }
}

TEST_F(MatchFile, SizesAndAttributes) {
  SearchOptions options;
  options.size = {1, "1.5", 1};
  EXPECT_TRUE(TMatchFile(options).Match(Item("a", 1537)));
  EXPECT_FALSE(TMatchFile(options).Match(Item("a", 1536)));
  options.size = {2, "1", 0};
  EXPECT_FALSE(TMatchFile(options).Match(Item("a", kSizeUnknown)));
  options.size.reset();
  options.attributes = {Tri::Either, Tri::Yes, Tri::No, Tri::Either, Tri::Either};
  EXPECT_TRUE(TMatchFile(options).Match(Item("a", 0, 0, attr::kReadOnly | attr::kArchive)));
  EXPECT_FALSE(TMatchFile(options).Match(Item("a", 0, 0, attr::kReadOnly | attr::kHidden)));
  options.attributes.reset();
  options.compressed = Tri::Yes;
  EXPECT_FALSE(TMatchFile(options).Match(Item("a")));
  options.compressed = Tri::No;
  options.duplicates.on = true;
  EXPECT_TRUE(TMatchFile(options).Match(Item("a")));
  EXPECT_FALSE(TMatchFile(options).Match(Item("a", 0, 0, attr::kFolder)));
}

TEST_F(MatchFile, Contents) {
  const std::string path = Make("a.txt", "one two\nthree");
  SearchOptions options;
  options.text = "TWO";
  EXPECT_TRUE(TMatchFile(options).Match(Item("a.txt"), Disk(path)));
  EXPECT_FALSE(TMatchFile(options).Match(Item("a", 0, 0, attr::kFolder), Disk(path)));
  EXPECT_FALSE(TMatchFile(options).Match(Item("a.txt"), Disk("")));  // can't be searched
  EXPECT_EQ(TMatchFile(options).SearchText(path), 4);
  options.notContaining = true;
  EXPECT_FALSE(TMatchFile(options).Match(Item("a.txt"), Disk(path)));
  options.text = "four";
  EXPECT_TRUE(TMatchFile(options).Match(Item("a.txt"), Disk(path)));
  EXPECT_FALSE(TMatchFile(options).Match(Item("a.txt"), Disk(At("missing"))));
  options.text = "(";
  options.textIsRegex = true;
  EXPECT_FALSE(TMatchFile(options).Match(Item("a.txt"), Disk(path)));
  options.notContaining = options.textIsRegex = false;
  options.hexText = true;
  options.text = "thre";  // no hex text, so it is taken as it stands
  EXPECT_TRUE(TMatchFile(options).Match(Item("a.txt"), Disk(path)));

  const std::string large = Make("large", std::string(3 << 20, 'x'));
  options.text = "two";
  options.notContaining = true;
  int asked = 0;
  EXPECT_EQ(TMatchFile(options).SearchText(large, [&] { return ++asked == 2; }),
            -1);  // stopped: nobody knows
  EXPECT_EQ(asked, 2);
}

TEST_F(MatchFile, SavedSearches) {
  SearchOptions options;
  options.searchFor = " *.txt;\"a b.*\"";
  options.searchIn = "c:\\home;d:\\";
  options.text = "\"quoted\" ";
  options.searchArchives = options.caseSensitive = options.textIsRegex = true;
  options.compressed = Tri::No;
  options.dates = {"1.2.2003", ""};
  options.age = {"5", -1};
  options.size = {2, "1.5", 2};
  options.attributes = {Tri::Yes, Tri::No, Tri::Either, Tri::Yes, Tri::No};
  options.duplicates = {true, false, true, true};
  const std::string name = SearchTemplateName("my [old] a=b");
  ASSERT_EQ(SaveSearchTemplate(name, options), 0);
  EXPECT_EQ(MainSettings().Get("searches", name + "_SearchFlags"),
            "1|0100000001|1.2.2003||5|-1|2|1.5|2|10210|1110");
  EXPECT_EQ(SearchTemplates(), std::vector{name});

  SearchOptions loaded;
  ASSERT_TRUE(LoadSearchTemplate(name, loaded));
  const std::string other = "other";
  ASSERT_EQ(SaveSearchTemplate(other, loaded), 0);
  for (const char* key : {"_SearchFor", "_SearchIn", "_SearchText", "_SearchFlags"})
    EXPECT_EQ(MainSettings().Get("searches", other + key), MainSettings().Get("searches", name + key)) << key;
  EXPECT_EQ(loaded.text, options.text);

  ASSERT_EQ(DeleteSearchTemplate(name), 0);
  EXPECT_FALSE(LoadSearchTemplate(name, loaded));
  EXPECT_EQ(CreateMatcherFromFilter(">" + name), nullptr);
  EXPECT_EQ(CreateMatcherFromFilter("*.txt"), nullptr);
  EXPECT_TRUE(CreateMatcherFromFilter("<^a")->Match(Item("abc")));
}

TEST_F(MatchFile, SearchesForDuplicatesSelectNoFiles) {
  IniFile file(
      Make("other.ini",
           "[searches]\nText_SearchFor=*.txt\nText_SearchFlags=0|0|||||||||1|x\n"
           "big_searchfor=*\nbig_SearchFlags=0|0|||||||||0\nOld_SearchFor=*.bak\n_SearchFor=none\n"));
  EXPECT_EQ(SavedSelections(file), (std::vector<std::string>{"big", "Old"}));
}

TEST_F(MatchFile, ASelectionByAgeAloneIsOffered) {
  SearchOptions options;
  options.age = {"5", 1};
  ASSERT_EQ(SaveSearchTemplate("recent", options), 0);
  EXPECT_EQ(SavedSelections(MainSettings()), std::vector<std::string>{"recent"});
  options.searchFor = "*.txt";
  ASSERT_EQ(SaveSearchTemplate("Recent", options), 0);
  EXPECT_EQ(SavedSelections(MainSettings()).size(), 1u);
}

TEST_F(MatchFile, ShortSavedSearches) {
  Make("test.ini",
       "[searches]\nold_SearchFor=*.c\nold_SearchFlags=0|01\nregex_SearchFor=^a\nregex_SearchFlags=0|"
       "0000020010\n");
  SearchOptions options;
  ASSERT_TRUE(LoadSearchTemplate("old", options));
  EXPECT_TRUE(options.caseSensitive);
  EXPECT_EQ(options.compressed, Tri::Either);
  EXPECT_FALSE(options.dates || options.age || options.size || options.attributes);
  EXPECT_TRUE(CreateMatcherFromFilter(">regex")->Match(Item("abc")));
}

TEST_F(MatchFile, ColorRules) {
  Make("test.ini",
       "[searches]\nbig_SearchFor=*.*\nbig_SearchText=x\nbig_SearchFlags=0|0000020000|||||1|1|2||0000\n"
       "[Colors]\nColorFilter1=*.c;*.h\nColorFilter1Color=255\nColorFilter2=>missing\nColorFilter2Color=1\n"
       "ColorFilter3=*.txt\nColorFilter4=>big\nColorFilter4Color=65280\nColorFilter6=*.*\nColorFilter6Color="
       "7\n");
  LoadColorFilters();
  EXPECT_EQ(GetColorFilterColor(Item("sub\\a.H")), 255);
  EXPECT_EQ(GetColorFilterColor(Item("a.txt", 2 << 20)),
            kNoRuleColor);  // its rule has no colour, and still ends the search
  EXPECT_EQ(GetColorFilterColor(Item("a.iso", 2 << 20)), 65280);
  EXPECT_EQ(GetColorFilterColor(Item("a.iso", 1)), kNoRuleColor);
  EXPECT_FALSE(RefreshColorFilterDates());
}

TEST_F(MatchFile, SearchableArchives) {
  ASSERT_EQ(MainSettings().Set("Configuration", "SearchInFiles", "*.docx"), 0);
  for (const char* name : {"a.ace", "c:\\a.ZIP", "a.tar", "b.docx", "c.cab"})
    EXPECT_TRUE(IsSearchableArchiveName(name)) << name;
  for (const char* name : {"zip", "a.b\\zip", "a.txt"}) EXPECT_FALSE(IsSearchableArchiveName(name)) << name;
  EXPECT_TRUE(
      IsSearchableArchiveName("a.bz2", [](std::string_view extension) { return extension == "bz2"; }));
}
