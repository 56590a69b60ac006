#include "viewer/formats/rich_text.h"

#include <algorithm>
#include <optional>
#include <span>
#include <utility>

#include "foundation/text/charset.h"
#include "platform/ascii.h"
#include "platform/unicode.h"

namespace viewer {
namespace {

constexpr std::size_t kDeepest = 1000;  // deeper groups share one state

constexpr std::pair<std::string_view, std::string_view> kSigns[] = {
    {"par", "\n"},   {"line", "\n"},   {"row", "\n"},    {"sect", "\n"},     {"page", "\n"},
    {"\n", "\n"},    {"\r", "\n"},     {"tab", "\t"},    {"cell", "\t"},     {"emdash", "—"},
    {"endash", "–"}, {"lquote", "‘"},  {"rquote", "’"},  {"ldblquote", "“"}, {"rdblquote", "”"},
    {"bullet", "•"}, {"emspace", " "}, {"enspace", " "}, {"~", "\u00A0"},    {"_", "-"}};
constexpr std::string_view kSkippedGroups[] = {
    "*",         "fonttbl",           "stylesheet", "info",    "pict",    "object",  "header",    "headerl",
    "headerr",   "headerf",           "footer",     "footerl", "footerr", "footerf", "footnote",  "fldinst",
    "listtable", "listoverridetable", "revtbl",     "filetbl", "xe",      "tc",      "nonshppict"};
constexpr std::string_view kUnderlines[] = {"ul", "uld", "uldash", "uldb", "ulth", "ulw", "ulwave"};

bool Among(std::span<const std::string_view> words, std::string_view word) {
  return std::ranges::find(words, word) != words.end();
}

class Parser {
 public:
  explicit Parser(std::string_view rtf) : rest_(rtf.substr(std::min(rtf.find('{'), rtf.size()))) {}

  RichText Run(const std::stop_token& stop) {
    while (!rest_.empty() && !stop.stop_requested()) {
      const char c = Take();
      if (c == '\\')
        Control();
      else if (c == '{')
        Open();
      else if (c == '}')
        Close();
      else if (c != '\r' && c != '\n')
        Byte(c);
    }
    FlushBytes();
    return std::move(runs_);
  }

 private:
  enum class Goes { Text, Colors, Nowhere };
  struct State {
    RichStyle style;
    Goes goes = Goes::Text;
    int standIns = 1;  // characters behind each \u, for readers that do not know it
  };

  char Take() {
    const char c = rest_.front();
    rest_.remove_prefix(1);
    return c;
  }

  void Open() {
    FlushBytes();
    if (++depth_ <= kDeepest) outer_.push_back(state_);
    toSkip_ = 0;
  }
  void Close() {
    FlushBytes();
    if (depth_ <= 1) {
      rest_ = {};
    } else if (depth_-- <= kDeepest) {
      state_ = outer_.back();
      outer_.pop_back();
    }
    toSkip_ = 0;
  }

  std::optional<int> Number() {
    const bool negative = rest_.size() > 1 && rest_[0] == '-' && IsDigit(rest_[1]);
    rest_.remove_prefix(negative);
    if (rest_.empty() || !IsDigit(rest_[0])) return std::nullopt;
    std::int64_t value = 0;
    while (!rest_.empty() && IsDigit(rest_[0]))
      value = std::min<std::int64_t>(10 * value + Take() - '0', INT32_MAX);
    return static_cast<int>(negative ? -value : value);
  }

  void Control() {
    if (rest_.empty()) return;
    if (rest_[0] == '\\' || rest_[0] == '{' || rest_[0] == '}') return Byte(Take());
    if (rest_[0] == '\'' && rest_.size() > 2 && HexDigit(rest_[1]) >= 0 && HexDigit(rest_[2]) >= 0) {
      Byte(static_cast<char>(16 * HexDigit(rest_[1]) + HexDigit(rest_[2])));
      return rest_.remove_prefix(3);
    }
    FlushBytes();
    const std::size_t letters = std::ranges::find_if_not(rest_, IsLetter) - rest_.begin();
    const std::string_view word = rest_.substr(0, std::max<std::size_t>(letters, 1));
    rest_.remove_prefix(word.size());
    const std::optional<int> number = letters ? Number() : std::nullopt;
    if (letters && rest_.starts_with(' ')) Take();
    if (word == "bin")
      return rest_.remove_prefix(std::min<std::size_t>(std::max(number.value_or(0), 0), rest_.size()));
    if (Among(kSkippedGroups, word)) state_.goes = Goes::Nowhere;
    if (state_.goes == Goes::Colors) ColorWord(word, number.value_or(0));
    if (state_.goes == Goes::Text) TextWord(word, number);
  }

  void ColorWord(std::string_view word, int value) {
    const int shift = word == "red" ? 16 : word == "green" ? 8 : word == "blue" ? 0 : -1;
    if (shift >= 0) color_ = std::max(color_, 0) | (value & 255) << shift;
  }

  void TextWord(std::string_view word, std::optional<int> number) {
    RichStyle& style = state_.style;
    const int value = number.value_or(0);
    if (word == "b") style.bold = number != 0;
    if (word == "i") style.italic = number != 0;
    if (Among(kUnderlines, word)) style.underline = number != 0;
    if (word == "ulnone") style.underline = false;
    if (word == "plain") style = {};
    if (word == "fs" && value > 0) style.halfPoints = std::clamp(value, 2, 1000);
    if (word == "cf") style.color = value >= 0 && value < std::ssize(colors_) ? colors_[value] : -1;
    if (word == "colortbl") state_.goes = Goes::Colors;
    if (word == "ansicpg" && value > 0) codePage_ = value;
    if (word == "uc") state_.standIns = value;
    if (word == "u" && number) Unit(static_cast<char16_t>(value));
    for (const auto& [name, text] : kSigns)
      if (word == name) Add(text);
  }

  void Unit(char16_t unit) {
    const char16_t lead = std::exchange(lead_, (unit & 0xFC00) == 0xD800 ? unit : 0);
    toSkip_ = state_.standIns;
    if (lead_) return;
    char32_t c = unit < ' ' ? ' ' : unit;
    if ((unit & 0xFC00) == 0xDC00) c = lead ? 0x10000 + ((lead & 0x3FF) << 10) + (unit & 0x3FF) : 0xFFFD;
    std::string text;
    AppendCharacter(text, c);
    Add(text);
  }

  void Byte(char byte) {
    if (toSkip_ > 0)
      --toSkip_;
    else if (state_.goes == Goes::Colors && byte == ';')
      colors_.push_back(std::exchange(color_, -1));
    else if (state_.goes == Goes::Text && byte)
      bytes_ += byte;
  }
  // Collected and decoded together, because a character may have several bytes.
  void FlushBytes() {
    if (!bytes_.empty()) Add(Decode(std::exchange(bytes_, {}), codePage_));
  }
  void Add(std::string_view text) {
    if (runs_.empty() || runs_.back().style != state_.style) runs_.push_back({"", state_.style});
    runs_.back().text += text;
  }

  std::string_view rest_;
  RichText runs_;
  State state_;
  std::vector<State> outer_;
  std::vector<int> colors_;
  std::string bytes_;
  std::size_t depth_ = 0;
  int codePage_ = AnsiCodePage(), color_ = -1, toSkip_ = 0;
  char16_t lead_ = 0;
};

}  // namespace

RichText ParseRtf(std::string_view rtf, const std::stop_token& stop) {
  return Parser(rtf).Run(stop);
}

}  // namespace viewer
