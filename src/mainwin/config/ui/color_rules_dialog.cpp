#include "mainwin/config/ui/color_rules_dialog.h"

#include <QApplication>
#include <QColorDialog>
#include <QKeyEvent>
#include <QPainter>

#include "foundation/text_ids.h"
#include "foundation/texts.h"
#include "foundation/ui/controls/sortable_list.h"
#include "foundation/ui/desktop.h"
#include "foundation/ui/dialog.h"
#include "foundation/ui/dialogs/input_dialogs.h"
#include "foundation/ui/qt_text.h"
#include "foundation/ui/translate.h"
#include "mainwin/actions/panel_commands.h"
#include "mainwin/config/color_rules.h"
#include "mainwin/config/ui/page.h"
#include "panels/ui/row_paint.h"

namespace config {
namespace {

constexpr int kTextBase = 6500, kHelp = 640;

class TDlgCustomColors : public Dialog {
 public:
  explicit TDlgCustomColors(const PanelColors& colors) : Dialog("", "TDlgCustomColors") {
    SetTag(this, 1);
    Body()->addWidget(Label(text::kColorRules, list_));
    MakeList(colors);
    QBoxLayout* both = Line(Body());
    both->addWidget(list_, 1);
    QBoxLayout* buttons = Column(both);
    buttons->addWidget(Button("Button1", text::kAddColorRule, [this] { Edit(Put::Add); }));
    buttons->addWidget(Button("Button5", text::kEditColorRule, [this] { Edit(Put::Replace); }));
    buttons->addWidget(Button("Button2", text::kDeleteColorRule, [this] { Delete(); }));
    buttons->addStretch();
    AddOkCancel();
    AddHelpButton(kHelp);
    Translate(this, kTextBase);
    list_->List().SetRowHeight(list_->fontMetrics().height() + 4);
    Choose(0);
  }

  ColorRules Rules = ReadColorRules();

 private:
  void MakeList(const PanelColors& colors) {
    list_->setObjectName("TypesList");
    list_->setMinimumHeight(12 * fontMetrics().height());
    list_->setPalette(ListPalette(colors, list_->palette(), palette()));
    list_->PaintRow = [=, this](QPainter& painter, int row, const QRect& place, RowLook look) {
      const RowPaint paint = PaintOf({.back = colors.back, .fore = colors.fore}, list_->palette(),
                                     Rules[row].color, false, look.selected);
      painter.fillRect(place, paint.back);
      painter.setPen(paint.ink);
      painter.drawText(place.adjusted(4, 0, -4, 0), Qt::AlignVCenter | Qt::TextSingleLine,
                       ToQt(Rules[row].type));
      if (paint.frame.isValid()) PaintFrame(painter, place, paint.frame);
    };
    list_->OnMoveRow = [this](int from, int to) { MoveColorRule(Rules, from, to); };
    list_->OnDoubleClick = [this](int) { Edit(Put::Replace); };
    list_->OnKey = [this, moveByKey = list_->OnKey](QKeyEvent& event) {
      if (event.key() != Qt::Key_Space) return moveByKey && moveByKey(event);
      Edit(Put::Replace);
      return true;
    };
  }

  void Choose(int row) {
    list_->SetCount(std::ssize(Rules));
    row = std::min<int>(row, std::ssize(Rules) - 1);
    if (row >= 0) list_->Selection().Set(row, row, true);
  }

  void Edit(Put how) {
    const int row = list_->ChosenRow();
    if (how == Put::Add ? Rules.size() >= kMostColorRules : row < 0) return QApplication::beep();
    const ColorRule rule = how == Put::Add ? ColorRule{"", -1} : Rules[row];
    TypeQuestion question{.caption = LoadLangString(text::kSpecifyFileType),
                          .prompt = LoadLangString(text::kSpecifyFileType),
                          .text = rule.type,
                          .listLabel = LoadLangString(text::kPredefinedSelectionTypes),
                          .defineCaption = LoadLangString(text::kDefine)};
    if (RunComboInputDialog(this, question) != kOk || question.text.empty()) return;
    if (const auto color = ChooseColor(this, rule.color, list_->palette().color(QPalette::Text)))
      Choose(PutColorRule(Rules, {question.text, *color}, row, how));
    list_->setFocus();
  }

  void Delete() {
    const int row = list_->ChosenRow();
    if (row < 0) return QApplication::beep();
    Rules.erase(Rules.begin() + row);
    Choose(row);
  }

  SortableList* const list_ = new SortableList;
};

// The toolkit's dialog cannot be resized: its field of colours gives way on a small screen. After black, a
// click in that field would choose black again, as it leaves the brightness alone.
class ColorDialog : public QColorDialog {
 public:
  explicit ColorDialog(const QColor& start) : QColorDialog(start) {
    const int over = std::max(0, sizeHint().height() - RoomForWindow(*this).height());
    for (QFrame* each : findChildren<QFrame*>()) {
      if (!QByteArrayView(each->metaObject()->className()).endsWith("QColorPicker")) continue;
      each->setFixedHeight(each->sizeHint().height() - over);
      each->installEventFilter(this);
    }
  }

 protected:
  bool eventFilter(QObject* object, QEvent* event) override {
    if (event->type() == QEvent::MouseButtonPress && currentColor().value() == 0) setCurrentColor(Qt::white);
    return QColorDialog::eventFilter(object, event);
  }
};

}  // namespace

bool ShowColorsByTypeDialog(QWidget* window, const PanelColors& colors) {
  TDlgCustomColors dialog(colors);
  if (ShowFormModal(dialog, window) != kOk) return false;
  TellIfUnsaved(WriteColorRules(dialog.Rules));
  return true;
}

std::optional<int> ChooseColor(QWidget* window, int chosen, const QColor& usual) {
  ColorDialog dialog(chosen >= 0 ? FromNumber(chosen) : usual);
  if (ShowToolkitDialog(dialog, window) != kOk) return std::nullopt;
  return ToNumber(dialog.selectedColor());
}

}  // namespace config
