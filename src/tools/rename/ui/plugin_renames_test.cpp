#include "remote/plugins/test_support.h"
#include "remote/plugins/ui/plugin_place.h"
#include "tools/rename/rename_run.h"
#include "tools/test_support.h"

namespace tools {
namespace {

using RenamingInPlugin = ToolTest;

TEST_F(RenamingInPlugin, ACancelLeavesNoEntryUnderATemporaryName) {
  fsplugin::SamplePlugin sample(At());
  AddPlaceProvider(fsplugin::MakePluginPlace());
  static Progress* running;
  static decltype(&FsRenMovFile) honest;
  running = &progress;
  honest = sample->FsRenMovFile;
  sample->FsRenMovFile = [](const char* from, const char* to, FsBool move, FsBool overwrite,
                            const TFsRemoteInfo* info) {
    running->Cancel();
    return honest(from, to, move, overwrite, info);
  };
  const Location place{.path = "\\\\\\far\\"};
  std::vector<RenameRow> rows;
  for (const std::string name : {"1", "2", "3"}) {
    Make("far\\" + name, "was " + name);
    rows.push_back({{.Name = place.PathOf(name)}});
  }
  UndoList undo;
  RunRenames(place, rows, {}, RenameRule({.name = "[C2]"}), undo, host, progress);
  EXPECT_EQ(NamesIn("far"), "2 3 4");
  EXPECT_EQ(Contents("far\\3"), "was 2");
  ForgetPlaceProviders();
}

}  // namespace
}  // namespace tools
