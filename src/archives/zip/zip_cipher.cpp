#include "archives/zip/zip_cipher.h"

#include <random>

#include "foundation/files/checksums.h"

namespace archives {

ZipCipher::ZipCipher(std::string_view password) {
  for (char byte : password) Update(byte);
}

std::uint8_t ZipCipher::StreamByte() const {
  const std::uint32_t key = (keys_[2] | 2) & 0xFFFF;
  return static_cast<std::uint8_t>(key * (key ^ 1) >> 8);
}

void ZipCipher::Update(std::uint8_t plain) {
  keys_[0] = Crc32Step(keys_[0], plain);
  keys_[1] = (keys_[1] + (keys_[0] & 0xFF)) * 134775813 + 1;
  keys_[2] = Crc32Step(keys_[2], keys_[1] >> 24);
}

void ZipCipher::Encrypt(std::span<char> bytes) {
  for (char& byte : bytes) {
    const std::uint8_t stream = StreamByte();
    Update(byte);
    byte ^= stream;
  }
}

void ZipCipher::Decrypt(std::span<char> bytes) {
  for (char& byte : bytes) Update(byte ^= StreamByte());
}

std::string ZipCipher::MakeHeader(std::uint16_t check) {
  thread_local std::random_device random("/dev/urandom");
  std::string header;
  while (header.size() < kHeaderSize - 2) header += static_cast<char>(random());
  header += {static_cast<char>(check), static_cast<char>(check >> 8)};
  Encrypt(header);
  return header;
}

}  // namespace archives
