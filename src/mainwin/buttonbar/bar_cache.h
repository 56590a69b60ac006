// The picture of all buttons of a bar, kept beside its file so that no icon has to be looked for at start:
//
//   const BarCache cache{BarCacheFileName(file), ComputeBarCacheKey(file, style, colors), width, height};
//   if (const auto pixels = cache.Load(changed)) ...  // else draw the buttons, then cache.Save(pixels)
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
// Another bar file, style or colour gives another key, and the old picture is not used.
std::uint32_t ComputeBarCacheKey(std::string_view barFile, const BarStyle& style, const BarColors& colors);

// Pixels are rows from the bottom up, each pixel blue, green, red, each row filled up to four bytes.
struct BarCache {
  std::string file;
  std::uint32_t key;
  int width, height;

  // The pixels. Nothing when the picture is older than `notBefore`, has another key or size, or is missing.
  std::optional<std::string> Load(FileTime notBefore) const;
  void Save(std::string_view pixels) const;  // a failure is none: the next start draws the buttons anew

 private:
  std::string Header() const;
  std::uint32_t Bytes() const { return (width * 3 + 3) / 4 * 4 * height; }
};
