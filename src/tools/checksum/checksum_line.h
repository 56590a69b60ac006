// The lines of .sfv and .md5 files.
#pragma once

#include <optional>
#include <string>
#include <string_view>
#include <vector>

namespace tools {

enum class SumKind { Crc, Md5 };

struct ChecksumLine {
  SumKind kind = SumKind::Crc;
  std::string digits;  // lower case; 8 or 32
  std::string name;    // the bytes as they stand, with any blanks around them
};

std::optional<ChecksumLine> ParseChecksumLine(std::string_view line);

struct ChecksumList {
  std::vector<ChecksumLine> lines;
  std::vector<int> damaged;  // numbers of the lines that are neither empty, nor a comment, nor a checksum
};
ChecksumList ParseChecksumFile(std::string_view text);

std::string ChecksumHeader(SumKind kind);
// `path` is relative and has backslashes. std::nullopt: this format cannot hold the name.
std::optional<std::string> WriteChecksumLine(SumKind kind, std::string_view digits, std::string_view path);

// The path of the file that a line of a checksum file in `folder` names. Files written on other systems may
// differ in separators, code page and case. std::nullopt: there is no such file.
std::optional<std::string> FindListedFile(const std::string& folder, std::string_view name);

}  // namespace tools
