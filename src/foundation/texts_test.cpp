#include "foundation/texts.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <atomic>
#include <thread>

#include "foundation/language_file.h"
#include "foundation/text_ids.h"
#include "platform/process/environment.h"
#include "platform/test_support.h"

extern const std::string_view BuiltInTexts;

namespace {

std::string TextOf(const LanguageFile& file, int id) {
  auto text = file.Texts().find(id);
  return text == file.Texts().end() ? "<absent>" : text->second;
}

TEST(LanguageFile, ReadsQuotesAndEscapes) {
  struct {
    const char* line;
    const char* text;
  } cases[] = {
      {"\"  both  \"", "  both  "},
      {"  left  ", "  left"},
      {"\"", ""},
      {"\"   ", ""},
      {"only the end\"  ", "only the end"},
      {R"(a\tb\101\x\\n)", "a\tbA\\x\\n"},
      {R"(cut \10)", "cut \\10"},
      {R"(end\)", "end\\"},
  };
  for (auto& c : cases) {
    EXPECT_EQ(TextOf(LanguageFile("7=" + std::string(c.line) + "\r\n8=next\r\n"), 7), c.text) << c.line;
    EXPECT_EQ(TextOf(LanguageFile("7=" + std::string(c.line)), 7), c.text) << c.line << " at the end";
    EXPECT_EQ(TextOf(LanguageFile("7=" + std::string(c.line) + "\n8=next\n"), 7), c.text)
        << c.line << " with LF";
  }
}

TEST(LanguageFile, FindsWhatASearchFromTheRightPartFinds) {
  LanguageFile file(
      "righttoleft\r\n;3=old\r\n3=press F5=go\r\n 4=indented\r\n5=five\r\n15=x\r\n007=zeros\r\n");
  EXPECT_TRUE(file.RightToLeft());
  EXPECT_EQ(TextOf(file, 3), "press F5=go");
  EXPECT_EQ(TextOf(file, 4), "indented");
  EXPECT_EQ(TextOf(file, 5), "five");
  EXPECT_EQ(TextOf(file, 7), "<absent>");
  std::string rest = "20=" + std::string(100, 'x') + "\r\n";
  EXPECT_EQ(TextOf(LanguageFile("15=x\r\n5=hidden\r\n" + rest), 5), "<absent>");
  EXPECT_EQ(TextOf(LanguageFile("5=seen\r\n15=x\r\n" + rest), 5), "seen");

  std::string long_;
  for (int id = 1; id < 20'000; ++id) long_ += std::to_string(id) + "=text " + std::to_string(id) + "\r\n";
  LanguageFile ordered(long_);
  EXPECT_EQ(ordered.Texts().size(), 19'999u);
  EXPECT_EQ(TextOf(LanguageFile(long_ + "17=too late\r\n"), 17), "text 17");
}

TEST(Texts, PlaceholdersTakeOnlyWhatFits) {
  struct {
    const char* format;
    std::vector<TextValue> values;
    const char* text;
  } cases[] = {
      {"%s has %i files, %u%% done", {"C:", 12, 50}, "C: has 12 files, 50% done"},
      {"[%5d|%-5s|%05li]", {42, "ab", -7}, "[   42|ab   |-0007]"},
      {"100% sure, 5 %", {}, "100% sure, 5 %"},
      {"%s and %s", {"one"}, "one and %s"},
      {"%n%d", {"text"}, "%n%d"},
      {"%s", {"%s%i"}, "%s%i"},
  };
  for (auto& c : cases) EXPECT_EQ(FillPlaceholders(c.format, c.values), c.text);
}

TEST(Texts, ATranslationThatAsksForOtherValuesGivesWay) {
  std::string builtIn = FormatText(text::kRepackChangedFile, "a.txt", "b.zip");
  EXPECT_EQ(builtIn, "The file a.txt has changed. Do you want to repack it into b.zip?");
  SetLanguage({{51, "Nichts markiert!"}, {170, "%s -> %s"}}, false);
  EXPECT_EQ(LoadLangString(text::kNoFilesSelected), "Nichts markiert!");
  EXPECT_EQ(LoadLangString(text::kCancel), "Cancel");
  EXPECT_EQ(FormatText(text::kRepackChangedFile, "a.txt", "b.zip"), "a.txt -> b.zip");
  for (const char* wrong : {"%s %s %s", "%i %s", "%s%s%s%s%s%s"}) {
    SetLanguage({{170, wrong}}, false);
    EXPECT_EQ(FormatText(text::kRepackChangedFile, "a.txt", "b.zip"), builtIn) << wrong;
  }
  SetLanguage({}, false);
}

TEST(Texts, TheLanguageChangesWhileWorkersRead) {
  std::atomic<bool> done = false;
  std::vector<std::thread> workers;
  for (int i = 0; i < 3; ++i) {
    workers.emplace_back([&] {
      while (!done) {
        std::string text = LoadLangString(text::kOk);
        EXPECT_TRUE(text == "OK" || text == "Gut") << text;
      }
    });
  }
  for (int i = 0; i < 200; ++i) SetLanguage({{4001, i % 2 ? "Gut" : "OK"}}, false);
  done = true;
  for (auto& worker : workers) worker.join();
  SetLanguage({}, false);
}

TEST(Texts, EveryBuiltInTextIsFound) {
  const std::size_t lines = std::count(BuiltInTexts.begin(), BuiltInTexts.end(), '\n');
  EXPECT_EQ(LanguageFile(BuiltInTexts).Texts().size(), lines - 1) << "the first line names the language";
  EXPECT_EQ(LoadLangString(text::kOf), " of ");
  EXPECT_EQ(LoadLangString(text::kStringFileInfo), "\\StringFileInfo\\");
  EXPECT_EQ(FormatText(text::kCopyOneTo, "a.txt"), "Copy \"a.txt\" to");
}

class LoadLanguage : public PrivateFolders {
 protected:
  ~LoadLanguage() override { SetLanguage({}, false); }
};

TEST_F(LoadLanguage, ReadsUtf8AndOldCodePages) {
  LoadLanguageFile(Make("utf8.lng", "51=Ничего\r\n4001=\xC3\x84h\r\n"));
  EXPECT_EQ(LoadLangString(text::kNoFilesSelected) + LoadLangString(text::kOk), "НичегоÄh");
  std::string old = Make("old.lng", "righttoleft\r\n51=\xCD\xE5\xF2 Quivan\r\n4001=\\304\r\n");
  LoadLanguageFile(old, 204);
  EXPECT_EQ(LoadLangString(text::kNoFilesSelected), "Нет Zarvane");
  EXPECT_TRUE(LangRightToLeft());
  SetEnv("LANGFOLDER", HostAt());
  LoadLanguageFile("%LANGFOLDER%\\old.lng");
  EXPECT_EQ(LoadLangString(text::kOk), "Ä");
  LoadLanguageFile(Make("empty.lng", "51=\r\n4001=\r\n"));
  EXPECT_EQ(LoadLangString(text::kNoFilesSelected) + LoadLangString(text::kOk), "OK")
      << "only controls keep their text";
  LoadLanguageFile(At("missing.lng"));
  EXPECT_EQ(LoadLangString(text::kOk), "OK");
  EXPECT_FALSE(LangRightToLeft());
}

TEST(Texts, AMissingNumberIsReportedOnce) {
  std::vector<std::string> reports;
  SetMissingTextReport([&](const std::string& message) { reports.push_back(message); });
  EXPECT_EQ(LoadLangStringQuiet(999'999), "");
  EXPECT_EQ(LoadLangString(999'999), "");
  EXPECT_EQ(LoadLangString(999'999), "");
  SetMissingTextReport({});
  EXPECT_EQ(reports,
            std::vector<std::string>{"Error: String with ID Nr 999999 not found, please contact author!"});
}

}  // namespace
