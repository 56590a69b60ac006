// A drop-down list of drives, each shown as "[-c-]". Typing a drive's letter chooses it, as a click does:
// both end in the signal `activated`.
#pragma once

#include <string>
#include <string_view>

#include "foundation/ui/controls/controls.h"

std::string DriveEntry(char letter);

class DriveBox : public ComboBox {
 public:
  DriveBox();
  void SetLetters(std::string_view letters);  // the current one stays, if it is among them
  char LetterAt(int row) const;               // 0: no such row
  char Letter() const { return LetterAt(currentIndex()); }
  void SetLetter(char letter);  // one that is not listed leaves the box empty
  void Choose(int row);         // as a click on the row does
  using ComboBox::hidePopup;

 protected:
  bool eventFilter(QObject* object, QEvent* event) override;

 private:
  int RowOf(char letter) const;

  std::string letters_;
};
