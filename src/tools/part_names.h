// Sets of files whose names count upwards, such as the parts of a split file.
//
//   PartFinder finder({Counting::AtEnd});
//   for (std::optional<std::string> part = first; part; part = finder.Next(*part)) Read(*part);
#pragma once

#include <optional>
#include <string>
#include <string_view>
#include <vector>

namespace tools {

enum class Counting {
  AtEnd,      // x.009, x.010; digits and letters carry into the character before
  BeforeDot,  // x09.uue, x10.uue; the same
  Decimal,    // x9.zip, x10.zip, and x.zip, x1.zip; at the end of a name without a dot
};

// std::nullopt: the count would run over the beginning of the name, or make a path separator.
std::optional<std::string> NextPartName(std::string_view name, Counting counting);

// Finds one part after the other; std::nullopt after the last one. Which of the countings holds is decided by
// the second part: else the end of one set could lead on into another.
class PartFinder {
 public:
  explicit PartFinder(std::vector<Counting> tries) : tries_(std::move(tries)) {}
  std::optional<std::string> Next(std::string_view path);

 private:
  std::vector<Counting> tries_;
};

// The path of the file with that name, which may differ in case.
std::optional<std::string> FindFileIn(std::string_view folder, std::string_view name);

}  // namespace tools
