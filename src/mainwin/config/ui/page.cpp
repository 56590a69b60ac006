#include "mainwin/config/ui/page.h"

#include <QGroupBox>
#include <QRadioButton>
#include <algorithm>

#include "foundation/text/short_text.h"
#include "foundation/texts.h"
#include "foundation/ui/dialog.h"
#include "foundation/ui/dialogs/file_dialogs.h"
#include "foundation/ui/line_text.h"
#include "foundation/ui/named_controls.h"
#include "foundation/ui/qt_text.h"
#include "foundation/ui/translate.h"
#include "mainwin/config/special_options.h"
#include "platform/process/programs.h"

namespace config {
namespace {

constexpr int kSpacing = 4;

// Lines take the room that is left; without one it stays empty.
void Fill(QBoxLayout& line, std::initializer_list<QWidget*> controls) {
  bool filled = false;
  for (QWidget* control : controls) {
    line.addWidget(control);
    filled |= control->sizePolicy().expandingDirections().testFlag(Qt::Horizontal);
  }
  if (!filled && controls.size() > 0) line.addStretch();
}

}  // namespace

QCheckBox* Page::Check(QBoxLayout* in, const char* name, int text, Option<bool> option) {
  QCheckBox* box = CheckBox(name, text);
  in->addWidget(box);
  Bind(ValueOf(box), std::move(option));
  return box;
}

QLineEdit* Page::Edit(const char* name, Option<std::string> option) {
  auto* line = MakeControl<QLineEdit>(name);
  Bind(ValueOf(line), std::move(option));
  return line;
}

QSpinBox* Page::Number(const char* name, int highest, Option<int> option) {
  QSpinBox* box = SpinBox(name, highest);
  Bind(ValueOf(box), std::move(option));
  return box;
}

QComboBox* Page::List(const char* name, int text, Option<int> option) {
  auto* list = MakeControl<QComboBox>(name);
  list->setSizeAdjustPolicy(QComboBox::AdjustToContents);
  OnLanguage.Add([=] {
    const QStringList items = ShownText(LoadLangString(text)).split('\n');
    if (list->count() == 0) list->addItems(items);
    for (int i = 0; i < items.size(); ++i) list->setItemText(i, items[i]);
  });
  Bind<int>({[=] { return list->currentIndex(); }, [=](int index) { list->setCurrentIndex(index); }},
            std::move(option));
  return list;
}

void Page::EnableWhile(std::vector<QWidget*> controls, std::function<bool()> condition) {
  OnTouch.Add([=] {
    for (QWidget* control : controls) control->setEnabled(condition());
  });
}

void Page::Grey(QWidget* control, int why, std::function<bool()> condition) {
  OnTouch.Add([=] {
    const bool grey = condition();
    control->setDisabled(grey);
    control->setToolTip(grey ? ToQt(LoadLangString(why)) : QString());
  });
}

void Page::Touched() {
  if (!loaded_) return;
  OnTouch.Notify();
  if (std::ranges::any_of(rows_, [](const Row& row) { return row.changed(); })) changed_();
}

void Page::Finish(Action changed) {
  changed_ = std::move(changed);
  Body->setContentsMargins(0, 0, 0, 0);
  Body->addStretch();
  for (auto* each : findChildren<QAbstractButton*>())
    connect(each, &QAbstractButton::toggled, this, &Page::Touched);
  for (auto* each : findChildren<QLineEdit*>()) connect(each, &QLineEdit::textChanged, this, &Page::Touched);
  for (auto* each : findChildren<QSpinBox*>()) connect(each, &QSpinBox::valueChanged, this, &Page::Touched);
  for (auto* each : findChildren<QComboBox*>())
    connect(each, &QComboBox::currentIndexChanged, this, &Page::Touched);
}

void Page::Load() {
  loaded_ = false;
  for (const Row& row : rows_) row.show();
  for (Row& row : rows_) {
    row.remember();
    row.tried = false;
  }
  loaded_ = true;
  OnTouch.Notify();
}

void Page::Save(Changes& changes) {
  for (Row& row : rows_) {
    if (!row.changed() && !row.tried) continue;
    row.tried = true;
    row.save(changes);
    changes.renewals |= Renewals;
  }
}

QBoxLayout* Group(QBoxLayout* in, int title) {
  auto* group = MakeControl<QGroupBox>("", title);
  in->addWidget(group);
  auto* inside = new QVBoxLayout(group);
  inside->setSpacing(kSpacing);
  inside->setContentsMargins(2 * kSpacing, kSpacing, 2 * kSpacing, kSpacing);
  inside->setAlignment(Qt::AlignTop);
  return inside;
}

QBoxLayout* Indented(QBoxLayout* in) {
  QBoxLayout* inside = Column(in);
  inside->setContentsMargins(5 * kSpacing, 0, 0, 0);
  return inside;
}

QBoxLayout* Line(QBoxLayout* in, std::initializer_list<QWidget*> controls) {
  auto* line = new QHBoxLayout;
  in->addLayout(line);
  Fill(*line, controls);
  return line;
}

QBoxLayout* Column(QBoxLayout* in) {
  auto* column = new QVBoxLayout;
  in->addLayout(column);
  return column;
}

QFormLayout* Form(QBoxLayout* in) {
  auto* form = new QFormLayout;
  form->setFieldGrowthPolicy(QFormLayout::AllNonFixedFieldsGrow);
  in->addLayout(form);
  return form;
}

QLabel* AddRow(QFormLayout* form, int text, std::initializer_list<QWidget*> controls) {
  QLabel* label = Label(text, *controls.begin());
  auto* line = new QHBoxLayout;
  form->addRow(label, line);
  Fill(*line, controls);
  return label;
}

QLabel* Label(int text, QWidget* buddy) {
  QLabel* label = MakeLabel("", buddy);
  SetTag(label, text);
  return label;
}

QLabel* Remark(int text) {
  QLabel* label = Label(text);
  label->setWordWrap(true);
  return label;
}

QCheckBox* CheckBox(const char* name, int text) {
  return MakeControl<QCheckBox>(name, text);
}

QButtonGroup* Radios(QBoxLayout* in, std::initializer_list<Choice> choices) {
  auto* radios = new QButtonGroup(in);
  for (const Choice& choice : choices) {
    auto* button = MakeControl<QRadioButton>(choice.name, choice.text);
    radios->addButton(button, choice.value);
    in->addWidget(button);
  }
  return radios;
}

QSpinBox* SpinBox(const char* name, int highest) {
  auto* box = MakeControl<QSpinBox>(name);
  box->setRange(0, highest);
  return box;
}

QPushButton* Button(const char* name, int text, Action act) {
  auto* button = MakeControl<QPushButton>(name, text);
  button->setAutoDefault(false);
  QObject::connect(button, &QPushButton::clicked, button, std::move(act));
  return button;
}

QPushButton* MoreButton(const char* name, Action act) {
  QPushButton* button = Button(name, 0, std::move(act));
  button->setText(">>");
  button->setFixedWidth(button->fontMetrics().horizontalAdvance(">>>>>"));
  return button;
}

bool BrowseProgram(QLineEdit& line) {
  std::string path = InstalledProgram(LineText(line));
  if (path.empty()) path = FindProgram("env");  // for the folder where programs lie
  if (!ShowOpenDialog(line.window(), path, "*.*")) return false;
  SetLineText(line, path.find(' ') == path.npos ? path : AddQuotes(path));
  return true;
}

void Exclusive(QCheckBox* one, QCheckBox* other) {
  for (const auto& pair : {std::pair(one, other), std::pair(other, one)})
    QObject::connect(pair.first, &QCheckBox::toggled, pair.second, [=](bool on) {
      if (on) pair.second->setChecked(false);
    });
}

Control<bool> ValueOf(QCheckBox* box) {
  return {[=] { return box->isChecked(); }, [=](bool on) { box->setChecked(on); }};
}

Control<int> ValueOf(QButtonGroup* radios) {
  return {[=] { return radios->checkedId(); },
          [=](int value) {
            if (QAbstractButton* button = radios->button(value)) button->setChecked(true);
          }};
}

Control<int> ValueOf(QSpinBox* box) {
  return {[=] { return box->value(); }, [=](int value) { box->setValue(value); }};
}

Control<std::string> ValueOf(QLineEdit* line) {
  return {[=] { return LineText(*line); }, [=](const std::string& text) { SetLineText(*line, text); }};
}

}  // namespace config
