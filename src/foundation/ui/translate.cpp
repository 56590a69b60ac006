#include "foundation/ui/translate.h"

#include <QAbstractButton>
#include <QAbstractItemView>
#include <QAction>
#include <QComboBox>
#include <QFontInfo>
#include <QGroupBox>
#include <QGuiApplication>
#include <QLabel>
#include <QMenu>
#include <QRadioButton>
#include <QTabWidget>
#include <QVariant>
#include <algorithm>
#include <functional>
#include <vector>

#include "foundation/texts.h"
#include "foundation/ui/qt_text.h"

namespace {

constexpr char kTag[] = "Tag", kDesignedSize[] = "DesignedSize", kDesignedText[] = "DesignedText";

DialogFont dialogFont;

QStringList PartsOf(int count, const std::function<QString(int)>& part) {
  QStringList parts;
  for (int i = 0; i < count; ++i) parts << part(i);
  return parts;
}

std::vector<QRadioButton*> Choices(const QGroupBox* group) {
  std::vector<QRadioButton*> choices;
  for (auto* button : group->findChildren<QRadioButton*>())
    if (Tag(button) == 0) choices.push_back(button);
  return choices;
}

QString TextOf(const QObject* control) {
  if (auto* group = qobject_cast<const QGroupBox*>(control)) {
    QStringList parts(group->title());
    for (auto* button : Choices(group)) parts << button->text();
    return parts.join('\n');
  }
  if (auto* tabs = qobject_cast<const QTabWidget*>(control))
    return PartsOf(tabs->count(), [&](int i) { return tabs->tabText(i); }).join('\n');
  if (auto* combo = qobject_cast<const QComboBox*>(control))
    return PartsOf(combo->count(), [&](int i) { return combo->itemText(i); }).join('\n');
  if (auto* menu = qobject_cast<const QMenu*>(control)) return menu->title();
  if (auto* widget = qobject_cast<const QWidget*>(control); widget && widget->isWindow())
    return widget->windowTitle();
  return control->property("text").toString();
}

bool HasParts(const QObject* control) {
  return qobject_cast<const QGroupBox*>(control) || qobject_cast<const QTabWidget*>(control) ||
         qobject_cast<const QComboBox*>(control);
}

// The text that a control was made with, else the built-in one.
QString DesignedText(QObject* control, int id) {
  if (!control->property(kDesignedText).isValid()) {
    const QString text = TextOf(control);
    control->setProperty(kDesignedText, text.trimmed().isEmpty() ? ShownText(BuiltInText(id)) : text);
  }
  return control->property(kDesignedText).toString();
}

QString TextFor(QObject* control, int base) {
  int tag = Tag(control);
  if (tag == 0 || (base == 0 && tag < 4000)) return {};
  int id = tag >= 4000 ? tag : base + tag;
  const QString designed = DesignedText(control, id), text = ShownText(GetLanguageString(id));
  if (text.isEmpty()) return designed;
  const auto parts = text.count('\n') + 1;
  const bool lacksSome = HasParts(control) && parts <= designed.count('\n');
  return lacksSome ? text + '\n' + designed.section('\n', parts) : text;
}

// A label shows the mark of its access letter only when it belongs to a control.
QString WithoutAccessMark(QString text) {
  for (qsizetype at = text.indexOf('&'); at >= 0; at = text.indexOf('&', at + 1)) text.remove(at, 1);
  return text;
}

void SetGroupText(QGroupBox* group, const QStringList& parts) {
  group->setTitle(InOwnDirection(parts[0]));
  qsizetype part = 1;
  for (auto* button : Choices(group))
    if (part < parts.size()) button->setText(parts[part++]);
}

void SetText(QObject* control, const QString& text) {
  QStringList parts = text.split('\n');
  if (auto* button = qobject_cast<QAbstractButton*>(control)) {
    button->setText(InOwnDirection(text));
  } else if (auto* label = qobject_cast<QLabel*>(control)) {
    label->setText(label->buddy() ? text : WithoutAccessMark(text));
  } else if (auto* group = qobject_cast<QGroupBox*>(control)) {
    SetGroupText(group, parts);
  } else if (auto* menu = qobject_cast<QMenu*>(control)) {
    menu->setTitle(text);
  } else if (auto* action = qobject_cast<QAction*>(control)) {
    action->setText(text);
  } else if (auto* tabs = qobject_cast<QTabWidget*>(control)) {
    for (int i = 0; i < tabs->count() && i < parts.size(); ++i) tabs->setTabText(i, parts[i]);
  } else if (auto* combo = qobject_cast<QComboBox*>(control)) {
    for (int i = 0; i < combo->count() && i < parts.size(); ++i) combo->setItemText(i, parts[i]);
  }
}

double DesignedSize(QWidget* widget) {
  if (!widget->property(kDesignedSize).isValid())
    widget->setProperty(kDesignedSize, QFontInfo(widget->font()).pointSizeF());
  return widget->property(kDesignedSize).toDouble();
}

void SetFonts(QWidget* form) {
  double normal = DesignedSize(form);
  auto apply = [&](QWidget* widget) {
    QFont font = widget->font();
    font.setPointSizeF(DesignedSize(widget));
    widget->setFont(ApplyDialogFont(font, normal));
  };
  QWidgetList own;  // all others follow the form
  for (auto* widget : form->findChildren<QWidget*>())
    if (widget->testAttribute(Qt::WA_SetFont)) own << widget;
  for (auto* widget : own) DesignedSize(widget);
  apply(form);
  for (auto* widget : own) apply(widget);
}

}  // namespace

QString InOwnDirection(const QString& text) {
  constexpr QChar kBegin(0x2068), kEnd(0x2069);
  const bool runsOtherWay = QGuiApplication::isRightToLeft() && !text.isRightToLeft();
  const bool hasWords = std::ranges::any_of(text, [](QChar c) { return c.isLetterOrNumber(); });
  if (!runsOtherWay || !hasWords || text.startsWith(kBegin)) return text;
  const qsizetype key = text.indexOf('\t');  // in menus, behind the text
  return kBegin + (key < 0 ? text + kEnd : text.left(key) + kEnd + text.mid(key));
}

void SetTag(QObject* control, int tag) {
  control->setProperty(kTag, tag);
}

int Tag(const QObject* control) {
  return control->property(kTag).toInt();
}

void Translate(QWidget* form, int base) {
  if (QString title = TextFor(form, base); !title.isEmpty()) form->setWindowTitle(title);
  if (dialogFont.used) SetFonts(form);
  for (auto* list : form->findChildren<QAbstractItemView*>()) list->setLayoutDirection(Qt::LeftToRight);
  for (auto* control : form->findChildren<QObject*>())
    if (QString text = TextFor(control, base); !text.isEmpty()) SetText(control, text);
}

void SetDialogFont(const DialogFont& font) {
  dialogFont = font;
}

QFont ApplyDialogFont(QFont font, double normalSize) {
  if (!dialogFont.name.isEmpty()) font.setFamily(dialogFont.name);
  if (dialogFont.size > 0 && QFontInfo(font).pointSizeF() <= normalSize) font.setPointSize(dialogFont.size);
  font.setBold(dialogFont.weight > 400);
  font.setItalic(false);
  font.setUnderline(false);
  font.setStrikeOut(false);
  return font;
}
