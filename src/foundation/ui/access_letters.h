// Underlined letters: Alt with one of them leads to its control.
#pragma once

class QMenu;
class QWidget;

// Texts come from many places and languages, so only the finished window knows which letters are free. A
// letter that two controls of one page have stays with the first; the other one gets a free letter, as does
// every check box, choice, label of a control and button with a Tag that has none. OK, Cancel and Help have
// keys of their own. Showing a dialog does this by itself.
void GiveAccessLetters(QWidget& window);

// Entries without a letter get a free one, but for the default one, which may bear a file's name: the letters
// of the others must not depend on that.
void GiveMenuLetters(const QMenu& menu);
