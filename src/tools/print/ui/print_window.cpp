#include "tools/print/ui/print_window.h"

#include <QApplication>
#include <QCheckBox>
#include <QComboBox>
#include <QFontDatabase>
#include <QGridLayout>
#include <QGroupBox>
#include <QLineEdit>
#include <QPushButton>
#include <QScrollBar>
#include <QToolButton>
#include <atomic>

#include "foundation/text_ids.h"
#include "foundation/texts.h"
#include "foundation/ui/background_job.h"
#include "foundation/ui/desktop.h"
#include "foundation/ui/message_box.h"
#include "foundation/ui/qt_text.h"
#include "platform/paths.h"
#include "tools/job/ui/form_parts.h"
#include "tools/print/ui/page_preview.h"
#include "viewer/print/ui/paper.h"

namespace tools {

namespace {

constexpr int kPrintListHelp = 710;
constexpr int kForm = 6800, kMarginsForm = 6300;
constexpr int kLargestFont = 35;
constexpr char kPlace[] = "Print";

bool ShowMarginsDialog(QWidget* owner, PrintSettings& settings) {
  constexpr struct {
    const char* name;
    int tag;
    PagePreview::Margin margin;
  } kFields[] = {{"LeftEdit", 4, &PrintSettings::left},
                 {"RightEdit", 5, &PrintSettings::right},
                 {"TopEdit", 6, &PrintSettings::top},
                 {"BottomEdit", 7, &PrintSettings::bottom},
                 {"HeaderEdit", 9, &PrintSettings::header}};
  Dialog dialog({}, "TMarginsDlg");
  SetTag(&dialog, 13);
  auto *margins = MakeControl<QGroupBox>("Margins", 3), *header = MakeControl<QGroupBox>("Header", 10);
  auto* grid = new QGridLayout(margins);
  grid->setColumnMinimumWidth(3, dialog.fontMetrics().height());  // between the two columns of fields
  std::vector<QLineEdit*> lines;
  for (const auto& field : kFields) {
    const int row = static_cast<int>(lines.size()) / 2, column = static_cast<int>(lines.size()) % 2 * 4;
    QLineEdit* line = lines.emplace_back(MakeControl<QLineEdit>(field.name));
    line->setText(LengthText(settings.*field.margin, 2));
    grid->addWidget(TaggedLabel(field.tag, line), row, column);
    grid->addWidget(line, row, column + 1);
    grid->addWidget(MakeLabel(LengthUnit()), row, column + 2);
  }
  auto* text = MakeControl<QLineEdit>("HeaderTextEdit");
  text->setText(ToQt(settings.headerText));
  auto* column = new QVBoxLayout(header);
  column->addLayout(RowOf({TaggedLabel(11 /* Header text */, text), text}));
  column->addWidget(TaggedLabel(12 /* Example */));
  dialog.Body()->addWidget(margins);
  dialog.Body()->addWidget(header);
  dialog.AddOkCancel();
  Translate(&dialog, kMarginsForm);
  if (ShowFormModal(dialog, owner) != kOk) return false;
  for (std::size_t i = 0; i < lines.size(); ++i)
    if (lines[i]->isModified()) settings.*kFields[i].margin = LengthOf(lines[i]->text());
  settings.headerText = FromQt(text->text());
  return true;
}

class TPrintDlg : public Dialog {
 public:
  explicit TPrintDlg(PrintedList list)
      : Dialog({}, "TPrintDlg"), pages_{std::make_shared<PrintedList>(std::move(list))} {
    setWindowFlag(Qt::WindowMaximizeButtonHint);
    MinimizesMainWindow();
    SetTag(this, 1);
    SetHelp(kPrintListHelp);
    MakeFontRow();
    MakePrinterRow();
    preview_ = Named(new PagePreview(pages_), "ScrollBox");
    preview_->OnTurn = [this](int by) { return Turn(by); };
    preview_->OnMargin = [this](PagePreview::Margin margin, int distance) { SetMargin(margin, distance); };
    Body()->addWidget(preview_, 1);
    Translate(this, kForm);
    TakePrinter();
    Measure();
    preview_->setFocus();
    resize(fontMetrics().averageCharWidth() * 110, fontMetrics().height() * 38);
    LoadWindowPos(*this, kPlace);
  }

  bool CanClose(int) override {
    SavePrintSettings(settings_);
    SaveWindowPos(*this, kPlace);
    return true;
  }

