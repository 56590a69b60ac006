// Listing templates: pictures of a line in which letters mark the columns of name, size, date and so on. The
// help describes the letters.
#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "remote/listing/list_entry.h"

namespace remote {

struct TemplateFit {
  static constexpr int kNoFit = 10;
  ListEntry entry;  // a missing size or date is 0
  int errors = kNoFit;
  int index = 0;  // of the template
  bool approximateSize = false, twoLines = false;
  bool Fits() const { return errors < 3; }
};

TemplateFit ParseTemplateListLine(std::string_view line, std::string_view secondLine,
                                  std::string_view pattern, const TDosTimeRec& today);
// The first of those with the fewest errors.
TemplateFit BestTemplateFit(std::string_view line, std::string_view secondLine,
                            const std::vector<std::string>& templates, const TDosTimeRec& today);

}  // namespace remote
