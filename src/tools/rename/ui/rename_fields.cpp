#include "tools/rename/ui/rename_fields.h"

#include <QApplication>
#include <QCheckBox>
#include <QComboBox>
#include <QGridLayout>
#include <QGroupBox>
#include <QKeyEvent>
#include <QLabel>
#include <QLineEdit>
#include <QTimer>
#include <utility>

#include "foundation/settings.h"
#include "foundation/text_ids.h"
#include "foundation/texts.h"
#include "foundation/ui/controls/controls.h"
#include "foundation/ui/dialog.h"
#include "foundation/ui/dialogs/input_dialogs.h"
#include "foundation/ui/message_box.h"
#include "foundation/ui/qt_text.h"
#include "panels/write_errors.h"
#include "platform/ascii.h"
#include "platform/paths.h"
#include "tools/job/ui/form_parts.h"
#include "tools/rename/saved_renames.h"

namespace tools {

namespace {

constexpr int kRenameHelp = 620;
constexpr char kHistorySection[] = "RenameTemplates";

// The rows of the box for saved settings; their texts follow each other.
enum SavedRow { kHeading, kDefaults, kSave, kDelete, kSeparator };

QGroupBox* Group(int tag, QLayout* layout) {
  auto* group = Tagged(tag, new QGroupBox);
  layout->setSpacing(3);
  layout->setContentsMargins(4, 4, 4, 4);
  layout->setAlignment(Qt::AlignTop);
  group->setLayout(layout);
  return group;
}

FlatButton* Button(const char* name, int tag = 0) {
  auto* button = Named(new FlatButton(nullptr, false), name, tag);
  button->setSizePolicy(QSizePolicy::Preferred, QSizePolicy::Fixed);
  return button;
}

void Insert(QLineEdit* into, const QString& text) {
  into->insert(text);
  into->setFocus(Qt::OtherFocusReason);
}

void TellUnlessSaved(QWidget* window, IoError error) {
  if (error)
    Box(window, UnwrittenText(error, MainSettings().Path()), "Zarvane", BoxButtons::Ok, BoxIcon::Warning);
}

}  // namespace

RenameFields::RenameFields()
    : name_(Named(new QComboBox, "RenameBox")),
      case_(Named(new QComboBox, "UpperLowerBox")),
      width_(Named(new QComboBox, "CounterWidthBox")),
      saved_(Named(new QComboBox, "LoadSaveCombo")),
      extension_(Named(new QLineEdit, "RenameExtBox")),
      search_(Named(new QLineEdit, "SearchEdit")),
      replace_(Named(new QLineEdit, "ReplaceWithEdit")),
      start_(Named(new QLineEdit, "CounterStartAt")),
      step_(Named(new QLineEdit, "CounterStepBy")),
      regex_(MakeControl<QCheckBox>("RegExBox", 25)),
      substitute_(MakeControl<QCheckBox>("SubstBox", 26)) {
  MakeEditable(*name_);
  for (QComboBox* box : {name_, case_})
    box->setSizeAdjustPolicy(QComboBox::AdjustToMinimumContentsLengthWithIcon);
  saved_->setSizeAdjustPolicy(QComboBox::AdjustToContents);
  saved_->setMinimumWidth(1);  // it gives way in a small window
  for (QComboBox* box : {name_, saved_}) box->installEventFilter(this);
  auto* row = new WrappingRow(this);
  row->setContentsMargins({});
  row->addWidget(MakeNameGroup(), 1);
  row->addWidget(MakeExtensionGroup());
  row->addWidget(MakeSearchGroup(), 1);
  auto* last = new QVBoxLayout;
  last->addWidget(MakeCounterGroup());
  last->addWidget(saved_);
  row->addLayout(last);
  setFocusProxy(name_);

  connect(search_, &QLineEdit::textEdited, this, [this] {
    if (replace_->text().isEmpty()) replace_->setText(ToQt(LoadLangString(text::kClearEntry)));
  });
  for (QLineEdit* line : {name_->lineEdit(), extension_, search_, replace_, start_, step_})
    connect(line, &QLineEdit::textChanged, this, [this] { Changed(); });
  for (QComboBox* box : {case_, width_})
    connect(box, &QComboBox::currentIndexChanged, this, [this] { Changed(); });
  for (QCheckBox* box : {regex_, substitute_}) connect(box, &QCheckBox::toggled, this, [this] { Changed(); });
  connect(saved_, &QComboBox::activated, this, [this](int index) {
    if (!browsing_) SavedChosen(index);
  });
}

QGroupBox* RenameFields::MakeNameGroup() {
  QLineEdit* line = name_->lineEdit();
  auto* grid = new QGridLayout;
  grid->addWidget(name_, 0, 0, 1, 2);
  grid->addWidget(MakeInserter("AddName", 7, line, "[N]"), 1, 0);
  grid->addWidget(MakeRangeButton("AddRangeN", 8, false), 2, 0);
  grid->addWidget(MakeInserter("AddCounter", 9, line, "[C]"), 3, 0);
  grid->addWidget(MakeInserter("AddDate", 10, line, "[YMD]"), 1, 1);
  grid->addWidget(MakeInserter("AddTime", 11, line, "[hms]"), 2, 1);
  return Group(12, grid);
}

QGroupBox* RenameFields::MakeExtensionGroup() {
  auto* column = new QVBoxLayout;
  extension_->setSizePolicy(QSizePolicy::Ignored, QSizePolicy::Fixed);
  column->addWidget(extension_);
  column->addWidget(MakeInserter("AddExt", 13, extension_, "[E]"));
  column->addWidget(MakeRangeButton("AddRangeE", 14, true));
  column->addWidget(MakeInserter("SpeedButton1", 15, extension_, "[C]"));
  return Group(16, column);
}

QGroupBox* RenameFields::MakeSearchGroup() {
  FlatButton* help = Button("RegExHelp");
  help->setText("?");
  connect(help, &QAbstractButton::clicked, this, [this] { ShowHelpTopic(kRenameHelp, window()); });
  auto* switches = new QHBoxLayout;
  for (QWidget* each : std::initializer_list<QWidget*>{regex_, substitute_, help}) switches->addWidget(each);
  switches->insertStretch(2, 1);
  case_->addItems(ShownText(LoadLangString(text::kRenameCases)).split('\n'));
  auto* grid = new QGridLayout;
  grid->addWidget(TaggedLabel(17, search_), 0, 0);
  grid->addWidget(search_, 0, 1);
  grid->addWidget(TaggedLabel(18, replace_), 1, 0);
  grid->addWidget(replace_, 1, 1);
  grid->addLayout(switches, 2, 1);
  grid->addWidget(TaggedLabel(19, case_), 3, 0);
  grid->addWidget(case_, 3, 1);
  return Group(20, grid);
}

QGroupBox* RenameFields::MakeCounterGroup() {
  for (int digits = 1; digits <= 10; ++digits) width_->addItem(QString::number(digits));
  auto* grid = new QGridLayout;
  grid->addWidget(TaggedLabel(21, start_), 0, 0);
  grid->addLayout(WithArrows(start_), 0, 1);
  grid->addWidget(TaggedLabel(22, step_), 1, 0);
  grid->addLayout(WithArrows(step_), 1, 1);
  grid->addWidget(TaggedLabel(23, width_), 2, 0);
  grid->addWidget(width_, 2, 1);
  return Group(24, grid);
}

QWidget* RenameFields::MakeInserter(const char* name, int tag, QLineEdit* into, const char* text) {
  FlatButton* button = Button(name, tag);
  connect(button, &QAbstractButton::clicked, this, [=] { Insert(into, text); });
  return button;
}

QWidget* RenameFields::MakeRangeButton(const char* name, int tag, bool extension) {
  FlatButton* button = Button(name, tag);
  connect(button, &QAbstractButton::clicked, this, [=, this] { InsertRange(extension); });
  return button;
}

QLayout* RenameFields::WithArrows(QLineEdit* number) {
  number->setFixedWidth(fontMetrics().averageCharWidth() * 7);
  auto* row = new QHBoxLayout;
  row->setSpacing(0);
  row->addWidget(number);
  for (const int change : {-1, 1}) {
    auto* arrow = new FlatButton;
    arrow->setArrowType(change > 0 ? Qt::UpArrow : Qt::DownArrow);
    arrow->setAutoRepeat(true);
    connect(arrow, &QAbstractButton::clicked, this, [=] {
      bool isNumber = false;
      const int value = number->text().toInt(&isNumber);
      number->setText(QString::number(qint64{isNumber ? value : 1} + change));
    });
    row->addWidget(arrow);
  }
  return row;
}

void RenameFields::InsertRange(bool extension) {
  QLineEdit* into = extension ? extension_ : name_->lineEdit();
  const QString letter = extension ? "[E" : "[N";
  const auto sample = SampleForRange(extension);
  if (!sample || sample->empty()) return Insert(into, letter + (sample && extension ? "1-3]" : "]"));
  const int start = into->hasSelectedText() ? into->selectionStart() : into->cursorPosition(),
            length = into->selectionLength();
  const auto range = SelectTextRange(this, FromQt(window()->windowTitle()),
                                     LoadLangString(text::kSelectCharactersToInsert), *sample);
  into->setSelection(start, length);
  if (!range || range->last < range->first) return;
  const QString last = range->last > range->first ? "-" + QString::number(range->last + 1) : "";
  Insert(into, letter + QString::number(range->first + 1) + last + "]");
}

void RenameFields::Changed() {
  substitute_->setEnabled(regex_->isChecked());
  if (OnChange) OnChange();
}

void RenameFields::Fill() {
  history_.Load(kHistorySection, MainSettings());
  for (const std::string& mask : history_.Entries()) name_->addItem(ToQt(mask));
  ListSaved();
  QTimer::singleShot(0, this,
                     [this] { name_->lineEdit()->end(false); });  // a dialog that opens selects it all
}

// Masks and search texts are no paths: they hold every character as itself.
RenameSettings RenameFields::Get() const {
  const std::string replace = FromQt(replace_->text());
  return {.name = FromQt(name_->currentText()),
          .extension = FromQt(extension_->text()),
          .search = FromQt(search_->text()),
          .replace = replace == LoadLangString(text::kClearEntry) ? "" : replace,
          .counterStart = FromQt(start_->text()),
          .counterStep = FromQt(step_->text()),
          .counterWidth = width_->currentIndex() + 1,
          .nameCase = static_cast<NameCase>(case_->currentIndex()),
          .regex = regex_->isChecked(),
          .substitute = substitute_->isChecked()};
}

void RenameFields::Set(const RenameSettings& settings) {
  name_->setEditText(ToQt(settings.name));
  extension_->setText(ToQt(settings.extension));
  search_->setText(ToQt(settings.search));
  replace_->setText(ToQt(settings.replace.empty() && !settings.search.empty()
                             ? LoadLangString(text::kClearEntry)
                             : settings.replace));
  start_->setText(ToQt(settings.counterStart));
  step_->setText(ToQt(settings.counterStep));
  width_->setCurrentIndex(settings.counterWidth - 1);
  case_->setCurrentIndex(static_cast<int>(settings.nameCase));
  regex_->setChecked(settings.regex);
  substitute_->setChecked(settings.substitute);
}

void RenameFields::ShowFaultInExpression(std::size_t position) {
  search_->setFocus(Qt::OtherFocusReason);
  search_->setCursorPosition(static_cast<int>(ToQt(FromQt(search_->text()).substr(0, position)).size()));
}

void RenameFields::OpenSavedSettings() {
  saved_->setFocus();
  saved_->showPopup();
}

void RenameFields::RememberMask() {
  const QString mask = name_->currentText();
  history_.Add(FromQt(mask));
  (void)history_.Save(kHistorySection, MainSettings());  // a history that is not kept disturbs nobody
  name_->clear();
  for (const std::string& each : history_.Entries()) name_->addItem(ToQt(each));
  name_->setEditText(mask);
}

bool RenameFields::eventFilter(QObject* object, QEvent* event) {
  if (event->type() != QEvent::KeyPress) return false;
  const auto& press = *static_cast<QKeyEvent*>(event);
  const int key = press.key();
  if (object == name_)
    return (key == Qt::Key_Up || key == Qt::Key_Down) && !(press.modifiers() & ~Qt::KeypadModifier);
  if (key == Qt::Key_Return || key == Qt::Key_Enter) {
    SavedChosen(saved_->currentIndex());
    return true;
  }
  browsing_ = true;
  QTimer::singleShot(0, this, [this] { browsing_ = false; });
  return false;
}

void RenameFields::ListSaved() {
  saved_->clear();
  for (int row = kHeading; row < kSeparator; ++row)
    saved_->addItem(ToQt(LoadLangString(text::kLoadOrSaveSettings + row)));
  const std::vector<std::string> names = SavedRenames(MainSettings());
  if (!names.empty()) saved_->insertSeparator(kSeparator);
  for (const std::string& name : names) {
    saved_->addItem(ToQt(name));
    if (SameNoCase(name, savedName_)) saved_->setCurrentIndex(saved_->count() - 1);
  }
  saved_->setMinimumContentsLength(static_cast<int>(saved_->itemText(0).size()));
}

void RenameFields::SavedChosen(int index) {
  if (index > kSeparator) {
    savedName_ = FromQt(saved_->itemText(index));
    Set(LoadRename(MainSettings(), savedName_));
  } else if (index == kDefaults) {
    Set({});
  } else if (index == kSave || index == kDelete) {
    index == kSave ? SaveAs() : DeleteSaved();
    ListSaved();
  }
  name_->setFocus();  // where Enter starts the run
}

void RenameFields::SaveAs() {
  TextQuestion question{
      .caption = "Zarvane", .prompt = LoadLangString(text::kSaveSettingsAs), .text = savedName_};
  do {
    if (InputDialog(this, question) != kOk) return;
  } while (SavedRenameName(DisplayName(question.text)).empty());
  savedName_ = SavedRenameName(DisplayName(question.text));
  TellUnlessSaved(this, SaveRename(MainSettings(), savedName_, Get()));
}

void RenameFields::DeleteSaved() {
  if (savedName_.empty())
    Box(this, LoadLangString(text::kSelectFromListFirst));
  else if (Box(this, LoadLangString(text::kDeleteListItem) + savedName_ + "?", "Zarvane", BoxButtons::YesNo,
               BoxIcon::Question) == kYes)
    TellUnlessSaved(this, DeleteRename(MainSettings(), std::exchange(savedName_, {})));
}

}  // namespace tools
