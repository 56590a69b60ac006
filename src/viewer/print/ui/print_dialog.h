// Choosing printer, paper and pages. "PDF file" is always among the printers.
#pragma once

#include <optional>
#include <string>
#include <vector>

#include "viewer/print/pages.h"
#include "viewer/print/printers.h"

class QWidget;

namespace viewer {

// Looked for with the first call, which also makes the default one the current printer. "" is the PDF file.
const std::vector<std::string>& Printers(QWidget* over);
std::string CurrentPrinterName();
void ShowPrinterSetup(QWidget* owner);  // changes CurrentPaper()

struct PrintOffer {
  std::string path;  // of what is printed: the proposed PDF file bears its name, in the active panel's folder
  bool pages = true, selection = false;
  bool proposesAll = false;  // even when there is a selection
  int lastPage = 1;          // as far as it is known
};
struct PrintOrder {
  PaperSetup paper = {};
  std::string pdfFile = {};  // when no printer gets it
  PageRange pages = {};
  bool selectionOnly = false;
};
// std::nullopt on Cancel, and while another print job runs.
std::optional<PrintOrder> ShowPrintDialog(QWidget* owner, const PrintOffer& offer);

// Where a file that the user saves is proposed: the folder of a panel that has one, with its backslash.
std::string FolderForSaving();

}  // namespace viewer
