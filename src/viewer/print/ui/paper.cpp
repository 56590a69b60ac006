#include "viewer/print/ui/paper.h"

#include <QLabel>
#include <QPushButton>
#include <QScopedValueRollback>
#include <QTimer>

#include "foundation/text/path_text.h"
#include "foundation/text_ids.h"
#include "foundation/texts.h"
#include "foundation/ui/background_job.h"
#include "foundation/ui/dialog.h"
#include "foundation/ui/message_box.h"
#include "foundation/ui/named_controls.h"
#include "foundation/ui/qt_text.h"
#include "foundation/ui/translate.h"
#include "panels/refresh.h"
#include "platform/files/new_file.h"
#include "platform/paths.h"
#include "viewer/saving.h"
#include "viewer/ui/file_device.h"

namespace viewer {
namespace {

constexpr int kUnprintable = 42;  // border of most printers

bool printing = false;

class TPrintForm : public Dialog {
 public:
  explicit TPrintForm(const std::string& name)
      : Dialog(LoadLangString(text::kPrint) + ": " + name, "TPrintForm") {
    QLabel* label = Named(MakeLabel("..."), "ProgressLabel");
    label->setAlignment(Qt::AlignCenter);
    Body()->addWidget(label);
    AddButton("AbortButton", text::kCancel, kCancel)->setDefault(true);
    Translate(this, 0);
    job.OnProgress = [label](const ProgressState& state) {
      if (!state.text.empty()) label->setText(ToQt(state.text));
    };
  }
  BackgroundJob job{this};
};

// Returns what went wrong, or "".
std::string Print(const PrintOrder& order, const std::string& title, const DrawPages& draw,
                  Progress& progress) {
  std::string failure;
  const auto fill = [&](File& file) {
    TargetDevice device(file);
    Paper paper(device, order.paper, title, progress);
    failure = draw(paper);
    if (!paper.End() || !failure.empty() || !progress.GoOn()) return Saved::Stopped;
    return device.Error() ? Saved::WriteError : Saved::Done;
  };
  if (!order.pdfFile.empty()) {
    const bool failed = WriteWhole(order.pdfFile, fill) == Saved::WriteError;
    return failed ? LoadLangString(text::kWriteError) + '\n' + DisplayName(order.pdfFile) : failure;
  }
  TempFile pdf;
  const Saved saved = pdf.Create({}, ".pdf") ? Saved::WriteError : fill(pdf.Contents());
  if (saved != Saved::Done) return saved == Saved::WriteError ? LoadLangString(text::kWriteError) : failure;
  return SendToPrinter(order.paper, pdf.Path(), title, progress.StopToken())
             ? ""
             : LoadLangString(text::kPrinterRefused);
}

}  // namespace

PaperMetrics MetricsOf(const PaperSetup& setup) {
  const PaperSize& size = kPaperSizes[setup.size];
  const int width = setup.landscape ? size.height : size.width,
            height = setup.landscape ? size.width : size.height;
  const int border = setup.printer.value_or("").empty() ? 0 : kUnprintable;
  return {width, height, {border, border, width - 2 * border, height - 2 * border}};
}

Paper::Paper(QIODevice& pdf, const PaperSetup& setup, const std::string& title, Progress& progress)
    : writer_(&pdf), metrics_(MetricsOf(setup)), progress_(progress) {
  const PaperSize& size = kPaperSizes[setup.size];
  writer_.setTitle(ToQt(title));
  writer_.setCreator("Zarvane");
  writer_.setResolution(kUnitsPerInch);
  writer_.setPageLayout({QPageSize(QSizeF(size.width, size.height) / 10, QPageSize::Millimeter),
                         setup.landscape ? QPageLayout::Landscape : QPageLayout::Portrait, QMarginsF()});
}

bool Paper::NewPage(int number) {
  progress_.Text(LoadLangString(text::kPage) + " " + std::to_string(number));
  return progress_.GoOn() && (painter_.isActive() ? writer_.newPage() : painter_.begin(&writer_));
}

bool Paper::End() {
  return painter_.isActive() && painter_.end();
}

bool RefuseWhilePrinting(QWidget* owner) {
  if (!printing) return false;
  Box(owner, LoadLangString(text::kPrintInProgress), "Zarvane", BoxButtons::Ok, BoxIcon::Warning);
  return true;
}

void RunPrintJob(QWidget* owner, const PrintOrder& order, const std::string& title, const std::string& name,
                 DrawPages draw) {
  if (RefuseWhilePrinting(owner)) return;
  std::string failure;
  {
    const QScopedValueRollback running(printing, true);
    TPrintForm form(name);
    form.job.Start([=](Progress& progress) { return Print(order, title, draw, progress); },
                   [&](std::string result) {
                     failure = std::move(result);
                     form.End(kOk);
                   });
    if (form.job.Running()) ShowFormModal(form, owner);
  }
  if (!order.pdfFile.empty()) PlacesChanged({{.path = std::string(FolderOf(order.pdfFile))}});
  if (!failure.empty()) Box(owner, failure, "Zarvane", BoxButtons::Ok, BoxIcon::Warning);
}

}  // namespace viewer
