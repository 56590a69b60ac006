#include "fileops/ui/attributes_dialog.h"

#include <QApplication>
#include <QEvent>
#include <QGridLayout>
#include <QGroupBox>
#include <QLabel>
#include <QLineEdit>
#include <QPushButton>

#include "foundation/text/shown_time.h"
#include "foundation/text_ids.h"
#include "foundation/texts.h"
#include "foundation/ui/controls/controls.h"
#include "foundation/ui/dialog.h"
#include "foundation/ui/message_box.h"
#include "foundation/ui/named_controls.h"
#include "foundation/ui/qt_text.h"
#include "foundation/ui/translate.h"
#include "foundation/work/operation_host.h"

namespace {

constexpr int kAttributesForm = 5040, kAttributesHelp = 140;

constexpr struct {
  const char* name;
  int tag;
  AttributeChoices::Change AttributeChoices::*choice;
} kBoxes[] = {
    {"aArchive", 7, &AttributeChoices::archive},
    {"rReadonly", 8, &AttributeChoices::readOnly},
    {"hHidden", 9, &AttributeChoices::hidden},
    {"sSystem", 10, &AttributeChoices::system},
};

struct TypedBefore {
  std::string date, time;
};
TypedBefore& Typed() {
  static TypedBefore typed;
  return typed;
}

// The order and the signs of the user's dates, with letters in place of the digits.
QString Pattern(const std::string& example,
                std::initializer_list<std::pair<const char*, const char*>> parts) {
  QString text = ToQt(example);
  for (const auto& [digits, letters] : parts) text.replace(digits, letters);
  return text;
}

QString DatePattern() {
  return Pattern(FormatDosDate(PackDosTime({2004, 11, 28, 0, 0, 0}), true),
                 {{"2004", "yyyy"}, {"11", "mm"}, {"28", "dd"}});
}

QString TimePattern() {
  return Pattern(FormatDosTime(PackDosTime({2004, 11, 28, 11, 22, 44}), true),
                 {{"11", "hh"}, {"22", "mm"}, {"44", "ss"}});
}

Qt::CheckState StateOf(AttributeChoices::Change change) {
  return change == AttributeChoices::Set     ? Qt::Checked
         : change == AttributeChoices::Clear ? Qt::Unchecked
                                             : Qt::PartiallyChecked;
}

class AttributesDialog : public Dialog {
 public:
  AttributesDialog(const AttributeChoices& choices, bool single) : Dialog({}, "TATTRIBDLG"), single_(single) {
    SetTag(this, 1);
    AddBoxes(choices, single);
    recurse_ = MakeControl<QCheckBox>("AttribRecurse", 5);
    recurse_->setChecked(choices.recurse);
    Body()->addWidget(recurse_);
    AddDate();
    AddOkCancel();
    AddHelpButton(kAttributesHelp);
    Translate(this, kAttributesForm);
    if (single)
      ShowDate(choices.dateTime);
    else
      OfferTyped();
    changeDate_->setChecked(false);
    boxes_[0]->setFocus();
  }

  // One unreadable field is ignored when the other one was filled in. When that leaves nothing to change, the
  // dialog stays open at the field.
  bool CanClose(int result) override {
    if (result != kOk || !changeDate_->isChecked()) return true;
    QLineEdit* unreadable = nullptr;
    for (QLineEdit* edit : {time_, date_}) {
      if (!edit->isModified() || edit->text().isEmpty()) continue;
      const std::string text = FromQt(edit->text());
      if (edit == date_ ? ParseDateText(text).has_value() : ParseTimeText(text).has_value()) return true;
      unreadable = edit;
    }
    if (!unreadable) return true;
    const DosTime now = CurrentDosTime();
    Warn(this, FormatText(text::kNoDate, FromQt(unreadable->text()),
                          unreadable == date_ ? FormatDosDate(now, true) : ShownTime(now, true)));
    unreadable->setFocus();
    unreadable->selectAll();
    return false;
  }

