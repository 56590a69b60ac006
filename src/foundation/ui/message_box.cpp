#include "foundation/ui/message_box.h"

#include <QApplication>
#include <QGridLayout>
#include <QKeyEvent>
#include <QLabel>
#include <QPushButton>
#include <QStyle>
#include <algorithm>
#include <vector>

#include "foundation/text_ids.h"
#include "foundation/texts.h"
#include "foundation/ui/dialog.h"
#include "foundation/ui/keys.h"
#include "foundation/ui/named_controls.h"
#include "foundation/ui/qt_text.h"
#include "foundation/ui/translate.h"

namespace {

struct BoxButton {
  const char* name;
  int text, answer;
};
constexpr BoxButton kOkButton{"OK", text::kOk, kOk}, kCancelButton{"Cancel", text::kCancel, kCancel},
    kYesButton{"Yes", text::kBoxYes, kYes}, kNoButton{"No", text::kBoxNo, kNo},
    kRetryButton{"Retry", text::kBoxRetry, kRetry}, kAbortButton{"Abort", text::kBoxAbort, kAbort},
    kIgnoreButton{"Ignore", text::kBoxIgnore, kIgnore};

std::vector<BoxButton> ButtonsOf(BoxButtons buttons) {
  switch (buttons) {
    case BoxButtons::Ok:
      return {kOkButton};
    case BoxButtons::OkCancel:
      return {kOkButton, kCancelButton};
    case BoxButtons::YesNo:
      return {kYesButton, kNoButton};
    case BoxButtons::YesNoCancel:
      return {kYesButton, kNoButton, kCancelButton};
    case BoxButtons::RetryCancel:
      return {kRetryButton, kCancelButton};
    case BoxButtons::AbortRetryIgnore:
      return {kAbortButton, kRetryButton, kIgnoreButton};
  }
  return {};
}

QLabel* MakeIcon(const QWidget& dialog, BoxIcon icon) {
  constexpr QStyle::StandardPixmap kPictures[] = {QStyle::SP_CustomBase, QStyle::SP_MessageBoxInformation,
                                                  QStyle::SP_MessageBoxQuestion, QStyle::SP_MessageBoxWarning,
                                                  QStyle::SP_MessageBoxCritical};
  int size = dialog.style()->pixelMetric(QStyle::PM_MessageBoxIconSize, nullptr, &dialog);
  auto* label = new QLabel;
  label->setPixmap(dialog.style()->standardIcon(kPictures[static_cast<int>(icon)]).pixmap(size, size));
  return label;
}

// The width at which the title bar shows the whole caption, which often is all that names the file. Adds room
// for the title bar's buttons and bold letters.
int WidthForCaption(const QWidget& dialog) {
  constexpr int kButtons = 18, kMost = 70;  // in characters
  const int character = dialog.fontMetrics().averageCharWidth();
  return std::min(dialog.fontMetrics().horizontalAdvance(dialog.windowTitle()) * 9 / 8 + kButtons * character,
                  kMost * character);
}

// Nothing is typed into a question, so a letter alone presses its button, too, under any layout.
class QuestionDialog : public Dialog {
 public:
  using Dialog::Dialog;

 protected:
  void keyPressEvent(QKeyEvent* event) override {
    const bool alone = (event->modifiers() & ~Qt::ShiftModifier) == Qt::NoModifier && !event->isAutoRepeat();
    for (const int key : {event->key(), LatinLetter(*event)})
      for (auto* button : findChildren<QPushButton*>()) {
        const QKeySequence letter(QKeyCombination(Qt::AltModifier, static_cast<Qt::Key>(key)));
        if (alone && key && button->shortcut() == letter) return button->click();
      }
    Dialog::keyPressEvent(event);
  }
};

// Several answers in up to three rows. Up and Down move between the rows.
class ExtMsgDialog : public QuestionDialog {
 public:
  explicit ExtMsgDialog(const Question& question)
      : QuestionDialog(question.caption, "ExtMsgForm"), defaultButton_(question.defaultButton) {
    auto* text = Named(MakeText(question.text), "TextField");
    text->setAlignment(question.leftAligned ? Qt::AlignLeft : Qt::AlignHCenter);
    Body()->addWidget(text, 1);
    Body()->addSpacing(fontMetrics().height() / 2);
    AddRows(SplitAnswers(question.buttons));
    Translate(this, 4000);
    SameWidth({buttons_.begin(), buttons_.end()});
  }

