#include "foundation/files/checksums.h"

#include <libdeflate.h>
#include <zlib.h>

#include <algorithm>
#include <bit>
#include <cmath>
#include <cstring>

namespace {

const Bytef* Bytes(std::string_view text) {
  return reinterpret_cast<const Bytef*>(text.data());
}

std::uint32_t LittleWord(const std::uint8_t* bytes) {
  return bytes[0] | bytes[1] << 8 | bytes[2] << 16 | static_cast<std::uint32_t>(bytes[3]) << 24;
}

std::uint32_t BigWord(const std::uint8_t* bytes) {
  return __builtin_bswap32(LittleWord(bytes));
}

// The constants of MD5 are the sines of 1 to 64.
const std::array<std::uint32_t, 64>& Sines() {
  static const std::array<std::uint32_t, 64> sines = [] {
    std::array<std::uint32_t, 64> table;
    for (int i = 0; i < 64; ++i)
      table[i] = static_cast<std::uint32_t>(std::fabs(std::sin(i + 1)) * 4294967296.0);
    return table;
  }();
  return sines;
}

std::uint64_t Mix(std::uint64_t a, std::uint64_t b) {
  const auto product = static_cast<unsigned __int128>(a) * b;
  return static_cast<std::uint64_t>(product) ^ static_cast<std::uint64_t>(product >> 64);
}

}  // namespace

std::uint32_t Crc32(std::string_view bytes, std::uint32_t before) {
  return bytes.empty() ? before : libdeflate_crc32(before, bytes.data(), bytes.size());
}

std::uint32_t Crc32Step(std::uint32_t crc, std::uint8_t byte) {
  static const z_crc_t* const table = get_crc_table();
  return table[(crc ^ byte) & 0xFF] ^ crc >> 8;
}

std::uint64_t MixedHash(std::string_view bytes) {
  constexpr std::uint64_t kFirst = 0x9E3779B97F4A7C15, kSecond = 0xD6E8FEB86659FD93;
  std::uint64_t hash = Mix(kFirst, bytes.size() ^ kSecond);
  for (; bytes.size() >= 8; bytes.remove_prefix(8)) {
    std::uint64_t word;
    std::memcpy(&word, bytes.data(), 8);
    hash = Mix(hash ^ word, kFirst) + word;
  }
  std::uint64_t rest = 0;
  if (!bytes.empty()) std::memcpy(&rest, bytes.data(), bytes.size());
  return Mix(hash ^ rest, kSecond) + hash;
}

void BlockDigest::Update(std::string_view bytes) {
  while (!bytes.empty()) {
    const std::size_t filled = length_ % 64, count = std::min(64 - filled, bytes.size());
    if (count == 64) {
      Transform(Bytes(bytes));
    } else {
      std::memcpy(block_.data() + filled, bytes.data(), count);
      if (filled + count == 64) Transform(block_.data());
    }
    length_ += count;
    bytes.remove_prefix(count);
  }
}

std::string BlockDigest::Finish(bool bigEndian, int words) {
  const std::uint64_t bits = length_ * 8;
  const std::size_t zeros = (119 - length_ % 64) % 64;
  std::string end = '\x80' + std::string(zeros, '\0');
  for (int i = 0; i < 8; ++i) end += static_cast<char>(bits >> 8 * (bigEndian ? 7 - i : i));
  Update(end);
  std::string digest;
  for (int word = 0; word < words; ++word)
    for (int i = 0; i < 4; ++i) digest += static_cast<char>(state_[word] >> 8 * (bigEndian ? 3 - i : i));
  return digest;
}

void Md4::Transform(const std::uint8_t* block) {
  static constexpr int kShifts[3][4] = {{3, 7, 11, 19}, {3, 5, 9, 13}, {3, 9, 11, 15}};
  static constexpr int kOrder[3][16] = {{0, 1, 2, 3, 4, 5, 6, 7, 8, 9, 10, 11, 12, 13, 14, 15},
                                        {0, 4, 8, 12, 1, 5, 9, 13, 2, 6, 10, 14, 3, 7, 11, 15},
                                        {0, 8, 4, 12, 2, 10, 6, 14, 1, 9, 5, 13, 3, 11, 7, 15}};
  static constexpr std::uint32_t kAdd[3] = {0, 0x5A827999, 0x6ED9EBA1};
  auto [a, b, c, d, unused] = state_;
  for (int i = 0; i < 48; ++i) {
    const int round = i / 16;
    const std::uint32_t mixed = round == 0   ? (b & c) | (~b & d)
                                : round == 1 ? (b & c) | (b & d) | (c & d)
                                             : b ^ c ^ d;
    const std::uint32_t sum = a + mixed + LittleWord(block + 4 * kOrder[round][i % 16]) + kAdd[round];
    a = d;
    d = c;
    c = b;
    b = std::rotl(sum, kShifts[round][i % 4]);
  }
  state_ = {state_[0] + a, state_[1] + b, state_[2] + c, state_[3] + d, unused};
}

void Md5::Transform(const std::uint8_t* block) {
  static constexpr int kShifts[4][4] = {{7, 12, 17, 22}, {5, 9, 14, 20}, {4, 11, 16, 23}, {6, 10, 15, 21}};
  static constexpr int kStep[4] = {1, 5, 3, 7}, kStart[4] = {0, 1, 5, 0};
  const auto& sines = Sines();
  std::uint32_t words[16];
  for (int i = 0; i < 16; ++i) words[i] = LittleWord(block + 4 * i);
  auto [a, b, c, d, unused] = state_;
#pragma GCC unroll 64
  for (int i = 0; i < 64; ++i) {
    const int round = i / 16;
    const std::uint32_t mixed = round == 0   ? d ^ (b & (c ^ d))
                                : round == 1 ? (d & b) + (~d & c)
                                : round == 2 ? b ^ c ^ d
                                             : c ^ (b | ~d);
    const std::uint32_t sum = a + mixed + words[(kStart[round] + kStep[round] * i) % 16] + sines[i];
    a = d;
    d = c;
    c = b;
    b += std::rotl(sum, kShifts[round][i % 4]);
  }
  state_ = {state_[0] + a, state_[1] + b, state_[2] + c, state_[3] + d, unused};
}

void Sha1::Transform(const std::uint8_t* block) {
  static constexpr std::uint32_t kAdd[4] = {0x5A827999, 0x6ED9EBA1, 0x8F1BBCDC, 0xCA62C1D6};
  std::uint32_t words[80];
  for (int i = 0; i < 16; ++i) words[i] = BigWord(block + 4 * i);
  for (int i = 16; i < 80; ++i)
    words[i] = std::rotl(words[i - 3] ^ words[i - 8] ^ words[i - 14] ^ words[i - 16], 1);
  auto [a, b, c, d, e] = state_;
  for (int i = 0; i < 80; ++i) {
    const int round = i / 20;
    const std::uint32_t mixed = round == 0   ? (b & c) | (~b & d)
                                : round == 2 ? (b & c) | (b & d) | (c & d)
                                             : b ^ c ^ d;
    const std::uint32_t sum = std::rotl(a, 5) + mixed + e + words[i] + kAdd[round];
    e = d;
    d = c;
    c = std::rotl(b, 30);
    b = a;
    a = sum;
  }
  state_ = {state_[0] + a, state_[1] + b, state_[2] + c, state_[3] + d, state_[4] + e};
}

std::string HexDigits(std::string_view bytes) {
  std::string text;
  for (unsigned char byte : bytes) {
    text += "0123456789abcdef"[byte >> 4];
    text += "0123456789abcdef"[byte & 15];
  }
  return text;
}
