#include "commands/file_keys.h"

#include <gtest/gtest.h>

TEST(FileKeys, ChooseTheEngineByBothPanels) {
  using enum PlaceKind;
  using enum FileCall;
  const struct {
    PlaceKind source, other;
    FileWay way;
    bool samePanel;
    FileCall call;
  } cases[] = {
      {Folder, Folder, FileWay::Copy, false, CopyFiles},
      {Folder, Archive, FileWay::Copy, false, PackInto},
      {Folder, Archive, FileWay::Copy, true, CopyFiles},
      {Folder, Archive, FileWay::Link, false, CopyFiles},
      {Folder, Connection, FileWay::Move, false, Upload},
      {Folder, Plugin, FileWay::Move, false, PluginUpload},
      {Archive, Folder, FileWay::Copy, false, UnpackFiles},
      {Archive, Folder, FileWay::Move, false, Nothing},
      {Archive, Archive, FileWay::Copy, false, PackFromArchive},
      {Archive, Connection, FileWay::Move, false, UploadFromArchive},
      {Archive, Plugin, FileWay::Copy, false, NotSupported},
      {Connection, Connection, FileWay::Copy, false, ServerToServer},
      {Connection, Folder, FileWay::Copy, false, Download},
      {Connection, Archive, FileWay::Copy, false, NotSupported},
      {Plugin, Folder, FileWay::Copy, false, PluginDownload},
      {Plugin, Archive, FileWay::Copy, false, PluginDownload},
      {Plugin, Connection, FileWay::Copy, false, Upload},
      {Plugin, Folder, FileWay::Move, true, PluginRename},
      {Plugin, Plugin, FileWay::Copy, false, PluginRename},
  };
  for (const auto& c : cases)
    EXPECT_EQ(DecideTransfer({.source = c.source, .other = c.other}, c.way, c.samePanel), c.call)
        << static_cast<int>(c.source) << " to " << static_cast<int>(c.other) << " way "
        << static_cast<int>(c.way) << " same panel " << c.samePanel;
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
      {folder, FileKey::Copy, shift, {FileCall::CopyFiles, FileWay::Copy, true}},
      {folder, FileKey::Copy, ctrl, {FileCall::CopyFiles, FileWay::Link}},
      {folder, FileKey::Copy, alt, {FileCall::PackFiles}},
      {server, FileKey::Copy, shift, {FileCall::ServerCopy}},
      {folder, FileKey::Move, none, {FileCall::CopyFiles, FileWay::Move}},
      {folder, FileKey::Move, shift, {FileCall::RenameInPlace, FileWay::Move, true}},
      {two, FileKey::Move, shift, {FileCall::CopyFiles, FileWay::Move, true}},
      {tar, FileKey::Move, shift, {FileCall::Nothing, FileWay::Move, true}},
      {zip, FileKey::Move, shift, {FileCall::RenameInPlace, FileWay::Move, true}},
      {tar, FileKey::NewFolder, none, {FileCall::NotInArchives}},
      {zip, FileKey::NewFolder, none, {FileCall::MakeFolderInArchive}},
      {server, FileKey::Delete, none, {FileCall::DeleteOnServer}},
      {folder, FileKey::Delete, shift, {FileCall::Delete}},
  };
  for (const auto& c : cases)
    EXPECT_EQ(DecideFileKey(c.places, c.key, c.held), c.answer)
        << static_cast<int>(c.places.source) << " key " << static_cast<int>(c.key);
}
