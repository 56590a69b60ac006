// Lines in the manner of "ls -l", in all their dialects.
#pragma once

#include <optional>

#include "remote/listing/list_fields.h"

namespace remote {

struct ModeString {
  std::size_t at;  // of the type character
  std::uint16_t mode;
};
std::optional<ModeString> FindUnixModeString(std::string_view text);

struct Columns {
  std::size_t from = 0, to = 0;
};
// Where nothing better tells the name: the last word, or the one before "-> target".
Columns LastWordName(std::string_view text);

// `longTime`: times are followed by seconds and the year.
ListEntry ParseUnixListLine(const ListLine& line, bool longTime, const TDosTimeRec& today);

}  // namespace remote
