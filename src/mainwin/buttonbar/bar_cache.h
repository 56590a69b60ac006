// The picture of all buttons of a bar, kept beside its file so that no icon has to be looked for at start.
#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <string_view>

#include "mainwin/buttonbar/bar_file.h"
#include "platform/files/entry.h"

struct BarColors {
  std::uint32_t face, shadow, light;  // 0x00BBGGRR
};

std::string BarCacheFileName(std::string_view barFile);
std::uint32_t ComputeBarCacheKey(std::string_view barFile, const BarStyle& style, const BarColors& colors);

// Pixels are rows from the bottom up, each pixel blue, green, red, each row filled up to four bytes.
struct BarCache {
  std::string file;
  std::uint32_t key;
  int width, height;

  std::optional<std::string> Load(FileTime notBefore) const;
  void Save(std::string_view pixels) const;  // the bar works without, so a failure is none

 private:
  std::string Header() const;
  std::uint32_t Bytes() const { return (width * 3 + 3) / 4 * 4 * height; }
};
