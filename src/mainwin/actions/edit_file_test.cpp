#include "mainwin/actions/edit_file.h"

#include <gtest/gtest.h>

#include "foundation/files/look_up.h"
#include "panels/load.h"
#include "panels/test_support.h"
#include "platform/files/changing.h"

class EditedFiles : public PanelFolders {};

TEST_F(EditedFiles, NoneIsMadeInAFolderThatWasSwappedDuringTheQuestion) {
  MakeFolder("a");
  MakeFolder("foreign");
  LoadPanelPath(ActivePanel(), {.path = At("a")});
  host->meanwhile = [this] { ASSERT_EQ(Rename(At("a"), At("aside")) + Rename(At("foreign"), At("a")), 0); };
  host->Answer(kOk, "new.txt").Answer(kOk);
  EditNamedFile();
  EXPECT_FALSE(PathExists(At("a\\new.txt")));
}
