// Two files in rows of eight bytes at equal offsets. The files stay on the disk and are read block by block,
// so they may have any size.
#pragma once

#include "platform/files/file.h"
#include "tools/compare/comparison.h"

namespace tools {

class BinaryComparison : public Comparison {
 public:
  static constexpr int kRowBytes = 8, kBlockRows = 32768;

  explicit BinaryComparison(BySide<File> files) : files_(std::move(files)) {}

  struct Block {
    BySide<std::string> bytes;
    bool readError = false;
    std::string_view Row(Side side, int row) const;  // `row` counts from the beginning of the files
  };
  Block ReadBlock(int number) const;

  int Rows() const override;  // as many as a list can count
  std::uint64_t Size(Side side) const override { return files_[side].OpenedSize(); }
  std::size_t Read(Side side, std::uint64_t position, char* to, std::size_t count, Scan& scan) const override;
  std::uint64_t RowToOffset(Side side, int row) const override;
  int OffsetToRow(Side side, std::uint64_t offset) const override;

 private:
  RowFinder Finder(Scan& scan) const override;

  BySide<File> files_;
};

}  // namespace tools
