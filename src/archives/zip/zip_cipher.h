// ZIP's traditional encryption: three keys that run along with the data of one entry.
#pragma once

#include <cstddef>
#include <cstdint>
#include <span>
#include <string>
#include <string_view>

namespace archives {

class ZipCipher {
 public:
  static constexpr std::size_t kHeaderSize = 12;

  explicit ZipCipher(std::string_view password);  // its bytes
  void Encrypt(std::span<char> bytes);
  void Decrypt(std::span<char> bytes);
  // The encrypted bytes in front of an entry's data: ten random ones and `check`, which is the upper half of
  // the CRC or, with a data descriptor, the DOS time.
  std::string MakeHeader(std::uint16_t check);

 private:
  std::uint8_t StreamByte() const;
  void Update(std::uint8_t plain);
  std::uint32_t keys_[3] = {0x12345678, 0x23456789, 0x34567890};
};

}  // namespace archives
