// Makes the new name of an entry: first the mask, then search and replace, then the case. The preview, its
// tips and the run all use this class, so the user gets the names that he sees.
#pragma once

#include "foundation/text/regex.h"
#include "tools/rename/rename_mask.h"

namespace tools {

enum class NameCase { Unchanged, Lower, Upper, FirstLetter, EachWord };

// What the fields of the window hold.
struct RenameSettings {
  std::string name = "[N]", extension = "[E]", search = {}, replace = {};
  std::string counterStart = "1", counterStep = "1";
  int counterWidth = 1;
  NameCase nameCase = NameCase::Unchanged;
  bool regex = false, substitute = false;  // substitute: the replacement is the whole new name

  bool operator==(const RenameSettings&) const = default;
};

class RenameRule {
 public:
  explicit RenameRule(const RenameSettings& settings);

  bool Valid() const { return mask_.Valid() && !FaultInExpression(); }
  std::optional<std::size_t> FaultInExpression() const;  // its position in the search text

  // `index` is the row in the list, which the counter uses. std::nullopt: the rule is not valid, or the
  // result is no possible name.
  std::optional<std::string> NewName(std::string_view path, DosTime date, int index) const;

 private:
  std::string ReplacePlain(std::string_view name) const;
  std::optional<std::string> ReplaceByExpression(std::string_view name) const;

  RenameMask mask_;
  std::u32string search_;  // folded
  std::string replace_;
  std::optional<Regex> expression_;
  bool substitute_;
  NameCase nameCase_;
};

}  // namespace tools