  void Read(AttributeChoices& choices) const {
    for (std::size_t i = 0; i < std::size(kBoxes); ++i) {
      const Qt::CheckState state = boxes_[i]->checkState();
      choices.*kBoxes[i].choice = state == Qt::Checked     ? AttributeChoices::Set
                                  : state == Qt::Unchecked ? AttributeChoices::Clear
                                                           : AttributeChoices::Keep;
    }
    choices.recurse = recurse_->isChecked();
    choices.date = choices.time = false;
    if (!changeDate_->isChecked()) return;
    const std::string date = FromQt(date_->text()), time = FromQt(time_->text());
    Typed() = {date, time};
    const auto day = ParseDateText(date);
    const auto hour = ParseTimeText(time);
    // What is only shown may lack a second.
    choices.date = day && (!single_ || date_->isModified() || !time_->isModified());
    choices.time = hour && (!single_ || time_->isModified() || !date_->isModified());
    choices.dateTime = day.value_or(0) | hour.value_or(0);
  }

 protected:
  bool eventFilter(QObject*, QEvent* event) override {
    if (event->type() == QEvent::FocusIn) changeDate_->setChecked(true);
    return false;
  }

 private:
  void AddBoxes(const AttributeChoices& choices, bool single) {
    auto* group = MakeControl<QGroupBox>("Changeattributes", 6);
    auto* column = new QVBoxLayout(group);
    for (std::size_t i = 0; i < std::size(kBoxes); ++i) {
      auto* box = boxes_[i] = MakeControl<CheckBox>(kBoxes[i].name, kBoxes[i].tag);
      box->setTristate(!single);
      box->setCheckState(StateOf(choices.*kBoxes[i].choice));
      column->addWidget(box);
    }
    column->addWidget(Named(TaggedLabel(11), "UnchangedSetClear"));
    Body()->addWidget(group);
  }

  void AddDate() {
    changeDate_ = MakeControl<QCheckBox>("AttrChangeDate", 12);
    date_ = MakeControl<QLineEdit>("AttrDate");
    time_ = MakeControl<QLineEdit>("AttrTime");
    auto* current = MakeControl<QPushButton>("AttrCurrent", 2);
    current->setAutoDefault(false);

    auto* grid = new QGridLayout;
    grid->addWidget(changeDate_, 0, 0, 1, 4);
    grid->addWidget(TaggedLabel(13, date_), 1, 0);
    grid->addWidget(date_, 1, 1);
    grid->addWidget(TaggedLabel(14, time_), 1, 2);
    grid->addWidget(time_, 1, 3);
    grid->addWidget(current, 1, 4);
    Body()->addLayout(grid);

    date_->setPlaceholderText(DatePattern());
    time_->setPlaceholderText(TimePattern());
    for (QLineEdit* edit : {date_, time_}) edit->installEventFilter(this);
    connect(changeDate_, &QCheckBox::clicked, this, [this](bool on) {
      if (!on || time_->hasFocus()) return;
      date_->setFocus();
      date_->selectAll();
    });
    connect(current, &QPushButton::clicked, this, [this] {
      ShowDate(CurrentDosTime());
      for (QLineEdit* edit : {date_, time_}) edit->setModified(true);
      changeDate_->setChecked(true);
    });
  }

  void ShowDate(DosTime time) {
    date_->setText(ToQt(FormatDosDate(time, true)));
    time_->setText(ToQt(ShownTime(time, true)));
  }

  void OfferTyped() {
    date_->setText(ToQt(Typed().date));
    time_->setText(ToQt(Typed().time));
  }

  const bool single_;
  CheckBox* boxes_[std::size(kBoxes)];
  QCheckBox *recurse_, *changeDate_;
  QLineEdit *date_, *time_;
};

}  // namespace

bool ChangeAttributesDlg(QWidget* window, AttributeChoices& choices, bool single) {
  AttributesDialog dialog(choices, single);
  if (ShowFormModal(dialog, window) != kOk) return false;
  dialog.Read(choices);
  return true;
}
