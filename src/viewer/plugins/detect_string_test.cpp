#include "viewer/plugins/detect_string.h"

#include <gtest/gtest.h>

namespace viewer {

TEST(DetectString, Evaluates) {
  const DetectedFile file{"TXT", 5'000'000'000, "MZ Hello"};
  const std::pair<const char*, bool> cases[] = {{"ext=\"TXT\" ", true},      {"EXT=\"txt\"", false},
                                                {"EXT=\"\"", false},         {"SIZE=2147483647", true},
                                                {"[0]=\"M\"&[1]=$5A", true}, {"[0]=\"MZ\"", false},
                                                {"[99]=0|[99]", false},      {"1|0&0", true},
                                                {"(1|0)&0", false},          {"!(FORCE)", true},
                                                {"FIND(\"hello\")", false},  {"FINDI(\"hello\")", true},
                                                {"FIND(1=1)", false},        {"MULTIMEDIA", true},
                                                {"\"AB\"<EXT", true},        {"1<EXT|EXT>1|-5", false},
                                                {"2=2=1 & 1!=2", true}};
  for (const auto& [text, accepted] : cases) {
    EXPECT_EQ(DetectString(text).Failure(), DetectString::kNone) << text;
    EXPECT_EQ(DetectString(text).Accepts(file), accepted) << text;
  }
}

TEST(DetectString, TellsWhereItIsWrong) {
  const std::tuple<const char*, int, std::size_t> cases[] = {
      {"FIND (1)", 1, 5}, {"  ", 2, 2},    {"1& ?", 2, 3}, {"1&[2", 3, 2},
      {"!(1", 4, 3},      {"1=\"a", 5, 2}, {"1)&2", 6, 2}};
  for (const auto& [text, error, offset] : cases) {
    EXPECT_EQ(DetectString(text).Failure(), error) << text;
    EXPECT_EQ(DetectString(text).FailureOffset(), offset) << text;
  }
}

}  // namespace viewer
