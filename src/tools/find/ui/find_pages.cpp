#include "tools/find/ui/find_pages.h"

#include <QAbstractSpinBox>
#include <QGridLayout>
#include <QPushButton>
#include <QScopedValueRollback>
#include <algorithm>

#include "foundation/settings.h"
#include "foundation/text/dos_time.h"
#include "foundation/text/name_order.h"
#include "foundation/text/number_text.h"
#include "foundation/text/short_text.h"
#include "foundation/text_ids.h"
#include "foundation/texts.h"
#include "foundation/ui/controls/controls.h"
#include "foundation/ui/controls/list_control.h"
#include "foundation/ui/dialogs/drive_dialogs.h"
#include "foundation/ui/dialogs/input_dialogs.h"
#include "foundation/ui/line_text.h"
#include "foundation/ui/message_box.h"
#include "foundation/ui/qt_text.h"
#include "panels/model/match_file.h"
#include "platform/unicode.h"
#include "tools/find/search_rules.h"
#include "tools/job/ui/form_parts.h"

namespace tools {

namespace {

constexpr int kHelpOfPages[] = {100, 310, 102}, kAdvancedPage = 1;

// A line for any number, with arrows that count in whole ones.
class NumberBox : public QAbstractSpinBox {
 public:
  NumberBox() { lineEdit()->setText("1"); }
  QLineEdit* Line() const { return lineEdit(); }
  QSize sizeHint() const override {
    return {fontMetrics().averageCharWidth() * 16, QAbstractSpinBox::sizeHint().height()};
  }
  void stepBy(int steps) override {
    bool number = false;
    const qlonglong value = text().toLongLong(&number);
    lineEdit()->setText(QString::number(number ? std::max<qlonglong>(0, value + steps) : 1));
  }

