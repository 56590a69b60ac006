// The multi-rename tool: its fields, its preview, and the buttons that start and undo.
#pragma once

#include "fileops/job/ui/command_steps.h"
#include "foundation/ui/dialog.h"
#include "panels/model/file_collection.h"
#include "tools/rename/renamer.h"

namespace tools {

class RenameFields;
class RenameList;

class RenameWindow : public Dialog {
 public:
  RenameWindow(Location place, std::vector<RenameRow> rows, ListOrder order);
  void Remember();  // the fields for the next time, and the shape of the window

 protected:
  void keyPressEvent(QKeyEvent* event) override;

 private:
  void Start();
  void Undo();
  void TellNumber(int text, std::ptrdiff_t count);
  void ShowResultList();
  void EnableButtons();

  const Location place_;
  RenameFields* const fields_;
  RenameList* const list_;
  const FolderLook seen_;
  std::vector<RenameRow> beforeRun_;  // the list before the last run of this window
  QLabel* hint_;
  QPushButton *start_, *undo_, *resultList_;
};

void MultiRenameCommand(QWidget* window);

}  // namespace tools
