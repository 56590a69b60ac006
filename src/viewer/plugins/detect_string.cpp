#include "viewer/plugins/detect_string.h"

#include <algorithm>
#include <optional>

#include "foundation/text/charset.h"
#include "platform/ascii.h"
#include "platform/unicode.h"

namespace viewer {
namespace {

constexpr std::size_t kHead = 8192;

bool Holds(std::string_view head, std::string_view text, bool ignoreCase) {
  if (text.empty()) return false;
  if (!ignoreCase) return head.find(text) != head.npos;
  return Lower(Decode(head, kWesternCodePage)).find(Lower(Decode(text, kWesternCodePage))) != head.npos;
}

}  // namespace

// Precedence climbing. Every step returns false after an error.
class DetectString::Parser {
 public:
  Parser(std::string_view text, DetectString& result) : length_(text.size()), rest_(text), result_(result) {}

  bool Whole() {
    if (!Expression(kWeakest)) return false;
    return Take(")") ? Fail(kNoGroup) : rest_.empty() || Fail(kOperatorExpected);
  }

 private:
  static constexpr int kWeakest = 1, kDeepest = 200;
  struct Token {
    std::string_view text;
    Op op;
    int strength = 0;
  };

  bool Fail(Error error) {
    result_.error_ = error;
    result_.errorOffset_ = length_ - rest_.size();
    return false;
  }
  bool Add(Node node) {
    result_.nodes_.push_back(std::move(node));
    return true;
  }
  void SkipBlanks() { rest_.remove_prefix(std::min(rest_.find_first_not_of(' '), rest_.size())); }
  bool Take(std::string_view token) {
    SkipBlanks();
    if (!rest_.starts_with(token)) return false;
    rest_.remove_prefix(token.size());
    return true;
  }

  bool Expression(int strength) {
    constexpr Token kOperators[] = {{"|", Op::Or, 1},       {"&", Op::And, 2},  {"=", Op::Equal, 3},
                                    {"!=", Op::Unequal, 3}, {"<", Op::Less, 3}, {">", Op::Greater, 3}};
    if (!Operand()) return false;
    for (;;) {
      const auto next = std::ranges::find_if(
          kOperators, [&](const Token& token) { return token.strength >= strength && Take(token.text); });
      if (next == std::end(kOperators)) return true;
      if (!Expression(next->strength + 1)) return false;
      Add({next->op});
    }
  }

  bool Group() {
    if (++depth_ > kDeepest) return Fail(kOpenGroup);
    if (!Expression(kWeakest)) return false;
    --depth_;
    return Take(")") || Fail(rest_.empty() ? kOpenGroup : kOperatorExpected);
  }

  std::optional<int> Number() {
    SkipBlanks();
    const bool negative = rest_.starts_with('-');
    std::size_t at = negative || rest_.starts_with('+');
    const int base = rest_.substr(at).starts_with('$') ? 16 : 10;
    const std::size_t first = at += base == 16;
    std::int64_t value = 0;
    for (; at < rest_.size(); ++at) {
      const int digit = HexDigit(rest_[at]);
      if (digit < 0 || digit >= base || value * base + digit > std::int64_t{INT32_MAX} + negative) break;
      value = value * base + digit;
    }
    if (at == first) return std::nullopt;
    rest_.remove_prefix(at);
    return static_cast<int>(negative ? -value : value);
  }

  bool Operand() {
    constexpr Token kGroups[] = {{"!(", Op::Not}, {"FIND(", Op::Find}, {"FINDI(", Op::FindNoCase}};
    if (const auto number = Number()) return Add({Op::Number, *number});
    if (Take("(")) return Group();
    for (const Token& group : kGroups)
      if (Take(group.text)) return Group() && Add({group.op});
    if (rest_.starts_with('"')) return String();
    if (rest_.starts_with('[')) return Byte();
    std::string word;
    for (; !rest_.empty() && IsLetter(rest_[0]); rest_.remove_prefix(1)) word += rest_[0];
    return word.empty() ? Fail(kOperandExpected) : Add({Op::Word, 0, Upper(word)});
  }

  bool String() {
    const std::size_t end = rest_.find('"', 1);
    if (end == rest_.npos) return Fail(kOpenString);
    Add({Op::String, 0, std::string(rest_.substr(1, end - 1))});
    rest_.remove_prefix(end + 1);
    return true;
  }

  bool Byte() {
    const std::string_view token = rest_;
    Take("[");
    const auto offset = Number();
    if (offset && Take("]")) return Add({Op::Byte, *offset});
    rest_ = token;
    return Fail(kOpenBracket);
  }

  const std::size_t length_;
  std::string_view rest_;
  DetectString& result_;
  int depth_ = 0;
};

// A number or a text. A text of one character is its code, too; the number of any other text is -1.
struct DetectString::Value {
  std::int64_t number;
  std::string text = {};

  static Value OfCharacters(std::string_view text) {
    return {text.size() == 1 ? static_cast<unsigned char>(text[0]) : -1, std::string(text)};
  }
  bool True() const { return number > 0 || (number < 0 && !text.empty()); }
  bool Equals(const Value& other) const {
    if ((number < 0) == (other.number < 0)) return number < 0 ? text == other.text : number == other.number;
    return !text.empty() && text == other.text;
  }
  bool Below(const Value& other) const {
    return (number < 0) == (other.number < 0) && (number < 0 ? text < other.text : number < other.number);
  }
};

DetectString::DetectString(std::string_view text) {
  if (!Parser(text, *this).Whole()) nodes_.clear();
}

bool DetectString::NeedsContents() const {
  return std::ranges::any_of(nodes_, [](const Node& node) {
    return node.op == Op::Byte || node.op == Op::Find || node.op == Op::FindNoCase;
  });
}

bool DetectString::HasMultimedia() const {
  return std::ranges::any_of(
      nodes_, [](const Node& node) { return node.op == Op::Word && node.text == "MULTIMEDIA"; });
}

DetectString::Value DetectString::Leaf(const Node& node, const DetectedFile& file) {
  const std::string_view head = file.head.substr(0, kHead);
  if (node.op == Op::Number) return {node.number};
  if (node.op == Op::String) return Value::OfCharacters(node.text);
  if (node.op == Op::Byte)
    return Value::OfCharacters(
        node.number >= 0 && node.number < std::ssize(head) ? head.substr(node.number, 1) : "");
  if (node.text == "SIZE") return {std::min<std::int64_t>(file.size, INT32_MAX)};
  if (node.text == "FORCE") return {file.force};
  return {-1, node.text == "EXT" ? file.extension : node.text};
}

bool DetectString::Joined(Op op, const Value& left, const Value& right) {
  if (op == Op::And) return left.True() && right.True();
  if (op == Op::Or) return left.True() || right.True();
  if (op == Op::Less) return left.Below(right);
  if (op == Op::Greater) return right.Below(left);
  return left.Equals(right) == (op == Op::Equal);
}

bool DetectString::Accepts(const DetectedFile& file) const {
  std::vector<Value> values;
  for (const Node& node : nodes_) {
    if (node.op <= Op::Byte) {
      values.push_back(Leaf(node, file));
    } else if (node.op == Op::Not) {
      values.back() = {!values.back().True()};
    } else if (node.op <= Op::FindNoCase) {
      values.back() = {Holds(file.head.substr(0, kHead), values.back().text, node.op == Op::FindNoCase)};
    } else {
      const Value right = std::move(values.back());
      values.pop_back();
      values.back() = {Joined(node.op, values.back(), right)};
    }
  }
  return !values.empty() && values.back().True();
}

}  // namespace viewer
