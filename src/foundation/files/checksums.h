// Checksums and digests. A running value begins with the default and is complete after every piece.
#pragma once

#include <array>
#include <cstdint>
#include <string>
#include <string_view>

std::uint32_t Crc32(std::string_view bytes, std::uint32_t before = 0);
// The bare step for one byte, without the inversions at beginning and end: what ZIP's keys are made with.
std::uint32_t Crc32Step(std::uint32_t crc, std::uint8_t byte);
// Tells whether something is still the same. Never stored: another version may compute another value.
std::uint64_t MixedHash(std::string_view bytes);

// Cuts what it gets into blocks of 64 bytes and completes the last one.
class BlockDigest {
 public:
  virtual ~BlockDigest() = default;
  void Update(std::string_view bytes);

 protected:
  std::string Finish(bool bigEndian, int words);  // the object is used up
  virtual void Transform(const std::uint8_t* block) = 0;
  std::array<std::uint32_t, 5> state_ = {0x67452301, 0xEFCDAB89, 0x98BADCFE, 0x10325476, 0xC3D2E1F0};

 private:
  std::array<std::uint8_t, 64> block_;
  std::uint64_t length_ = 0;
};

class Md4 : public BlockDigest {
 public:
  std::string Final() { return Finish(false, 4); }  // 16 bytes

 private:
  void Transform(const std::uint8_t* block) override;
};

class Md5 : public BlockDigest {
 public:
  std::string Final() { return Finish(false, 4); }  // 16 bytes

 private:
  void Transform(const std::uint8_t* block) override;
};

class Sha1 : public BlockDigest {
 public:
  std::string Final() { return Finish(true, 5); }  // 20 bytes

 private:
  void Transform(const std::uint8_t* block) override;
};

std::string HexDigits(std::string_view bytes);  // lower case, as digests are written
