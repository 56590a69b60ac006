// The expression by which a plug-in says which files it wants: EXT="CSV" | (FORCE & [0]="#" & FIND("x")).
#pragma once

#include <cstdint>
#include <string>
#include <string_view>
#include <vector>

namespace viewer {

struct DetectedFile {
  std::string extension = {};  // in capitals, without the dot
  std::int64_t size = 0;
  std::string_view head = {};
  bool force = false;
};

class DetectString {
 public:
  // The user sees the number.
  enum Error { kNone, kOperatorExpected, kOperandExpected, kOpenBracket, kOpenGroup, kOpenString, kNoGroup };

  explicit DetectString(std::string_view text);
  Error Failure() const { return error_; }
  std::size_t FailureOffset() const { return errorOffset_; }

  bool NeedsContents() const;
  bool HasMultimedia() const;
  bool Accepts(const DetectedFile& file) const;  // false after a failure

 private:
  class Parser;
  enum class Op { Number, String, Word, Byte, Not, Find, FindNoCase, And, Or, Equal, Unequal, Less, Greater };
  struct Node {
    Op op;
    int number = 0;
    std::string text = {};
  };
  struct Value;
  static Value Leaf(const Node& node, const DetectedFile& file);
  static bool Joined(Op op, const Value& left, const Value& right);

  std::vector<Node> nodes_;  // in postfix order, so that a long chain needs no deep recursion
  Error error_ = kNone;
  std::size_t errorOffset_ = 0;
};

}  // namespace viewer
