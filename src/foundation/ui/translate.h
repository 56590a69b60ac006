// Puts the texts of the language file, the dialog font and the reading direction on a form.
#pragma once

#include <QFont>
#include <QString>

class QObject;
class QWidget;

// A control's text number within its form; 4000 and above are numbers of their own, whatever the form
// (4001 "OK", 4002 "Cancel", 4003 "Help", 4004 "&Background").
void SetTag(QObject* control, int tag);
int Tag(const QObject* control);

// Called when the controls of a form exist and before they are filled; again after a change of the language.
// `base` is the form's first number. The form and every control with a Tag get text base + Tag of the
// language file. Without one they have the text they were made with, or the built-in one when they were made
// without, as most are: so texts.lng holds each text once, and names it to translators. Line feeds part a
// text: a tab widget and a combo box take one part for each tab or item, a group box one as its title and the
// others for its radio buttons without a Tag.
void Translate(QWidget* form, int base);
// Where the program runs from right to left, an untranslated "Copy..." would read "...Copy". The texts of
// menus, buttons and groups get this by themselves.
QString InOwnDirection(const QString& text);

// What the user has set for all dialogs, filled at start.
struct DialogFont {
  bool used = false;
  QString name;
  int size = 0;  // points; 0: as designed
  int weight = 400;
};
void SetDialogFont(const DialogFont& font);
// `normalSize` is the size of the form's ordinary text; what is larger is a heading and keeps its size.
QFont ApplyDialogFont(QFont font, double normalSize);
