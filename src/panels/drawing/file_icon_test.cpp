#include "panels/drawing/file_icon.h"

#include <gtest/gtest.h>

#include "foundation/settings.h"
#include "platform/files/file.h"

namespace {

TEST(ChooseIcon, GoesByKindAttributesAndExtension) {
  using enum StandardIcon;
  using enum IconSource;
  constexpr auto kRemovable = VolumeKind::Removable;
  struct {
    const char* name;
    std::uint8_t attributes;
    std::uint32_t flags;
    IconPlace place;
    IconChoice choice;
  } cases[] = {
      {"..", attr::kFolder, 0, {}, {Standard, Up}},
      {"etc", attr::kFolder, 0, {}, {Standard, Folder}},
      {".git", attr::kFolder | attr::kHidden, 0, {}, {Standard, HiddenFolder}},
      {"bin", attr::kFolder, flag::kLink, {}, {Standard, FolderLink}},
      {"bin", attr::kFolder, flag::kLink, {PlaceKind::Archive}, {Standard, Folder}},
      {"a.ZIP", 0, 0, {}, {Standard, Archive}},
      {"a.zip", attr::kHidden, 0, {}, {Standard, HiddenFile}},
      {"setup.Exe", 0, 0, {}, {Standard, Program}},
      {"ls", 0, flag::kExecutable, {}, {OfType, Program}},
      {"run.sh", 0, flag::kExecutable, {}, {Standard, Program}},
      {"run.sh", 0, 0, {}, {OfType, File}},
      {"python3.11", 0, flag::kExecutable, {}, {Standard, Program}},
      {"a.txt", 0, 0, {}, {OfType, File}},
      {"a.jfif", 0, flag::kExecutable, {}, {OfType, File}},
      {"a.uue", 0, 0, {}, {OfType, EncodedFile}},
      {"a.desktop", 0, 0, {}, {OwnFile, Link}},
      {"a.desktop", 0, 0, {PlaceKind::Folder, kRemovable}, {Standard, Link}},
      {"a.desktop", 0, 0, {PlaceKind::Connection}, {Standard, Link}},
  };
  for (auto& c : cases) {
    FileData data;
    data.Name = c.name;
    data.Attr = c.attributes;
    data.Flags = c.flags;
    data.Size = 1;
    EXPECT_EQ(ChooseIcon(tfileitem(data), c.place, Settings{}), c.choice) << c.name;
  }
}

TEST(ChooseIcon, OnePlainIconForFilesKeepsTheStandardOnes) {
  Settings settings;
  settings.showIcons = 1;
  FileData data;
  data.Name = "a.txt";
  EXPECT_EQ(ChooseIcon(tfileitem(data), {}, settings),
            (IconChoice{IconSource::Standard, StandardIcon::File}));
  data.Name = "a.zip";
  EXPECT_EQ(ChooseIcon(tfileitem(data), {}, settings),
            (IconChoice{IconSource::Standard, StandardIcon::Archive}));
}

}  // namespace
