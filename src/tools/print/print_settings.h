// How lists are printed. Lengths are tenths of a millimetre.
#pragma once

#include <string>

namespace tools {

struct PrintSettings {
  int left = 200, right = 200, top = 200, bottom = 200, header = 50;
  std::string headerText = {};  // "": no header
  std::string fontName = "Arial";
  int fontSize = 12;
  bool bold = false, italic = false;
};

PrintSettings LoadPrintSettings();
void SavePrintSettings(const PrintSettings& settings);

}  // namespace tools
