#include "viewer/print/ui/print_dialog.h"

#include <QCheckBox>
#include <QFormLayout>
#include <QLabel>
#include <QRadioButton>
#include <QSpinBox>

#include "foundation/text/path_text.h"
#include "foundation/text_ids.h"
#include "foundation/texts.h"
#include "foundation/ui/await.h"
#include "foundation/ui/controls/controls.h"
#include "foundation/ui/dialog.h"
#include "foundation/ui/dialogs/file_dialogs.h"
#include "foundation/ui/named_controls.h"
#include "foundation/ui/qt_text.h"
#include "foundation/ui/translate.h"
#include "foundation/work/operation_host.h"
#include "panels/model/panel_state.h"
#include "viewer/print/ui/paper.h"

namespace viewer {
namespace {

constexpr int kPrintHelp = 600;

std::string NameOfPrinter(const std::string& printer) {
  return printer.empty() ? LoadLangString(text::kPdfFile) : printer;
}

class PrintDialog : public Dialog {
 public:
  PrintDialog(const std::vector<std::string>& printers, const PrintOffer& offer)
      : Dialog(LoadLangString(text::kPrint), "PrintDialog1"), printers_(printers) {
    for (const std::string& printer : printers) printer_->addItem(ToQt(NameOfPrinter(printer)));
    for (const PaperSize& size : kPaperSizes) size_->addItem(size.name);
    printer_->setCurrentText(ToQt(CurrentPrinterName()));
    size_->setCurrentIndex(CurrentPaper().size);
    landscape_->setChecked(CurrentPaper().landscape);
    auto* form = new QFormLayout;
    form->addRow(TaggedLabel(text::kPrinterLabel, printer_), printer_);
    form->addRow(TaggedLabel(text::kPaperLabel, size_), size_);
    form->addRow("", landscape_);
    Body()->addLayout(form);
    if (offer.pages) AddRange(offer);
    AddOkCancel();
    AddHelpButton(kPrintHelp);
    Translate(this, 0);
  }

  PrintOrder Order() const {
    PrintOrder order{
        .paper = {printers_[printer_->currentIndex()], size_->currentIndex(), landscape_->isChecked()},
        .selectionOnly = selection_ && selection_->isChecked()};
    if (pages_ && pages_->isChecked()) order.pages = {first_->value(), last_->value()};
    return order;
  }

 private:
  void AddRange(const PrintOffer& offer) {
    auto* all = Tagged(text::kPrintAll, new QRadioButton);
    selection_ = Tagged(text::kPrintSelection, new QRadioButton);
    pages_ = Tagged(text::kPrintPages, new QRadioButton);
    selection_->setEnabled(offer.selection);
    (offer.selection && !offer.proposesAll ? selection_ : all)->setChecked(true);
    auto* row = new QHBoxLayout;
    row->addWidget(pages_);
    for (QSpinBox** field : {&first_, &last_}) {
      *field = new QSpinBox;
      (*field)->setRange(1, 999'999);
      (*field)->setValue(field == &last_ ? offer.lastPage : 1);
      connect(*field, &QSpinBox::valueChanged, pages_, [this] { pages_->setChecked(true); });
      if (field == &last_) row->addWidget(MakeLabel("-"));
      row->addWidget(*field, 1);
    }
    connect(first_, &QSpinBox::valueChanged, last_, &QSpinBox::setMinimum);
    Body()->addWidget(all);
    Body()->addWidget(selection_);
    Body()->addLayout(row);
  }

  const std::vector<std::string> printers_;
  ComboBox *const printer_ = new ComboBox, *const size_ = new ComboBox;
  QCheckBox* const landscape_ = Tagged(text::kLandscape, new QCheckBox);
  QRadioButton *selection_ = nullptr, *pages_ = nullptr;
  QSpinBox *first_ = nullptr, *last_ = nullptr;
};

std::optional<PrintOrder> Ask(QWidget* owner, const PrintOffer& offer) {
  PrintDialog dialog(Printers(owner), offer);
  if (ShowFormModal(dialog, owner) != kOk) return std::nullopt;
  CurrentPaper() = dialog.Order().paper;
  return dialog.Order();
}

}  // namespace

const std::vector<std::string>& Printers(QWidget* over) {
  static std::vector<std::string> printers;
  if (!printers.empty()) return printers;
  const auto found =
      AwaitOrLeave(over, [](Progress& progress) { return ListPrinters(progress.StopToken()); });
  if (found) printers = *found;
  printers.push_back("");
  CurrentPaper().printer = printers.front();
  return printers;
}

std::string CurrentPrinterName() {
  return NameOfPrinter(CurrentPaper().printer.value_or(""));
}

void ShowPrinterSetup(QWidget* owner) {
  Ask(owner, {.path = "", .pages = false});
}

std::optional<PrintOrder> ShowPrintDialog(QWidget* owner, const PrintOffer& offer) {
  if (RefuseWhilePrinting(owner)) return std::nullopt;
  std::optional<PrintOrder> order = Ask(owner, offer);
  if (!order || order->paper.printer != "") return order;
  order->pdfFile = FolderForSaving() + std::string(NameOf(offer.path)) + ".pdf";
  return ShowSaveDialog(owner, order->pdfFile, "*.pdf") ? order : std::nullopt;
}

std::string FolderForSaving() {
  for (const Side side : {ActivePanel(), Other(ActivePanel())}) {
    const Location& place = Panel(side).location;
    if (place.IsOnDisk()) return place.Dir();
  }
  return {};
}

}  // namespace viewer
