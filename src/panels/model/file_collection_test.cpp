#include "panels/model/file_collection.h"

#include <gtest/gtest.h>

#include "foundation/settings.h"

namespace {

constexpr std::uint8_t kDir = attr::kFolder;

std::string Names(const tfilecollection& list) {
  std::string names;
  for (const FileItemPtr& item : list) names += (names.empty() ? "" : " ") + item->Name;
  return names;
}

std::vector<FileData> Sample() {
  return {{.Name = "b.txt", .Size = 5, .Seq = 1, .DateTime = 30},
          {.Name = "z2", .Seq = 2, .DateTime = 40, .Attr = kDir},
          {.Name = "a.txt", .Size = 5, .Seq = 3, .DateTime = 10},
          {.Name = "readme", .Size = 1, .Seq = 4, .DateTime = kNoDate},
          {.Name = "a.doc", .Size = 7, .Seq = 5, .DateTime = 20},
          {.Name = "..", .Seq = 0, .DateTime = 5, .Attr = kDir},
          {.Name = "y.b", .Seq = 6, .DateTime = 50, .Attr = kDir},
          {.Name = "unknown.x", .Size = kSizeUnknown, .Seq = 7, .DateTime = 1}};
}

struct SettingsOf {
  explicit SettingsOf(int sortUpper) {
    Settings settings;
    settings.sortUpper = sortUpper;
    SetSettingsForTests(settings);
  }
  ~SettingsOf() { SetSettingsForTests({}); }
};

}  // namespace

TEST(FileCollection, KeepsEachOrderHoweverItIsFilled) {
  struct {
    ListOrder order;
    const char* names;
  } cases[] = {
      {{kSortName}, ".. y.b z2 a.doc a.txt b.txt readme unknown.x"},
      {{kSortName, true}, ".. z2 y.b unknown.x readme b.txt a.txt a.doc"},
      {{kSortExtension}, ".. z2 y.b readme a.doc a.txt b.txt unknown.x"},
      {{kSortExtension, true}, ".. y.b z2 unknown.x b.txt a.txt a.doc readme"},
      {{kSortSize}, ".. y.b z2 unknown.x readme a.txt b.txt a.doc"},
      {{kSortSize, true, true}, ".. y.b z2 a.doc a.txt b.txt readme unknown.x"},
      {{kSortDate}, ".. z2 y.b unknown.x a.txt a.doc b.txt readme"},
      {{kSortDate, true}, ".. y.b z2 readme b.txt a.doc a.txt unknown.x"},
      {{kSortUnsorted, true}, ".. z2 y.b b.txt a.txt readme a.doc unknown.x"},
      {{kSortUnsorted, false, true}, ".. y.b z2 b.txt a.txt readme a.doc unknown.x"},
      {{kSortSource}, ".. b.txt z2 a.txt readme a.doc y.b unknown.x"},
  };
  for (auto& c : cases) {
    tfilecollection atOnce(c.order), single(c.order), halves(c.order);
    atOnce.InsertAll(Sample());
    for (FileData& data : Sample()) single.Insert(std::make_unique<tfileitem>(data));
    std::vector<FileData> first = Sample(), second(first.begin() + 4, first.end());
    first.resize(4);
    halves.InsertAll(first);
    halves.InsertAll(second);
    EXPECT_EQ(Names(atOnce), c.names) << c.order.type << c.order.descending;
    EXPECT_EQ(Names(single), c.names) << c.order.type << c.order.descending;
    EXPECT_EQ(Names(halves), c.names) << c.order.type << c.order.descending;
    tfilecollection sortedBefore({kSortName, !c.order.descending});
    sortedBefore.InsertAll(Sample());
    sortedBefore.Sort(c.order);
    EXPECT_EQ(Names(sortedBefore), c.names) << c.order.type << c.order.descending;
    EXPECT_EQ(atOnce.FileCount(), 5);
    EXPECT_EQ(atOnce.SizeSum(), 18);
  }
}

