// The line for the command of a button or menu entry, with the names of all commands in its list.
#pragma once

#include <string>

#include "foundation/ui/controls/controls.h"

class QFormLayout;
class QLabel;
class QPushButton;

class CommandBox : public ComboBox {
 public:
  CommandBox();
  std::string Value() const;  // of a line from the list only the name
  // Lets the user choose a file and writes it into the line. Its path; "" when he gave up.
  std::string Browse();
};

// For the editors' forms. `tag` is the number of the text.
QPushButton* MakeFormButton(const char* name, int tag = 0);  // ">>" without a tag
QLabel* AddFormRow(QFormLayout& form, int tag, QWidget* field, std::initializer_list<QWidget*> beside = {});
