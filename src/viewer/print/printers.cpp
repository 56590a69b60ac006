#include "viewer/print/printers.h"

#include <algorithm>

#include "foundation/text/short_text.h"
#include "platform/ascii.h"
#include "platform/desktop/tools.h"
#include "platform/unicode.h"

namespace viewer {
namespace {

std::string AskStatus(std::string_view option, const std::stop_token& stop) {
  const ToolResult status = RunTool(Tool("lpstat", {option}), {.stop = stop});
  return status.Done() ? status.output : "";
}

}  // namespace

PaperSetup& CurrentPaper() {
  static PaperSetup paper{.size = UserLocale().inches ? 1 : 0};
  return paper;
}

std::vector<std::string> ListPrinters(const std::stop_token& stop) {
  std::vector<std::string> printers;
  const std::string all = AskStatus("-e", stop);
  for (const std::string_view line : Split(all, '\n'))
    if (!line.empty()) printers.emplace_back(line);
  const std::string sentence = AskStatus("-d", stop);  // in any language it ends with the name
  std::ranges::stable_partition(
      printers, [&](const std::string& each) { return each == StrAfterLast(Trimmed(sentence), ' '); });
  return printers;
}

bool SendToPrinter(const PaperSetup& paper, const std::string& pdf, std::string_view title,
                   const std::stop_token& stop) {
  constexpr int kTimeToSendMs = 600'000;
  return RunTool({"lp",
                  {Argument().Text("-d").Text(paper.printer.value_or("")), Argument().Text("-t").Text(title),
                   Argument().Text("-omedia=").Text(kPaperSizes[paper.size].name), Argument().Path(pdf)}},
                 {.limitMs = kTimeToSendMs, .stop = stop})
      .Done();
}

}  // namespace viewer
