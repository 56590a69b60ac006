// The window in which the comment of a file or folder is edited.
#pragma once

#include <functional>
#include <string>

class QWidget;

struct EditedComment {
  std::string name;  // as shown
  std::string text;
  bool oem = false;  // stored in the DOS code page: may be shown in the fixed font that belongs to it
  bool descriptIon =
      false;  // at most 510 characters; what other programs keep behind a character 4 stays hidden
};
// `save` returns why it could not write, "" when it could. After a failure the window comes back with the
// text. True: saved.
bool EditComment(QWidget* window, EditedComment comment,
                 const std::function<std::string(const std::string& text)>& save);

// Edits the comment of the entry under the cursor of the active panel, and lets both panels show it.
void EditFileComment(QWidget* window);