 protected:
  StepEnabled stepEnabled() const override { return StepUpEnabled | StepDownEnabled; }
};

QWidget* Holding(QLayout* layout) {
  auto* widget = new QWidget;
  layout->setContentsMargins({});
  widget->setLayout(layout);
  return widget;
}

QCheckBox* MakeThreeStateBox(const char* name, int tag) {
  auto* box = MakeControl<CheckBox>(name, tag);
  box->setCheckState(Qt::PartiallyChecked);
  return box;
}

Tri TriOf(const QCheckBox* box) {
  return box->checkState() == Qt::PartiallyChecked ? Tri::Either : box->isChecked() ? Tri::Yes : Tri::No;
}

void SetTri(QCheckBox* box, Tri value) {
  box->setCheckState(value == Tri::Either ? Qt::PartiallyChecked
                     : value == Tri::Yes  ? Qt::Checked
                                          : Qt::Unchecked);
}

}  // namespace

void FindPages::HistoryBox::Show() {
  const std::string typed = LineText(*box);
  const QSignalBlocker quiet(box);
  box->clear();
  for (const std::string& entry : history.Entries()) AddLineItem(*box, entry);
  SetLineText(*box, typed);
}

FindPages::FindPages(Setup setup) : setup_(std::move(setup)) {
  setObjectName("TabbedNotebook1");
  SetTag(this, 2);
  name_.box = MakeControl<ComboBox>("id_SearchName");
  in_.box = MakeControl<ComboBox>("id_SearchIn");
  text_.box = MakeControl<ComboBox>("id_TextToFind");
  for (HistoryBox* each : {&name_, &in_, &text_}) {
    MakeEditable(*each->box);
    each->box->setSizeAdjustPolicy(QComboBox::AdjustToMinimumContentsLengthWithIcon);
    each->history.Load(each->section, MainSettings());
    each->Show();
  }
  addTab(MakeGeneralPage(), {});
  addTab(MakeAdvancedPage(), {});
  addTab(MakeSavedPage(), {});
  FillPreviousList({});
}

QCheckBox* FindPages::MakeBox(const char* name, int tag, QWidget* focusWhenOn) {
  auto* box = MakeControl<QCheckBox>(name, tag);
  connect(box, &QCheckBox::toggled, this, [this, focusWhenOn](bool on) {
    if (filling_) return;
    ShowChoices(Reconciled(shown_, Read()));
    if (on && focusWhenOn) focusWhenOn->setFocus(Qt::TabFocusReason);
  });
  return box;
}

QWidget* FindPages::MakeGeneralPage() {
  const auto plain = [this](const char* name, int tag, bool SearchOptions::*option) {
    return plainBoxes_.emplace_back(MakeBox(name, tag), option).first;
  };
  QCheckBox* regex = plain("id_RegEx", text::kNameIsRegex, &SearchOptions::nameIsRegex);
  const auto takeRegexMark = [this, regex] {
    const std::string typed = LineText(*name_.box);
    if (!typed.starts_with('<')) return;
    regex->setChecked(true);
    SetLineText(*name_.box, typed.substr(1));
  };
  connect(name_.box, &QComboBox::editTextChanged, this, takeRegexMark, Qt::QueuedConnection);
  drives_ = MakeControl<QPushButton>("id_Drives", 5);
  connect(drives_, &QPushButton::clicked, this, [this] {
    SelectSearchDrives(window(), *in_.box);
    in_.box->setFocus();
  });
  onlySelected_ = plain("id_searchselected", 12, &SearchOptions::onlySelected);
  onlySelected_->setEnabled(setup_.hasSelection);
  findText_ = MakeBox("id_DoFindText", 7, text_.box);

  auto* options = new QGridLayout;
  options->addWidget(plain("id_wholewords", 8, &SearchOptions::wholeWords), 0, 0);
  options->addWidget(plain("id_case", 9, &SearchOptions::caseSensitive), 1, 0);
  options->addWidget(plain("id_Dos", 10, &SearchOptions::oemText), 2, 0);
  options->addWidget(plain("id_NotContained", 11, &SearchOptions::notContaining), 3, 0, 1, 2);
  options->addWidget(plain("id_Unicode", 13, &SearchOptions::unicodeText), 0, 1);
  options->addWidget(plain("id_Hex", 14, &SearchOptions::hexText), 1, 1);
  options->addWidget(plain("id_RegExText", text::kTextIsRegex, &SearchOptions::textIsRegex), 2, 1);

  auto* page = new QWidget;
  auto* grid = new QGridLayout(page);
  QLabel* inLabel = TaggedLabel(4 /* Search in */, in_.box);
  inLabel->setEnabled(!setup_.defines);
  grid->addWidget(TaggedLabel(3 /* Search for */, name_.box), 0, 0);
  grid->addWidget(name_.box, 0, 1, 1, 2);
  grid->addWidget(inLabel, 1, 0);
  grid->addWidget(in_.box, 1, 1);
  grid->addWidget(drives_, 1, 2);
  grid->addWidget(regex, 2, 0);
  grid->addWidget(onlySelected_, 2, 1, 1, 2);
  grid->addWidget(plain("id_searchpackers", 6, &SearchOptions::searchArchives), 3, 1, 1, 2);
  grid->addWidget(findText_, 4, 0);
  grid->addWidget(text_.box, 4, 1, 1, 2);
  grid->addWidget(textOptions_ = Holding(options), 5, 1, 1, 2);
  grid->setColumnStretch(1, 1);
  grid->setRowStretch(6, 1);
  return page;
}

QWidget* FindPages::MakeAdvancedPage() {
  dateFrom_ = MakeControl<QLineEdit>("id_DateFrom");
  dateTo_ = MakeControl<QLineEdit>("id_DateTo");
  dateTo_->setText(ToQt(FormatDosDate(CurrentDosTime(), true)));
  auto *age = MakeControl<NumberBox>("id_DelayEdit"), *size = MakeControl<NumberBox>("id_SizeEdit");
  age_ = age->Line();
  size_ = size->Line();
  ageUnit_ = MakeControl<QComboBox>("id_DelayUnit");
  comparison_ = MakeControl<QComboBox>("id_LargerSmaller");
  comparison_->addItems({"=", ">", "<"});
  sizeUnit_ = MakeControl<QComboBox>("id_SizeUnit");
  sizeUnit_->addItems({"bytes", "kbytes", "Mbytes"});
  SetTag(sizeUnit_, text::kSizeUnits);
  sizeUnit_->setCurrentIndex(1);
  attributes_ = {MakeThreeStateBox("id_Archive", 25), MakeThreeStateBox("id_ReadOnly", 26),
                 MakeThreeStateBox("id_Hidden", 27), MakeThreeStateBox("id_System", 28),
                 MakeThreeStateBox("id_Directory", 29)};
  compressed_ = MakeThreeStateBox("id_Packed", 35);
  auto* attributes = new QGridLayout;
  for (int i = 0; i < 6; ++i) attributes->addWidget(i < 5 ? attributes_[i] : compressed_, i / 3, i % 3);
  sameName_ = MakeBox("id_SameNames", 33);
  sameSize_ = MakeBox("id_SameSize", 34);
  sameContents_ = MakeBox("id_SameContents", 32);

  auto* page = new QWidget;
  auto* grid = new QGridLayout(page);
  int row = 0;
  const auto add = [&](QCheckBox* box, QLayout* fields) {
    QWidget* holder = Holding(fields);
    grid->addWidget(box, row, 0);
    grid->addWidget(holder, row++, 1);
    return holder;
  };
  dateFields_ = add(byDate_ = MakeBox("id_SearchDate", 20, dateFrom_),
                    RowOf({dateFrom_, TaggedLabel(21 /* and */), dateTo_}));
  ageFields_ = add(byAge_ = MakeBox("id_SearchDelay", 22, age), RowOf({age, ageUnit_, nullptr}));
  sizeFields_ =
      add(bySize_ = MakeBox("id_SearchSize", 23, size), RowOf({comparison_, size, sizeUnit_, nullptr}));
  attributeFields_ = add(byAttributes_ = MakeBox("id_SearchAttribs", 24), attributes);
  duplicateFields_ =
      add(duplicates_ = MakeBox("id_DupeFinder", 31), RowOf({sameName_, sameSize_, sameContents_}));
  duplicates_->setEnabled(!setup_.defines);
  grid->setColumnStretch(1, 1);
  return page;
}

QWidget* FindPages::MakeSavedPage() {
  previous_ = MakeControl<TextListControl>("id_PreviousList");
  previous_->setSizePolicy(QSizePolicy::Expanding, QSizePolicy::Ignored);
  previous_->OnUpdate = [this] { Describe(); };
  previous_->OnDoubleClick = [this](int) { LoadChosen(); };
  description_ = MakeControl<PaintPanel>("id_SearchContents");
  description_->setMinimumHeight(fontMetrics().height() + 2);
  auto *load = MakeControl<QPushButton>("id_Load", 41), *save = MakeControl<QPushButton>("id_Save", 42),
       *remove = MakeControl<QPushButton>("id_Delete", 43);
  connect(load, &QPushButton::clicked, this, [this] { LoadChosen(); });
  connect(save, &QPushButton::clicked, this, [this] { Save(); });
  connect(remove, &QPushButton::clicked, this, [this] { DeleteChosen(); });
  auto* page = new QWidget;
  auto* column = new QVBoxLayout(page);
  column->addWidget(TaggedLabel(40 /* Previous searches */, previous_));
  column->addWidget(previous_, 1);
  column->addWidget(description_);
  column->addLayout(RowOf({nullptr, load, save, remove, nullptr}));
  return page;
}

void FindPages::Translated() {
  ageUnit_->addItem(ToQt(LoadLangString(text::kMinutes)));
  ageUnit_->addItems(ShownText(LoadLangString(text::kAgeUnits)).split('\n'));
  ageUnit_->setCurrentIndex(SearchOptions::Age::kDays + 1);
}

SearchOptions FindPages::Read() const {
  SearchOptions options;
  options.searchFor = LineText(*name_.box);
  options.searchIn = LineText(*in_.box);
  if (findText_->isChecked()) options.text = LineText(*text_.box);
  for (const auto& [box, option] : plainBoxes_) options.*option = box->isChecked();
  if (byDate_->isChecked()) options.dates = {FromQt(dateFrom_->text()), FromQt(dateTo_->text())};
  if (byAge_->isChecked()) options.age = {FromQt(age_->text()), ageUnit_->currentIndex() - 1};
  if (bySize_->isChecked())
    options.size = {comparison_->currentIndex(), FromQt(size_->text()), sizeUnit_->currentIndex()};
  if (byAttributes_->isChecked()) {
    std::ranges::transform(attributes_, options.attributes.emplace().begin(), TriOf);
    options.compressed = TriOf(compressed_);
  }
  options.duplicates = {duplicates_->isChecked(), sameName_->isChecked(), sameSize_->isChecked(),
                        sameContents_->isChecked()};
  return options;
}

void FindPages::Fill(const SearchOptions& options) {
  const QScopedValueRollback filling(filling_, true);
  SetLineText(*name_.box, options.searchFor);
  SetLineText(*in_.box, options.searchIn);
  SetLineText(*text_.box, options.text);
  findText_->setChecked(!options.text.empty());
  if (options.dates) {
    dateFrom_->setText(ToQt(options.dates->from));
    dateTo_->setText(ToQt(options.dates->to));
  }
  if (options.age) {
    age_->setText(ToQt(options.age->value));
    ageUnit_->setCurrentIndex(std::clamp(options.age->unit + 1, 0, ageUnit_->count() - 1));
  }
  bySize_->setChecked(options.size.has_value());
  if (options.size) {
    comparison_->setCurrentIndex(std::clamp(options.size->comparison, 0, comparison_->count() - 1));
    size_->setText(ToQt(options.size->value));
    sizeUnit_->setCurrentIndex(std::clamp(options.size->unit, 0, sizeUnit_->count() - 1));
  }
  byAttributes_->setChecked(options.attributes || options.compressed != Tri::Either);
  for (std::size_t i = 0; i < attributes_.size(); ++i)
    SetTri(attributes_[i], options.attributes ? (*options.attributes)[i] : Tri::Either);
  SetTri(compressed_, options.compressed);
  ShowChoices(options);
}

void FindPages::ProposeText(const std::string& text) {
  SetLineText(*text_.box, text);
}

// The boxes that depend on each other.
void FindPages::ShowChoices(const SearchOptions& options) {
  const QScopedValueRollback filling(filling_, true);
  for (const auto& [box, option] : plainBoxes_) box->setChecked(options.*option);
  onlySelected_->setChecked(options.onlySelected && setup_.hasSelection);
  if (onlySelected_->isChecked()) SetLineText(*in_.box, setup_.panelDir);
  byDate_->setChecked(options.dates.has_value());
  byAge_->setChecked(options.age.has_value());
  const auto same = setup_.defines ? SearchOptions::Duplicates() : options.duplicates;
  duplicates_->setChecked(same.on);
  sameName_->setChecked(same.sameName);
  sameSize_->setChecked(same.sameSize);
  sameContents_->setChecked(same.sameContents);
  shown_ = Read();
  Enable();
}

void FindPages::Enable() {
  EnableAll({in_.box, drives_}, !setup_.defines && !onlySelected_->isChecked());
  EnableAll({text_.box, textOptions_}, findText_->isChecked());
  dateFields_->setEnabled(byDate_->isChecked());
  ageFields_->setEnabled(byAge_->isChecked());
  sizeFields_->setEnabled(bySize_->isChecked());
  attributeFields_->setEnabled(byAttributes_->isChecked());
  duplicateFields_->setEnabled(duplicates_->isChecked());
}

void FindPages::FocusName() {
  setCurrentIndex(0);
  name_.box->setFocus();
  name_.box->lineEdit()->selectAll();
}

int FindPages::HelpTopic() const {
  return kHelpOfPages[currentIndex()];
}

bool FindPages::CheckDates() {
  if (!byDate_->isChecked()) return true;
  for (QLineEdit* edit : {dateFrom_, dateTo_}) {
    const std::string typed = FromQt(edit->text());
    if (ParseDateBound(edit == dateFrom_, typed)) continue;
    setCurrentIndex(kAdvancedPage);
    Warn(window(), FormatText(text::kNoDate, typed, FormatDosDate(CurrentDosTime(), true)));
    edit->setFocus();
    edit->selectAll();
    return false;
  }
  return true;
}

void FindPages::RememberInputs() {
  const SearchOptions options = Read();
  const auto remember = [](HistoryBox& box, const std::string& text) {
    if (!text.empty()) box.history.Add(text);
    box.Show();
  };
  remember(name_, (options.nameIsRegex ? "<" : "") + options.searchFor);
  if (!options.onlySelected) remember(in_, options.searchIn);
  remember(text_, options.text);
  if (options.size && SafeStrToFloat(options.size->value) == 0) size_->setText("0");
}

void FindPages::SaveHistories() {
  const IniFile file = MainSettings();
  const IniFile::Batch batch(file);
  for (HistoryBox* each : {&name_, &in_, &text_}) (void)each->history.Save(each->section, file);
}

void FindPages::FillPreviousList(const std::string& chosen) {
  std::vector<std::string> names = SearchTemplates();
  std::ranges::sort(names, {}, [](const std::string& name) { return SortKey(name); });
  const auto at =
      std::ranges::find_if(names, [&](const std::string& name) { return SameFolded(name, chosen); });
  const int row = at == names.end() ? -1 : static_cast<int>(at - names.begin());
  previous_->SetTexts(std::move(names));
  if (row >= 0) previous_->Choose(row);
}

void FindPages::Describe() {
  const int row = previous_->ChosenRow();
  SearchOptions options;
  const bool known = row >= 0 && row < std::ssize(previous_->Texts()) &&
                     LoadSearchTemplate(previous_->Texts()[row], options);
  description_->SetText(known ? DescribeSearch(options) : "");
}

void FindPages::Load(const std::string& name) {
  lastTemplate_ = name;
  if (SearchOptions options = Read(); LoadSearchTemplate(name, options)) Fill(options);
  FocusName();
}

void FindPages::LoadChosen() {
  if (const int row = previous_->ChosenRow(); row >= 0) Load(previous_->Texts()[row]);
}

bool FindPages::LoadIfListHasFocus() {
  if (window()->focusWidget() != previous_) return false;
  LoadChosen();
  return true;
}

bool FindPages::Save() {
  const std::string caption = RemoveAmpersand(LoadLangString(text::kSave));
  TextQuestion question{.caption = caption, .prompt = caption, .text = lastTemplate_};
  do {
    if (InputDialog(window(), question) != kOk) return false;
  } while (question.text.find_first_not_of(' ') == std::string::npos);
  const std::string name = SearchTemplateName(FromQt(ToQt(question.text).trimmed()));
  if (SaveSearchTemplate(name, Read())) {
    Box(window(), LoadLangString(text::kWriteError), "Zarvane", BoxButtons::Ok, BoxIcon::Warning);
    return false;
  }
  savedTemplate_ = name;
  FillPreviousList(lastTemplate_ = name);
  return true;
}

void FindPages::DeleteChosen() {
  const int row = previous_->ChosenRow();
  if (row < 0) return;
  if (DeleteSearchTemplate(previous_->Texts()[row]))
    Box(window(), LoadLangString(text::kWriteError), "Zarvane", BoxButtons::Ok, BoxIcon::Warning);
  if (!savedTemplate_) savedTemplate_.emplace();
  FillPreviousList({});
}

}  // namespace tools
