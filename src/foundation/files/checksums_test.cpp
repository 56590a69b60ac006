#include "foundation/files/checksums.h"

#include <gtest/gtest.h>

namespace {

template <class Digest>
std::string Of(std::string_view text, std::size_t piece) {
  Digest digest;
  for (std::size_t at = 0; at < text.size(); at += piece) digest.Update(text.substr(at, piece));
  return HexDigits(digest.Final());
}

}  // namespace

TEST(Checksums, Running) {
  EXPECT_EQ(Crc32("123456789"), 0xCBF43926u);
  EXPECT_EQ(Crc32("56789", Crc32("1234")), 0xCBF43926u);
  std::uint32_t crc = 0xFFFFFFFF;
  for (char c : std::string("123456789")) crc = Crc32Step(crc, static_cast<std::uint8_t>(c));
  EXPECT_EQ(~crc, 0xCBF43926u);
  EXPECT_NE(MixedHash("a.txt 100 b.txt 200"), MixedHash("a.txt 200 b.txt 100"));
  EXPECT_NE(MixedHash("a"), MixedHash(std::string_view("a\0", 2)));
}

TEST(Checksums, Digests) {
  // 10000 bytes; the expected values are those of md5sum, sha1sum and openssl.
  std::string text;
  for (int i = 0; i < 10000; ++i) text += static_cast<char>('a' + i % 26);
  for (std::size_t piece : {1u, 55u, 64u, 100u, 4096u, 10000u}) {
    EXPECT_EQ(Of<Md5>(text, piece), "4dc94d33774d650f84cb896a7ba9b558") << piece;
    EXPECT_EQ(Of<Sha1>(text, piece), "e1b0a7759126cbd0c0aa7bccf5f318c96dcb545d") << piece;
    EXPECT_EQ(Of<Md4>(text, piece), "a1f233e32128f8c3d72e457956464c14") << piece;
  }
  EXPECT_EQ(Of<Md5>("abc", 3), "900150983cd24fb0d6963f7d28e17f72");
  EXPECT_EQ(Of<Md5>("", 3), "d41d8cd98f00b204e9800998ecf8427e");
  EXPECT_EQ(Of<Md4>("abc", 3), "a448017aaf21d8525fc10ae87aa6729d");
  EXPECT_EQ(Of<Sha1>("abc", 3), "a9993e364706816aba3e25717850c26c9cd0d89d");
  EXPECT_EQ(Of<Md5>(std::string(56, 'x'), 64), "668a72d5ba17f08e62dabcafad6db14b");
}
