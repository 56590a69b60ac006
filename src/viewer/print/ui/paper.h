// A print job, for the viewer and for whoever else prints. One runs at a time.
//   if (const auto order = ShowPrintDialog(owner, {.path = path}))
//     RunPrintJob(owner, *order, title, name, drawPages);  // draws in a worker and shows how far it is
#pragma once

#include <QPainter>
#include <QPdfWriter>
#include <functional>
#include <string>

#include "foundation/work/progress.h"
#include "viewer/print/ui/print_dialog.h"

namespace viewer {

PaperMetrics MetricsOf(const PaperSetup& setup);

class Paper {
 public:
  Paper(QIODevice& pdf, const PaperSetup& setup, const std::string& title, Progress& progress);

  const PaperMetrics& Metrics() const { return metrics_; }
  QPaintDevice* Device() { return &writer_; }  // for measuring fonts
  // Before anything is drawn on a page, the first one too. `number` is for the user. False: give up.
  bool NewPage(int number);
  // Its unit is a tenth of a millimetre, its origin the upper left corner of the sheet.
  QPainter& Painter() { return painter_; }
  std::stop_token Stop() const { return progress_.StopToken(); }

  bool End();  // false: no page was begun

 private:
  QPdfWriter writer_;
  QPainter painter_;
  PaperMetrics metrics_;
  Progress& progress_;
};

// Runs in the worker and owns all that it touches. Answers "" or what went wrong, in words for the user.
using DrawPages = std::function<std::string(Paper& paper)>;

// Blocks the owner until the job has ended. One that fails, is cancelled or has no page leaves nothing
// behind.
void RunPrintJob(QWidget* owner, const PrintOrder& order, const std::string& title, const std::string& name,
                 DrawPages draw);
bool RefuseWhilePrinting(QWidget* owner);  // tells the user then

}  // namespace viewer
