#include "viewer/line_layout.h"

#include <gtest/gtest.h>
#include <unistd.h>

#include <filesystem>
#include <fstream>
#include <random>

#include "platform/files/changing.h"
#include "platform/test_support.h"
#include "platform/unicode.h"
#include "viewer/line_characters.h"
#include "viewer/loading.h"
#include "viewer/saving.h"
#include "viewer/search.h"

namespace viewer {
namespace {

using Texts = std::vector<std::string>;

const TextFormat kText{.lineWidth = 10}, kUtf8Text{ViewMode::Utf8, kUtf8, 10},
    kUnicode{ViewMode::Unicode, kUtf16, 10};

std::string Shown(const Line& line, const TextFormat& format) {
  std::string text;
  for (const Character& each : CharactersOf(line, format)) AppendCharacter(text, each.shown);
  return text;
}

// Also checks that the way back meets the same lines.
Texts LinesOf(const std::string& bytes, const TextFormat& format) {
  Contents contents(Source::OfText(bytes));
  LineLayout layout(contents, format);
  Texts lines;
  for (Position at = 0; at < contents.Size();) {
    const Line line = layout.LineAt(at);
    lines.push_back(Shown(line, format));
    EXPECT_EQ(layout.PrevLineStart(line.next), at) << bytes;
    EXPECT_EQ(layout.LineStartOf(line.next - 1), at) << bytes;
    at = line.next;
  }
  return lines;
}

TEST(LineLayout, BreaksAndWraps) {
  const struct {
    std::string bytes;
    TextFormat format;
    Texts lines;
  } cases[] = {
      {"ab\r\ncd\n\ref\r\rg\n", kText, {"ab", "cd", "ef", "", "g"}},
      {"\na\r\n\r\n\r\nb", kText, {"", "a", "", "", "b"}},
      {"aaaaa bbbbbbbbbb", kText, {"aaaaa ", "bbbbbbbbbb"}},
      {"aaa bbbbbbbbbbb", kText, {"aaa bbbbbb", "bbbbb"}},
      {"aaaaaaaaaa b", kText, {"aaaaaaaaaa ", "b"}},
      {"aaaaaa bbb", kText, {"aaaaaa bbb"}},
      {"\xEF\xBB\xBFяяяяяяяяяяюю", kUtf8Text, {"яяяяяяяяяя", "юю"}},
      {"ab 日本語日本", kUtf8Text, {"ab ", "日本語日本"}},
      {"caf\xE9\nx\xE2\x82", kUtf8Text, {"caf\uFFFD", "x\uFFFD\uFFFD"}},
      {Encode("\uFEFFab\r\n😀\u0A0D", kUtf16), kUnicode, {"ab", "😀\u0A0D"}},
      {Encode("\uFEFFab\nc", kUtf16BigEndian), {ViewMode::Unicode, kUtf16BigEndian, 10}, {"ab", "c"}},
      {"a\x82\xA0\x82\xA2", {.codePage = 932, .lineWidth = 2}, {"aあ", "い"}},
      {"\xE4\tb\n\xAD", {ViewMode::Binary, kWesternCodePage, 3}, {"ä·b", "··"}},
      {"ABCDE",
       {ViewMode::Hex, kWesternCodePage, 16},
       {"00000000: 41 42 43 44 45         |                        | ABCDE"}},
  };
  for (const auto& c : cases) EXPECT_EQ(LinesOf(c.bytes, c.format), c.lines);
}

TEST(LineLayout, RandomBytesAlwaysMoveOnAndReachTheEnd) {
  std::mt19937 random(5);
  for (const std::string_view alphabet : {"", "ab \xD0\xB0\xE2", "\r\n", "\r\n a"}) {
    std::string bytes(20'001, 0);
    for (char& byte : bytes)
      byte = alphabet.empty() ? static_cast<char>(random()) : alphabet[random() % alphabet.size()];
    for (const TextFormat& format :
         {kText, kUtf8Text, kUnicode, TextFormat{.codePage = 936, .lineWidth = 512}}) {
      Contents contents(Source::OfText(bytes));
      LineLayout layout(contents, format);
      for (Position at = 1; at < contents.Size() - 1; at += 97) {
        ASSERT_GT(layout.NextLineStart(at), at);
        ASSERT_LT(layout.PrevLineStart(at), at);
        ASSERT_EQ(layout.PrevLineStart(at) % format.Unit(), 0);
      }
      EXPECT_GE(layout.Step(layout.MaxTopPos(30), 30), contents.Size());
    }
  }
}

TEST(LineLayout, WordsAndCopies) {
  Contents contents(Source::OfText("x größe_2 y"));
  LineLayout layout(contents, kUtf8Text);
  EXPECT_EQ(layout.WordAt(4), (Range{2, 11}));
  EXPECT_TRUE(layout.WordAt(11).Empty());
  EXPECT_EQ(CopiedText(std::string("\n\x84\0b\r", 5), {.codePage = 850}), "ä b");
  EXPECT_EQ(CopiedText("ab\r\n", kText), "ab\r\n");
}

class ViewerFiles : public PrivateFolders {};

TEST_F(ViewerFiles, GrowShrinkAndVanish) {
  viewer::Contents contents({.path = Make("log", "one\n")});
  std::ofstream(HostAt("log"), std::ios::app) << std::string(1 << 20, 'x');
  contents.MeasureAgain();
  EXPECT_EQ(contents.Size(), (1 << 20) + 4);
  std::filesystem::resize_file(HostAt("log"), 500'000);
  EXPECT_EQ(contents.Bytes(900'000, 10), "");
  EXPECT_EQ(contents.Size(), 500'000);
  std::filesystem::remove(HostAt("log"));
  EXPECT_EQ(contents.Bytes(300'000, 10), "");
  EXPECT_EQ(contents.TakeError(), io::kNotFound);
  EXPECT_EQ(contents.Bytes(0, 10), "...");
  EXPECT_EQ(contents.TakeError(), 0);
  EXPECT_GT(OpenFile("c:\\proc\\self\\status").size, 0);
}

TEST_F(ViewerFiles, SearchTellsItsEndsApart) {
  const Source file{.path = Make("a", std::string(3 << 20, 'a') + "b\nc \x83\x41 A")};
  const auto find = [](const Source& source, const SearchRequest& request, Position from,
                       const TextFormat& format = kText) {
    Progress progress;
    return Search(source, format, request, from, progress);
  };
  EXPECT_EQ(find(file, {.text = "B\\nc"}, 0).match, (Range{3 << 20, (3 << 20) + 3}));
  EXPECT_EQ(find(file, {.text = "a+", .regex = true, .backwards = true}, 2 << 20).match.begin, 2 << 20);
  EXPECT_EQ(find(file, {.text = "A", .caseSensitive = true}, 0, {.codePage = 932}).match.begin,
            (3 << 20) + 7);
  EXPECT_EQ(find(file, {.text = "z"}, 0).end, SearchResult::NotFound);
  EXPECT_EQ(find({.path = At("gone")}, {.text = "z"}, 0).end, SearchResult::ReadError);
  Progress stopped;
  stopped.Cancel();
  EXPECT_EQ(Search(file, kText, {.text = "z"}, 0, stopped).end, SearchResult::Stopped);
}

TEST_F(ViewerFiles, SaveAsLosesNothing) {
  const Source source{.path = Make("a", "new")};
  Progress progress, stopped;
  stopped.Cancel();
  std::filesystem::create_symlink(HostAt("a"), HostAt("link"));
  EXPECT_EQ(SaveAs(source, At("link"), progress), Saved::Done);
  EXPECT_EQ(Contents("a"), "new");
  const std::string target = Make("b", "old");
  EXPECT_EQ(SaveAs(source, target, stopped), Saved::Stopped);
  EXPECT_EQ(SaveAs({.path = At("gone")}, target, progress), Saved::ReadError);
  ASSERT_EQ(SetMode(target, 0444), 0);
  EXPECT_EQ(SaveAs(source, target, progress), Saved::WriteError);
  EXPECT_EQ(Contents("b"), "old");
  ASSERT_EQ(SetMode(target, 0600), 0);
  EXPECT_EQ(SaveAs(source, target, progress), Saved::Done);
  EXPECT_EQ(Contents("b"), "new");
}

TEST_F(ViewerFiles, SaveAsWritesThroughNoLinkOfAnotherUser) {
  if (geteuid() != 0) GTEST_SKIP() << "cannot give files away here";
  std::filesystem::create_symlink("private", HostAt("link"));
  ASSERT_EQ(lchown(HostAt("link").c_str(), 1234, 1234), 0);
  Progress progress;
  EXPECT_EQ(SaveAs({.path = Make("a", "new")}, At("link"), progress), Saved::WriteError);
  EXPECT_FALSE(std::filesystem::exists(HostAt("private")));
}

TEST_F(ViewerFiles, WhatSomebodyElseSavesMeanwhileStays) {
  for (const char* target : {"old", "new"}) {
    if (target == std::string("old")) Make(target, "old");
    const auto fill = [&](File&) { return Make(target, "saved just now"), Saved::Done; };
    EXPECT_EQ(WriteWhole(At(target), fill), Saved::WriteError);
    EXPECT_EQ(Contents(target), "saved just now");
  }
}

TEST(Loading, ChoosesTheDisplay) {
  using enum ViewMode;
  const std::string binary(9, '\1');
  const struct {
    const char* name;
    std::string head;
    Display before;
    ViewMode mode;
    FontKind font = FontKind::Ansi;
  } cases[] = {
      {"a", "", {}, Binary},
      {"a", "one\n", {.mode = Hex}, Text},
      {"a", "one", {}, Binary},
      {"a", binary, {.mode = Hex}, Hex},
      {"a", binary, {.mode = Utf8}, Utf8},
      {"a", binary, {.mode = Utf8, .guessedUtf8 = true}, Binary},
      {"a", binary, {.autoMode = false}, Text},
      {"a", "größe", {}, Utf8},
      {"a", "charset=Utf-8", {}, Utf8},
      {"a.utf", "\xFE\xFF", {}, Unicode},
      {"a", "\xC9\xCD\xBB\r\n", {}, Text, FontKind::Ascii},
      {"a.HTML", "<html>", {}, Html},
      {"a.txt", "<html>\n\n", {.mode = Html}, Text},
  };
  for (const auto& c : cases) {
    const Display display = ChooseTextDisplay({.path = c.name, .head = c.head}, {}, c.before);
    EXPECT_EQ(display.mode, c.mode) << c.name << c.head;
    EXPECT_EQ(display.font, c.font) << c.head;
  }
  const auto kind = [](const char* name, const char* head) {
    return KindOfFile({.path = name, .head = head, .size = 1}, {}, Text);
  };
  EXPECT_EQ(kind("a.gif", "\xFF\xD8\xFF"), FileKind::Picture);
  EXPECT_EQ(kind("a.webp", "RIFF....WEBPVP8 "), FileKind::Picture);
  EXPECT_EQ(kind("a.svg", "<?xml version=\"1.0\"?>"), FileKind::Picture);
  EXPECT_EQ(kind("a.png", "text"), FileKind::Text);
  EXPECT_EQ(kind("a.OGG", "x"), FileKind::Media);
  EXPECT_EQ(kind("a.doc", "{\\RTF1"), FileKind::RichText);
}

}  // namespace
}  // namespace viewer