TEST(FileCollection, PutsTheNewestOfEqualEntriesFirst) {
  std::vector<FileData> same = {{.Name = "x\\a.txt"}, {.Name = "y\\a.txt"}, {.Name = "z\\a.txt"}};
  tfilecollection results({kSortResults});
  results.InsertAll(same);
  EXPECT_EQ(Names(results), "z\\a.txt y\\a.txt x\\a.txt");
  results.Insert(std::make_unique<tfileitem>(FileData{.Name = "q\\a.txt"}));
  results.InsertAll({FileData{.Name = "r\\a.txt"}, FileData{.Name = "s\\a.txt"}});
  EXPECT_EQ(Names(results), "s\\a.txt r\\a.txt q\\a.txt z\\a.txt y\\a.txt x\\a.txt");
  results.Sort({kSortUnsorted});
  results.Insert(std::make_unique<tfileitem>(FileData{.Name = "last"}));
  EXPECT_EQ(Names(results), "s\\a.txt r\\a.txt q\\a.txt z\\a.txt y\\a.txt x\\a.txt last");
}

TEST(FileCollection, OrdersPaths) {
  tfilecollection tree({kSortName}, false);
  auto folder = [](const char* name) { return FileData{.Name = name, .Attr = kDir}; };
  tree.InsertAll(
      {folder("a-b"), folder("a\\c"), folder("a"), folder(".\\."), folder("A"), folder("a"), folder("a b")});
  std::string names = Names(tree);
  EXPECT_TRUE(names.starts_with(".\\. A a a\\c ")) << names;
  EXPECT_EQ(tree.Count(), 6);
  EXPECT_EQ(tree.Insert(std::make_unique<tfileitem>(folder("a\\c"))), -1);
  EXPECT_EQ(tree.Insert(std::make_unique<tfileitem>(folder("a\\C"))), 3);
}

TEST(FileCollection, OrdersNumbersAndCapitalsAsSet) {
  std::vector<FileData> files = {{.Name = "file10"}, {.Name = "file9"}};
  for (int upper : {0, 1, 2}) {
    SettingsOf settings(upper);
    tfilecollection list({kSortName});
    list.InsertAll(files);
    EXPECT_EQ(Names(list), upper == 2 ? "file9 file10" : "file10 file9") << upper;
  }
}

TEST(FileCollection, FindsNames) {
  tfilecollection list;
  list.InsertAll({FileData{.Name = "README"}, FileData{.Name = "readme"}, FileData{.Name = "Ärger.TXT"},
                  FileData{.Name = "x"}, FileData{.Name = "x"}});
  NameIndex index(list);
  struct {
    const char* name;
    int start, found;
  } cases[] = {{"readme", -1, 1}, {"Readme", -1, 0}, {"Readme", 0, 1}, {"ärger.txt", -1, 2},
               {"x", -1, 3},      {"x", 3, 4},       {"none", -1, -1}};
  for (auto& c : cases) {
    EXPECT_EQ(index.Find(c.name, c.start), c.found) << c.name << c.start;
    if (c.start < 0) EXPECT_EQ(list.FindItemNoCase(c.name), c.found) << c.name;
  }
  EXPECT_EQ(index.Find("x", 4), 3);  // from the beginning again
  EXPECT_EQ(index.FindExact("Readme"), -1);
}

TEST(FileItem, KnowsItsExtension) {
  struct {
    const char *name, *base, *extension;
    std::uint8_t attr = 0;
  } cases[] = {{"readme", "readme", ""},
               {".profile", ".profile", ""},
               {".profile.bak", ".profile", "bak"},
               {"archive.", "archive.", ""},
               {"a.b.c", "a.b", "c"},
               {"dir.x\\file", "dir.x\\file", ""},
               {"dir\\.x", "dir\\.x", ""},
               {"..", "..", ""},
               {"a.b", "a.b", "", kDir}};
  for (auto& c : cases) {
    FileData item{.Name = c.name, .Attr = c.attr};
    EXPECT_EQ(item.GetBase(), c.base);
    EXPECT_EQ(item.GetExt(), c.extension) << c.name;
  }
}
