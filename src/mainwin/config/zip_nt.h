// ZIP-NT 2.01, an outside packer, reads each name in a list file only up to the first blank. A copy of the
// program with one byte changed reads whole lines. Which byte depends on the build, known by its checksum.
#pragma once

#include <cstdint>
#include <string>

#include "platform/errors.h"

namespace config {

struct Fingerprint {
  std::uint32_t check = 0;
  std::uint64_t size = 0;
  bool operator==(const Fingerprint&) const = default;
};
[[nodiscard]] IoError TakeFingerprint(std::string_view program, Fingerprint& print);

constexpr int kOtherZipNt = 2;  // the value of the key zipnt for a build that the user vouches for

struct ZipNtBuild {
  Fingerprint print;
  int kind;                 // the value of zipnt
  std::size_t patchAt = 0;  // 0: it needs no patch
};
const ZipNtBuild* FindZipNtBuild(const Fingerprint& print);  // null: unknown

std::string PatchedCopyOf(std::string_view program);  // its path
// The copy is complete or absent; the program itself is never changed.
[[nodiscard]] IoError PatchZipNt(std::string_view program, const ZipNtBuild& build);

}  // namespace config
