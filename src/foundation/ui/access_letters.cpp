#include "foundation/ui/access_letters.h"

#include <QAbstractButton>
#include <QGroupBox>
#include <QLabel>
#include <QMenu>
#include <QStackedWidget>
#include <algorithm>
#include <vector>

#include "foundation/text_ids.h"
#include "foundation/ui/translate.h"

namespace {

struct Caption {
  QWidget* control;
  const char* property;  // that holds the text
  const QWidget* page;   // nullptr: shown with every page
  bool needsLetter;
  QString text = control->property(property).toString();
  QChar letter = {};
};

const QWidget* PageOf(const QWidget* control) {
  for (; !control->isWindow(); control = control->parentWidget())
    if (qobject_cast<QStackedWidget*>(control->parentWidget())) return control;
  return nullptr;
}

// A button without a Tag may show a value, such as a font.
bool NeedsLetter(const QAbstractButton& button) {
  const int tag = Tag(&button);
  return tag ? tag < text::kOk || tag > text::kHelp : button.isCheckable();
}

std::vector<Caption> CaptionsOf(QWidget& window) {
  std::vector<Caption> captions;
  for (QWidget* control : window.findChildren<QWidget*>()) {
    if (control->window() != &window) continue;
    if (auto* button = qobject_cast<QAbstractButton*>(control))
      captions.push_back({control, "text", PageOf(control), NeedsLetter(*button)});
    else if (auto* label = qobject_cast<QLabel*>(control); label && label->buddy())
      captions.push_back({control, "text", PageOf(control), true});
    else if (qobject_cast<QGroupBox*>(control))
      captions.push_back({control, "title", PageOf(control), false});
  }
  // What is shown with every page chooses first.
  std::stable_partition(captions.begin(), captions.end(), [](const Caption& each) { return !each.page; });
  return captions;
}

// "&&" is a plain "&". -1: none.
qsizetype MarkIn(const QString& text) {
  qsizetype at = text.indexOf('&');
  while (at >= 0 && text.mid(at + 1, 1) == "&") at = text.indexOf('&', at + 2);
  return at + 1 < text.size() ? at : -1;
}

bool IsFree(QChar letter, const Caption& wants, const std::vector<Caption>& all) {
  return std::none_of(all.begin(), all.end(), [&](const Caption& has) {
    return has.letter == letter.toUpper() && (!has.page || !wants.page || has.page == wants.page);
  });
}

// Hidden controls get no letter: often they take turns with a control that has it.
bool IsHidden(const QWidget& control) {
  return control.isHidden() && control.testAttribute(Qt::WA_WState_ExplicitShowHide);
}

void KeepOwnLetter(Caption& caption, const std::vector<Caption>& all) {
  const qsizetype mark = MarkIn(caption.text);
  if (mark < 0) return;
  const QChar letter = caption.text[mark + 1];
  if (IsHidden(*caption.control) || IsFree(letter, caption, all)) {
    caption.letter = letter.toUpper();
  } else {
    caption.text.remove(mark, 1);
    caption.needsLetter = true;
  }
}

void TakeFreeLetter(Caption& caption, const std::vector<Caption>& all, bool onlyInitials) {
  QString& text = caption.text;
  for (qsizetype at = 0; at < text.size() && caption.needsLetter && caption.letter.isNull(); ++at) {
    const bool initial = at == 0 || text[at - 1].isSpace();
    const bool afterAmpersand = at > 0 && text[at - 1] == '&';
    if (!text[at].isLetter() || afterAmpersand || (onlyInitials && !initial)) continue;
    if (!IsFree(text[at], caption, all)) continue;
    caption.letter = text[at].toUpper();
    text.insert(at, '&');
  }
}

}  // namespace

void GiveAccessLetters(QWidget& window) {
  std::vector<Caption> captions = CaptionsOf(window);
  for (const bool hidden : {false, true})
    for (Caption& caption : captions)
      if (IsHidden(*caption.control) == hidden) KeepOwnLetter(caption, captions);
  for (const bool onlyInitials : {true, false})
    for (Caption& caption : captions) TakeFreeLetter(caption, captions, onlyInitials);
  for (const Caption& caption : captions) caption.control->setProperty(caption.property, caption.text);
}

void GiveMenuLetters(const QMenu& menu) {
  QString taken;
  for (const QAction* entry : menu.actions())
    if (const qsizetype mark = MarkIn(entry->text()); mark >= 0) taken += entry->text()[mark + 1];
  for (QAction* entry : menu.actions()) {
    QString text = entry->text();
    const auto free = std::find_if(text.begin(), text.end(), [&](QChar letter) {
      return letter.isLetterOrNumber() && !taken.contains(letter, Qt::CaseInsensitive);
    });
    if (entry == menu.defaultAction() || MarkIn(text) >= 0 || free == text.end()) continue;
    taken += *free;
    entry->setText(text.insert(free - text.begin(), '&'));
  }
}
