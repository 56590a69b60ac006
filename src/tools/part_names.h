// Sets of files whose names count upwards.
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

// Nothing when the count would run over the beginning of the name or make a separator.
std::optional<std::string> NextPartName(std::string_view name, Counting counting);

// Finds one part after the other. The place in the name that led to the second part stays the one that
// counts, so the last part never leads on into another set.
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
