// What the dialogs of split and encode share: a prompt, the target folder, and the tree.
#pragma once

#include "foundation/ui/dialog.h"

class QLineEdit;

namespace tools {

struct FolderQuestion {
  std::string caption, prompt;
  std::string folder;  // the proposed one
};

class FolderDialog : public Dialog {
 public:
  FolderDialog(const FolderQuestion& question, std::string_view name, int help);
  std::string Folder() const;

 protected:
  QLineEdit* const line_;

 private:
  void ChooseFolder();
};

// The full path of a typed target; it counts from the folder of the active panel.
std::string TypedTarget(std::string_view typed);

}  // namespace tools