 protected:
  bool eventFilter(QObject* watched, QEvent* event) override {
    if (event->type() != QEvent::KeyPress) return false;
    auto at = std::find(buttons_.begin(), buttons_.end(), watched);
    int index = static_cast<int>(at - buttons_.begin()), count = static_cast<int>(buttons_.size());
    switch (static_cast<QKeyEvent*>(event)->key()) {
      case Qt::Key_Down:
        index += firstRow_;
        break;
      case Qt::Key_Up:
        index -= firstRow_;
        break;
      default:
        return false;
    }
    if (index < 0 || index >= count) return false;
    buttons_[index]->setFocus();
    return true;
  }

 private:
  void AddRows(const AnswerRows& rows) {
    auto* grid = new QGridLayout;
    for (int row = 0; row < static_cast<int>(rows.size()); ++row) AddRow(*grid, rows, row);
    firstRow_ = static_cast<int>(rows[0].size());
    auto* centred = new QHBoxLayout;
    centred->addStretch(1);
    centred->addLayout(grid);
    centred->addStretch(1);
    Body()->addLayout(centred);
  }

  void AddRow(QGridLayout& grid, const AnswerRows& rows, int row) {
    // The second row is centred under the first in whole buttons.
    int column =
        row == 1 ? std::max(0, (static_cast<int>(rows[0].size()) - static_cast<int>(rows[1].size())) / 2) : 0;
    for (const auto& caption : rows[row]) {
      // Every answer has a letter; where two want the same, GiveAccessLetters finds another.
      auto* button = new QPushButton(ToQt(caption.find('&') == caption.npos ? "&" + caption : caption), this);
      int number = static_cast<int>(buttons_.size()) + 1;
      button->setObjectName("B" + QString::number(number));
      button->installEventFilter(this);
      connect(button, &QPushButton::clicked, this, [this, number] { End(kFirstAnswer + number - 1); });
      if (number == defaultButton_) {
        button->setDefault(true);
        button->setFocus();
      }
      grid.addWidget(button, row, column++);
      buttons_.push_back(button);
    }
  }

  const int defaultButton_;
  std::vector<QPushButton*> buttons_;
  int firstRow_ = 0;
};

}  // namespace

AnswerRows SplitAnswers(std::string_view list) {
  constexpr int kMostButtons = 8, kMostRows = 3;
  AnswerRows rows(1);
  std::string caption;
  int count = 0;
  auto finish = [&] {
    if (count++ < kMostButtons) rows.back().push_back(std::move(caption));
    caption.clear();
  };
  for (char c : list) {
    bool newRow = c == '\t' && rows.size() < kMostRows;
    if (c != ';' && !newRow) {
      caption += c;
      continue;
    }
    finish();
    if (newRow && count < kMostButtons) rows.emplace_back();
  }
  finish();
  return rows;
}

int CancelAnswer(BoxButtons buttons) {
  switch (buttons) {
    case BoxButtons::Ok:
      return kOk;
    case BoxButtons::AbortRetryIgnore:
      return kAbort;
    default:
      return kCancel;
  }
}

Dialog* MakeBox(const BoxText& box) {
  auto* dialog = new QuestionDialog(box.caption, "MessageBox");
  auto* row = new QHBoxLayout;
  if (box.icon != BoxIcon::None) {
    row->addWidget(MakeIcon(*dialog, box.icon), 0, Qt::AlignTop);
    row->addSpacing(dialog->fontMetrics().height() / 2);
  }
  row->addWidget(MakeText(box.text), 1, Qt::AlignVCenter);
  dialog->Body()->addLayout(row, 1);
  dialog->Body()->addStrut(WidthForCaption(*dialog));
  int number = 0;
  for (const auto& button : ButtonsOf(box.buttons)) {
    auto* widget = dialog->AddButton(button.name, button.text, button.answer);
    if (++number != box.defaultButton) continue;
    widget->setDefault(true);
    widget->setFocus();
  }
  Translate(dialog, 0);
  if (box.buttons == BoxButtons::Ok) dialog->OnlyTells();
  return dialog;
}

Dialog* MakeExtMsgBox(const Question& question) {
  return new ExtMsgDialog(question);
}

int Box(QWidget* window, const BoxText& box) {
  std::unique_ptr<Dialog> dialog(MakeBox(box));
  int answer = ShowFormModal(*dialog, window);
  return answer == kCancel ? CancelAnswer(box.buttons) : answer;
}

int Box(QWidget* window, std::string_view text, std::string_view caption, BoxButtons buttons, BoxIcon icon) {
  return Box(window, BoxText{std::string(text), std::string(caption), buttons, icon});
}

void Warn(QWidget* window, std::string_view text) {
  QApplication::beep();
  Box(window, text, "Zarvane", BoxButtons::Ok, BoxIcon::Warning);
}

void TellAbout(QWidget* window, int text, std::string_view what, BoxIcon icon) {
  Box(window, TextAbout(text, what), LoadLangString(text), BoxButtons::Ok, icon);
}
