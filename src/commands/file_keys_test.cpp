#include "commands/file_keys.h"

#include <gtest/gtest.h>

TEST(FileKeys, ChooseTheEngineByBothPanels) {
  using enum PlaceKind;
  using enum FileCall;
  const struct {
    PlaceKind source, other;
    OperationKind operation;
    bool samePanel;
    FileCall call;
  } cases[] = {
      {Folder, Folder, OperationKind::Copy, false, CopyFiles},
      {Folder, Archive, OperationKind::Copy, false, PackInto},
      {Folder, Archive, OperationKind::Copy, true, CopyFiles},
      {Folder, Archive, OperationKind::Link, false, CopyFiles},
      {Folder, Connection, OperationKind::Move, false, Upload},
      {Folder, Plugin, OperationKind::Move, false, PluginUpload},
      {Archive, Folder, OperationKind::Copy, false, UnpackFiles},
      {Archive, Folder, OperationKind::Move, false, NotInArchives},
      {Archive, Archive, OperationKind::Copy, false, PackFromArchive},
      {Archive, Connection, OperationKind::Move, false, UploadFromArchive},
      {Archive, Plugin, OperationKind::Copy, false, NotSupported},
      {Connection, Connection, OperationKind::Copy, false, ServerToServer},
      {Connection, Folder, OperationKind::Copy, false, Download},
      {Connection, Archive, OperationKind::Copy, false, NotSupported},
      {Plugin, Folder, OperationKind::Copy, false, PluginDownload},
      {Plugin, Connection, OperationKind::Copy, false, NotSupported},
      {Connection, Plugin, OperationKind::Copy, false, NotSupported},
      {Folder, Plugin, OperationKind::Link, false, NotSupported},
      {Plugin, Archive, OperationKind::Copy, false, PluginDownload},
      {Plugin, Folder, OperationKind::Move, true, PluginRename},
      {Plugin, Plugin, OperationKind::Copy, false, PluginRename},
  };
  for (const auto& c : cases)
    EXPECT_EQ(DecideTransfer({.source = c.source, .other = c.other}, c.operation, c.samePanel), c.call)
        << static_cast<int>(c.source) << " to " << static_cast<int>(c.other) << " operation "
        << static_cast<int>(c.operation) << " same panel " << c.samePanel;
}

TEST(FileKeys, FollowModifiersAndSelection) {
  const FilePlaces folder{}, server{.source = PlaceKind::Connection}, two{.selected = 2},
      tar{.source = PlaceKind::Archive}, zip{.source = PlaceKind::Archive, .zip = true};
  const Modifiers none{}, shift{.shift = true}, ctrl{.ctrl = true}, alt{.alt = true};
  const struct {
    FilePlaces places;
    FileKey key;
    Modifiers held;
    FileKeyAnswer answer;
  } cases[] = {
      {folder, FileKey::Copy, none, {FileCall::CopyFiles}},
      {folder, FileKey::Copy, shift, {FileCall::CopyFiles, OperationKind::Copy, true}},
      {folder, FileKey::Copy, ctrl, {FileCall::CopyFiles, OperationKind::Link}},
      {folder, FileKey::Copy, alt, {FileCall::PackFiles}},
      {server, FileKey::Copy, shift, {FileCall::ServerCopy}},
      {folder, FileKey::Move, none, {FileCall::CopyFiles, OperationKind::Move}},
      {folder, FileKey::Move, shift, {FileCall::RenameInPlace, OperationKind::Move, true}},
      {two, FileKey::Move, shift, {FileCall::CopyFiles, OperationKind::Move, true}},
      {tar, FileKey::Move, shift, {FileCall::NotInArchives, OperationKind::Move, true}},
      {zip, FileKey::Move, shift, {FileCall::RenameInPlace, OperationKind::Move, true}},
      {tar, FileKey::NewFolder, none, {FileCall::NotInArchives}},
      {zip, FileKey::NewFolder, none, {FileCall::MakeFolderInArchive}},
      {server, FileKey::Delete, none, {FileCall::DeleteOnServer}},
      {folder, FileKey::Delete, shift, {FileCall::Delete}},
  };
  for (const auto& c : cases)
    EXPECT_EQ(DecideFileKey(c.places, c.key, c.held), c.answer)
        << static_cast<int>(c.places.source) << " key " << static_cast<int>(c.key);
}
