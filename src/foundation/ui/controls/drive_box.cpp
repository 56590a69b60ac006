#include "foundation/ui/controls/drive_box.h"

#include <QAbstractItemView>
#include <QKeyEvent>

#include "foundation/ui/qt_text.h"
#include "platform/ascii.h"

std::string DriveEntry(char letter) {
  return std::string("[-") + letter + "-]";
}

DriveBox::DriveBox() {
  setSizeAdjustPolicy(AdjustToContents);  // drives come later, and "m" is wider than "c"
  installEventFilter(this);
  view()->installEventFilter(this);
}

void DriveBox::SetLetters(std::string_view letters) {
  const char current = Letter();
  letters_ = letters;
  clear();
  for (const char letter : letters) addItem(ToQt(DriveEntry(letter)));
  setMaxVisibleItems(std::max(count(), 1));
  SetLetter(current);
}

char DriveBox::LetterAt(int row) const {
  return row >= 0 && row < std::ssize(letters_) ? letters_[row] : '\0';
}

int DriveBox::RowOf(char letter) const {
  const std::size_t row = letters_.find(LowerAscii(letter));
  return row == letters_.npos ? -1 : static_cast<int>(row);
}

void DriveBox::SetLetter(char letter) {
  setCurrentIndex(RowOf(letter));
}

// Finds the drive of a typed letter. QComboBox searches by the first character, and all entries begin with
// "[".
bool DriveBox::eventFilter(QObject*, QEvent* event) {
  if (event->type() != QEvent::KeyPress) return false;
  const auto& key = static_cast<QKeyEvent&>(*event);
  const int row = key.text().size() == 1 ? RowOf(key.text()[0].toLatin1()) : -1;
  if (row < 0 || (key.modifiers() & (Qt::AltModifier | Qt::ControlModifier))) return false;
  Choose(row);
  return true;
}

void DriveBox::Choose(int row) {
  hidePopup();
  setCurrentIndex(row);
  Q_EMIT activated(row);
}
