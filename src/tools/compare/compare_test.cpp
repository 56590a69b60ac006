#include "platform/unicode.h"
#include "tools/compare/anchor_search.h"
#include "tools/compare/compare_request.h"
#include "tools/compare/search_both.h"
#include "tools/compare/text_comparison.h"
#include "tools/test_support.h"

namespace tools {

namespace {

class Comparing : public ToolTest {
 protected:
  std::shared_ptr<const Comparison> Compare(std::string_view left, std::string_view right,
                                            CompareRequest request = {}) {
    request.paths[kLeft] = Make("left", left);
    request.paths[kRight] = Make("right", right);
    return CompareFiles(request, {}).comparison;
  }

  // For each row "=", "!", or the side that has a line.
  std::string Rows(std::string_view left, std::string_view right, const CompareRequest& request = {}) {
    const auto text = std::dynamic_pointer_cast<const TextComparison>(Compare(left, right, request));
    std::string rows;
    for (int row = 0; row < text->Rows(); ++row)
      rows += !text->Differs(row)                ? '='
              : text->LineInRow(kLeft, row) < 0  ? '>'
              : text->LineInRow(kRight, row) < 0 ? '<'
                                                 : '!';
    return rows;
  }

  Scan scan;
};

TEST_F(Comparing, AlignsLines) {
  using namespace std::string_literals;
  const std::string longLine(20'000, 'x');
  const struct {
    std::string left, right;
    const char* rows;
  } cases[] = {{"a\nb\nc\nX\nd\ne", "a\nb\nc\nY\nZ\nd\ne", "===!>=="},
               {"a\r\nb\r\n",
                "\xEF\xBB\xBF"
                "a\nb",
                "=="},
               {" a \t Ä ", "A ä", "="},
               {"1\n\n2\nz", "3\n4\n\n5\nz", "!!!>="},
               {"", "a\nb", "!>"},
               {longLine + "a", longLine + "b", "!"},
               {"a\0b"s, "a\0c"s, "!"},
               {"\xC4", "Ä", "!"},
               {"\xC4", "\xE4", "="}};
  for (const auto& c : cases) EXPECT_EQ(Rows(c.left, c.right), c.rows) << c.left.substr(0, 30);
  EXPECT_EQ(Rows("a  b\nC\nd", "a b\nc\nd", {.rules = {.ignoreCase = false, .ignoreRepeatedSpaces = false}}),
            "!!=");
  EXPECT_EQ(Rows("\xFF\xFE" + Encode("ä \r\nb", 1200), "\xFE\xFF" + Encode("Ä\nc", 1201), {.utf16 = true}),
            "=!");
}

TEST(AnchorSearch, FindsWhatTryingAllPairsFinds) {
  std::mt19937 random(3);
  for (int round = 0; round < 300; ++round) {
    std::vector<std::uint32_t> left(30), right(25);
    for (auto* side : {&left, &right}) std::ranges::generate(*side, [&] { return random() % 40; });
    AnchorSearch search(left, right, std::vector<bool>(40, true));
    for (std::size_t at = 0; at < 25; at += 4) {
      std::tuple<int, int, int> best{99, 0, 0};
      for (int a = 0; at + a < left.size(); ++a)
        for (int b = 0; at + b < right.size(); ++b)
          if (left[at + a] == right[at + b]) best = std::min(best, {a + b, a * a + b * b, b});
      const Anchor found = search.Find(at, at).value_or(Anchor{99, 0});
      ASSERT_EQ(std::pair(int(found.left + found.right), int(found.right)),
                std::pair(get<0>(best), get<2>(best)));
    }
  }
}

TEST(MarkedRanges, MarkWhatTheOtherLineLacks) {
  using Ranges = std::vector<CharacterRange>;
  EXPECT_EQ(MarkedRanges(U"int counter = 12;", U"int count = 10;", false), (Ranges{{9, 11}, {15, 17}}));
  EXPECT_EQ(MarkedRanges(U"int count = 10;", U"int counter = 12;", false), (Ranges{{13, 15}}));
  EXPECT_EQ(MarkedRanges(U"Äbc and more", U"äbc", true), (Ranges{{3, 12}}));
}

TEST_F(Comparing, WalksBinaryDifferencesAcrossBlocks) {
  std::string left(900'000, 'x'), right = left + "y";
  right[0] = right[8] = right[262'143] = right[262'144] = 'y';
  const auto comparison = Compare(left, right, {.binary = true});
  EXPECT_EQ(comparison->CountDifferences(scan), 3);
  EXPECT_EQ(comparison->FindNextDifference(0, scan), 0);
  EXPECT_EQ(comparison->FindNextDifference(1, scan), 32767);
  EXPECT_EQ(comparison->FindNextDifference(32768, scan), 112'500);
  EXPECT_EQ(comparison->FindPreviousDifference(112'499, scan), 32767);
  EXPECT_EQ(comparison->FindPreviousDifference(1, scan), std::nullopt);
  Make("left", "cut meanwhile");
  comparison->CountDifferences(scan);
  EXPECT_TRUE(scan.readError);
}

TEST_F(Comparing, AFileThatMayNotBeReadIsNotCalledMissing) {
  ASSERT_TRUE(Shell("mkfifo pipe && echo a > a"));
  const std::string file = At("a"), pipe = At("pipe"), none = At("none");
  const auto outcome = [](const std::string& left, const std::string& right) {
    CompareRequest request;
    request.paths[kLeft] = left;
    request.paths[kRight] = right;
    return CompareFiles(request, {}).outcome;
  };
  for (const std::string& right : {none, std::string()})
    EXPECT_EQ(outcome(file, right), CompareResult::RightMissing);
  EXPECT_EQ(outcome(file, pipe), CompareResult::RightDenied);
  EXPECT_EQ(outcome(pipe, file), CompareResult::LeftDenied);
}

TEST_F(Comparing, SearchVisitsTheHitsOfBothFilesInOrder) {
  const std::string filler(3'000'000, '-');
  const auto comparison = Compare("a\nb\nxx\n" + filler + "\nc\n", "a\nx\nd\n" + filler + "\ncx\n");
  const TextPattern pattern("X", {});
  for (const bool backwards : {false, true}) {
    std::string rows;
    SearchPlace place = SearchPlace::InView(*comparison, 0, comparison->Rows(), backwards);
    while ((place = SearchBothFiles(*comparison, pattern, place, backwards, scan)).row >= 0)
      rows += std::to_string(place.row) + (place.marks[kLeft] ? "l" : "r");
    EXPECT_EQ(rows, backwards ? "4r2l2l1r" : "1r2l2l4r");
  }
}

}  // namespace

}  // namespace tools
