// Two files line by line. Equal lines share a row; after a difference the nearest rare line that both have
// brings them together again.
#pragma once

#include <memory>

#include "platform/errors.h"
#include "tools/compare/compared_line.h"
#include "tools/compare/comparison.h"

namespace tools {

constexpr std::size_t kLongestShownLine = 16350;  // bytes

class TextComparison : public Comparison {
 public:
  static constexpr int kGap = -1;

  struct Text {
    std::string bytes;
    Units units = Units::Bytes;
  };
  // Error 8 (out of memory): the file is too large to be compared as text.
  [[nodiscard]] static IoError Load(const std::string& path, std::string& bytes, const std::stop_token& stop);

  // When stopped, it has no rows.
  TextComparison(BySide<Text> texts, const TextRules& rules, const std::stop_token& stop = {});

  const TextRules& Rules() const { return rules_; }
  int LineInRow(Side side, int row) const;  // counted from 0, or kGap
  ComparedLine Line(Side side, int line) const;
  bool Differs(int row) const;
  std::size_t WidestLine() const {
    return std::max(files_[kLeft].widest, files_[kRight].widest);
  }  // columns, at most

  int Rows() const override;
  std::uint64_t Size(Side side) const override { return files_[side].text.bytes.size(); }
  std::size_t Read(Side side, std::uint64_t position, char* to, std::size_t count, Scan& scan) const override;
  std::uint64_t RowToOffset(Side side, int row) const override;
  int OffsetToRow(Side side, std::uint64_t offset) const override;

 private:
  struct Span {
    std::uint32_t start, length;
  };
  struct Lines {
    Text text;
    std::vector<Span> spans;
    std::vector<std::uint32_t> ids;  // equal for equal lines; 0 for empty ones
    std::vector<int> inRow;
    std::size_t widest = 0;
  };

  RowFinder Finder(Scan& scan) const override;
  static std::vector<Span> SplitLines(const Text& text);
  std::vector<std::uint64_t> HashLines(Side side, const std::stop_token& stop);
  std::size_t NumberLines(const BySide<std::vector<std::uint64_t>>& hashes, const std::stop_token& stop);
  void AlignLines(std::size_t distinct);

  const TextRules rules_;
  BySide<Lines> files_;
};

}  // namespace tools
