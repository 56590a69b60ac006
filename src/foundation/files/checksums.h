// Checksums and digests. Crc32 takes a long text in pieces: each call gets the result of the one before.
#pragma once

#include <nettle/md4.h>
#include <nettle/md5.h>
#include <nettle/sha1.h>

#include <cstdint>
#include <string>
#include <string_view>

std::uint32_t Crc32(std::string_view bytes, std::uint32_t before = 0);
// One byte of a CRC, without the inversions at its beginning and end. ZIP's encryption computes its keys so.
std::uint32_t Crc32Step(std::uint32_t crc, std::uint8_t byte);
// Faster than a CRC, for telling whether something has changed while the program runs. Never store it:
// another version may compute another value.
std::uint64_t MixedHash(std::string_view bytes);

// A digest of nettle's. Update takes the text in pieces of any length; Final gives the digest as bytes, and
// the object then begins anew.
template <class Context, auto init, auto update, auto digest, std::size_t size>
class NettleDigest {
 public:
  NettleDigest() { init(&context_); }
  void Update(std::string_view bytes) {
    update(&context_, bytes.size(), reinterpret_cast<const std::uint8_t*>(bytes.data()));
  }
  std::string Final() {
    std::string bytes(size, '\0');
    digest(&context_, size, reinterpret_cast<std::uint8_t*>(bytes.data()));
    return bytes;
  }

 private:
  Context context_;
};
using Md4 = NettleDigest<md4_ctx, nettle_md4_init, nettle_md4_update, nettle_md4_digest, MD4_DIGEST_SIZE>;
using Md5 = NettleDigest<md5_ctx, nettle_md5_init, nettle_md5_update, nettle_md5_digest, MD5_DIGEST_SIZE>;
using Sha1 =
    NettleDigest<sha1_ctx, nettle_sha1_init, nettle_sha1_update, nettle_sha1_digest, SHA1_DIGEST_SIZE>;

std::string HexDigits(std::string_view bytes);  // lower case, as digests are written
