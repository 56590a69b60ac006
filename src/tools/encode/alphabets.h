// The alphabets that write six bits as one character.
#pragma once

#include <array>
#include <cstdint>
#include <string_view>

namespace tools {

class Alphabet {
 public:
  static constexpr std::uint8_t kIllegal = 0xFF;

  // `otherZero` is a second way to write 0, which is read too.
  constexpr Alphabet(std::string_view letters, char otherZero = 0) : letters_(letters) {
    values_.fill(kIllegal);
    for (std::uint8_t value = 0; value < 64; ++value) values_[letters[value]] = value;
    if (otherZero) values_[otherZero] = 0;
  }

  char Letter(unsigned bits) const { return letters_[bits & 63]; }
  std::uint8_t Value(char letter) const { return values_[static_cast<unsigned char>(letter)]; }
  bool Has(char letter) const { return Value(letter) != kIllegal; }

 private:
  std::string_view letters_;
  std::array<std::uint8_t, 256> values_{};
};

inline constexpr Alphabet kUue(R"(`!"#$%&'()*+,-./0123456789:;<=>?@ABCDEFGHIJKLMNOPQRSTUVWXYZ[\]^_)", ' ');
inline constexpr Alphabet kXxe("+-0123456789ABCDEFGHIJKLMNOPQRSTUVWXYZabcdefghijklmnopqrstuvwxyz");
inline constexpr Alphabet kBase64("ABCDEFGHIJKLMNOPQRSTUVWXYZabcdefghijklmnopqrstuvwxyz0123456789+/");
inline constexpr Alphabet kBinHex(R"(!"#$%&'()*+,-012345689@ABCDEFGHIJKLMNPQRSTUVXYZ[`abcdefhijklmpqr)");

// The checksum of "sum -r".
inline std::uint16_t BsdSum(std::string_view bytes, std::uint16_t sum) {
  for (const unsigned char byte : bytes) sum = static_cast<std::uint16_t>(sum >> 1 | sum << 15) + byte;
  return sum;
}

}  // namespace tools
