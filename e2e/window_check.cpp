#include "window_check.h"

#include <QAbstractButton>
#include <QAbstractSpinBox>
#include <QCheckBox>
#include <QComboBox>
#include <QCoreApplication>
#include <QGroupBox>
#include <QLabel>
#include <QLineEdit>
#include <QPushButton>
#include <QRegularExpression>
#include <QScreen>
#include <QTabBar>
#include <map>

#include "foundation/text/path_text.h"
#include "foundation/text_ids.h"
#include "foundation/texts.h"
#include "foundation/ui/desktop.h"
#include "foundation/ui/dialog.h"

namespace {

using Flaws = std::vector<std::string>;

QWidgetList ShownControls(QWidget& window) {
  QWidgetList controls = window.findChildren<QWidget*>();
  controls.removeIf([&](QWidget* each) { return each->window() != &window || !each->isVisible(); });
  return controls;
}

QStringList CaptionsOf(const QWidget* control) {
  if (auto* button = qobject_cast<const QAbstractButton*>(control)) return {button->text()};
  if (auto* group = qobject_cast<const QGroupBox*>(control)) return {group->title()};
  if (auto* label = qobject_cast<const QLabel*>(control); label && label->buddy()) return {label->text()};
  QStringList captions;
  if (auto* tabs = qobject_cast<const QTabBar*>(control))
    for (int i = 0; i < tabs->count(); ++i) captions << tabs->tabText(i);
  return captions;
}

std::string NameOf(const QWidget* control) {
  const QString text = control->property("text").toString();
  return (text.isEmpty() ? control->metaObject()->className() + (" " + control->objectName()) : text)
      .toStdString();
}

void CheckLetters(const QWidgetList& controls, Flaws& flaws) {
  std::map<QKeySequence, QString> taken;
  for (const QWidget* control : controls)
    for (const QString& caption : CaptionsOf(control)) {
      const QKeySequence letter = QKeySequence::mnemonic(caption);
      if (!letter.isEmpty() && !taken.emplace(letter, caption).second)
        flaws.push_back(("one letter for " + taken[letter] + " and " + caption).toStdString());
    }
}

// A word of small letters is one. Names and file types have none.
void CheckTranslation(const QWidgetList& controls, Flaws& flaws) {
  if (!GetLanguageString(text::kOk).starts_with(kMarkOfTranslation)) return;
  static const QRegularExpression word("\\b[A-Za-z]?[a-z]{2,}");
  for (const QWidget* control : controls)
    for (QString caption : CaptionsOf(control))
      if (!caption.contains(kMarkOfTranslation) && caption.remove('&').contains(word))
        flaws.push_back("stays English: " + caption.toStdString());
}

bool IsCutOff(const QWidget* control) {
  if (control->sizePolicy().horizontalPolicy() == QSizePolicy::Ignored) return false;  // shortens its text
  if (auto* label = qobject_cast<const QLabel*>(control))
    return label->wordWrap() ? label->heightForWidth(label->width()) > label->height()
                             : label->sizeHint().width() > label->width();
  auto* button = qobject_cast<const QAbstractButton*>(control);
  return button && button->fontMetrics().size(Qt::TextShowMnemonic, button->text()).width() > button->width();
}

// Only a label that belongs to a control underlines.
bool ShowsMark(const QWidget* control) {
  auto* label = qobject_cast<const QLabel*>(control);
  return label && !label->buddy() && label->text().startsWith('&');
}

bool TakesInput(const QWidget* control) {
  if (!control->isEnabled() || control->focusProxy()) return false;
  if (auto* line = qobject_cast<const QLineEdit*>(control)) return !line->isReadOnly();
  return qobject_cast<const QPushButton*>(control) || qobject_cast<const QCheckBox*>(control) ||
         qobject_cast<const QComboBox*>(control) || qobject_cast<const QAbstractSpinBox*>(control);
}

}  // namespace

Flaws FlawsOf(QWidget& window) {
  constexpr QSize kOnSmallScreen(800, 570);  // less the title bar
  Flaws flaws;
  if (qobject_cast<QDialog*>(&window) && !dynamic_cast<Dialog*>(&window)) return flaws;  // the toolkit's own
  QCoreApplication::sendPostedEvents(nullptr, QEvent::LayoutRequest);
  if (window.windowTitle().isEmpty()) flaws.push_back("no title");
  const QSize room = RoomForWindow(window).boundedTo(kOnSmallScreen),
              screen = window.screen()->availableSize();
  if (window.minimumSize().expandedTo(room) != room || window.size().expandedTo(screen) != screen)
    flaws.push_back("too large for this screen or one of 800 x 600");
  const QWidgetList controls = ShownControls(window);
  CheckLetters(controls, flaws);
  CheckTranslation(controls, flaws);
  for (const QWidget* control : controls) {
    if (IsCutOff(control)) flaws.push_back("cut off: " + NameOf(control));
    if (ShowsMark(control)) flaws.push_back("shows the mark of its letter: " + NameOf(control));
    if (TakesInput(control) && !(control->focusPolicy() & Qt::TabFocus))
      flaws.push_back("Tab does not reach " + NameOf(control));
  }
  return flaws;
}
