#include "tools/ui/tool_commands.h"

#include "tools/checksum/ui/checksum_commands.h"
#include "tools/compare/ui/compare_command.h"
#include "tools/compare/ui/compare_window.h"
#include "tools/file_tool.h"
#include "tools/find/ui/find_window.h"
#include "tools/print/ui/print_command.h"
#include "tools/rename/ui/rename_window.h"
#include "tools/sync/ui/sync_window.h"
#include "tools/ui/file_tool_commands.h"

namespace tools {

Subsystem Tools(QWidget& window) {
  const auto over = [&](void (*command)(QWidget*)) {
    return [&window, command](const UserCommand&) { command(&window); };
  };
  const auto onFile = [&](void (*command)(QWidget*, bool underCursor)) {
    return [&window, command](const UserCommand& given) {
      command(&window, given.argument == kFileUnderCursor);
    };
  };
  Subsystem tools;
  tools.commands = {
      {cm_SplitFile, over(SplitFileCommand)},
      {cm_CombineFiles, onFile(CombineFilesCommand)},
      {cm_Encode, over(EncodeFileCommand)},
      {cm_Decode, over(DecodeFileCommand)},
      {cm_CreateChecksums, over(CreateChecksumsCommand)},
      {cm_VerifyChecksums, onFile(VerifyChecksumsCommand)},
      {cm_CompareContents, over(CompareTwoFilesCommand)},
      {cm_FindFiles, [&window](const UserCommand&) { FindFilesCommand(&window, false, 0); }},
      {kFindFilesFrom,
       [&window](const UserCommand& command) { FindFilesCommand(&window, true, command.argument); }},
      {cm_SynchronizeDirectories, over(SyncDirectories)},
      {cm_PrintFileList, [&window](const UserCommand&) { PrintFileListCommand(&window, false); }},
      {cm_PrintFileListWithSubdirs, [&window](const UserCommand&) { PrintFileListCommand(&window, true); }},
      {cm_MultiRename, over(MultiRenameCommand)},
  };
  tools.closing = CompareWindow::CloseAll;
  return tools;
}

}  // namespace tools
