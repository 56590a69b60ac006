// The printers of the system, reached through its commands lpstat and lp. A job is handed over as a complete
// PDF file, so one that is cancelled never reaches a printer.
#pragma once

#include <optional>
#include <stop_token>
#include <string>
#include <string_view>
#include <vector>

namespace viewer {

struct PaperSize {
  const char* name;   // as the printing system knows it
  int width, height;  // tenths of a millimetre
};
constexpr PaperSize kPaperSizes[] = {{"A4", 2100, 2970},
                                     {"Letter", 2159, 2794},
                                     {"A3", 2970, 4200},
                                     {"A5", 1480, 2100},
                                     {"Legal", 2159, 3556}};

struct PaperSetup {
  // "" writes a PDF file. std::nullopt: nobody has looked for printers yet.
  std::optional<std::string> printer = {};
  int size = 0;  // among kPaperSizes
  bool landscape = false;
};
PaperSetup& CurrentPaper();  // for the rest of the run; belongs to the window's thread

// Both may wait for the network.
std::vector<std::string> ListPrinters(const std::stop_token& stop);  // the default one first
bool SendToPrinter(const PaperSetup& paper, const std::string& pdf, std::string_view title,
                   const std::stop_token& stop);

}  // namespace viewer
