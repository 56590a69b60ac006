#include "archives/tar/tar_header.h"

#include <algorithm>

#include "archives/tar/tar_walk.h"

namespace archives {
namespace {

using namespace std::string_view_literals;

struct Field {
  std::size_t at, size;
};
constexpr Field kName{0, 100}, kMode{100, 8}, kOwnerNumbers{108, 16}, kSize{124, 12}, kTime{136, 12},
    kSum{148, 8}, kType{156, 1}, kLink{157, 100}, kMagic{257, 8}, kOwnerNames{265, 64}, kPrefix{345, 155};
constexpr std::uint64_t kLargestOctal = 077777777777;

std::string Octal(std::uint64_t number, std::size_t digits) {
  std::string text(digits, '0');
  for (; digits > 0; number >>= 3) text[--digits] = static_cast<char>('0' + (number & 7));
  return text;
}

// From 8 GB on in binary, as GNU has it.
std::string SizeText(std::uint64_t size) {
  if (size <= kLargestOctal) return Octal(size, kSize.size - 1);
  std::string text(kSize.size, '\0');
  for (std::size_t i = text.size(); size > 0; size >>= 8) text[--i] = static_cast<char>(size);
  text[0] = '\x80';
  return text;
}

// Under GNU's magic other programs ignore the prefix.
std::string Block(const TarHeader& header, std::string_view name, std::string_view prefix = {}) {
  std::string block(kTarBlock, '\0');
  const auto put = [&](Field field, std::string_view text) { text.copy(&block[field.at], field.size); };
  put(kName, name);
  put(kMode, Octal(header.mode & 07777, 6) + " ");
  put(kSize, SizeText(header.size));
  put(kTime, Octal(std::clamp<FileTime>(header.time / 1'000'000'000, 0, kLargestOctal), kTime.size - 1));
  put(kType, {&header.type, 1});
  put(kLink, header.link);
  put(kMagic, prefix.empty() ? "ustar  "sv : "ustar\00000"sv);
  put(kPrefix, prefix);
  if (header.ownerFrom.size() == block.size())
    for (const Field field : {kOwnerNumbers, kOwnerNames}) put(field, header.ownerFrom.substr(field.at));
  put(kSum, Octal(TarHeaderSum(block), kSum.size - 1));
  return block;
}

std::string LongRecord(char type, const std::string& text, FileTime time) {
  return Block({.type = type, .size = text.size() + 1, .time = time}, "././@LongLink") + text + '\0' +
         TarPadding(text.size() + 1);
}

}  // namespace

std::optional<std::string> TarHeaderBlocks(const TarHeader& header, bool longRecords) {
  const std::string_view name = header.name;
  const bool longName = name.size() > kName.size, longLink = header.link.size() > kLink.size;
  if (!longName && !longLink) return Block(header, name);
  if (longRecords)
    return (longLink ? LongRecord('K', header.link, header.time) : "") +
           (longName ? LongRecord('L', header.name, header.time) : "") + Block(header, name);
  if (longLink) return std::nullopt;
  const std::size_t cut = name.rfind('/', std::min(kPrefix.size, name.size() - 2));
  if (cut == name.npos || cut == 0 || name.size() - cut - 1 > kName.size) return std::nullopt;
  return Block(header, name.substr(cut + 1), name.substr(0, cut));
}

std::string TarPadding(std::uint64_t size) {
  return std::string(-size % kTarBlock, '\0');
}

}  // namespace archives
