// F5 to F8 and their relatives: the kinds of both panels, the key and its modifiers decide which engine
// copies, moves, makes or deletes. The engines come with their subsystems (subsystem.h).
//
//   F5 -> RunFileKey -> DecideFileKey gives FileCall::PackFiles -> the FileCallRow that archives/ installed
#pragma once

#include <optional>
#include <string>
#include <vector>

#include "commands/operation_kind.h"
#include "foundation/work/messages.h"
#include "panels/model/panel_state.h"

enum class FileCall {
  Nothing,
  NotSupported,
  NotInArchives,  // text 160
  CopyFiles,      // FileOrder::operation tells whether they are copied, moved or linked
  RenameInPlace,
  PackFiles,  // asks for the archive
  PackInto,   // the archive that the other panel shows
  UnpackFiles,
  PackFromArchive,  // from one archive into another
  UploadFromArchive,
  ServerCopy,  // on one server
  ServerToServer,
  Download,
  Upload,
  ServerRename,
  PluginDownload,
  PluginUpload,
  PluginRename,
  MakeFolder,
  MakeFolderInArchive,
  MakeFolderOnServer,
  MakeFolderInPlugin,
  Delete,
  DeleteFromArchive,
  DeleteOnServer,
  DeleteInPlugin,
};

struct FileOrder {
  FileCall call = FileCall::Nothing;
  OperationKind operation = OperationKind::Copy;
  bool samePanel = false;   // the target lies in the panel itself: copy under another name, rename
  Side side = kLeft;        // of the source
  std::string target = {};  // proposed folder of the other panel, with a final delimiter; "" for none
  int option = 0;           // the argument of the command
  Modifiers held = {};
  // Drops
  std::optional<Location> place = {};  // the target, in place of what the other panel shows
  bool fromMouse = false;
  std::vector<FileData> entries = {};  // from another program, with full paths, in place of the panel's
  bool typed = false;  // the user has typed for which `entries` and where to: only protected and existing
                       // files and folders are asked about
};

// What the decision looks at.
struct FilePlaces {
  PlaceKind source = PlaceKind::Folder, other = PlaceKind::Folder;
  bool zip = false;  // the source is a ZIP archive
  int selected = 0;
};
FileCall DecideTransfer(const FilePlaces& places, OperationKind operation, bool samePanel);

enum class FileKey { Copy, Move, NewFolder, Delete };  // F5 to F8
struct FileKeyAnswer {
  FileCall call = FileCall::Nothing;
  OperationKind operation = OperationKind::Copy;
  bool samePanel = false;
  bool operator==(const FileKeyAnswer&) const = default;
};
FileKeyAnswer DecideFileKey(const FilePlaces& places, FileKey key, Modifiers held);

// An engine without an entry answers "Function not supported!".
void RunFileOrder(const FileOrder& order);
void RunFileKey(FileKey key, Modifiers held, int option = 0);  // for the active panel
void RunTransfer(OperationKind operation, bool samePanel, Modifiers held);
void RenameInPlace();  // the entry under the cursor, whatever is selected