 private:
  void MakeFontRow() {
    faces_ = MakeControl<QComboBox>("FontBox");
    faces_->addItems(QFontDatabase::families());
    const int face = faces_->findText(ToQt(settings_.fontName), Qt::MatchFixedString),
              arial = faces_->findText("Arial");
    faces_->setCurrentIndex(face >= 0    ? face
                            : arial >= 0 ? arial
                                         : faces_->findText(QFontInfo(QApplication::font()).family()));
    sizes_ = MakeControl<QComboBox>("FontSizeBox");
    sizes_->setEditable(true);
    sizes_->setInsertPolicy(QComboBox::NoInsert);
    for (int size = 1; size <= kLargestFont; ++size) sizes_->addItem(QString::number(size));
    sizes_->setCurrentIndex(settings_.fontSize - 1);
    sizes_->setEditText(QString::number(settings_.fontSize));
    const auto toggle = [this](const char* name, int tag, bool on) {
      auto* button = MakeControl<QToolButton>(name, tag);
      button->setCheckable(true);
      button->setChecked(on);
      connect(button, &QToolButton::clicked, this, [this] { Measure(); });
      return button;
    };
    bold_ = toggle("FontBoldButton", 3, settings_.bold);
    italic_ = toggle("FontItalicButton", 4, settings_.italic);
    for (QComboBox* box : {faces_, sizes_})
      connect(box, &QComboBox::currentTextChanged, this, [this] { Measure(); });
    zoom_ = MakeControl<QComboBox>("SizeBox");
    zoom_->addItems(ShownText(LoadLangString(text::kPreviewZooms)).split('\n'));
    page_ = MakeControl<QComboBox>("PageBox");
    page_->setMinimumContentsLength(10);
    for (QComboBox* box : {zoom_, page_}) connect(box, &QComboBox::activated, this, [this] { ShowPage(); });
    const auto arrow = [this](Qt::ArrowType type, int by) {
      auto* button = new QToolButton;
      button->setArrowType(type);
      connect(button, &QToolButton::clicked, this, [this, by] { Turn(by); });
      return button;
    };
    Body()->addLayout(RowOf({TaggedLabel(2 /* Font */, faces_), faces_, sizes_, bold_, italic_, nullptr,
                             TaggedLabel(5 /* Show */, zoom_), zoom_, page_, arrow(Qt::UpArrow, -1),
                             arrow(Qt::DownArrow, 1)}));
  }

  void MakePrinterRow() {
    printers_ = MakeControl<QComboBox>("PrinterBox");
    printers_->setMinimumContentsLength(24);
    for (const std::string& name : viewer::Printers(nullptr))
      printers_->addItem(ToQt(name.empty() ? LoadLangString(text::kPdfFile) : name), ToQt(name));
    connect(printers_, &QComboBox::activated, this, [this] {
      viewer::CurrentPaper().printer = FromQt(printers_->currentData().toString());
      TakePrinter();
    });
    const auto button = [this](const char* name, int tag, std::function<void()> click) {
      auto* made = MakeControl<QPushButton>(name, tag);
      connect(made, &QPushButton::clicked, this, std::move(click));
      return made;
    };
    QPushButton* setup = button("Button1", 7, [this] {
      viewer::ShowPrinterSetup(this);
      TakePrinter();
    });
    QPushButton* margins = button("Button4", 8, [this] {
      if (ShowMarginsDialog(this, settings_)) TakeMargins();
    });
    print_ = button("Button2", 9, [this] { Print(); });
    duplex_ = MakeControl<QCheckBox>("DuplexBox", 10);
    Body()->addLayout(RowOf({printers_, setup, margins, nullptr, duplex_, print_}));
    print_->setDefault(true);
  }

  void Measure() {
    settings_.fontName = FromQt(faces_->currentText());
    settings_.fontSize = sizes_->currentText().toInt() > 0 ? sizes_->currentText().toInt() : 10;
    settings_.bold = bold_->isChecked();
    settings_.italic = italic_->isChecked();
    print_->setEnabled(false);
    worker_.Start([this, list = pages_.list, settings = settings_](std::stop_token stop) {
      auto measures = std::make_shared<const ListMeasures>(MeasureInFont(*list, PrintFont(settings), stop));
      return [this, measures, settings] {
        pages_.font = PrintFont(settings);
        pages_.measures = measures;
        print_->setEnabled(true);
        Paginate();
      };
    });
  }

