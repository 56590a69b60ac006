#include "mainwin/menus/ui/command_box.h"

#include <QFormLayout>
#include <QLabel>
#include <QPushButton>

#include "commands/command_names.h"
#include "foundation/text/short_text.h"
#include "foundation/ui/controls/controls.h"
#include "foundation/ui/dialogs/file_dialogs.h"
#include "foundation/ui/line_text.h"
#include "foundation/ui/named_controls.h"
#include "foundation/ui/qt_text.h"
#include "mainwin/menus/user_entries.h"
#include "platform/files/contents.h"
#include "platform/unicode.h"

CommandBox::CommandBox() {
  MakeEditable(*this);
  setMaxVisibleItems(20);
  setSizeAdjustPolicy(AdjustToMinimumContentsLengthWithIcon);
  setSizePolicy(QSizePolicy::Expanding, QSizePolicy::Fixed);
  std::string names;
  if (ReadContents(CommandNameFilePath(), names) != 0) return;
  for (const std::string& line : CommandNameLines(TextFromFile(names))) addItem(ToQt(line));
  setCurrentIndex(-1);
}

std::string CommandBox::Value() const {
  const std::string text = LineText(*this);
  return findText(currentText()) >= 0 ? text.substr(0, text.find(' ')) : text;
}

std::string CommandBox::Browse() {
  std::string path = StoredPath(Value());
  if (!ShowOpenDialog(window(), path, "*.*")) return {};
  SetLineText(*this, path.find(' ') == path.npos ? path : AddQuotes(path));
  return path;
}

QPushButton* MakeFormButton(const char* name, int tag) {
  auto* button = MakeControl<QPushButton>(name, tag);
  button->setAutoDefault(false);
  if (!tag) {
    button->setText(">>");
    button->setFixedWidth(button->fontMetrics().horizontalAdvance(">>") + 20);
  }
  return button;
}

QLabel* AddFormRow(QFormLayout& form, int tag, QWidget* field, std::initializer_list<QWidget*> beside) {
  QLabel* label = TaggedLabel(tag, field);
  auto* row = new QHBoxLayout;
  row->addWidget(field, 1);
  for (QWidget* widget : beside) row->addWidget(widget);
  form.addRow(label, row);
  return label;
}
