#include "viewer/print/printers.h"

#include <algorithm>

#include "foundation/text/path_text.h"
#include "platform/ascii.h"
#include "platform/files/files.h"
#include "platform/paths.h"
#include "platform/process/programs.h"
#include "platform/unicode.h"

namespace viewer {
namespace {

bool RunToItsEnd(Command command, const std::stop_token& stop) {
  constexpr int kLook = 20;
  command.folder = KnownDir(Known::Temporary);
  Process process;
  if (Start(command, &process)) return false;
  while (!process.Wait(kLook))
    if (stop.stop_requested()) {
      Terminate(process);
      return false;
    }
  return process.ExitCode() == 0;
}

std::string AskStatus(const char* option, const std::stop_token& stop) {
  TempFile output;
  std::string answer;
  if (output.Create()) return {};
  Command command{"lpstat", {Argument().Text(option)}};
  command.output = output.Path();
  return RunToItsEnd(command, stop) && !ReadContents(output.Path(), answer) ? answer : "";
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
  return RunToItsEnd(
      {"lp",
       {Argument().Text("-d").Text(paper.printer.value_or("")), Argument().Text("-t").Text(title),
        Argument().Text("-omedia=").Text(kPaperSizes[paper.size].name), Argument().Path(pdf)}},
      stop);
}

}  // namespace viewer