  void Paginate() {
    pages_.headerText = settings_.headerText;
    pages_.layout =
        LayOut(*pages_.list, *pages_.measures, viewer::MetricsOf(viewer::CurrentPaper()), settings_);
    const int shown = std::clamp(page_->currentIndex(), 0, pages_.layout.PageCount() - 1);
    QStringList names;
    for (int page = 1; page <= pages_.layout.PageCount(); ++page)
      names << ToQt(LoadLangString(text::kPage) + ' ' + std::to_string(page));
    page_->clear();
    page_->addItems(names);
    page_->setCurrentIndex(shown);
    ShowPage();
  }

  void ShowPage() {
    preview_->Show(page_->currentIndex() + 1, static_cast<PagePreview::Zoom>(zoom_->currentIndex()));
  }

  bool Turn(int by) {
    const int index = page_->currentIndex() + by;
    if (index < 0 || index >= page_->count()) return false;
    page_->setCurrentIndex(index);
    ShowPage();
    return true;
  }

  // The second job of a duplex print would replace the PDF file of the first.
  void TakePrinter() {
    const std::string printer = viewer::CurrentPaper().printer.value_or("");
    printers_->setCurrentIndex(printers_->findData(ToQt(printer)));
    duplex_->setEnabled(!printer.empty());
    Paginate();
  }

  void SetMargin(PagePreview::Margin margin, int distance) {
    settings_.*margin = distance;
    if (!settings_.headerText.empty())
      settings_.top = std::max(settings_.top, settings_.header + pages_.measures->lineHeight);
    TakeMargins();
  }

  void TakeMargins() {
    SavePrintSettings(settings_);
    Paginate();
  }

  void Print() {
    if (!pages_.layout.HasRoom())
      return (void)Box(this, LoadLangString(text::kNoRoomOnPaper), "Zarvane", BoxButtons::Ok,
                       BoxIcon::Warning);
    const auto order = viewer::ShowPrintDialog(
        this,
        {.path = "list", .selection = true, .proposesAll = true, .lastPage = pages_.layout.PageCount()});
    if (!order) return;
    const PageLayout before = pages_.layout;
    TakePrinter();
    const bool same = before.columnStart == pages_.layout.columnStart &&
                      before.columnsPerPage == pages_.layout.columnsPerPage &&
                      before.body.height == pages_.layout.body.height;
    if (!same && Box(this, LoadLangString(text::kPageLayoutChanged), "Zarvane", BoxButtons::YesNo,
                     BoxIcon::Warning) != kYes)
      return;
    const int shown = page_->currentIndex() + 1, count = pages_.layout.PageCount();
    const int first = order->selectionOnly ? shown : order->pages.first;
    const int last = order->selectionOnly ? shown : std::min(order->pages.last, count);
    if (!duplex_->isEnabled() || !duplex_->isChecked() || first >= last)
      return (void)PrintPages(*order, first, last, 1);
    const auto agreed = [&](int text) {
      return Box(this, LoadLangString(text), LoadLangString(text::kDuplexPrint), BoxButtons::OkCancel) == kOk;
    };
    if (agreed(text::kPrintFrontPages) && !PrintPages(*order, first, last, 2)) return;
    if (agreed(text::kPrintBackPages)) PrintPages(*order, first + 1, last, 2);
  }

  // False: cancelled.
  bool PrintPages(const viewer::PrintOrder& order, int first, int last, int step) {
    const auto complete = std::make_shared<std::atomic<bool>>(false);
    const std::string title = DisplayName(pages_.list->title);
    viewer::RunPrintJob(this, order, "Zarvane - " + title, title,
                        [=, pages = pages_](viewer::Paper& paper) -> std::string {
                          if (!pages.layout.HasRoom()) return LoadLangString(text::kNoRoomOnPaper);
                          int page = first;
                          for (; page <= last && paper.NewPage(page); page += step)
                            pages.Paint(paper.Painter(), page);
                          *complete = page > last;
                          return {};
                        });
    return *complete;
  }

  PrintSettings settings_ = LoadPrintSettings();
  Pages pages_;
  QComboBox *faces_, *sizes_, *zoom_, *page_, *printers_;
  QToolButton *bold_, *italic_;
  QPushButton* print_;
  QCheckBox* duplex_;
  PagePreview* preview_;
  BackgroundJob worker_;
};

}  // namespace

void PrintFileList(QWidget* owner, PrintedList list) {
  if (list.Count() == 0) return;
  viewer::Printers(owner);  // the first look may take a while
  TPrintDlg dialog(std::move(list));
  ShowFormModal(dialog, owner);
}

}  // namespace tools
