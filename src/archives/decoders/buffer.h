// Memory for one piece of data. A thread keeps the buffers that it has used, so that a small entry costs no
// allocation and no page fault.
#pragma once

#include <cstddef>
#include <cstdint>
#include <memory>
#include <vector>

namespace archives {

class Buffer {
 public:
  static constexpr std::size_t kPiece = 256 << 10;             // what is read or handed on at a time
  static constexpr std::size_t kSize = kPiece * 3 / 2 + 1024;  // with room for a window and a match

  Buffer() {
    if (Spare().empty()) Spare().push_back(std::make_unique_for_overwrite<std::uint8_t[]>(kSize));
    bytes_ = std::move(Spare().back());
    Spare().pop_back();
  }
  ~Buffer() { Spare().push_back(std::move(bytes_)); }
  std::uint8_t* Bytes() const { return bytes_.get(); }
  char* Chars() const { return reinterpret_cast<char*>(bytes_.get()); }

 private:
  static std::vector<std::unique_ptr<std::uint8_t[]>>& Spare() {
    thread_local std::vector<std::unique_ptr<std::uint8_t[]>> spare;
    return spare;
  }
  std::unique_ptr<std::uint8_t[]> bytes_;
};

}  // namespace archives
