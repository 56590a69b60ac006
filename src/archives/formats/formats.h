// The archive formats that are read without a plug-in: one row each (formats.cpp).
#pragma once

#include <cstdint>
#include <memory>
#include <span>

#include "archives/archive.h"

namespace archives {

struct ArchiveFormat {
  int type;
  const char* name;  // in front of typed archives, and for Enter on a packed file
  std::unique_ptr<Archive> (*read)(ArchiveFile);
  std::uint32_t decoded;                      // bit n: its method n can be unpacked here
  std::span<const char* const> methods = {};  // their names, from method 0 on
  std::size_t numberWidth = 5;                // a method without a name is shown as a number of this width
};
constexpr std::uint32_t kDecodesAll = ~0u;

const ArchiveFormat* FindFormat(int type);  // null: a plug-in's, or no archive

}  // namespace archives
